// The card on which a Vozud says what it can do for others: the owner's own, and those on the plaza.

import { oneOf, type Shaped } from "../core/shape";

export const CAPABILITY_PROFILE = {
  /** What the owner has hidden stays on the card and is shown to nobody else. */
  services: [{ name: "", desc: "", hidden: false }],
  skills: [{ title: "", desc: "", type: oneOf("generic", "private"), tags: [""], hidden: false }],
  /** What it knows that others can't look up. */
  contexts: [{ title: "", desc: "", hidden: false }],
  tags: [""],
  summary: "",
  /** Stands in for an empty summary. */
  intro: "",
  /** Takes on work. */
  accepting: false,
  distill_score: 0,
  friend_count: 0,
  friend_tags: [""],
  fingerprint: "",
  homepage: "",
};
export type CapabilityProfile = Shaped<typeof CAPABILITY_PROFILE>;
