// The row that looks for a new version, and says in place what it found and what to do about it. The panel installs
// nothing itself.

import {
  type HostState,
  updAskLocalApp,
  updRepairHTML,
  updShell,
  updShellActionHTML,
  updShellRepair,
  updShellShow,
} from "../account/update-host";
import { UPDATE, type UpdateCheckResult, updTarget } from "../account/update-records";
import { type Exposed, expose } from "../core/by-name";
import { qzCopy } from "../core/input/copy";
import { draw, html, type Markup, nothing } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { mChip } from "../core/page-parts/phone-frame";
import { listRow, statusPill } from "../core/page-parts/pieces";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { DOWNLOAD_PAGE } from "../core/site";
import { panel } from "../core/state";
import { messageOf, toast } from "../core/toasts/toast";
import { updLocalApp, updLocalAppVersion } from "./host-calls";

/** The two layouts have a row each. */
type Side = "pc" | "m";

/**
 * The ids of the text and of the box end in the side, and say builds the same two names to find
 * them again, so both places must change together.
 */
function rowHTML(side: Side): Markup {
  const says = html`<span id="upd-sub-${side}" role="status">${updRowSub()}</span>`;
  const row = { name: "检查更新", act: on.updCheck(side) };
  const head =
    side === "m"
      ? listRow({ ...row, face: mChip("refresh", "violet"), soft: says })
      : listRow({ ...row, icon: "refresh", value: says });
  return html`<div class="fold-row">${head}<div class="fold-row-below upd-box" id="upd-box-${side}"></div></div>`;
}

export const updRowPCHTML = (): Markup => rowHTML("pc");
export const updRowMobileHTML = (): Markup => rowHTML("m");

const runs = (version: string, more: Markup | string): Markup => html`当前版本 <b>v${version}</b>${more}`;

/**
 * The resting text of the row: drawn at first, after a failure, and once an "up to date" has stood
 * its time.
 */
export const updRowSub = (): Markup =>
  panel._qzVersion ? runs(panel._qzVersion, " · 点一下看看有没有新版") : html`点一下看看有没有新版`;

/** Writes into the row and below it; the owner may have gone to another page. */
function say(side: Side, line: Markup, box = nothing): void {
  const [row, below] = [`upd-sub-${side}`, `upd-box-${side}`].map((id) => document.getElementById(id));
  if (row) draw(row, line);
  // A call without a box empties it, so an old error or offer goes as soon as the next check
  // begins.
  if (below) draw(below, box);
}

const UP_TO_DATE_MS = 5000;
/**
 * One timer for both rows. A new check clears it, or the resting text due after the last one would
 * overwrite the new answer.
 */
let restores: ReturnType<typeof setTimeout> | undefined;

async function updCheck(side: Side): Promise<void> {
  clearTimeout(restores);
  say(side, html`正在检查…`);
  try {
    const result = await look();
    // Kept for the resting text, which names it from now on. An answer without a current version
    // leaves the known one.
    if (result.current) panel._qzVersion = result.current;
    show(side, result);
  } catch (failure) {
    // Whatever look or show throws ends here. The row goes back to its resting text, and the error
    // stands below it until the next check.
    say(side, updRowSub(), updErrorHTML(failure));
  }
}

/** On a phone whose panel shows another device, version and updates are the app's own. */
async function look(): Promise<UpdateCheckResult> {
  if (updLocalApp() && updShell()) return updFromLocalApp(await updAskLocalApp(), updLocalAppVersion());
  const result = fit(UPDATE, await api("/api/update/check?force=1"));
  // An answer without any version says nothing.
  if (!result.current && !result.latest && !result.dev_build) throw new Error("检查失败");
  return result;
}

/**
 * Turns the state of the app into the kind of answer the daemon gives, so that show needs no
 * second path. What it throws, updCheck shows as an error.
 */
function updFromLocalApp(state: HostState, current: string): UpdateCheckResult {
  const found = { ...fit(UPDATE, {}), current, latest: state.ready || state.latest };
  if (state.state === "failed") throw new Error(state.err || "检查失败");
  if (state.state === "ready" || state.state === "downloading") return { ...found, has_update: true };
  // Failed, ready and downloading are dealt with above, so a state other than "uptodate" means
  // that no result has come.
  if (state.state !== "uptodate") throw new Error("检查超时");
  // With noPkg set, even "uptodate" is reported as an update, with desktop.available at false.
  return state.noPkg ? { ...found, has_update: true, desktop: { available: false } } : found;
}

