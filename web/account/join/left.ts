// What became of a join whose page the owner has left: it is called off, as "‹ 返回" does, unless that comes too late.

import { fit } from "../../core/shape";
import { ask } from "../request";
import { joinBegun } from "./begun";
import { goesOn, JOIN_STATUS } from "./records";

const LIMIT_MS = 5000;

const CALLED_OFF = "called off";
export const CALLED_OFF_TEXT = "离开了加入页面，这次加入已取消";

/** What became of it, once that is known. "restarts": it is too late, and the daemon comes back with another Vozud. */
export async function callOffLeftJoin(): Promise<"restarts" | "called off" | undefined> {
  const begun = joinBegun.get();
  if (!begun) return undefined;
  const status = fit(JOIN_STATUS, await ask("/api/account/join/status", { ms: LIMIT_MS }));
  if (["done", "restarting"].includes(status.state)) return "restarts";
  if (!goesOn(status)) {
    joinBegun.clear();
    return begun === CALLED_OFF && status.state === "idle" ? CALLED_OFF : undefined;
  }
  // Whether that was in time, the next look tells.
  joinBegun.set(CALLED_OFF);
  await ask("/api/account/join/cancel", { method: "POST", body: {}, ms: LIMIT_MS });
  return undefined;
}
