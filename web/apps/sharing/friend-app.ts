// An app that a friend shares, with the friend's live data: on the desktop in a page of the panel, on the phone in a window
// of its own. It stands on the friend's machine, so it is a guest here.

import { isWebAddress, parsed } from "../../core/address";
import { mGo } from "../../core/back-stack";
import { type Exposed, expose } from "../../core/by-name";
import { host } from "../../core/device/host";
import { draw, html, type Markup } from "../../core/markup";
import { $view, onReread, pageListen, viewGuard } from "../../core/page";
import { openPage } from "../../core/page-parts/pages";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { deed } from "../../core/requests/deed";
import { fit, isRecord } from "../../core/shape";
import { t } from "../../core/words/labels";
import "../../core/input/typing-beside";
import { embedHTML, openInWindow } from "../host/embed";

/** Where a friend's app can be opened now. It fails, with `otherwise`, when there is no such place. */
export async function readFriendApp(
  friend: string,
  app: string,
  otherwise = "拿不到访问地址（分享可能已被撤销）",
): Promise<string> {
  const query = new URLSearchParams({ friend, app });
  const { url } = fit({ url: "" }, await api(`/api/friendshare/open?${query}`));
  if (!isElsewhere(url)) throw new Error(otherwise);
  return url;
}

/** A page of the panel's own origin could do whatever the owner can. */
function isElsewhere(address: string): boolean {
  const url = isWebAddress(address) && parsed(address);
  return !!url && url.origin !== location.origin;
}

/** It keeps its own sign-in and may open windows, but can't lead the panel elsewhere. */
const GUEST =
  "allow-scripts allow-same-origin allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-downloads";

export const friendFrame = (address: string): Markup =>
  html`<iframe class="friendapp-frame" src="${address}" title="好友共享应用" sandbox="${GUEST}"></iframe>`;

/** `title` is "" when the address doesn't have one. */
export async function viewFriendApp(friend: string, app: string, title = ""): Promise<void> {
  const alive = viewGuard();
  const body = openPage({ title: title || app, own: true, back: "#/apps" });
  draw(body, html`<div class="spin">正在连接好友的应用…</div>`);
  let address: string;
  try {
    address = await readFriendApp(friend, app);
  } catch (failure) {
    showFailure(body, failure, () => viewFriendApp(friend, app, title));
    return;
  }
  if (!alive()) return;
  const page = embedHTML({
    title: html`👥 <span data-no-i18n>${title || app}</span> <small>· 好友共享 · 实时数据</small>`,
    address,
    id: "friendapp-stage",
    stage: friendFrame(address),
  });
  draw($view(), page);
  // The page stays, whatever becomes of the connection to our own machine.
  onReread(() => {});
  pageListen<MessageEvent>(window, "message", ({ data, origin }) => {
    if (origin !== new URL(address).origin || !isRecord(data)) return;
    if (data.type !== "quazel-friendshare-forbidden") return;
    draw(document.getElementById("friendapp-stage")!, refusedHTML(address));
  });
}

const refusedHTML = (address: string): Markup =>
  html`<div class="appui-fail"><b>这个环境不允许内嵌好友的应用</b><p>好友那边没有认下你的访问凭据（分享可能刚被撤销，或当前客户端拦下了内嵌页面的请求）。<br>可以先在新窗口里试试，仍不行请让好友重新分享一次。</p>${openInWindow(address, "ghost")}</div>`;

/**
 * The phone's way: the panel stays as it is. Phones open a window only at the very tap, so it waits for its address. The
 * Android app opens none, and shows the friend's app in a page of the panel.
 */
async function mOpenFriendApp(friend: string, app: string): Promise<void> {
  const opened = host.QuazelLocal ? null : open("", "_blank");
  if (!opened) return mGo(`#/friendapp/${[friend, app].map(encodeURIComponent).join("/")}`);
  // The page there gets no handle on this one.
  opened.opener = null;
  const waits = html`<meta name="viewport" content="width=device-width"><p>${t("正在连接好友的应用…")}</p>`;
  draw(opened.document.body, waits);
  const address = await deed("好友的应用没打开", () => readFriendApp(friend, app, "打不开：没拿到访问地址"));
  if (address) opened.location.replace(address);
  else opened.close();
}

export const on = expose({ mOpenFriendApp });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
