// The owner's own skill card: what their Vozud offers others. The Vozud writes and revises it; the owner hides what shall
// stay between the two of them, and decides whether the card is on the plaza at all.

import { lastWish, once } from "../core/asking";
import { api, query } from "../core/daemon";
import { deed, hasBecome, Look, type Send } from "../core/deed";
import { toast } from "../core/feedback";
import { t } from "../core/labels";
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

const itemsOf = (card: CapabilityProfile) =>
  PARTS.flatMap((part) => card[part].map((item: Item) => [keyOf(part, item), item] as const));

const hiddenOn = (card: CapabilityProfile | undefined): string[] =>
  card ? itemsOf(card).flatMap(([key, { hidden }]) => (hidden ? [key] : [])) : [];

/**
 * What begins hidden on a card that takes the place of `profile`: on the plaza everything that the owner hasn't read yet, and
 * elsewhere what may be something hidden in other words.
 */
function newOn(card: CapabilityProfile, { profile, published }: SkillCard): string[] {
  const before = new Map(profile && itemsOf(profile));
  const items = itemsOf(card);
  const hidden = hiddenOn(profile);
  const isAllThere = hidden.every((key) => items.some(([other]) => other === key));
  if (!published && isAllThere) return [];
  return items.flatMap(([key, { desc }]) =>
    before.get(key)?.desc === desc || hidden.includes(key) ? [] : [key],
  );
}

/** What the Vozud says of itself stands on every card, and can't be hidden. */
const aboutOf = ({ summary, intro, tags }: CapabilityProfile) => ({ summary, intro, tags });

/** All that others read on it, and what is hidden from them. */
const textOf = (card: CapabilityProfile | undefined): string =>
  card ? JSON.stringify([aboutOf(card), itemsOf(card)]) : "";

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
/** What is hidden because it is new. */
let unread: ReadonlySet<string> = new Set();
/** The same for what the Vozud says of itself: what it said before stays on the card meanwhile. */
let newAbout: ReturnType<typeof aboutOf> | undefined;

/** The card as the owner sees it. */
export const shownCard = (): CapabilityProfile | undefined => stored && withMarks(stored, pressed);
export const isStoring = (): boolean => Object.keys(pressed).length > 0;
/** Whether it is certain that nobody else sees the item. */
export const isStored = (part: CardPart, name: string): boolean => !Object.hasOwn(pressed, `${part}/${name}`);

export const isUnread = (part: CardPart, name: string): boolean => unread.has(`${part}/${name}`);
export const unreadAbout = () => newAbout;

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

let last: Promise<unknown> = Promise.resolve();

/** Stores the card that `make` gives, if any; whether that went well. One after the other: each begins with what is there. */
function store(...wish: Parameters<typeof storeNow>): Promise<boolean> {
  const mine = last.then(() => storeNow(...wish));
  last = mine;
  return mine;
}

async function storeNow(
  failed: string,
  make: () => Promise<CapabilityProfile | undefined>,
  at?: (why: string) => boolean,
): Promise<boolean> {
  let card: CapabilityProfile | undefined;
  const send = async (send: Send) => {
    const reply = await send("/api/a2a/profile", "POST", card);
    outdateReads();
    stored = fit(SKILL_CARD, reply).profile;
    return true;
  };
  const done = await deed(
    failed,
    async (how) => {
      card = await make();
      return !card || send(how);
    },
    { at, look: new Look(async (how) => card !== undefined && send(how)) },
  );
  return done === true;
}

const descOn = (card: CapabilityProfile | undefined, key: string): string | undefined =>
  card && itemsOf(card).find(([other]) => other === key)?.[1].desc;

/** What an item said when its owner pressed its eye. */
const readAs = new Map<string, string | undefined>();

/** Hides an item from everybody else, or shows it again; the promise ends when it is certain how it stands. */
export function hideItem(part: CardPart, name: string, hidden: boolean): Promise<void> {
  const key = `${part}/${name}`;
  pressed = { ...pressed, [key]: hidden };
  readAs.set(key, descOn(stored, key));
  unread = new Set([...unread].filter((other) => other !== key));
  storing = storeMarks(pressed);
  return storing;
}

