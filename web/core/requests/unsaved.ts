// What the owner has typed or chosen and that is nowhere else yet. Nobody has to announce it: a text field counts from its
// first letter, and its words are safe as soon as a request that holds them has arrived at the daemon. A list, a switch or a
// tick counts if it has an id and no `onchange`: then it waits for a button, and goes by what is stored (fields.ts). What acts
// at once has an `onchange`; what only follows on the page goes into `oninput`.
//
// Before a slip closes a layer with such words, layers.ts asks. What is typed on a page stays when the owner goes elsewhere,
// and so do the words of a dialog whose saving fails behind the owner's back: where the same field appears again, it holds
// them and says that they aren't saved yet. Fields that look the same may belong to different things; then the form names
// its own: `data-about="${gid}"`.
//
// Words are `touched` for as long as their field is there. When its layer closes they are `sentOff`, until the request that saves
// them is answered. Refused, or typed on a page that is gone, they are `left` until their field is drawn again.

import { shownAddress } from "../address";
import { element, html } from "../markup";
import { perTab, stored } from "../stored";
import { t } from "../words/labels";
import { contentOf, type Field, fill, isBeingSaved, storedIn } from "./fields";
import { leavesUnasked } from "./signed-out";

const CHOICES = ":is(select, [type=checkbox], [type=radio])[id]:enabled:not([onchange], [hidden])";

/**
 * What only looks for something (`data-passing`) is quickly typed again, and composers keep their drafts by themselves. The
 * current password proves who is there, so it never comes back by itself.
 */
const FIELDS = `:is(${CHOICES}, textarea, input:not([type=search], [type=checkbox], [type=radio], [type=range], [type=color], [type=file])):not([data-draft-key], [data-passing], [autocomplete=current-password])`;

const isChoice = (field: Field) => field.matches("select, [type=checkbox], [type=radio]");
/** Ticks come back as well, but are quickly ticked again: nobody is asked about them. */
const isTick = (field: Field) => field.matches("[type=radio], [type=checkbox]:not(.sw)");

/** A request that only tries what was typed doesn't save it. */
const ONLY_TRIES = /\/trigger-test$/;

interface Touched {
  /** What the field held before its owner typed in it. */
  readonly before: string;
  /** Its words came back, or stand in place of what was saved meanwhile: they say that they aren't saved. */
  readonly isMarked: boolean;
}
/** By surface (a layer, or the page), and by key: a field may be drawn anew at any time. */
const touched = new Map<Element, Map<string, Touched>>();
/** Whether something would be lost that no field shows: with this layer, and with the panel. */
const beforeClosing = new WeakMap<Element, () => boolean>();
const beforeReload = new Set<() => boolean>();

/** What lost its field before it was saved. */
interface Left {
  readonly key: string;
  /** The layer or page of its field. */
  readonly from: Element;
  readonly before: string;
  readonly typed: string;
  /** The element that held them, which may still be there for a moment. */
  readonly in: Field;
  /** What a request holds that saves it. A choice such as "auto" tells nothing, and goes with the words beside it. */
  readonly words: readonly string[];
  /** From before the panel was loaded again: where it stands in its field by now, it has been saved. */
  readonly isOld?: boolean;
  /** It hasn't left, so whatever stands in its field by now comes from elsewhere. */
  readonly isUnsent?: boolean;
}
let left: Left[] = [];
/** Words from layers that have just closed. They come back only if they are sent off and don't arrive. */
let sentOff: Left[] = [];

/** What requests carry that are on their way. */
const underWay = new Set<ReadonlySet<string>>();

const isField = (target: EventTarget | null): target is Field =>
  target instanceof Element && target.matches(FIELDS);
const fieldsOf = (part: Element) => [...part.querySelectorAll<Field>(FIELDS)];

const lineOf = (field: Field) => field.closest(".form-line, .setting-row") ?? field.parentElement;
const surfaceOf = (part: Element) => part.closest("[aria-modal=true], #view");

/** Names a field for good: by what its form is about, or else by its page or the title of its layer. */
function keyOf(field: Field): string {
  const about = field.closest<HTMLElement>("[data-about]")?.dataset.about;
  const surface = surfaceOf(field)!;
  const place = about ?? (surface.id === "view" ? shownAddress() : titleOf(surface) || surface.className);
  return `${place} ${field.id || field.name || field.getAttribute("placeholder")}`;
}

