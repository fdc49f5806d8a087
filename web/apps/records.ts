// What the daemon says about the apps that the Vozud has built or the owner has installed, as the lists show them.

import { anything, dict, oneOf, optional, type Shaped } from "../core/shape";

const APP_LIST_ITEM = {
  /** Its key in every address, in `/api/apps/…` and in the owner's preferences. */
  name: "",
  /** What people read; `name` stands in for it. */
  display_name: "",
  description: "",
  /** The address of its own picture. */
  logo: "",
  /** It has an interface page of its own. */
  has_ui: false,
  runs: 0,
  last_run: "",
  last_status: "",
  last_error: "",
  /** The owner has stopped its automatic runs. */
  paused: false,
  /** The other device of the Vozud that runs it. */
  paused_on: "",
  added_at: "",
  /** Installed from the market; otherwise the owner's Vozud has built it. */
  from_market: false,
  pinned: false,
  /** Its place among the pinned apps, the smallest first. */
  order: 0,
  is_new: false,
  /** Anything but "ready": its data is still arriving from another device. */
  sync_state: oneOf("ready", "pending", "receiving"),
};
export type AppListItem = Shaped<typeof APP_LIST_ITEM>;

export const OVERVIEW = { version: "", apps: [APP_LIST_ITEM], collectors: [anything()] };
export type OverviewData = Shaped<typeof OVERVIEW>;

/** How the owner wants to see the list. The daemon keeps it, so that every browser shows the same. */
export const APPS_VIEW = {
  sort: "recent_run",
  layout: oneOf("grid", "list"),
  status: "",
  source: "",
  tags: [""],
};
export type AppsView = Shaped<typeof APPS_VIEW>;

export const APPS_UI = { view: APPS_VIEW, apps: dict({ tags: [""] }), tags: [""] };
export type AppsUiState = Shaped<typeof APPS_UI>;

/** What an app has used in the last 7 days. */
export const APPS_USAGE = { apps: dict({ tokens: 0, cost_cny: 0 }) };
export type AppUsage = Shaped<typeof APPS_USAGE>["apps"][string];

/** A finished app that the daemon offers with everything it needs. */
export const RECOMMENDED_APP = {
  name: "",
  display_name: "",
  description: "",
  author_name: "",
  version: "",
  /** The data sources that come with it. */
  brings: [{ id: "", display_name: "" }],
  installed: false,
  /** Its entry on the market; none when the daemon itself has the package. */
  market_id: "",
};
export type RecommendedApp = Shaped<typeof RECOMMENDED_APP>;

/** What came of an install, from the market or not. An answer whose `ok` is false is a refusal. */
export const INSTALL_REPLY = {
  ok: false,
  error: "",
  unsupported_os: false,
  unsupported_note: "",
  /** "local_modified": an update would overwrite what was changed on this machine. */
  needs_confirm: "",
  name: "",
  receipt: { collectors_installed: [""] },
  missing: { collectors: [""] },
  skills_installed: [""],
  /** Why, by the name of the skill. */
  skills_failed: dict(anything()),
  python_deps: [{ package: "", skill: "", ok: false, note: optional("") }],
};
export type InstallReply = Shaped<typeof INSTALL_REPLY>;
