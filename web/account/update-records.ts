// What a look for updates brings, from the daemon or from the phone's app.

import { optional, type Shaped } from "../core/shape";

export const UPDATE = {
  current: "",
  latest: "",
  /** The version to go to on this Vozud's channel; older daemons know only the latest. */
  candidate: optional(""),
  /** "beta" gets versions early. */
  channel: "",
  has_update: false,
  /** How this installation is updated: "desktop", "skill", or by hand. */
  form: "",
  form_label: "",
  /** Takes no updates. */
  dev_build: false,
  desktop: optional({ available: true }),
};
export type UpdateCheckResult = Shaped<typeof UPDATE>;

export const updTarget = ({ candidate, latest }: UpdateCheckResult): string => candidate || latest;
