// Where skills can come from, and a form for another place.

import { type Exposed, expose } from "../../core/by-name";
import { isMobileMode } from "../../core/layout";
import { html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { options, section } from "../../core/page-parts/pages";
import { listRow, rowList, statusPill } from "../../core/page-parts/pieces";
import { deed, hasBecome, hasEnded, holds } from "../../core/requests/deed";
import { wordsSaved } from "../../core/requests/unsaved";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { skLogo } from "./parts";
import type { SkillSource } from "./records";
import { _sk, pages, readSources } from "./state";

const KINDS: Readonly<Record<string, string>> = {
  hub: "技能中心",
  index: "精选",
  clawhub: "技能市场",
  skillhub: "技能市场",
  modelscope: "技能市场",
  aliyun: "技能市场",
};
const KIND_CHOICES = [
  { id: "", label: "自动判断" },
  { id: "clawhub", label: "技能市场（ClawHub 兼容）" },
  { id: "index", label: "索引 JSON" },
  { id: "hub", label: "澄枢技能中心格式" },
];

function rowHTML({ id, name, kind, url, enabled, builtin, note }: SkillSource): Markup {
  const address = url.startsWith("builtin:")
    ? html`<span>随澄枢内置</span>`
    : html`<span data-no-i18n>${url}</span>`;
  const about = html`<span data-no-i18n>${note}</span>`;
  return listRow({
    name,
    own: true,
    face: skLogo(id, name),
    pills: html`${statusPill("over", KINDS[kind] ?? kind)}${!enabled && statusPill("soon", "已关")}`,
    soft: !note ? address : isMobileMode() ? about : html`${about} · ${address}`,
    controls: html`${!builtin && btn("删除", on.skSrcDel(id), "quiet")}${enabled ? btn("关掉", on.skSrcToggle(id, false)) : btn(t("turnOn"), on.skSrcToggle(id, true), "main")}`,
  });
}

export function sourcesHTML(): Markup {
  const field = (id: string, hint: string, inside = hint) =>
    html`<input class="inp" id="sk-src-${id}" placeholder="${inside}" aria-label="${hint}" autocomplete="off" autocapitalize="${id === "url" && "none"}">`;
  const place = "地址：https://…（技能市场首页 / manifest.json / 索引 .json）";
  // A phone's field has no room for it.
  const address = isMobileMode()
    ? html`<small class="sk-place">${place}</small>${field("url", place, "https://…")}`
    : field("url", place);
  const form = html`<div class="sk-add" data-about="skill-source">${field("name", "名称（可不填）")}${address}<select class="inp" id="sk-src-kind" aria-label="类型">${options(KIND_CHOICES, "")}</select>${btn("添加来源", on.skSrcAdd(), "main", "plus")}</div>`;
  return html`<div id="sk-sources"></div>${section("添加镜像站", form)}`;
}

/** The form below keeps what is typed there. */
export function sourceRows(): Markup {
  return section(t("sources"), rowList(_sk.sources.map(rowHTML)));
}

const path = (id: string, more = "") => `/api/skills/sources/${encodeURIComponent(id)}${more}`;

/** The catalogue is another one then, whatever came of it. */
async function sourcesChanged(): Promise<void> {
  _sk.cat = undefined;
  await pages.skLoad();
}

async function skSrcToggle(id: string, enabled: boolean): Promise<void> {
  await deed<unknown>(
    enabled ? "来源没打开" : "来源没关掉",
    (send) => send(path(id, "/enabled"), "POST", { enabled }),
    {
      sets: path(id),
      look: holds(readSources, (all) => all.find((one) => one.id === id)?.enabled === enabled),
    },
  );
  await sourcesChanged();
}

async function skSrcDel(id: string): Promise<void> {
  if (!confirm("删除这个来源？")) return;
  await deed("来源没删除", (send) => send(path(id), "DELETE"), {
    look: hasEnded(async () => (await readSources()).some((source) => source.id === id)),
  });
  await sourcesChanged();
}

const fieldOf = (id: string) => document.getElementById(`sk-src-${id}`) as HTMLInputElement | null;

/** The daemon judges what was typed; what it refuses stays in the form. */
async function skSrcAdd(): Promise<void> {
  const [name = "", url = "", kind = ""] = ["name", "url", "kind"].map((id) => fieldOf(id)!.value);
  const typed = { name, url, kind };
  const reply = await deed("来源没添加", (send) => send("/api/skills/sources", "POST", typed), {
    look: hasBecome(_sk.sources, readSources, (all) => {
      const source = all.find((one) => one.url === url.trim());
      return source ? { source } : false;
    }),
  });
  if (!reply) return;
  const added = fit({ source: { id: "" } }, reply).source.id;
  toast("已添加");
  // The owner may be writing the next one by now.
  for (const [id, value] of Object.entries(typed)) {
    const field = fieldOf(id);
    if (field?.value !== value) continue;
    field.value = "";
    wordsSaved(field);
  }
  _sk.src = added || _sk.src;
  await sourcesChanged();
}

const on = expose({ skSrcToggle, skSrcDel, skSrcAdd });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
