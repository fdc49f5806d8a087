// Calling somebody in a group by "@" and their name: a list opens while the word is typed, from the members at hand and, a
// moment later, from all of them. What is sent is plain text; every Vozud looks for its own name. This device remembers whom
// the owner calls most.

import { inOneLine } from "../chat/composer/quotes";
import { a2aOpenConv } from "../chat/pages/desktop";
import { on as contacts } from "../chat/people/contact-actions";
import { chat } from "../chat/state";
import { type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { drawRows } from "../core/drawing/keyed";
import { endWord, isComposing } from "../core/input/typing";
import { isPhonePage } from "../core/layout";
import { element, html } from "../core/markup";
import { api } from "../core/requests/daemon";
import { dict, fit } from "../core/shape";
import { stored } from "../core/stored";
import { openMenu } from "../core/surfaces/menu";
import { openPopover, type Popover } from "../core/surfaces/popover";
import { t } from "../core/words/labels";
import { groupNameSaid, groupShortFp } from "./names";
import type { GroupView } from "./records";
import type { GroupMember } from "./settings/records";

interface MentionCandidate {
  /** What stands after "@". */
  readonly name: string;
  /** Whose agent it is. */
  readonly owner: string;
  readonly fp: string;
  /** The owner's own name for them, when that is another one. */
  readonly note: string;
}

const person = ({ fp, name, card_name }: GroupMember): MentionCandidate => ({
  name: card_name || name || groupShortFp(fp),
  owner: "",
  fp,
  note: card_name && name !== card_name ? name : "",
});

function candidatesOf(member: GroupMember): MentionCandidate[] {
  const who = person(member);
  return [who, ...member.agents.map((name) => ({ name, owner: who.name, fp: member.fp, note: "" }))];
}

const ALL: MentionCandidate = { name: "all", owner: "", fp: "", note: t("所有人") };

const poolOf = ({ member_list, local }: GroupView): MentionCandidate[] => [
  ...member_list.flatMap(candidatesOf),
  ...local.agents.map((name) => ({ name, owner: "我", fp: "", note: "" })),
  ALL,
];

const identity = ({ name, owner, fp }: MentionCandidate): string =>
  JSON.stringify([name.toLowerCase(), owner.toLowerCase(), fp]);

const MOST_NAMES = 200;
const counts = stored("qz.grp.atfreq", dict({ n: 0, t: 0 }));

function countMention(name: string): void {
  if (!name || name === "all") return;
  const all = { ...counts.get(), [name]: { n: (counts.get()[name]?.n ?? 0) + 1, t: Date.now() } };
  const newest = Object.entries(all).sort(([, a], [, b]) => b.t - a.t);
  counts.set(Object.fromEntries(newest.slice(0, MOST_NAMES)));
}

/** What the daemon found for a word in a group. */
let found = { key: "", list: [] as readonly MentionCandidate[] };

/** The word that is being typed, in the composer that has the focus. */
interface Word {
  readonly input: HTMLTextAreaElement;
  readonly view: GroupView;
  readonly start: number;
  readonly query: string;
}
let word: Word | null = null;
let chosen = 0;
let list: Popover | undefined;

const keyOf = ({ view, query }: Pick<Word, "view" | "query">): string => `${view.gid}|${query.toLowerCase()}`;

const MOST_ROWS = 8;

/**
 * Agents first, then those whom the owner calls most, the others as they stand in the group, and everybody at last. Whom only
 * the daemon has found stands above them all: the list grows upwards, and nobody moves away from under a finger.
 */
function matches(): MentionCandidate[] {
  if (!word) return [];
  const query = word.query.toLowerCase();
  const seen = new Set<string>();
  const isFitting = (one: MentionCandidate) => {
    const fits = [one.name, one.note].filter(Boolean).some((text) => text.toLowerCase().startsWith(query));
    if (!one.name || !fits || seen.has(identity(one))) return false;
    seen.add(identity(one));
    return true;
  };
  const atHand = poolOf(word.view).filter(isFitting);
  if (!query) return inOrder(atHand);
  const later = found.key === keyOf(word) ? found.list.filter(isFitting) : [];
  const room = Math.max(0, MOST_ROWS - atHand.length);
  return [...inOrder(later.slice(0, room)), ...inOrder(atHand.slice(0, MOST_ROWS))];
}

function inOrder(candidates: MentionCandidate[]): MentionCandidate[] {
  const used = counts.get();
  const rank = ({ name, owner }: MentionCandidate) =>
    owner ? 0 : name === "all" ? 3 : Object.hasOwn(used, name) ? 1 : 2;
  const often = (name: string) => (Object.hasOwn(used, name) ? used[name]! : { n: 0, t: 0 });
  return candidates.sort((a, b) => {
    const order = rank(a) - rank(b);
    if (order !== 0 || rank(a) !== 1) return order;
    return often(b.name).n - often(a.name).n || often(b.name).t - often(a.name).t;
  });
}

const GAP = 6;
const EDGE = 8;
const TALLEST_PX = 264;

function show(): void {
  const rows = matches();
  if (!word || rows.length === 0) return hide();
  chosen = Math.min(chosen, rows.length - 1);
  const surface = list && !list.signal.aborted ? document.getElementById("grp-mentionpop") : null;
  const host = surface ?? openList(word.input);
  const fromEnd = host.scrollHeight - host.scrollTop;
  drawRows(
    host,
    rows.map(({ name, owner, fp, note }, i) => ({
      key: identity({ name, owner, fp, note }),
      markup: html`<div class="grp-mi ${i === chosen && "on"}" id="grp-mi-${i}" role="option" aria-selected="${String(i === chosen)}" data-name="${name}">${icon(owner ? "bot" : "user")}<b data-no-i18n>@${name}</b><span data-no-i18n>${note}</span>${!!owner && html`<span>${owner === "我" ? "我的 Agent" : `${owner}的 Agent`}</span>`}${!owner && !!fp && html`<code data-no-i18n>${groupShortFp(fp)}</code>`}</div>`,
    })),
  );
  const { left, top } = word.input.getBoundingClientRect();
  // Above the phone's keyboard there may be less room.
  host.style.maxHeight = `min(${TALLEST_PX}px, ${top - GAP - EDGE}px - var(--hidden-above, 0px))`;
  host.style.left = `${Math.max(EDGE, Math.min(left, innerWidth - host.offsetWidth - EDGE))}px`;
  host.style.bottom = `${innerHeight - top + GAP}px`;
  host.scrollTop = host.scrollHeight - fromEnd;
  host.children[chosen]?.scrollIntoView({ block: "nearest" });
  word.input.setAttribute("aria-activedescendant", `grp-mi-${chosen}`);
}

function openList(input: HTMLTextAreaElement): HTMLElement {
  const surface = element(html`<div id="grp-mentionpop" role="listbox" aria-label="点名"></div>`);
  // A press must not take the focus, or the phone's keyboard would go; a finger may still scroll the list.
  surface.addEventListener("mousedown", (event) => event.preventDefault());
  surface.addEventListener("click", ({ target }) => {
    const name = (target as Element).closest<HTMLElement>("[data-name]")?.dataset.name;
    if (name) pick(name);
  });
  list = openPopover(surface, undefined, input);
  input.setAttribute("aria-controls", surface.id);
  list.signal.addEventListener("abort", () => {
    input.removeAttribute("aria-controls");
    input.removeAttribute("aria-activedescendant");
  });
  return surface;
}

function hide(): void {
  list?.close();
  list = undefined;
}

function close(): void {
  word = null;
  hide();
}

const ASKS_AFTER_MS = 200;
let asks: ReturnType<typeof setTimeout> | undefined;

/** Looks at the word before the caret, after every key and every click. */
function detectMention(input: HTMLTextAreaElement, view: GroupView | null): void {
  clearTimeout(asks);
  const before = input.value.slice(0, input.selectionStart);
  // Chinese puts no blank before it. Behind a letter, a digit or a slash it belongs to an address, and "@@" calls nobody.
  const typed = /(?:^|[^\w/@])@([^\s@]*)$/.exec(before);
  if (!typed || !view) return close();
  const query = typed[1]!;
  const same = word?.query === query && word.view.gid === view.gid;
  word = { input, view, start: before.length - query.length - 1, query };
  if (!same) {
    chosen = 0;
    // Known from the last time, they would stand first and be marked.
    found = { key: "", list: [] };
  }
  show();
  if (query && found.key !== keyOf(word)) asks = setTimeout(ask, ASKS_AFTER_MS, word);
}

const FOUND = { members: [{ fp: "", name: "", card_name: "", agents: [""] }] };

async function ask(asked: Word): Promise<void> {
  const path = `/api/a2a/groups/${encodeURIComponent(asked.view.gid)}/members`;
  const reply = await api(`${path}?limit=12&q=${encodeURIComponent(asked.query)}`).catch(() => null);
  if (!reply || !word || keyOf(word) !== keyOf(asked)) return;
  // Whoever is marked stays it: Enter may be on its way.
  const marked = matches()[chosen];
  found = { key: keyOf(asked), list: fit(FOUND, reply).members.flatMap(candidatesOf) };
  if (marked) chosen = matches().findIndex((one) => identity(one) === identity(marked));
  show();
}

function pick(name: string): void {
  if (!word) return;
  const { input, start, query } = word;
  const { value } = input;
  countMention(name);
  close();
  put(input, value.slice(0, start), name, value.slice(start + 1 + query.length));
}

function put(input: HTMLTextAreaElement, before: string, name: string, after: string): void {
  const written = `${before}@${inOneLine(name)} `;
  endWord(input);
  input.value = written + after;
  input.focus();
  input.setSelectionRange(written.length, written.length);
  // As if it had been typed: the draft keeps it.
  input.dispatchEvent(new Event("input", { bubbles: true }));
}

/** Whether the key was for the list. While an input method is at work every key is its own. */
function mentionKey(event: KeyboardEvent): boolean {
  const input = event.currentTarget as HTMLTextAreaElement;
  const rows = matches();
  if (
    word?.input !== input ||
    rows.length === 0 ||
    isComposing(input) ||
    event.isComposing ||
    event.keyCode === 229
  )
    return false;
  const step = { ArrowDown: 1, ArrowUp: rows.length - 1 }[event.key];
  if (step !== undefined) {
    chosen = (chosen + step) % rows.length;
    show();
  } else if (event.key === "Enter" && !event.shiftKey) pick(rows[chosen]!.name);
  else if (event.key === "Escape") close();
  else return false;
  event.preventDefault();
  event.stopPropagation();
  return true;
}

/** Wires a group's composer. `view` gives the group as it was read last. */
export function wireMentions(input: HTMLTextAreaElement, view: () => GroupView | null): void {
  const detect = () => detectMention(input, view());
  input.addEventListener("input", detect);
  input.addEventListener("click", detect);
  // The caret may have left the word, and Enter is to send again.
  input.addEventListener("keyup", () => word && detect());
  input.addEventListener("keydown", mentionKey);
  input.addEventListener("blur", close);
}

/** Mentions somebody in place of what stands between `start` and `end`. */
function insert(input: HTMLTextAreaElement, name: string, start: number, end: number): void {
  if (input.disabled || !name) return;
  const before = input.value.slice(0, start);
  put(input, before + (/\S$/.test(before) ? " " : ""), name, input.value.slice(end));
}

/** The caret is still where the owner left it, also when a menu has the focus. */
function grpMentionInsert(name: string): void {
  const input = document.querySelector<HTMLTextAreaElement>("#grp-input");
  if (!input) return;
  insert(input, name, input.selectionStart, input.selectionEnd);
  countMention(name);
}

/** A finger that holds a face doesn't mean what is selected in the text. */
function insertHeld(name: string): void {
  const input = document.querySelector<HTMLTextAreaElement>("#m-grp-input");
  if (!input) return;
  const at = document.activeElement === input ? input.selectionEnd : input.value.length;
  insert(input, name, at, at);
}

let shownView: GroupView | null = null;
export const mentionsIn = (view: GroupView): void => {
  shownView = view;
};

/** What a member goes by after "@". */
const grpAtName = (fingerprint: string, shown: string): string =>
  shownView ? groupNameSaid(shownView, fingerprint) : shown;

/** What can be done with a member whose face is pressed with the other button. */
function grpMemberMenu(event: MouseEvent, fingerprint: string, shown: string): void {
  if (isPhonePage()) return;
  event.preventDefault();
  const name = grpAtName(fingerprint, shown);
  const isFriend = chat._a2aData?.friends.some((friend) => friend.fingerprint === fingerprint);
  openMenu(
    event,
    html`<button type="button" data-no-i18n onclick="${on.grpMentionInsert(name)}">@${name}</button>${isFriend && html`<button type="button" onclick="${on.grpWrite(fingerprint)}">发消息</button>`}<button type="button" onclick="${contacts.peerHomeGo(fingerprint, shown, false)}">看主页</button>`,
    { id: "grp-mmenu" },
  );
}

const grpWrite = (fingerprint: string): Promise<void> => a2aOpenConv(fingerprint);

const HOLD_MS = 500;
const SLOP_PX = 10;

/** On the phone a long press on a face mentions them; the release then opens nothing. */
export function wireLongPress(area: HTMLElement): void {
  let hold: ReturnType<typeof setTimeout> | undefined;
  let from = { x: 0, y: 0 };
  let fired = false;
  const give = () => clearTimeout(hold);
  area.addEventListener(
    "touchstart",
    ({ touches, target }) => {
      give();
      fired = false;
      const name = (target as Element).closest<HTMLElement>(".m-grp-ava")?.dataset.at;
      if (!name || touches.length !== 1) return;
      from = { x: touches[0]!.clientX, y: touches[0]!.clientY };
      hold = setTimeout(() => {
        fired = true;
        navigator.vibrate?.(15);
        insertHeld(name);
      }, HOLD_MS);
    },
    { passive: true },
  );
  area.addEventListener(
    "touchmove",
    ({ touches }) => {
      const { clientX, clientY } = touches[0]!;
      if (Math.abs(clientX - from.x) > SLOP_PX || Math.abs(clientY - from.y) > SLOP_PX) give();
    },
    { passive: true },
  );
  area.addEventListener("touchcancel", give);
  area.addEventListener("touchend", (event) => {
    give();
    if (fired && event.cancelable) event.preventDefault();
  });
  area.addEventListener("contextmenu", (event) => {
    if ((event.target as Element).closest(".m-grp-ava")) event.preventDefault();
  });
}

export const on = expose({ grpMentionInsert, grpAtName, grpMemberMenu, grpWrite });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
