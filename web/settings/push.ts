// Lets the Vozud reach this phone while the panel is closed: the browser subscribes to the daemon's notices.

import { type Exposed, expose } from "../core/by-name";
import { bytesOf } from "../core/device/base64url";
import { html } from "../core/markup";
import { api } from "../core/requests/daemon";
import { deed } from "../core/requests/deed";
import { fit } from "../core/shape";
import { uiAlertModal } from "../core/surfaces/dialogs";
import { toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";

const isApple = () => /iPhone|iPad|iPod/.test(navigator.userAgent);
const isOnHomeScreen = () =>
  (navigator as { standalone?: boolean }).standalone === true ||
  matchMedia("(display-mode: standalone)").matches;

let isOn = false;

/** What the row says about itself. */
export const pushSub = (): string => (isOn ? "已开启 · 分身有事会推到这台手机" : "");

function say(on: boolean): void {
  isOn = on;
  const sub = document.getElementById("m-push-sub");
  if (sub) sub.textContent = pushSub();
}

/** A phone that was subscribed on an earlier day says so. */
export async function pushRead(): Promise<void> {
  if (!("serviceWorker" in navigator && "PushManager" in window && "Notification" in window)) return;
  const worker = await navigator.serviceWorker.getRegistration();
  const subscription = await worker?.pushManager.getSubscription().catch(() => null);
  say(Notification.permission === "granted" && !!subscription);
}

/** Subscribes, or says why the browser can't: on most phones in China its push service is out of reach. */
const subscribe = (to: PushManager, applicationServerKey: BufferSource): Promise<PushSubscription> =>
  to.subscribe({ userVisibleOnly: true, applicationServerKey }).catch(({ name, message }: Error) => {
    // Some browsers call this an AbortError, too.
    if (name === "NotAllowedError" || /permission/i.test(message))
      throw new Error(t("没有授权通知，无法推送"));
    throw new Error(name === "AbortError" ? t("这个浏览器连不上它的推送服务") : message);
  });

async function mEnablePush(): Promise<void> {
  if (isApple() && !isOnHomeScreen()) {
    await uiAlertModal({
      title: "先添加到主屏幕",
      body: html`<p>iPhone 上要先把澄枢「添加到主屏幕」：</p><br><p>① Safari 底部「分享」→「添加到主屏幕」</p><p>② 从桌面的澄枢图标打开</p><p>③ 再来「我的 → 开启推送通知」</p><br><p>（iOS 不允许在普通 Safari 网页里开推送）</p>`,
    });
    return;
  }
  if (!("serviceWorker" in navigator) || !("PushManager" in window)) {
    return toast("这个浏览器不支持推送通知", "error");
  }
  if ((await Notification.requestPermission()) !== "granted") return toast("没有授权通知，无法推送", "error");
  let made: PushSubscription | undefined;
  const done = await deed(
    "开启失败：{message}",
    async (send) => {
      const { pushManager } = await navigator.serviceWorker.ready;
      const { key } = fit({ key: "" }, await api("/api/push/key"));
      const known = await pushManager.getSubscription();
      made ??= known ? undefined : await subscribe(pushManager, bytesOf(key));
      await send("/api/push/subscribe", "POST", (known ?? made)!.toJSON());
    },
    { at: sayWhyNot },
  );
  if (done) {
    say(true);
    toast("推送已开启！分身有事时会推到这台手机。", "success");
  }
  // The browser would go on saying that it is subscribed.
  else await made?.unsubscribe();
}

function sayWhyNot(why: string): boolean {
  const hint = html`<p>（iOS 需先把页面「添加到主屏幕」再开）</p>`;
  uiAlertModal({ title: "开启失败", body: html`<p>${why}</p>${hint}` });
  return true;
}

export const on = expose({ mEnablePush });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
