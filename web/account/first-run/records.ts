// What the daemon answers while the first run is open.

import { oneOf, type Shaped } from "../../core/shape";

const CARD = {
  id: "",
  name: "",
  say: "",
  /** `reading`: connected, and the first batch is on its way. */
  state: oneOf("unconnected", "reading", "ready", "need"),
  count: 0,
  /** What the owner must do. */
  need: "",
  /** The address of a picture. */
  icon: "",
};
export type WizardCard = Shaped<typeof CARD>;

const DEVICE_CARD = {
  ...CARD,
  /** Chosen from the start. */
  checked: false,
  /** The names that Android has for them. */
  permissions: [""],
  /** The app itself keeps its state: where the phone is. */
  app_state: false,
  collector: "",
  /** "connector" for what connects the way accounts do. */
  action: "",
  /** The page of the system's settings that lets the Vozud read it. */
  fix: "",
};
export type DeviceCard = Shaped<typeof DEVICE_CARD>;

export const ONBOARDING_SOURCES = {
  /** The daemon runs on this phone. */
  android: false,
  phone: [DEVICE_CARD],
  local: [DEVICE_CARD],
  account: [CARD],
  /** What a computer would add. */
  pc: [""],
};
export type OnboardingSources = Shaped<typeof ONBOARDING_SOURCES>;

export const RECOGNIZE_STATUS = {
  state: oneOf("idle", "running", "done", "failed"),
  elapsed_sec: 0,
  /** The Vozud's last word on it. */
  say: "",
  error: "",
  /** It will happen later, in the background. */
  engine_off: false,
};
export type RecognizeStatus = Shaped<typeof RECOGNIZE_STATUS>;

/** Facts straight from the sources. */
export const IMPRESSIONS = { items: [{ card: "", text: "" }] };
export type Impressions = Shaped<typeof IMPRESSIONS>;

/** What the Vozud has made of them. */
export const RECOGNISED = {
  items: [{ id: "", card: "", collector: "", source: "", quote: "", summary: "", title: "" }],
};
export type Recognised = Shaped<typeof RECOGNISED>;
