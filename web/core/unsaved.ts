// Words that the owner has typed and that are nowhere else yet. Nobody has to announce them: a text field counts from
// its first letter, and its words are safe as soon as a request that holds them has arrived at the daemon.
//
// Before a slip closes a layer with such words, layers.ts asks. What is typed on a page stays when the owner goes elsewhere,
// and so do the words of a dialog whose saving fails behind the owner's back: where the same field appears again, it holds
// them and says that they aren't saved yet. Fields that look the same may belong to different things; then the form names
// its own: `data-about="${gid}"`.

import { shownAddress } from "./address";
import { element, html } from "./markup";
import { perTab, stored } from "./stored";

type Field = HTMLInputElement | HTMLTextAreaElement;

/**
 * What only looks for something (`data-passing`) is quickly typed again, and composers keep their drafts by themselves. The
 * current password proves who is there, so it never comes back by itself.
 */
const FIELDS =
  ":is(textarea, input:not([type=search], [type=checkbox], [type=radio], [type=range], [type=color], [type=file])):not([data-draft-key], [data-passing], [autocomplete=current-password])";

/** What is chosen in a form belongs to the words beside it. Switches act at once. */
const CHOICES = "select, [type=radio], [type=checkbox]:not(.sw)";

/** Fewer are quickly ticked again. */
const MANY_TICKS = 3;

/** A request that only tries what was typed doesn't save it. */
const ONLY_TRIES = /\/trigger-test$/;

/** By surface (a layer, or the page): what its fields held before the owner typed in them. */
const touched = new Map<Element, Map<string, string>>();
const choices = new WeakMap<Element, () => boolean>();
const keepers = new Set<() => boolean>();

/** Words that lost their field before they were saved. */
interface Left {
  readonly key: string;
  /** The layer or page of its field. */
  readonly from: Element;
  readonly before: string;
  readonly typed: string;
  /** The element that held them, which may still be there for a moment. */
  readonly in: Field;
  /** What was chosen in the same form, in its order. */
  readonly chosen: readonly (string | boolean)[];
  /** From before the panel was loaded again: where it stands in its field by now, it has been saved. */
  readonly isOld?: boolean;
}
let left: Left[] = [];
/** Words from layers that have just closed. They come back only if they are sent off and don't arrive. */
let sentOff: Left[] = [];

/** What requests carry that are on their way. */
const underWay = new Set<ReadonlySet<string>>();

const isField = (target: EventTarget | null): target is Field =>
  target instanceof Element && target.matches(FIELDS);
const fieldsOf = (part: Element) => [...part.querySelectorAll<Field>(FIELDS)];

type Choice = HTMLSelectElement | HTMLInputElement;
const choicesBeside = ({ form }: Field) => [...(form?.querySelectorAll<Choice>(CHOICES) ?? [])];
const chosenIn = (choice: Choice) => (choice instanceof HTMLSelectElement ? choice.value : choice.checked);

const ticksIn = (part: Element) => [...part.querySelectorAll<HTMLInputElement>("[type=checkbox]:not(.sw)")];

const lineOf = (field: Field) => field.closest(".form-line, .setting-row") ?? field.parentElement;
const surfaceOf = (part: Element) => part.closest("[aria-modal=true], #view");

/** Names a field for good: by what its form is about, or else by its page or the title of its layer. */
function keyOf(field: Field): string {
  const about = field.closest<HTMLElement>("[data-about]")?.dataset.about;
  const surface = surfaceOf(field)!;
  const place = about ?? (surface.id === "view" ? shownAddress() : titleOf(surface) || surface.className);
  return `${place} ${field.id || field.name || field.placeholder}`;
}

export function titleOf(layer: Element): string {
  // A layer that is closing is out of the document already.
  const title = layer.querySelector(`[id="${layer.getAttribute("aria-labelledby")}"]`);
  return layer.getAttribute("aria-label") || title?.textContent || "";
}

/** The owner begins to change what stands in the field. */
function touch(field: Field, before = field.value): void {
  const surface = surfaceOf(field);
  if (!surface) return;
  const known = touched.get(surface) ?? new Map<string, string>();
  touched.set(surface, known);
  if (!known.has(keyOf(field))) known.set(keyOf(field), before);
}
addEventListener("beforeinput", ({ target }) => isField(target) && touch(target), true);