export function titleOf(layer: Element): string {
  // A layer that is closing is out of the document already.
  const title = layer.querySelector(`[id="${layer.getAttribute("aria-labelledby")}"]`);
  return layer.getAttribute("aria-label") || title?.textContent || "";
}

const touchedIn = (field: Field) => touched.get(surfaceOf(field)!)?.get(keyOf(field));

function touch(field: Field, before: string, isMarked = false): void {
  const surface = surfaceOf(field);
  if (!surface) return;
  const known = touched.get(surface) ?? new Map<string, Touched>();
  touched.set(surface, known.set(keyOf(field), { before, isMarked }));
}

function forget(field: Field): void {
  touched.get(surfaceOf(field)!)?.delete(keyOf(field));
  lineOf(field)?.querySelector(":scope > .unsaved")?.remove();
}

// The owner begins to change what stands in the field.
addEventListener(
  "beforeinput",
  ({ target }) => isField(target) && !touchedIn(target) && touch(target, contentOf(target)),
  true,
);
addEventListener(
  "input",
  ({ target }) => {
    if (!isField(target)) return;
    // Choices, and what browsers and their extensions fill in, change without the event above.
    if (!touchedIn(target)) touch(target, storedIn(target));
    if (beforeIn(target) === contentOf(target)) forget(target);
  },
  true,
);

/** What stood in a field that its owner has touched. */
function beforeIn(field: Field): string | undefined {
  const known = touchedIn(field);
  return known && isChoice(field) ? storedIn(field) : known?.before;
}

/** What stands in a layer or a page, or in a part of one, in place of something else. */
function changedIn(part: Element): Left[] {
  const from = surfaceOf(part) ?? part;
  if (!touched.get(from)?.size) return [];
  const changed = fieldsOf(part).filter((field) => ![undefined, contentOf(field)].includes(beforeIn(field)));
  const words = changed.filter((field) => !isChoice(field)).map(contentOf);
  return changed.map((field) => {
    const typed = contentOf(field);
    const goesWith = isChoice(field) ? words : [typed];
    return { key: keyOf(field), from, before: beforeIn(field)!, typed, in: field, words: goesWith };
  });
}

/** Tags and conditions stand in one field, and travel one by one. */
const BETWEEN = [/\n/, /[,，、]/, /[,，、\s]/];
const holds = (texts: ReadonlySet<string>, { words }: Left): boolean =>
  words.some(
    (typed) =>
      texts.has(typed.trim()) ||
      BETWEEN.some((mark) => {
        const parts = typed.split(mark).flatMap((part) => part.trim() || []);
        return parts.length > 1 && parts.every((part) => texts.has(part));
      }),
  );

const isOnItsWay = (word: Left) => isBeingSaved(word.in) || [...underWay].some((texts) => holds(texts, word));
const isAskedAbout = ({ in: field, isOld }: Left) => !isOld && !isTick(field);

/** Whether something would be lost if this layer or page, or this part of one, were gone now. */
export function isUnsaved(part: Element): boolean {
  return (
    left.some(({ from }) => from === part) ||
    changedIn(part).some((word) => isAskedAbout(word) && !isOnItsWay(word)) ||
    beforeClosing.get(part)?.() === true
  );
}

/** The field that had the cursor last, if it takes text: a letter in a list would choose something. */
let cursorIn: WeakRef<HTMLElement> | undefined;
addEventListener("focusin", ({ target }) => {
  const field = target as HTMLElement;
  if (field.matches("textarea, input:not([type=checkbox], [type=radio])")) cursorIn = new WeakRef(field);
});

/** Nothing was lost by a slip, such as a click beside the form: the next letter stands behind the last one. */
export function writeOn(part: Element): void {
  const focused = document.activeElement;
  if (focused !== document.body && focused !== part) return;
  const last = cursorIn?.deref();
  // Words that came back by themselves never had it.
  const field =
    last && part.contains(last) ? last : changedIn(part).findLast((word) => !isChoice(word.in))?.in;
  field?.focus({ preventScroll: true });
}

/** Whether drawing this part anew could lose words, also those on their way: they may not arrive. */
export const isWritten = (part: Element): boolean => changedIn(part).length > 0 || isUnsaved(part);

/** A layer holds more than its fields show, such as people who were picked: `wouldLose` says whether that counts. */
export function askBeforeClosing(layer: Element, wouldLose: () => boolean): void {
  beforeClosing.set(layer, wouldLose);
}

