// The owner's own skill card: what their Vozud offers others. The Vozud writes and revises it; the owner hides what shall
// stay between the two of them, and decides whether the card is on the plaza at all.

import { attempt, lastWish, once, whatFailed } from "../core/asking";
import { api } from "../core/daemon";
import { toast } from "../core/feedback";
import { fit, optional, type Shaped } from "../core/shape";
import { CAPABILITY_PROFILE, type CapabilityProfile } from "../discover/capability-profile";

const SKILL_CARD = { profile: optional(CAPABILITY_PROFILE), published: false };
export type SkillCard = Shaped<typeof SKILL_CARD>;

/** The parts of the card whose items can be hidden. */
export type CardPart = "services" | "skills" | "contexts";
const PARTS: readonly CardPart[] = ["services", "skills", "contexts"];

type Item = CapabilityProfile[CardPart][number];
export const nameOf = (item: Item): string => ("title" in item ? item.title : item.name);

/** Whether items are hidden, by their part and name: a card that is written anew has them at other places. */
type Marks = Record<string, boolean>;
const keyOf = (part: CardPart, item: Item) => `${part}/${nameOf(item)}`;

function withMarks(card: CapabilityProfile, marks: Marks): CapabilityProfile {
  const marked = <I extends Item>(part: CardPart, items: readonly I[]) =>
    items.map((item) => ({ ...item, hidden: marks[keyOf(part, item)] ?? item.hidden }));
  return {
    ...card,
    services: marked("services", card.services),
    skills: marked("skills", card.skills),
    contexts: marked("contexts", card.contexts),
  };
}

const hiddenIn = (card: CapabilityProfile): Marks =>
  Object.fromEntries(
    PARTS.flatMap((part) =>
      card[part].filter(({ hidden }) => hidden).map((item) => [keyOf(part, item), true]),
    ),
  );

/** What is known of the card. */
export const skillCard = {
  loaded: false,
  published: false,
  /** The Vozud is writing a new one, or revising it. */
  writes: "" as "" | "new" | "revision",
};
let stored: CapabilityProfile | undefined;
/** What the owner has hidden or shown and the daemon doesn't have yet. */
let pressed: Marks = {};
let storing: Promise<void> = Promise.resolve();

/** The card as the owner sees it. */
export const shownCard = (): CapabilityProfile | undefined => stored && withMarks(stored, pressed);
export const isStoring = (): boolean => Object.keys(pressed).length > 0;
/** Whether it is certain that nobody else sees the item. */
export const isStored = (part: CardPart, name: string): boolean => !Object.hasOwn(pressed, `${part}/${name}`);

export const readSkillCard = async () => fit(SKILL_CARD, await api("/api/a2a/profile"));

let asked = 0;
let told = 0;
/** Reads that are still out don't know of what was stored since. */
const outdateReads = (): void => {
  told = ++asked;
};

export async function loadSkillCard(): Promise<void> {
  const turn = ++asked;
  const { profile, published } = await readSkillCard();
  if (turn < told) return;
  told = turn;
  stored = profile;
  skillCard.published = published;
  skillCard.loaded = true;
}
/** What was known stays when this fails. */
const loadAgain = (): Promise<void> => loadSkillCard().catch(() => {});

async function store(card: CapabilityProfile): Promise<void> {
  const reply = await api("/api/a2a/profile", "POST", card);
  outdateReads();
  stored = fit(SKILL_CARD, reply).profile;
}

/** Hides an item from everybody else, or shows it again; the promise ends when it is certain how it stands. */
export function hideItem(part: CardPart, name: string, hidden: boolean): Promise<void> {
  pressed = { ...pressed, [`${part}/${name}`]: hidden };
  storing = storeMarks(pressed);
  return storing;
}

const storeMarks = lastWish(async (marks: Marks, isLast) => {
  try {
    // Another device, or the Vozud, may have changed the card; it must not get back what was hidden there.
    const { profile } = await readSkillCard();
    if (profile) await store(withMarks(profile, marks));
  } catch (failure) {
    if (!isLast()) return;
    toast(whatFailed("保存失败: {message}", failure), "error");
    await loadAgain();
  }
  if (isLast()) pressed = {};
});

/** Has the Vozud change the card; whether it did. */
export async function reviseCard(instruction: string): Promise<boolean> {
  skillCard.writes = "revision";
  await storing;
  const reply = await attempt("改失败: {message}", () =>
    api("/api/a2a/profile/revise", "POST", { instruction }),
  );
  outdateReads();
  if (reply) stored = fit(CAPABILITY_PROFILE, reply);
  skillCard.writes = "";
  return Boolean(reply);
}

/** Has the Vozud write the card anew. What was hidden stays hidden. */
export const writeCard = once(async () => {
  skillCard.writes = "new";
  await storing;
  await attempt("生成失败: {message}", async () => {
    const draft = fit(CAPABILITY_PROFILE, await api("/api/a2a/profile/draft", "POST"));
    const { profile } = await readSkillCard();
    await store(profile ? withMarks(draft, hiddenIn(profile)) : draft);
  });
  skillCard.writes = "";
});

/** Puts the card on the plaza, or takes it off. */
export async function publishCard(published: boolean): Promise<void> {
  const [path, done, failed] = published
    ? ["publish", "已上架到发现广场", "上架失败: {message}"]
    : ["unpublish", "已从发现广场下架", "下架失败: {message}"];
  const reply = await attempt(failed!, () => api(`/api/a2a/profile/${path}`, "POST"));
  if (reply) {
    skillCard.published = published;
    toast(done!, "success");
  }
  await loadAgain();
}
