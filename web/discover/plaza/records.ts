// What the directory says of other Vozuds, and the cards that the plaza makes of it. Their owners wrote all of it.

import { isWebAddress } from "../../core/address";
import { fit, type Shaped } from "../../core/shape";
import { t } from "../../core/words/labels";
import { CAPABILITY_PROFILE, type CapabilityProfile } from "../capability-profile";

const DIRECTORY = { entries: [{ card: { name: "" }, profile: CAPABILITY_PROFILE }] };
export type Directory = Shaped<typeof DIRECTORY>;

export interface PlazaCard extends CapabilityProfile {
  readonly id: string;
  readonly name: string;
  /** Which of the five grounds its letter stands on. */
  readonly ground: number;
  /** Skills that no other Vozud has. */
  readonly own: CapabilityProfile["skills"];
  readonly skillTags: readonly string[];
}

const GROUNDS = 5;

export function cardsOf(reply: unknown): PlazaCard[] {
  return fit(DIRECTORY, reply).entries.map(({ card, profile }, i) => ({
    ...profile,
    id: profile.fingerprint || `hit-${i}`,
    name: card.name || t("分身"),
    ground: i % GROUNDS,
    summary: profile.summary || profile.intro,
    own: profile.skills.filter(({ type }) => type === "private"),
    skillTags: [...new Set(profile.skills.flatMap(({ tags }) => tags))],
    homepage: isWebAddress(profile.homepage) ? profile.homepage : "",
  }));
}

export const plaza = {
  /** What the owner looks for. Both last as long as the panel is open. */
  tag: "全部",
  search: "",
  /** None until the directory has answered. */
  cards: undefined as readonly PlazaCard[] | undefined,
};

export const cardOf = (id: string): PlazaCard | undefined => plaza.cards?.find((card) => card.id === id);

/** "9f3a·07c1", as much of a fingerprint as one compares. */
export const shortPrint = ({ fingerprint }: PlazaCard): string =>
  fingerprint ? `${fingerprint.slice(0, 4)}·${fingerprint.slice(4, 8)}` : "—";
