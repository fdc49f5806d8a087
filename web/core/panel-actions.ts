// Two actions that concern the whole panel: stopping everything that runs, and signing out.

import { attempt } from "./asking";
import { type Exposed, expose } from "./by-name";
import { ApiError, api } from "./daemon";
import { messageOf, toast } from "./feedback";
import { fit } from "./shape";

/** Stops every agent run, of apps and collectors alike. */
export async function doStop(): Promise<void> {
  const reply = await attempt("停止失败: {message}", () => api("/api/stop", "POST"));
  if (reply === undefined) return;
  const { stopped } = fit({ stopped: 0 }, reply);
  toast(stopped > 0 ? `⏹ 已停止 ${stopped} 个进行中的运行` : "当前没有进行中的运行");
}

/** Signs the owner out; the daemon then answers the panel's address with the sign-in page. */
export async function doLogout(): Promise<void> {
  try {
    await api("/api/auth/logout", "POST");
  } catch (failure) {
    if (neverArrived(failure)) {
      toast(`退出登录失败: ${messageOf(failure)}`, "error");
      return;
    }
    // Any answer will do: after reloading, the owner sees whether they are signed out.
  }
  location.reload();
}

function neverArrived(failure: unknown): boolean {
  return failure instanceof ApiError ? failure.tunnelOffline === true : failure instanceof TypeError;
}

export const on = expose({ doStop, doLogout });
declare module "./by-name" {
  interface Named extends Exposed<typeof on> {}
}
