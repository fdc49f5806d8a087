// The owner's own skill card: what their Vozud offers others. The Vozud writes and revises it; the owner hides what shall
// stay between the two of them, and decides whether the card is on the plaza at all.

import { lastWish, once } from "../core/asking";
import { asRead } from "../core/requests/as-read";
import { api, query } from "../core/requests/daemon";
import { deed, hasBecome, holds, type Send } from "../core/requests/deed";
import { askBeforeReload } from "../core/requests/unsaved";
import { fit, optional, type Shaped } from "../core/shape";
import { toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { CAPABILITY_PROFILE, type CapabilityProfile } from "../discover/capability-profile";

const SKILL_CARD = { profile: optional(CAPABILITY_PROFILE), published: false };
export type SkillCard = Shaped<typeof SKILL_CARD>;

/** The parts of the card whose items can be hidden. */
export type CardPart = "services" | "skills" | "contexts";
const PARTS: readonly CardPart[] = ["services", "skills", "contexts"];

type Item = CapabilityProfile[CardPart][number];
export const nameOf = (item: Item): string => ("title" in item ? item.title : item.name);

const namedAs = (part: CardPart, item: Item): string => JSON.stringify([part, nameOf(item)]);
/** Tells items apart by what they say: several may have one name, and a card that is written anew has them at other places. */
export const keyOf = (part: CardPart, item: Item): string => namedAs(part, item) + item.desc;

const entriesOf = (card: CapabilityProfile | undefined) =>
  PARTS.flatMap((part) =>
    (card?.[part] ?? []).map((item: Item) => ({
      part,
      named: namedAs(part, item),
      key: keyOf(part, item),
      hidden: item.hidden,
    })),
  );
type Entry = ReturnType<typeof entriesOf>[number];

/** Whether items are hidden, by their key. */
type Marks = Readonly<Record<string, boolean>>;

const marksOf = (entries: readonly Entry[]): Marks =>
  Object.fromEntries(entries.map(({ key, hidden }) => [key, hidden]));
const markAll = (keys: readonly string[], hidden: boolean): Marks =>
  Object.fromEntries(keys.map((key) => [key, hidden]));

const keysOf = (entries: readonly Entry[]): string[] => entries.map(({ key }) => key);
const hiddenOn = (card: CapabilityProfile | undefined): string[] =>
  keysOf(entriesOf(card).filter(({ hidden }) => hidden));

/** What is to be hidden and isn't there in the same words is hidden by its name. */
function withMarks(card: CapabilityProfile, marks: Marks): CapabilityProfile {
  const there = marksOf(entriesOf(card));
  const reworded = Object.keys(marks).filter((key) => marks[key] && !(key in there));
  const marked = <I extends Item>(part: CardPart, items: readonly I[]) =>
    items.map((item) => {
      const named = namedAs(part, item);
      const isHidden = item.hidden || reworded.some((key) => key.startsWith(named));
      return { ...item, hidden: marks[keyOf(part, item)] ?? isHidden };
    });
  return {
    ...card,
    services: marked("services", card.services),
    skills: marked("skills", card.skills),
    contexts: marked("contexts", card.contexts),
  };
}

/**
 * What begins hidden on a card that takes the place of one with what was there `before`: what was hidden, on the plaza everything
 * that the owner hasn't read yet, and elsewhere what may be something hidden in other words. Which of it may be that is `doubtful`.
 */
function newOn(card: CapabilityProfile, before: readonly Entry[], published: boolean) {
  const now = entriesOf(card);
  const [known, there] = [marksOf(before), marksOf(now)];
  const news = now.filter(({ key }) => !(key in known));
  const gone = before.filter(({ key, hidden }) => hidden && !(key in there));
  /** Those whose name is gone as well. */
  const lost = gone.filter(({ named }) => !news.some((one) => one.named === named));
  const isDoubtful = ({ part, named, key }: Entry) =>
    known[key] ||
    gone.some((one) => one.named === named) ||
    (lost.some((one) => one.part === part) && !before.some((one) => one.named === named));
  const isFresh = (key: string) => known[key] ?? (published || lost.length > 0);
  const fresh = now.filter(({ key, hidden }) => !hidden && isFresh(key));
  return { fresh: keysOf(fresh), doubtful: keysOf(fresh.filter(isDoubtful)) };
}

/** What the Vozud says of itself stands on every card, and can't be hidden. */
const aboutOf = ({ summary, intro, tags }: CapabilityProfile) => ({ summary, intro, tags });

/** All that others read on it, and what is hidden from them. */
export const textOf = (card: CapabilityProfile | undefined): string =>
  card ? JSON.stringify([aboutOf(card), PARTS.map((part) => card[part])]) : "";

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
/** What is hidden because it is new, and which of it may be something that the owner has hidden. */
let unread: ReadonlySet<string> = new Set();
let doubtful: ReadonlySet<string> = new Set();
/** What the Vozud newly says of itself: what it said before stays on the card meanwhile. */
let newAbout: ReturnType<typeof aboutOf> | undefined;
/** It is to take that place. */
let pressedAbout: typeof newAbout;

/** The card as the owner sees it. */
export const shownCard = (): CapabilityProfile | undefined => stored && withMarks(stored, pressed);
export const isStoring = (): boolean => Object.keys(pressed).length > 0 || pressedAbout !== undefined;
askBeforeReload(isStoring);
/** Whether it is certain that nobody else sees the item. */
export const isStored = (key: string): boolean => !(key in pressed);

export const isUnread = (key: string): boolean => unread.has(key);
/** Its owner hasn't hidden it, in whatever words. */
const isOnlyNew = (key: string): boolean => unread.has(key) && !doubtful.has(key);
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

/**
 * Stores the card that `make` gives, if any; whether that went well. One after the other, however slow: a card that arrived late
 * would show others what was hidden since.
 */
function store(...wish: Parameters<typeof storeNow>): Promise<boolean> {
  const mine = last.then(() => storeNow(...wish));
  last = mine.catch(() => {});
  return mine;
}

async function storeNow(
  failed: string,
  make: () => Promise<CapabilityProfile | undefined>,
  at?: (why: string) => boolean,
): Promise<boolean> {
  let card: CapabilityProfile | undefined;
  const done = await deed<unknown>(
    failed,
    async (send) => {
      card = await make();
      return card ? send("/api/a2a/profile", "POST", card) : { profile: stored };
    },
    {
      at,
      look: holds(readSkillCard, ({ profile }) => card !== undefined && textOf(profile) === textOf(card)),
    },
  );
  if (done === undefined) return false;
  outdateReads();
  stored = fit(SKILL_CARD, done).profile;
  return true;
}

/** Hides items from everybody else, or shows them again; the promise ends when it is certain how they stand. */
export function markItems(marks: Marks): Promise<void> {
  pressed = { ...pressed, ...marks };
  storing = storeMarks({ marks: pressed, about: pressedAbout });
  return storing;
}

/** Its owner has read `about`, which the Vozud now says of itself, and of the items those with these keys. */
export function showNew(about: typeof newAbout, keys: readonly string[] = []): Promise<void> {
  pressedAbout = about;
  return markItems(markAll(keys.filter(isStored), false));
}

interface Pressed {
  readonly marks: Marks;
  readonly about: typeof newAbout;
}

const storeMarks = lastWish(async ({ marks, about }: Pressed, isLast) => {
  let isNews = false;
  // Another device, or the Vozud, may have changed the card. It must not get back what was hidden there, nor show others what
  // its owner hasn't read.
  const make = async () => {
    const { profile } = await readSkillCard();
    const there = marksOf(entriesOf(profile));
    isNews = Object.keys(marks).some((key) => !marks[key] && !(key in there));
    return profile && { ...withMarks(profile, marks), ...about };
  };
  const done = await store("保存失败: {message}", make, () => !isLast());
  if (!isLast()) return;
  if (done) {
    unread = new Set([...unread].filter((key) => !(key in marks)));
    if (about) newAbout = undefined;
    if (isNews) toast("这条刚改过，看过再公开");
  } else await loadAgain();
  pressed = {};
  pressedAbout = undefined;
});

interface Written {
  readonly card: CapabilityProfile;
  readonly before: SkillCard;
  /** What its owner has read of the one before. */
  readonly known: readonly Entry[];
  readonly marks: Marks;
}

/**
 * Stores a card that the Vozud has written; whether that went well. What its owner hasn't read is left out of what others see,
 * and so is what `marks` hide.
 */
async function storeWritten(failed: string, write: () => Promise<Written>): Promise<boolean> {
  let news: ReturnType<typeof newOn>;
  let about: typeof newAbout;
  const done = await store(failed, async () => {
    const { card, before, known, marks } = await write();
    const marked = withMarks(card, marks);
    news = newOn(marked, known, before.published);
    const kept = withMarks(marked, markAll(news.fresh, true));
    const old = before.published && before.profile && aboutOf(before.profile);
    if (!old || JSON.stringify(old) === JSON.stringify(aboutOf(card))) return kept;
    about = aboutOf(card);
    return { ...kept, ...old };
  });
  if (!done) return false;
  unread = new Set([...hiddenOn(stored).filter(isUnread), ...news!.fresh]);
  doubtful = new Set([...doubtful, ...news!.doubtful]);
  // A revision leaves what waits for its owner.
  if (about || skillCard.writes === "new") newAbout = about;
  const count = news!.fresh.length + (about ? 1 : 0);
  if (count > 0) toast(t("{count} 条先隐藏着，看过再公开", { count }));
  return true;
}

/** When the connection breaks, the Vozud may still be at it. */
const REVISES_MS = 5000;

/** Has the Vozud change the card; whether it did. */
export async function reviseCard(instruction: string): Promise<boolean> {
  skillCard.writes = "revision";
  await storing;
  // Another device may have put it on the plaza.
  await loadAgain();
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
    await storeWritten("新写的已经公开，没能先隐藏: {message}", async () => {
      return { card, before, known: entriesOf(before.profile), marks: {} };
    });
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
    const known = entriesOf(before.profile).filter(({ key }) => !isOnlyNew(key));
    return { card, before, known, marks: marksOf(known) };
  });
  skillCard.writes = "";
});

/** Of what is hidden because it is new, what can be shown at once, and how much its owner should look at one by one. */
export function hiddenNew() {
  const items = hiddenOn(stored).filter(isUnread);
  const ready = items.filter(isOnlyNew);
  return { ready, careful: items.length - ready.length };
}

/** Puts the card on the plaza as its owner has `seen` it, or takes it off. */
export async function publishCard(published: boolean, seen = ""): Promise<void> {
  const [path, done, failed] = published
    ? ["publish", "已上架到发现广场", "上架失败: {message}"]
    : ["unpublish", "已从发现广场下架", "下架失败: {message}"];
  const work = async (send: Send): Promise<unknown> => {
    // The Vozud, or another device, may have changed it since. Nobody shows others what they haven't read.
    if (published) await asRead(seen, async () => textOf((await readSkillCard()).profile));
    return send(`/api/a2a/profile/${path}`, "POST");
  };
  const look = holds(readSkillCard, (now) => now.published === published);
  if (await deed<unknown>(failed!, work, { sets: "/api/a2a/profile/published", look })) {
    skillCard.published = published;
    toast(done!, "success");
  }
  await loadAgain();
}
