// Two actions that concern the whole panel: stopping everything that runs, and signing out.

import { type Exposed, expose } from "../by-name";
import { fit } from "../shape";
import { stored } from "../stored";
import { toast } from "../toasts/toast";
import { type ApiError, api } from "./daemon";
import { deed, Look } from "./deed";
import { leaveUnasked } from "./signed-out";

/** Stops every agent run, of apps and collectors alike. */
export async function doStop(): Promise<void> {
  const reply = await deed("停止失败: {message}", (send) => send("/api/stop", "POST"), { stops: true });
  if (reply === undefined) return;
  const { stopped } = fit({ stopped: 0 }, reply);
  toast(stopped > 0 ? `⏹ 已停止 ${stopped} 个进行中的运行` : "当前没有进行中的运行");
}

/** This browser as the one that the daemon sends its notices to; nothing where it gets none. */
async function noticesHere(): Promise<PushSubscription | null | undefined> {
  const worker = await navigator.serviceWorker?.getRegistration();
  return worker?.pushManager?.getSubscription();
}

/** Signs the owner out; the daemon then answers the panel's address with the sign-in page. */
export async function doLogout(): Promise<void> {
  const notices = noticesHere().catch(() => null);
  const answered = await deed(
    "退出登录失败: {message}",
    (send) =>
      send("/api/auth/logout", "POST").catch((failure: ApiError) => {
        // Signed out already. Any other refusal leaves the panel open to whoever sits here next.
        if (failure.status !== 401) throw failure;
      }),
    { look: new Look(() => api("/api/health")) },
  );
  if (!answered) return;
  // Whoever sits here next isn't to read them. Nobody waits for that.
  notices.then((subscription) => subscription?.unsubscribe());
  // Nor is an order theirs that nobody has paid yet (billing/recharge.ts).
  stored("qz.recharge", "").clear();
  leaveUnasked();
  location.reload();
}

export const on = expose({ doStop, doLogout });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
