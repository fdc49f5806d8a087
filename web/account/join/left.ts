// What became of a join whose page the owner has left: it is called off, as "‹ 返回" does, unless that comes too late.

import { fit } from "../../core/shape";
import { ask } from "../request";
import { joinBegun } from "./begun";
import { goesOn, isThrough, JOIN_STATUS } from "./records";

const LIMIT_MS = 5000;

export const CALLED_OFF_TEXT = "离开了加入页面，这次加入已取消";

const look = async () => fit(JOIN_STATUS, await ask("/api/account/join/status", { ms: LIMIT_MS }));

/** What became of it, once that is known. "restarts": it is too late, and the daemon comes back with another Vozud. */
export async function callOffLeftJoin(): Promise<"restarts" | "called off" | undefined> {
  if (!joinBegun.get()) return undefined;
  let status = await look();
  let isHeard = false;
  if (goesOn(status) && !isThrough(status)) {
    const cancelled = ask("/api/account/join/cancel", { method: "POST", body: {}, ms: LIMIT_MS });
    isHeard = await cancelled.then(
      () => true,
      () => false,
    );
    // It may have come too late all the same, and after a restart nothing tells any more.
    status = await look();
  }
  if (isThrough(status)) return "restarts";
  // Another look may have been through with it before.
  if (goesOn(status) || !joinBegun.get()) return undefined;
  joinBegun.clear();
  return isHeard && status.state === "idle" ? "called off" : undefined;
}
