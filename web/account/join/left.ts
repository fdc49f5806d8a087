// What became of a join whose page the owner has left: it is called off, as "‹ 返回" does, unless that comes too late.

import { fit } from "../../core/shape";
import { ask } from "../request";
import { joinBegun } from "./begun";
import { goesOn, JOIN_STATUS } from "./records";

const LIMIT_MS = 5000;

/** True when it can't be called off any more: the daemon is about to restart, with another Vozud. */
export async function callOffLeftJoin(): Promise<boolean> {
  if (!joinBegun.get()) return false;
  const status = fit(JOIN_STATUS, await ask("/api/account/join/status", { ms: LIMIT_MS }));
  if (["done", "restarting"].includes(status.state)) return true;
  // Whether that was in time, the next look tells.
  if (goesOn(status)) await ask("/api/account/join/cancel", { method: "POST", body: {}, ms: LIMIT_MS });
  else joinBegun.clear();
  return false;
}