function forget(field: Field): void {
  touched.get(surfaceOf(field)!)?.delete(keyOf(field));
  lineOf(field)?.querySelector(":scope > .unsaved")?.remove();
}
addEventListener(
  "input",
  ({ target }) => {
    const isAsBefore =
      isField(target) && touched.get(surfaceOf(target)!)?.get(keyOf(target)) === target.value;
    if (isAsBefore) forget(target);
  },
  true,
);

/** What stands in a layer or a page, or in a part of one, in place of something else. */
function changedIn(part: Element): Left[] {
  const from = surfaceOf(part) ?? part;
  const known = touched.get(from);
  if (!known?.size) return [];
  return fieldsOf(part).flatMap((field) => {
    const key = keyOf(field);
    const before = known.get(key);
    return before === undefined || before === field.value
      ? []
      : [{ key, from, before, typed: field.value, in: field, chosen: choicesBeside(field).map(chosenIn) }];
  });
}

/** Tags and conditions stand in one field, and travel one by one. */
const BETWEEN = [/\n/, /[,，、]/, /[,，、\s]/];
const holds = (texts: ReadonlySet<string>, { typed }: Left): boolean =>
  texts.has(typed.trim()) ||
  BETWEEN.some((mark) => {
    const parts = typed.split(mark).flatMap((part) => part.trim() || []);
    return parts.length > 1 && parts.every((part) => texts.has(part));
  });

const isOnItsWay = (word: Left) => [...underWay].some((texts) => holds(texts, word));

/** Whether something would be lost if this layer or page, or this part of one, were gone now. */
export function isUnsaved(part: Element): boolean {
  return (
    left.some(({ from }) => from === part) ||
    changedIn(part).some((word) => !isOnItsWay(word)) ||
    choices.get(part)?.() === true ||
    ticksIn(part).filter(({ checked, defaultChecked }) => checked !== defaultChecked).length >= MANY_TICKS
  );
}

/** Whether drawing this part anew could lose words, also those on their way: they may not arrive. */
export const isWritten = (part: Element): boolean => changedIn(part).length > 0 || isUnsaved(part);

/** A layer holds more than its fields show, such as people who were picked: `has` says whether it would be a loss. */
export function keepsChoices(layer: Element, has: () => boolean): void {
  choices.set(layer, has);
}

/** A folder keeps words itself while their field isn't on screen: a reload asks for as long as `has` says so. */
export function keepsWords(has: () => boolean): void {
  keepers.add(has);
}

/** What stands in the fields is saved, or given up. Only for words that reach the daemon in another form. */
export function nothingUnsaved(part: Element): void {
  const fields = fieldsOf(part);
  const keys = new Set(fields.map(keyOf));
  // What was refused of a layer before this one waits for the next.
  const isLayer = part.closest("[aria-modal=true]") !== null;
  left = left.filter(({ key, from }) => from !== part && (isLayer || !keys.has(key)));
  for (const field of fields) forget(field);
  for (const tick of ticksIn(part)) tick.defaultChecked = tick.checked;
  choices.delete(part);
}

/** What stands in this field is saved, and nothing was written in it since. */
export function wordsSaved(field: Element): void {
  left = left.filter((word) => word.in !== field);
  if (isField(field)) forget(field);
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
export const keepWords = (part: Element): void => keep(changedIn(part));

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
  left = [...left.filter(({ key }) => !words.some((word) => word.key === key)), ...words];
  returning.observe(document.body, { childList: true, subtree: true });
  giveBack();
}

/** Looks for the fields of what was left; while nothing is, it rests. */
const returning = new MutationObserver(giveBack);

/** What came back there, rather than from the owner's hands. */
const returned = new WeakSet<Field>();

function giveBack(): void {
  for (const surface of document.querySelectorAll("#view, [aria-modal=true]")) {
    // A form that was begun for something else has words of its own; the others wait for the next one.
    if (surface.id !== "view" && changedIn(surface).some(({ in: field }) => !returned.has(field))) continue;
    for (const field of fieldsOf(surface)) {
      const word = left.find(({ key, in: old }) => old !== field && key === keyOf(field));
      if (word) fillIn(field, word);
    }
  }
  if (left.length === 0) returning.disconnect();
}