function show(side: Side, result: UpdateCheckResult): void {
  // Whatever the daemon has found: the last update comes first.
  const repair = !updLocalApp() && updShellRepair();
  // The host hears of it before anything is drawn. A pending repair forces has_update to true,
  // even if the check itself found nothing newer.
  updShellShow(repair ? { ...result, has_update: true } : result);
  if (repair) {
    const why = repair.repairMode === "restart" ? "澄枢需要重新打开一次才能完成更新" : "上次更新没有装完";
    say(side, html`${why}`, html`<div class="upd-shell">${updRepairHTML(repair)}</div>`);
  } else if (result.has_update) {
    say(side, runs(result.current, html`${updChTag(result)} · 有新版本可升级`), updResultHTML(result));
  } else {
    say(side, updUpToDateHTML(result));
    // Of the three outcomes here this one alone takes itself back; a repair or an offer stays
    // until the next check.
    restores = setTimeout(() => say(side, updRowSub()), UP_TO_DATE_MS);
  }
}

function updUpToDateHTML(result: UpdateCheckResult): Markup {
  const { dev_build, current, latest } = result;
  // A development build gets through look without any version, hence the fallbacks: with neither
  // known it reads "dev" and "v?".
  if (dev_build) return html`开发构建（${current || "dev"}），不参与升级 · 线上最新 <b>v${latest || "?"}</b>`;
  return html`已是最新版本 <b>v${current}</b>${updChTag(result)}`;
}

const updChTag = ({ channel }: UpdateCheckResult): Markup =>
  channel === "beta" ? html` ${statusPill("soon", "尝鲜")}` : nothing;

function updResultHTML(result: UpdateCheckResult): Markup {
  const label = !!result.form_label && statusPill("over", result.form_label);
  return html`<h3>发现新版本 v${updTarget(result)}${updChTag(result)} ${label}</h3>${updActionHTML(result)}`;
}

/** What to do depends on how this installation came to be; a host that can update does it itself. */
function updActionHTML(result: UpdateCheckResult): Markup {
  // Asked before the form, so inside a host its own actions appear whatever form is reported.
  // Below, a form other than "desktop" and "skill" ends at the download page.
  if (updShell()) return html`<div class="upd-shell">${updShellActionHTML(result)}</div>`;
  if (result.form === "desktop")
    return html`<p>桌面版会在后台把新版下载好，装好前不打扰你；下载校验通过后会来提示你更新。<br>想马上装：点系统托盘（Windows）或菜单栏（macOS）的澄枢图标 →「检查更新…」。</p>`;
  if (result.form === "skill")
    return html`<p>跟你的 AI 助手说一句「帮我升级澄枢」就行，它会跑技能中心的升级脚本、换好程序并重启。<br>也可以自己跑这一行（Windows 上把 <code>python3</code> 换成 <code>python</code>）：</p>
      <div class="upd-cmd"><code id="upd-cmd-text">${UPD_SKILL_CMD}</code>${btn("复制", on.updCopyCmd())}</div>`;
  return html`<p>到官网下载新版：<a href="${DOWNLOAD_PAGE}" target="_blank" rel="noopener">${new URL(DOWNLOAD_PAGE).host}</a>（下完覆盖原来那份可执行文件，再重启澄枢）。</p>`;
}

const UPD_SKILL_CMD = "python3 ~/.agents/skills/quazel/self-update.py";

async function updCopyCmd(): Promise<void> {
  if (await qzCopy(UPD_SKILL_CMD)) toast("升级命令已复制", "success");
  else toast("复制失败，请手动选中命令复制", "error");
}

const updErrorHTML = (failure: unknown): Markup =>
  html`<p class="err" role="alert">${messageOf(failure) || "网络不通"}</p>`;

/**
 * The templates above use this before it is declared, which works because they run when something
 * is drawn, after the module has loaded.
 */
const on = expose({ updCheck, updCopyCmd });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
