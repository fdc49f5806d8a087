// Installing and updating an app of the market. The daemon may first want to know something: its questions and refusals
// come as answers, and the same request goes again with what the owner said.

import { appAddedToast } from "../../apps/added-toast";
import { installApp } from "../../apps/installing";
import { isPhonePage } from "../../core/layout";
import { html } from "../../core/markup";
import { refreshPage } from "../../core/redraw";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { openBox } from "../../core/surfaces/dialogs";
import { mConfirm } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { MARKET_ENTRY, MARKET_INSTALL, type MarketEntry, type MarketInstall, type Needs } from "./records";

const pathOf = (id: string): string => `/api/app-market/${encodeURIComponent(id)}`;

export const readApp = async (id: string): Promise<MarketEntry> => fit(MARKET_ENTRY, await api(pathOf(id)));

export interface InstallButton {
  readonly label: string;
  readonly off?: boolean;
  readonly hint?: string;
  /** The owner knows what is missing: the next press installs all the same. */
  readonly confirms?: boolean;
}

const FILL_IN = "补齐依赖并安装";
export const WORKING: InstallButton = { label: "处理中…", off: true };
export const UNSUPPORTED: InstallButton = { label: "🚫 本机系统不支持", off: true };
export const ANYWAY: InstallButton = { label: FILL_IN, confirms: true };

export const versionOf = ({ version }: MarketEntry): string => (version ? `v${version}` : "");

/** What can be done with a listing here. */
export function installButton(entry: MarketEntry): InstallButton {
  const { unsupported_os, own, installed, updatable, local_has, local_missing } = entry;
  const version = versionOf(entry);
  const onMarket = (words: string) => (version ? `（${words} ${version}）` : "");
  if (unsupported_os) return UNSUPPORTED;
  if (installed && updatable) return { label: `⬆ 更新到 ${version || "新版本"}` };
  if (own && (installed || local_has)) return { label: `我的作品 ✓${onMarket("广场")}`, off: true };
  if (own) {
    const hint = "这是你自己上架的作品，无需从广场安装";
    return { label: "我的作品 · 本机未安装", off: true, hint };
  }
  if (installed) return { label: `✓ 已安装${onMarket("最新")}`, off: true };
  return { label: isPhonePage() || local_missing.collectors.length > 0 ? FILL_IN : "安装" };
}

/** What is done with the files that the owner has changed: saved beside the new ones, left alone, or replaced. */
type Policy = "backup" | "keep" | "overwrite";

/** How a press ended: with the app installed, with nothing changed, or with what is still missing. */
type Outcome = "installed" | "upgraded" | "unchanged" | "unsupported" | { readonly missing: Needs };

/**
 * Asks whatever there is to ask while the app's page `isShown`, and says how it ended. The app's `name` is what it will go
 * by here, if that is known.
 */
export async function install(
  id: string,
  app: { readonly name: string; readonly title: string; readonly isHere: boolean },
  isShown: () => boolean,
  confirmed: boolean,
  policy?: Policy,
): Promise<Outcome> {
  const query = new URLSearchParams({ ...(confirmed && { confirm: "1" }), ...(policy && { policy }) });
  const address = `${pathOf(id)}/install${String(query) && `?${query}`}`;
  /** Stands in for an answer that was lost. */
  const find = async () => {
    const { installed, updatable, version, local_missing, local_modified } = await readApp(id);
    if (installed && !updatable) {
      const action = app.isHere ? "upgraded" : "installed";
      return { ok: true, receipt: { action, to_version: String(version) } };
    }
    // The daemon had something to ask first, and will do so again.
    const asks = (!confirmed && namesOf(local_missing)) || (!policy && local_modified.length > 0);
    return asks ? false : undefined;
  };
  // The owner may be looking at another one by now.
  const sayDone = (reply: MarketInstall) =>
    appAddedToast(`「${app.title}」 ${whatWasDone(reply, confirmed)}`, app.name);
  const late = (found: unknown) => {
    sayDone(fit(MARKET_INSTALL, found));
    refreshPage();
  };
  const answer = await installApp(app.name || id, `「${app.title}」没装上`, address, find, late);
  if (answer === undefined) return "unchanged";
  const reply = fit(MARKET_INSTALL, answer);
  if (reply.unsupported_os) {
    toast(reply.unsupported_note || "本机系统不支持这个应用", "error");
    return "unsupported";
  }
  if (reply.needs_confirm === "local_modified") {
    if (!isShown()) {
      toast(t("「{name}」还没更新：你改过它的文件，请回到它的页面选怎么处理", { name: app.title }), "error");
      return "unchanged";
    }
    const chosen = await (isPhonePage() ? askForBackup : pickPolicy)(reply.upgrade);
    return chosen ? install(id, app, isShown, true, chosen) : "unchanged";
  }
  if (reply.ok) {
    sayDone(reply);
    return reply.receipt.action === "upgraded" ? "upgraded" : "installed";
  }
  const missing = namesOf(reply.missing);
  if (!missing) {
    toast(reply.error || "安装未完成", "error");
    return "unchanged";
  }
  const again = isPhonePage()
    ? "缺依赖（{missing}）——再点一次补齐并安装"
    : "缺依赖（{missing}）——再点一次将补齐并安装";
  toast(t(again, { missing }), "error");
  return { missing: reply.missing };
}

