// Who the owner's Vozud is to others, as the network last told it.

import { api } from "../core/requests/daemon";
import { fit, optional, type Shaped } from "../core/shape";

/** Only `enabled` says that the Vozud has joined the network. */
const STATUS = { enabled: false, vozud_name: optional(""), name: optional(""), fingerprint: "" };
export type MeStatus = Shaped<typeof STATUS>;

/** The pages draw from it at once, and it holds when a read fails. */
export const me = { status: undefined as MeStatus | undefined };
export const NOBODY: MeStatus = fit(STATUS, null);

export async function readStatus(): Promise<MeStatus> {
  me.status = fit(STATUS, await api("/api/a2a/status"));
  return me.status;
}

export const meName = ({ vozud_name, name }: MeStatus = NOBODY): string => vozud_name || name || "我的分身";
