// What the daemon says to whoever isn't signed in, and what it answers when the Vozud is to come to this device.

import { anything, optional, type Shaped } from "../../core/shape";

export const AUTH_STATUS = {
  authed: false,
  /** Older daemons don't say. */
  default_password: true,
  /** Set while the Vozud runs on another device: signing in here brings it over. */
  frozen: optional(anything()),
  /** The Vozud stays on one device, this one or another. */
  pinned: optional({ here: false }),
  /** What has to end before anybody can sign in. With "upgrade" that is this device's old version. */
  sync: optional({ active: false, kind: "", message: "", percent: optional(0) }),
  /** Why nobody can sign in from outside, and why nobody can on this device any more. */
  remote_login_blocked: "",
  removed: "",
  /** The device that the Vozud stays on can't be reached: "recent", "nobackup" or "ok". */
  cloud_restore: optional({ state: "", name: "", backup_at: "" }),
  /** A passkey was made at this address. */
  biometric: false,
  /** Nothing until the Vozud has been given its name. */
  vozud_name: "",
  version: "",
  center_here: optional(true),
};
export type AuthStatus = Shaped<typeof AUTH_STATUS>;

export const ACTIVATED = {
  /** "connect_center": the Vozud stays where it is, so the owner is to go there. */
  mode: "",
  center: { url: "", name: "" },
  center_session: "",
};
