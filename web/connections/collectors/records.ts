// What the daemon answers about collectors: the jobs that each bring one source into a lake of events.

import { oneOf, optional, type Shaped } from "../../core/shape";

/** On which of the Vozud's devices a collector runs. */
const PLACEMENT = {
  /** `center` follows the device that is the centre, whichever that is. */
  kind: oneOf("device", "center", "node"),
  device: "",
  label: "",
  /** It runs on the device that this page is looked at on. */
  here: optional(true),
  /** The daemon that has answered runs it. Older ones don't say so. */
  on_server: optional(true),
  /** It still has to catch up there. */
  held: false,
};
export type Placement = Shaped<typeof PLACEMENT>;

const COLLECTOR_ITEM = {
  id: "",
  display_name: "",
  mode: "",
  refresh_interval: "",
  /** How many apps read its lake. */
  subscribers: 0,
  armed: true,
  /** How often it has run. */
  refreshes: 0,
  /** It ran on another device, whose data is here. */
  remote_seen: false,
  last_ok: false,
  last_refresh: "",
  /** Where it runs, as older daemons say it; nothing for this machine. */
  node: "",
  placement: optional(PLACEMENT),
  /** The connection that can do its work. */
  replace_with: optional({ connection: "", template: "" }),
};
export type CollectorItem = Shaped<typeof COLLECTOR_ITEM>;

/** The part of the overview that is about collectors, and what the apps that read them are called. */
export const COLLECTORS = { collectors: [COLLECTOR_ITEM], apps: [{ name: "", display_name: "" }] };

const REFRESH_ENTRY = {
  ok: false,
  time: "",
  error: "",
  /** What came back, and how much of it was news. */
  records: 0,
  events: 0,
  millis: 0,
  added: optional(0),
  note: "",
};
export type RefreshEntry = Shaped<typeof REFRESH_ENTRY>;

const COVERAGE = {
  /** A `live` one reaches the present and grows with it. */
  intervals: [{ start: "", end: "", live: false }],
  oldest_seen: "",
};

const SUBSCRIBERS = [{ name: "", last_seq: optional(0) }];
export type Subscribers = Shaped<typeof SUBSCRIBERS>;

export const COLLECTOR_DETAIL = {
  config: {
    display_name: "",
    armed: true,
    mode: "",
    refresh_interval: "",
    retention: "",
    node: "",
    /** What it is told to fetch. */
    prompt: "",
  },
  lake: { events: 0, max_seq: 0, last_observed: "" },
  /** The newest first. */
  history: [REFRESH_ENTRY],
  subscribers: SUBSCRIBERS,
  coverage: COVERAGE,
  placement: optional(PLACEMENT),
  owner_options: [{ value: "", label: "" }],
  collecting: false,
  collecting_since: "",
  /** `des` fills in a period of the past, `inc` goes on from where it was. */
  collecting_kind: "",
};
export type CollectorDetail = Shaped<typeof COLLECTOR_DETAIL>;

export const COLLECTED = { stopped: false, new_events: 0 };
export const RESET = { refresh_error: "", refresh_started: false, new_events: 0 };