/** A folder keeps something by itself that a reload would lose, for as long as `wouldLose` says so. */
export function askBeforeReload(wouldLose: () => boolean): void {
  beforeReload.add(wouldLose);
}

/** What stands in this part is saved in another form than it was typed in, or given up. */
export function forgetWords(part: Element): void {
  const fields = fieldsOf(part);
  const keys = new Set(fields.map(keyOf));
  // What was refused of a layer before this one waits for the next.
  const isLayer = part.closest("[aria-modal=true]") !== null;
  left = left.filter(({ key, from }) => from !== part && (isLayer || !keys.has(key)));
  for (const field of fields) forget(field);
  beforeClosing.delete(part);
}

/** What stands in this field is saved, and nothing was written in it since. */
export function wordsSaved(field: Element): void {
  left = left.filter((word) => word.in !== field);
  sentOff = sentOff.filter((word) => word.in !== field);
  if (isField(field)) forget(field);
}

/** What was sent from this field isn't saved: if its layer is closed by now, it is there again when that opens. */
export function wordsRefused(field: Element): void {
  keep(sentOff.filter((word) => word.in === field));
  sentOff = sentOff.filter((word) => word.in !== field);
}

/** A layer closes. Its words matter only if they are being sent, or will be in a moment. */
export function forgetLayer(layer: Element): void {
  left = left.filter(({ from }) => from !== layer);
  const words = changedIn(layer);
  touched.delete(layer);
  if (words.length === 0) return;
  sentOff.push(...words);
  setTimeout(async () => {
    await waits;
    sentOff = sentOff.filter((word) => !words.includes(word) || isOnItsWay(word));
  });
}

let waits: Promise<unknown> = Promise.resolve();

/** What a layer has held may leave only then. */
export function wordsWait<T>(until: Promise<T>): Promise<T> {
  waits = Promise.all([waits, until]);
  return until;
}

/** Something else stands in this part for a while; its words are back when their fields are. */
export const setAside = (part: Element): void => keep(changedIn(part));

/** A layer is about to close without its owner's doing, and nobody is asked: its words outlive it. */
export const outlive = (layer: Element): void =>
  keep(changedIn(layer).map((word) => ({ ...word, from: document.body })));

/** Another page begins, or the same one anew; the old one is still drawn. */
export function leavePage(): void {
  const view = document.getElementById("view");
  if (!view) return;
  // Dialogs that stand on the page go with it.
  for (const layer of touched.keys()) if (layer !== view && view.contains(layer)) outlive(layer);
  keep(changedIn(view));
  touched.delete(view);
}

function keep(words: readonly Left[]): void {
  if (words.length === 0) return;
  const others = left.filter(({ key }) => !words.some((word) => word.key === key));
  left = [...others, ...words.map((word) => ({ ...word, isUnsent: !isOnItsWay(word) }))];
  follow();
}

/** Whoever draws a field, it has back what was left for it, and its mark. While there can be neither, this rests. */
const drawing = new MutationObserver(follow);

function follow(): void {
  if (left.length > 0) giveBack();
  drawMarks();
}

function drawMarks(): void {
  for (const field of [...touched.keys()].flatMap(markedIn)) if (!isTick(field)) mark(field);
  if (left.length + touched.size > 0) drawing.observe(document.body, { childList: true, subtree: true });
  else drawing.disconnect();
}

const markedIn = (surface: Element): Field[] =>
  changedIn(surface).flatMap(({ in: field }) => (touchedIn(field)!.isMarked ? field : []));

function giveBack(): void {
  for (const surface of document.querySelectorAll("#view, [aria-modal=true]")) {
    // A form that was begun for something else has words of its own; the others wait for the next one.
    if (surface.id !== "view" && changedIn(surface).length > markedIn(surface).length) continue;
    for (const field of fieldsOf(surface)) {
      // A list may stand where a word was typed: it waits until there is a field again.
      const isIts = ({ key, in: old }: Left) =>
        old !== field && key === keyOf(field) && isChoice(old) === isChoice(field);
      const word = left.find(isIts);
      if (word) fillIn(field, word);
    }
  }
}

