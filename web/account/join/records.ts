// How the daemon says it is getting on with fetching the Vozud from another device.

import { optional, type Shaped } from "../../core/shape";
import { SYNC_PROGRESS } from "../records";

export const JOIN_STATUS = {
  /**
   * "waiting", "receiving" and "importing" while it goes on, "done" and "restarting" when it is through; "expired" and
   * "failed" say why in `error`.
   */
  state: "idle",
  from: { name: "" },
  progress: optional(SYNC_PROGRESS),
  /** Older daemons say no more than this of the progress. */
  received_bytes: 0,
  total_bytes: 0,
  error: "",
};
export type JoinStatus = Shaped<typeof JOIN_STATUS>;

/** What has come can't be called off any more. */
export const isThrough = ({ state }: JoinStatus): boolean => ["done", "restarting"].includes(state);

/** It is under way, or the daemon is about to restart with what has come. */
export const goesOn = ({ state }: JoinStatus): boolean => !["idle", "expired", "failed"].includes(state);
