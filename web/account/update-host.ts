// Updates as the program does them that carries the panel: the desktop shell or the Android app. It downloads, checks and
// installs; the panel, or the sign-in page, shows how far it is and hands it what the owner has pressed.

import { type Exposed, expose, theElement } from "../core/by-name";
import { type DesktopShell, host } from "../core/device/host";
import { draw, html, type Markup } from "../core/markup";
import { fit, type Shaped } from "../core/shape";
import { type UpdateCheckResult, updTarget } from "./update-records";

const HOST_STATE = {
  /** "checking", "downloading", "ready", "applying", "failed", "uptodate" */
  state: "",
  platform: "",
  /** Below 0 while it isn't known. */
  percent: -1,
  /** The version that is downloaded and verified. */
  ready: "",
  latest: "",
  current: "",
  /** The last update didn't finish; `repairMode` says what finishes it. */
  repair: false,
  repairMode: "",
  /** There is no package for this platform. */
  noPkg: false,
  err: "",
};
export type HostState = Shaped<typeof HOST_STATE>;

/** The host keeps it on the window and sends an event after each change. */
const hostState = (): HostState => fit(HOST_STATE, host.__qzDesktopUpdate);

/** The host's function, if it knows about updates; an older one would do nothing. */
export const updShell = (): DesktopShell | null =>
  typeof host.qzDesktop === "function" && host.qzDesktop.updateUI ? host.qzDesktop : null;

/** The host's state when its last update has to be finished first. */
export const updShellRepair = (): HostState | null => (updShell() && hostState().repair ? hostState() : null);

type UpdateAction = "checkUpdate" | "applyUpdate" | "openDownload" | "repairInstall" | "reopenApp";

const action = (word: string, does: UpdateAction): Markup =>
  html`<div class="btns"><button type="button" class="${does === "openDownload" ? "btn ghost" : "btn"}" onclick="${on.updShellAct(does, theElement)}">${word}</button></div>`;

// stays Chinese: the whole sentence has its English
const PLATFORMS: Record<string, string> = { darwin: "macOS", windows: "Windows", android: "安卓" };

/** What is to be done or waited for; before sign-in only that, and nothing of an update that broke off. */
export function updShellActionHTML(result: UpdateCheckResult, isBrief = false): Markup {
  const now = hostState();
  const { state, platform, ready, percent } = now;
  const version = ready || now.latest || updTarget(result);
  const isPhone = platform === "android";
  const apply = isPhone ? "安装" : "更新并重启";

  if (state === "applying") return html`<p>正在更新到 v${version}，完成后澄枢会自动重启…</p>`;
  const isNewer = state === "ready" && ready !== "" && ready !== now.current;
  if (!isBrief && now.repair && now.repairMode && !isNewer) return updRepairHTML(now);
  if (state === "ready" && ready) {
    const soon = isPhone ? "已下载并校验通过。" : "已下载并校验通过，更新只需几秒。";
    return html`<p>新版 v${version} ${soon}</p>${action(apply, "applyUpdate")}`;
  }
  if (state === "downloading") {
    const known = percent >= 0;
    const then = !isBrief && html`<span>（下完校验通过后这里会变成「${apply}」）</span>`;
    const width = Math.min(100, Math.max(0, percent));
    return html`<p>正在下载 v${version}${known ? html` · <b>${Math.round(percent)}%</b>` : "…"}${then}</p><span class="progress"><i style="width:${width}%"></i></span>`;
  }
  if (state === "checking")
    return html`<p>${isPhone || isBrief ? "正在检查更新…" : "桌面版正在检查更新…"}</p>`;
  if (now.noPkg || result.desktop?.available === false) {
    const name = PLATFORMS[platform] ?? "本平台";
    return html`<p>这个版本暂时没有 ${name} 的自动更新包，可以到下载页手动安装。</p>${action("打开下载页", "openDownload")}`;
  }
  if (state === "failed") {
    const why = !!now.err && html`（<span data-no-i18n>${now.err.slice(0, 90)}</span>）`;
    return html`<p>上一次下载没成功${why}。</p>${action("重试", "checkUpdate")}`;
  }
  const how = !isPhone && html`<p>点一下，桌面版就去下载新版并校验；下好后这里会变成「更新并重启」。</p>`;
  return html`${how}${action("下载并更新", "checkUpdate")}`;
}

/** How an update that broke off is finished. */
export function updRepairHTML({ repairMode, current }: HostState): Markup {
  if (repairMode === "restart") return action("重新打开", "reopenApp");
  if (repairMode === "fetching") return html`<p>正在重新安装 v${current}，完成后自动重启…</p>`;
  if (repairMode === "nopkg") return action("打开下载页", "openDownload");
  return action("重新安装", "repairInstall");
}

/** The last verdict; what the host says later is drawn for it. */
let shown: { result: UpdateCheckResult; isBrief: boolean } | undefined;

export function updShellShow(result: UpdateCheckResult, isBrief = false): void {
  shown = { result, isBrief };
}

function updShellRefresh(): void {
  if (!shown?.result.has_update || !updShell()) return;
  for (const area of document.querySelectorAll(".upd-shell"))
    draw(area, updShellActionHTML(shown.result, shown.isBrief));
}
addEventListener("qz-desktop-update", updShellRefresh);

const DOWNLOAD_PAGE_MS = 1500;

/** The button waits until the host says something new; opening a page is all there is to the download page. */
function updShellAct(does: UpdateAction, button: HTMLButtonElement): void {
  const shell = updShell();
  if (!shell) return;
  button.disabled = true;
  if (does === "openDownload") setTimeout(() => (button.disabled = false), DOWNLOAD_PAGE_MS);
  else button.textContent = "请稍候…";
  try {
    shell(does);
  } catch {
    // Nothing new will come from it, so the button is there again.
    updShellRefresh();
  }
}

const APP_ANSWERS_MS = 60_000;
/** The app doesn't report these again. */
const KNOWN_ALREADY = ["ready", "downloading"];

/** Has the phone app look for a new version of itself, and waits for what it finds. */
export function updAskLocalApp(limit = APP_ANSWERS_MS): Promise<HostState> {
  const shell = updShell();
  if (!shell || KNOWN_ALREADY.includes(hostState().state)) return Promise.resolve(hostState());
  return new Promise((resolve) => {
    let hasBegun = false;
    const end = () => {
      removeEventListener("qz-desktop-update", heard);
      clearTimeout(timer);
      resolve(hostState());
    };
    const heard = () => {
      const { state } = hostState();
      if (state === "checking") hasBegun = true;
      else if (hasBegun || KNOWN_ALREADY.includes(state)) end();
    };
    const timer = setTimeout(end, limit);
    addEventListener("qz-desktop-update", heard);
    try {
      shell("checkUpdate");
    } catch {
      end();
    }
  });
}

const on = expose({ updShellAct });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