const namesOf = ({ collectors, skills }: Needs): string =>
  [
    collectors.length > 0 && t("采集器：{names}", { names: collectors.join(t("、")) }),
    skills.length > 0 && t("技能：{names}", { names: skills.join(t("、")) }),
  ]
    .filter(Boolean)
    .join(t("；"));

function whatWasDone({ receipt }: MarketInstall, confirmed: boolean): string {
  const { action, from_version: from, to_version: to, backed_up, kept } = receipt;
  const phone = isPhonePage();
  if (action === "upgraded") {
    const done = from ? t("✅ 已更新 v{from} → v{to}", { from, to }) : t("✅ 已更新 → v{to}", { to });
    const n = backed_up.length;
    if (n > 0)
      return done + t(phone ? "（已备份 {n} 个改过的文件）" : "（已备份你改过的 {n} 个文件为 .bak）", { n });
    if (kept.length > 0 && !phone) return done + t("（保留了你改过的 {n} 个文件）", { n: kept.length });
    return done;
  }
  if (action === "reinstalled" && !phone) return t("✅ 已重装（同版本）");
  if (!confirmed) return t("已添加到「我的应用」");
  return t(`已装入「我的应用」· 记得装上缺的依赖才能${phone ? "" : "正常"}跑`);
}

type Upgrade = MarketInstall["upgrade"];

const POLICIES: readonly (readonly [policy: Policy, name: string, about: string])[] = [
  ["backup", "备份后更新（推荐）", "把你改过的文件另存为 .bak，再装新版本"],
  ["keep", "保留我的修改", "你改过的文件不动，只更新其它文件"],
  ["overwrite", "覆盖（丢弃我的修改）", "用官方新版本完全覆盖，你的改动会丢失"],
];

function pickPolicy(upgrade: Upgrade): Promise<Policy | undefined> {
  const { name, from_version: from, to_version: to, local_modified: files } = upgrade;
  const own = (text: string) => html`<b data-no-i18n>${text}</b>`;
  const about = html`<p><span>应用「</span><span data-no-i18n>${name}</span><span>」从</span> ${own(`v${from || "?"}`)} <span>更新到</span> ${own(`v${to || "?"}`)}。</p>
    <p><span>你装后改过这些文件：</span>${own(files.join(t("、")))}<span>。请选择如何处理：</span></p>`;
  const choices = POLICIES.map(
    ([policy, label, soft]) =>
      html`<button type="button" class="btn ghost ${policy === "overwrite" && "danger"}" value="${policy}"><b>${label}</b><small>${soft}</small></button>`,
  );
  const title = "更新前：保护你的本地修改";
  return new Promise((resolve) => {
    const content = html`<div class="ui-modal-head">${title}</div><div class="ui-modal-body">${about}${choices}<button type="button" class="btn quiet">取消</button></div>`;
    const { box, close } = openBox(title, content, {
      look: "market-policies",
      dismissed: () => resolve(undefined),
    });
    for (const button of box.querySelectorAll("button"))
      button.addEventListener("click", () => {
        close();
        resolve((button.value || undefined) as Policy | undefined);
      });
  });
}

/** The phone offers the safe way only. */
async function askForBackup(upgrade: Upgrade): Promise<Policy | undefined> {
  const question = t(
    "应用「{name}」从 v{from} 更新到 v{to}。你装后改过：{files}。更新会先把你改过的文件备份为 .bak，再装新版本。继续？",
    {
      name: upgrade.name,
      from: upgrade.from_version || "?",
      to: upgrade.to_version || "?",
      files: upgrade.local_modified.join(t("、")),
    },
  );
  return (await mConfirm("更新前保护你的本地修改", question)) ? "backup" : undefined;
}
