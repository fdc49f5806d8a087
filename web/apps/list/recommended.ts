// Finished apps that can be installed with one press, with the data sources that they need. The daemon or the market
// installs them; the sources arrive switched off.

import { whatFailed } from "../../core/asking";
import { btn } from "../../core/buttons";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { api } from "../../core/daemon";
import { toast } from "../../core/feedback";
import { drawRows } from "../../core/keyed";
import { t } from "../../core/labels";
import { drawChanged, html, type Markup, nothing } from "../../core/markup";
import { section } from "../../core/pages";
import { statusPill } from "../../core/pieces";
import { refreshPage } from "../../core/redraw";
import { fit } from "../../core/shape";
import { appAddedToast } from "../added-toast";
import { INSTALL_REPLY, type InstallReply, RECOMMENDED_APP, type RecommendedApp } from "../records";
import { apps } from "../state";

/** What isn't installed yet, in the daemon's order; nothing when it can't be read. */
export async function readRecommended(): Promise<RecommendedApp[]> {
  const reply = await api("/api/official-apps").catch(() => null);
  const { official_apps: all } = fit({ official_apps: [RECOMMENDED_APP] }, reply);
  return all.filter(({ installed }) => !installed);
}

export const installCall = ({ name, market_id }: RecommendedApp): Markup =>
  on.installOfficialApp(name, theElement, market_id);

/** An offer that is being installed keeps its button while others come and go. */
export function drawRecommended(host: Element, all: readonly RecommendedApp[]): void {
  const frame = section("⭐ 推荐安装", html`<div class="apps-offers"></div>`, {
    soft: "做好、测过的成品应用 · 连它要的数据源一起装，采集器默认关着",
  });
  drawChanged(host, all.length > 0 ? frame : nothing);
  const offers = host.querySelector(".apps-offers");
  if (offers)
    drawRows(
      offers,
      all.map((app) => ({ key: app.name, markup: offerHTML(app) })),
    );
}

function offerHTML(app: RecommendedApp): Markup {
  const { name, display_name, description, author_name: author, version, brings } = app;
  const by =
    !!author && html`<small>作者 <span data-no-i18n>${author}${!!version && ` · v${version}`}</span></small>`;
  const sources = brings.map(({ id, display_name }) => display_name || id).join("、");
  const bringing = !!sources && html`<small>带来 <span data-no-i18n>${sources}</span></small>`;
  return html`<div class="apps-offer"><span class="app-tile gold" aria-hidden="true">⭐</span>
    <div><div class="apps-name"><b data-no-i18n>${display_name || name}</b>${statusPill("soon", "推荐")}</div><p data-no-i18n>${description}</p>${by}${bringing}</div>
    ${btn("安装", installCall(app))}</div>`;
}

async function installOfficialApp(
  name: string,
  button: HTMLButtonElement | null,
  marketId: string,
): Promise<void> {
  const title = apps._appsRec.find((offer) => offer.name === name)?.display_name || name;
  const say = (words: string, off: boolean) => {
    if (!button) return;
    button.disabled = off;
    button.textContent = words;
  };
  const address = marketId
    ? `/api/app-market/${encodeURIComponent(marketId)}/install?confirm=1`
    : `/api/official-apps/${encodeURIComponent(name)}/install`;
  say("安装中…", true);
  let reply: InstallReply;
  try {
    reply = fit(INSTALL_REPLY, await api(address, "POST"));
  } catch (failure) {
    toast(whatFailed("安装失败: {message}", failure), "error");
    return say("安装", false);
  }
  if (reply.unsupported_os) {
    toast(reply.unsupported_note || "本机系统不支持这个应用", "error");
    return say("🚫 本机不支持", true);
  }
  if (!reply.ok) {
    toast(whyRefused(reply), "error");
    return say("安装", false);
  }
  const missing = reply.python_deps.filter(({ ok }) => !ok);
  if (missing.length > 0) toast(missingPackages(missing), "error");
  const installed = reply.name || name;
  appAddedToast(t("已添加到「我的应用」：{name}", { name: title }) + whatCameWith(reply), installed);
  if (document.getElementById("apps-body")) refreshPage();
}

const whyRefused = ({ needs_confirm, error }: InstallReply): string =>
  needs_confirm === "local_modified"
    ? "检测到本地修改，请到应用广场选择保留、备份或覆盖后再更新"
    : error || "安装未完成";

function missingPackages(missing: InstallReply["python_deps"]): string {
  const lines = missing.map(({ package: name, skill, note }) =>
    t("· {name}（{skill} 需要）：{note}", { name, skill, note: note ?? "" }),
  );
  return [t("⚠ 有 {n} 个 Python 包没装上，相关功能会报错：", { n: missing.length }), ...lines].join("\n");
}

/** What was installed besides the app, and what is still missing. */
function whatCameWith(reply: InstallReply): string {
  const packages = reply.python_deps.filter(({ ok }) => !ok).map((one) => one.package);
  const lists: [text: string, names: string[]][] = [
    ["已带来数据源:{names}(默认关着,去「连接」里激活)", reply.receipt.collectors_installed],
    ["还缺数据源:{names}", reply.missing.collectors],
    ["已装能力:{names}", reply.skills_installed],
    ["⚠ 能力装失败:{names}", Object.keys(reply.skills_failed)],
    ["⚠ 缺 Python 包:{names}", packages],
  ];
  return lists
    .filter(([, names]) => names.length > 0)
    .map(([text, names]) => ` · ${t(text, { names: names.join("、") })}`)
    .join("");
}

export const on = expose({ installOfficialApp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