function fillIn(field: Field, word: Left): void {
  const { before, typed } = word;
  const standing = contentOf(field);
  // Another device has chosen since.
  const isOver = isChoice(field) && storedIn(field) !== before;
  const isEmptyYet = standing === "" && before !== "" && typed !== "";
  if (isEmptyYet && !isOver) return;
  left = left.filter((other) => other !== word);
  if (isOver) return;
  // The page may have kept them by itself.
  const isHere = standing === typed;
  // Words on their way may have become any other value, such as a limit that is written in another way. A long text stays as it
  // is: then another device has changed it.
  const isOther = word.isUnsent || field instanceof HTMLTextAreaElement;
  if (isHere ? word.isOld : standing !== before && !isOther) return;
  touch(field, isHere ? before : standing, true);
  fill(field, typed);
  // There may be no such choice any more. Never `change`, which could send something.
  if (!isHere && contentOf(field) === typed) field.dispatchEvent(new Event("input", { bubbles: true }));
}

function mark(field: Field): void {
  const line = lineOf(field);
  if (line?.querySelector(".unsaved")) return;
  // Also where what stands around the field isn't translated.
  const says = element(html`<small class="unsaved">${t("还没保存")}</small>`);
  if (line === field.parentElement) field.after(says);
  else line?.append(says);
}

function* textsIn(value: unknown): Generator<string> {
  if (typeof value === "string") yield value.trim();
  else if (typeof value === "number") yield String(value);
  else if (typeof value === "object" && value !== null)
    for (const part of Object.values(value)) yield* textsIn(part);
}

/**
 * A request leaves that may hold such words. The returned function is told whether it has arrived. Where it sets something
 * (`isSet`), a field that holds other words by then says that they aren't saved.
 */
export function wordsLeave(path: string, body: unknown, isSet: boolean): (arrived: boolean) => void {
  if (ONLY_TRIES.test(path) || touched.size + left.length + sentOff.length === 0) return () => {};
  const texts: ReadonlySet<string> = new Set(textsIn(body));
  underWay.add(texts);
  const isIn = (word: Left) => holds(texts, word);
  const typedIn = () =>
    [...touched.keys()].flatMap(changedIn).filter((word) => !isChoice(word.in) && isIn(word));
  const sent = isSet ? typedIn() : [];
  return (arrived) => {
    underWay.delete(texts);
    if (arrived) {
      for (const { in: field, typed } of sent)
        if (field.isConnected && field.value !== typed) touch(field, typed, true);
      for (const word of typedIn()) forget(word.in);
      // Who typed on and then left finds it in place of what was saved.
      left = left
        .filter((word) => !isIn(word))
        .map((word) => ({ ...word, before: sent.find((one) => one.in === word.in)?.typed ?? word.before }));
      drawMarks();
    } else keep(sentOff.filter(isIn));
    sentOff = sentOff.filter((word) => !isIn(word));
    if (document.hidden) fallAsleep();
  };
}

// Closing the tab or reloading it is the one way out that no page sees coming.
addEventListener("beforeunload", (event) => {
  if (leavesUnasked) return;
  const isOpen = [...document.querySelectorAll("[aria-modal=true]")].some(isUnsaved);
  const view = document.getElementById("view");
  const isTyped = view !== null && changedIn(view).some(isAskedAbout);
  const isKept = [...beforeReload].some((has) => has());
  // What was chosen elsewhere is chosen again in a moment.
  const isLeft = left.some((word) => isAskedAbout(word) && !isChoice(word.in));
  if (!isOpen && !isTyped && !isKept && !isLeft && sentOff.length === 0) return;
  event.preventDefault();
  // Older browsers ask only then.
  event.returnValue = true;
});

/** Phones drop a page while its owner is elsewhere, and ask nobody. What was written in several lines outlives that. */
const LONG = { key: "", before: "", typed: "" };
const asleep = stored("qz.unsaved", [LONG], perTab);

function fallAsleep(): void {
  // A panel within the panel shares the storage of its tab.
  if (parent !== window) return;
  const words = [...left, ...sentOff, ...[...touched.keys()].flatMap(changedIn)];
  const long = words.filter(({ in: field }) => field instanceof HTMLTextAreaElement);
  asleep.set(long.map(({ key, before, typed }) => ({ key, before, typed })));
}
document.addEventListener("visibilitychange", fallAsleep);
addEventListener("pagehide", fallAsleep);
if (parent === window) {
  const field = document.createElement("textarea");
  keep(asleep.get().map((word) => ({ ...word, in: field, from: field, words: [word.typed], isOld: true })));
}
