// Finished apps that can be installed with one press, with the data sources that they need. The daemon or the market
// installs them; the sources arrive switched off.

import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { drawChanged, html, type Markup, nothing, type Part } from "../../core/markup";
import { tile } from "../../core/page-parts/app-icon";
import { btn, type Look } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { statusPill } from "../../core/page-parts/pieces";
import { refreshPage } from "../../core/redraw";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { appAddedToast } from "../added-toast";
import { installApp } from "../installing";
import { INSTALL_REPLY, type InstallReply, RECOMMENDED_APP, type RecommendedApp } from "../records";
import { apps, appsRepaintAll } from "../state";

/**
 * Installed apps are still in this list, each with its `installed` flag. `readOffers` filters them
 * out, while an install looks here for its own app to see whether it has arrived.
 */
const readAll = async (): Promise<RecommendedApp[]> =>
  fit({ official_apps: [RECOMMENDED_APP] }, await api("/api/official-apps")).official_apps;

/**
 * Shared by reading and installing: each call outdates the reads begun before it, so a late answer
 * can't overwrite a newer `_appsRec`.
 */
const ask = latest();

/** Offers what isn't installed yet, in the daemon's order; nothing when it can't be read. */
export async function readOffers(): Promise<void> {
  // The phone's tab has no such place, so nothing is asked there and `_appsRec` stays as it was.
  if (!document.getElementById("apps-offers")) return;
  const isLatest = ask();
  const all = await readAll().catch(() => []);
  if (!isLatest()) return;
  apps._appsRec = all.filter(({ installed }) => !installed);
  paintOffers();
}

/** By app, what its button says while it takes no press. */
const buttons = new Map<string, string>();

/**
 * An entry in `buttons` does two things: it replaces `word` and disables the button. As it is kept
 * by name outside the page, a redraw in the middle of an install doesn't make the button pressable
 * again.
 */
export function offerButton({ name, market_id }: RecommendedApp, word: Part, look: Look): Markup {
  const says = buttons.get(name);
  return btn(says ?? word, on.installOfficialApp(name, market_id), look, undefined, !!says && "disabled");
}

/** Where nothing is installed yet, the list itself offers the first. */
function paintOffers(): void {
  const host = document.getElementById("apps-offers");
  if (!host) return;
  if (apps._appsList.length === 0) appsRepaintAll();
  const all = apps._appsList.length > 0 ? apps._appsRec : [];
  const frame = section("⭐ 推荐安装", html`<div class="apps-offers"></div>`, {
    soft: "做好、测过的成品应用 · 连它要的数据源一起装，采集器默认关着",
  });
  // The frame has to come first, since the rows go into its `.apps-offers`. With nothing to offer
  // that element is absent and the rows are skipped.
  drawChanged(host, all.length > 0 ? frame : nothing);
  const offers = host.querySelector(".apps-offers");
  const rows = all.map((app) => ({ key: app.name, markup: offerHTML(app) }));
  if (offers) drawRows(offers, rows, keepFocus);
}

function offerHTML(app: RecommendedApp): Markup {
  const { name, display_name, description, author_name: author, version, brings } = app;
  // The version hangs on the author: "A" and "1.2" give "作者 A · v1.2", but without an author
  // neither is shown.
  const by =
    !!author && html`<small>作者 <span data-no-i18n>${author}${!!version && ` · v${version}`}</span></small>`;
  const sources = brings.map(({ id, display_name }) => display_name || id).join("、");
  const bringing = !!sources && html`<small>带来 <span data-no-i18n>${sources}</span></small>`;
  return html`<div class="apps-offer">${tile("gold", "⭐")}
    <div><div class="apps-name"><b data-no-i18n>${display_name || name}</b>${statusPill("soon", "推荐")}</div><p data-no-i18n>${description}</p>${by}${bringing}</div>
    ${offerButton(app, "安装", "plain")}</div>`;
}

/**
 * Locks the button, installs, and then has to settle the entry in `buttons` on each way out, or
 * the button would stay at "安装中…". The title is looked up first because `installed` takes the
 * offer out of `_appsRec`.
 */
async function installOfficialApp(name: string, marketId: string): Promise<void> {
  const title = apps._appsRec.find((offer) => offer.name === name)?.display_name || name;
  const say = (words: string) => {
    if (words) buttons.set(name, words);
    else buttons.delete(name);
    paintOffers();
  };
  const address = marketId
    ? `/api/app-market/${encodeURIComponent(marketId)}/install?confirm=1`
    : `/api/official-apps/${encodeURIComponent(name)}/install`;
  // Answers like an install reply, so that `fit` can fill in the other fields and `done` can read
  // it as one. It is undefined while the app isn't listed as installed.
  const find = async () => {
    const isThere = (await readAll()).some((offer) => offer.name === name && offer.installed);
    return isThere ? { ok: true } : undefined;
  };
  const done = (reply: unknown) => installed(name, title, fit(INSTALL_REPLY, reply));
  say("安装中…");
  const answer = await installApp(name, `「${title}」安装失败: {message}`, address, find, done);
  if (answer === undefined) return say("");
  const reply = fit(INSTALL_REPLY, answer);
  // Asked before `ok`, because this refusal keeps its words in `buttons` and so leaves the button
  // disabled. The refusal below frees it for another try.
  if (reply.unsupported_os) {
    toast(reply.unsupported_note || "本机系统不支持这个应用", "error");
    return say("🚫 本机不支持");
  }
  if (!reply.ok) {
    toast(whyRefused(reply), "error");
    return say("");
  }
  // Not `say("")`, which would paint the offer once more with a pressable button; `installed`
  // paints after taking it away.
  buttons.delete(name);
  done(reply);
}

function installed(name: string, title: string, reply: InstallReply): void {
  // What was asked before still offers it.
  ask();
  apps._appsRec = apps._appsRec.filter((offer) => offer.name !== name);
  paintOffers();
  const missing = reply.python_deps.filter(({ ok }) => !ok);
  if (missing.length > 0) toast(missingPackages(missing), "error");
  const said = t("已添加到「我的应用」：{name}", { name: title }) + whatCameWith(reply);
  appAddedToast(said, reply.name || name);
  // Only the desktop's page has `apps-body`; it is drawn anew so that its list can show the new
  // app.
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
  // Each part brings its own separator because it is appended to the sentence in `installed`. With
  // only the skills "a" and "b" installed this gives " · 已装能力:a、b"; with all lists empty it gives
  // "".
  return lists
    .filter(([, names]) => names.length > 0)
    .map(([text, names]) => ` · ${t(text, { names: names.join("、") })}`)
    .join("");
}

export const on = expose({ installOfficialApp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