const storeMarks = lastWish(async (marks: Marks, isLast) => {
  let news = 0;
  // Another device, or the Vozud, may have changed the card. It must not get back what was hidden there, nor show others what
  // its owner hasn't read.
  const make = async () => {
    const { profile } = await readSkillCard();
    const all = Object.entries(marks);
    const wished = all.filter(([key, hidden]) => hidden || descOn(profile, key) === readAs.get(key));
    news = all.length - wished.length;
    return profile && withMarks(profile, Object.fromEntries(wished));
  };
  const done = await store("保存失败: {message}", make, () => !isLast());
  if (!isLast()) return;
  if (!done) await loadAgain();
  else if (news > 0) toast("这条刚改过，看过再公开");
  pressed = {};
});

/**
 * Stores a card that the Vozud has written; whether that went well. What its owner hasn't read is left out of what others see,
 * and so is what `hidden` names.
 */
async function storeWritten(
  failed: string,
  write: () => Promise<{ card: CapabilityProfile; before: SkillCard; hidden: readonly string[] }>,
): Promise<boolean> {
  let fresh: string[] = [];
  let about: typeof newAbout;
  const done = await store(failed, async () => {
    const { card, before, hidden } = await write();
    fresh = newOn(card, before);
    const kept = withMarks(card, Object.fromEntries([...hidden, ...fresh].map((key) => [key, true])));
    const old = before.published && before.profile && aboutOf(before.profile);
    if (!old || JSON.stringify(old) === JSON.stringify(aboutOf(card))) return kept;
    about = aboutOf(card);
    return { ...kept, ...old };
  });
  if (!done) return false;
  unread = new Set(fresh);
  newAbout = about;
  const count = fresh.length + (about ? 1 : 0);
  if (count > 0) toast(t("新写的 {count} 条先隐藏着，看过再公开", { count }));
  return true;
}

/** When the connection breaks, the Vozud may still be at it. */
const REVISES_MS = 5000;

/** Has the Vozud change the card; whether it did. */
export async function reviseCard(instruction: string): Promise<boolean> {
  skillCard.writes = "revision";
  await storing;
  const before = { profile: stored, published: skillCard.published };
  const card = await deed(
    "改失败: {message}",
    async (send) => fit(CAPABILITY_PROFILE, await send("/api/a2a/profile/revise", "POST", { instruction })),
    {
      look: hasBecome(
        before.profile,
        async () => {
          await new Promise((over) => setTimeout(over, REVISES_MS));
          return (await readSkillCard()).profile;
        },
        (now, was) => (textOf(now) === textOf(was) ? undefined : now),
      ),
    },
  );
  outdateReads();
  if (card) stored = card;
  // The daemon has stored it as it is, which puts it on the plaza.
  if (card && before.published)
    await storeWritten("保存失败: {message}", async () => ({ card, before, hidden: [] }));
  skillCard.writes = "";
  return Boolean(card);
}

/** Has the Vozud write the card anew. */
export const writeCard = once(async () => {
  skillCard.writes = "new";
  await storing;
  await storeWritten("生成失败: {message}", async () => {
    const card = fit(CAPABILITY_PROFILE, await query("/api/a2a/profile/draft", undefined));
    const before = await readSkillCard();
    return { card, before, hidden: hiddenOn(before.profile) };
  });
  skillCard.writes = "";
});

/** The owner has read what the Vozud now says of itself. */
export async function showAbout(): Promise<void> {
  const about = newAbout;
  const done = await store("保存失败: {message}", async () => {
    const { profile } = await readSkillCard();
    return profile && { ...profile, ...about };
  });
  if (done && newAbout === about) newAbout = undefined;
}

/** Puts the card on the plaza, or takes it off. */
export async function publishCard(published: boolean): Promise<void> {
  const [path, done, failed] = published
    ? ["publish", "已上架到发现广场", "上架失败: {message}"]
    : ["unpublish", "已从发现广场下架", "下架失败: {message}"];
  const seen = textOf(stored);
  const work = async (send: Send): Promise<unknown> => {
    // The Vozud, or another device, may have changed it since. Nobody shows others what they haven't read.
    if (published && textOf((await readSkillCard()).profile) !== seen)
      throw new Error(t("名片刚改过，看过再上架"));
    return send(`/api/a2a/profile/${path}`, "POST");
  };
  if (await deed(failed!, work, { sets: "/api/a2a/profile/published" })) {
    skillCard.published = published;
    toast(done!, "success");
  }
  await loadAgain();
}
