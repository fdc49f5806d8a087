// Messages on their way outlive their page. Each page keeps its own in the browser's storage, under a name of its own, and
// says so when it closes: the next one takes them over at once. One that crashed can't say anything; it counts as gone once it
// has been silent for some minutes. Until then other pages only show what it may still be sending.

import { every } from "../../core/page";
import { anything, fit, oneOf, optional, type Shaped } from "../../core/shape";
import { keptBefore } from "./kept-before";

/** What is kept of a message. Its files are gone with the page. */
const KEPT = {
  id: "",
  /** The conversation, by the key of its drafts. */
  to: "",
  /** As it is sent, with the quote in front; "" when only files went, or are left. */
  body: "",
  /** What comes back of it. */
  words: "",
  /** Those of its files. */
  names: [""],
  since: 0,
  state: oneOf("refused", "waiting", "leaving", "unsure", "taken", "back"),
  /** The place in the history from which on it can stand; unknown when nothing was read there before. */
  from: optional(0),
  /** Nothing was said there before. */
  isFirst: optional(false),
  /** Why it was refused. */
  why: optional({ kind: "", text: "" }),
  /** It was given up, and may arrive all the same. */
  mayArrive: optional(false),
  /** Its words in the composer that has them back. */
  part: optional({ whole: "", at: 0, text: "" }),
  /** The owner has taken its words out of their composer, or they stay where they were said. */
  stays: optional(false),
  /** Its quote stands above its composer again. */
  isQuoted: optional(false),
  /** What it answers. */
  about: optional(anything<object>()),
};
export type KeptMessage = Shaped<typeof KEPT>;
const FIELDS = Object.keys(KEPT) as (keyof KeptMessage)[];

const PAGE = { at: 0, isLeft: false, messages: [KEPT] };
type Page = Shaped<typeof PAGE>;

const PAGES = "chat.outbox:";
const mine = `${PAGES}${Date.now().toString(36)}${Math.random().toString(36).slice(2)}`;

/** In the background a browser may let a page do something once a minute only. */
const SAYS_SO_MS = 60_000;
const SILENT_MS = 4 * SAYS_SO_MS;

let kept: readonly KeptMessage[] = [];
let isStored = false;
let timer: ReturnType<typeof setTimeout> | undefined;

/** Keeps what this page has on its way, in place of what it had before. What was taken is with the daemon. */
export function keep(all: readonly KeptMessage[], isLeft = false): void {
  const messages = all.filter(({ state }) => state !== "taken");
  kept = messages;
  clearTimeout(timer);
  if (messages.length > 0) timer = setTimeout(sayAgain, SAYS_SO_MS);
  isStored = false;
  try {
    if (messages.length === 0) localStorage.removeItem(mine);
    else {
      const fields = messages.map((message) =>
        Object.fromEntries(FIELDS.map((name) => [name, message[name]])),
      );
      localStorage.setItem(mine, JSON.stringify({ at: Date.now(), isLeft, messages: fields }));
    }
    isStored = messages.length > 0;
  } catch {
    // Full or forbidden storage: they last as long as the page.
  }
}

const isTaken = () => isStored && localStorage.getItem(mine) === null;
let lose = (): void => {};

/** A page that slept may have lost what it had to another one. */
const sayAgain = (): void => (isTaken() ? lose() : keep(kept));

function others(): (Page & { name: string })[] {
  try {
    const names = Object.keys(localStorage).filter((name) => name.startsWith(PAGES) && name !== mine);
    return names.map((name) => ({ ...fit(PAGE, JSON.parse(localStorage.getItem(name) ?? "null")), name }));
  } catch {
    return [];
  }
}

/** After a pause of its own this page can't tell who was silent: the machine may have slept, and every page with it. */
let beatAt = Date.now();
let awakeSince = 0;
function beat(): void {
  const now = Date.now();
  if (now - beatAt > 3 * SAYS_SO_MS) awakeSince = now;
  beatAt = now;
}
every(SAYS_SO_MS, beat);

const isGone = ({ at, isLeft }: Page) => isLeft || Date.now() - Math.max(at, awakeSince) > SILENT_MS;

let elsewhere: KeptMessage[] = [];

/** What pages that are gone had on their way belongs to this one now. */
export function takeOver(): KeptMessage[] {
  beat();
  const pages = others();
  const gone = pages.filter(isGone);
  for (const { name } of gone) localStorage.removeItem(name);
  elsewhere = pages.filter((page) => !gone.includes(page)).flatMap(({ messages }) => messages);
  return gone.flatMap(({ messages }) => messages);
}

/** What another page may still be sending, as of the last `takeOver`: every row of a list asks. */
export const keptElsewhere = (): readonly KeptMessage[] => elsewhere;

/** What was on its way before there was an outbox. Only the first call finds something. */
export const takeOverEarlier = (): KeptMessage[] => fit([KEPT], keptBefore());

/** `changed` hears when another page has changed what it keeps, `lost` when it has taken over what this one had. */
export function followPages(changed: () => void, lost: () => void): void {
  lose = lost;
  addEventListener("storage", ({ key }) => {
    if (key === mine && isTaken()) lost();
    else if (key?.startsWith(PAGES)) changed();
  });
  addEventListener("pagehide", () => !isTaken() && keep(kept, true));
  // The browser may bring a page back that it had put away.
  addEventListener("pageshow", ({ persisted }) => {
    if (persisted) sayAgain();
  });
}