function fillIn(field: Field, word: Left): void {
  const { before, typed } = word;
  const isEmptyYet = field.value === "" && before !== "" && typed !== "";
  if (isEmptyYet) return;
  left = left.filter((other) => other !== word);
  // The page may have kept them by itself.
  const isHere = field.value === typed;
  // Any other value is what has become of them, such as a limit that is written in another way. Unless it was sent before them,
  // or is a long text, which another device has changed.
  const isOther =
    field instanceof HTMLTextAreaElement || [...underWay].some((texts) => texts.has(field.value.trim()));
  if (isHere ? word.isOld : field.value !== before && !isOther) return;
  touch(field, isHere ? before : field.value);
  returned.add(field);
  if (!isHere) {
    field.value = typed;
    field.dispatchEvent(new Event("input", { bubbles: true }));
    choose(choicesBeside(field), word.chosen);
  }
  mark(field);
}

function mark(field: Field): void {
  const line = lineOf(field);
  if (line?.querySelector(":scope > .unsaved")) return;
  const says = element(html`<small class="unsaved">还没保存</small>`);
  if (line === field.parentElement) field.after(says);
  else line?.append(says);
}

function choose(choices: readonly Choice[], chosen: Left["chosen"]): void {
  if (choices.length !== chosen.length) return;
  for (const [i, choice] of choices.entries()) {
    const before = chosenIn(choice);
    const wanted = chosen[i]!;
    if (before === wanted) continue;
    if (typeof wanted === "boolean") (choice as HTMLInputElement).checked = wanted;
    else choice.value = wanted;
    // There may be no such choice any more.
    if (chosenIn(choice) === wanted) choice.dispatchEvent(new Event("change", { bubbles: true }));
    else choice.value = String(before);
  }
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
  const sent = isSet ? [...touched.keys()].flatMap(changedIn).filter(isIn) : [];
  return (arrived) => {
    underWay.delete(texts);
    if (arrived) {
      for (const { in: field, typed } of sent.filter(
        ({ in: { isConnected, value }, typed }) => isConnected && value !== typed,
      )) {
        forget(field);
        touch(field, typed);
        mark(field);
      }
      for (const surface of touched.keys())
        for (const word of changedIn(surface).filter(isIn)) forget(word.in);
      // Who typed on and then left finds it in place of what was saved.
      left = left
        .filter((word) => !isIn(word))
        .map((word) => ({ ...word, before: sent.find((one) => one.in === word.in)?.typed ?? word.before }));
    } else keep(sentOff.filter(isIn));
    sentOff = sentOff.filter((word) => !isIn(word));
  };
}

// Closing the tab or reloading it is the one way out that no page sees coming.
addEventListener("beforeunload", (event) => {
  const isOpen = [...document.querySelectorAll("[aria-modal=true]")].some(isUnsaved);
  const view = document.getElementById("view");
  const isTyped = view !== null && changedIn(view).length > 0;
  const isKept = [...keepers].some((has) => has());
  const isLeft = left.some(({ isOld }) => !isOld);
  if (!isOpen && !isTyped && !isKept && !isLeft && sentOff.length === 0) return;
  event.preventDefault();
  // Older browsers ask only then.
  event.returnValue = true;
});

/** Phones drop a page while its owner is elsewhere, and ask nobody. What was written in several lines outlives that. */
const LONG = { key: "", before: "", typed: "" };
const asleep = stored("qz.unsaved", [LONG], perTab);

function fallAsleep(): void {
  const words = [...left, ...sentOff, ...[...touched.keys()].flatMap(changedIn)];
  const long = words.filter(({ in: field }) => field instanceof HTMLTextAreaElement);
  asleep.set(long.map(({ key, before, typed }) => ({ key, before, typed })));
}
// A panel within the panel shares the storage of its tab.
if (parent === window) {
  document.addEventListener("visibilitychange", fallAsleep);
  addEventListener("pagehide", fallAsleep);
  const field = document.createElement("textarea");
  keep(asleep.get().map((word) => ({ ...word, in: field, from: field, chosen: [], isOld: true })));
}
