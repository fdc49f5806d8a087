// The view that draws every conversation, with the Vozud, friends, groups and named agents, on the desktop and the
// phone. It shows at once what was open before, reads, draws what has changed, follows the end or keeps the reading
// position, jumps to a message, reads further back at the top, and marks as read what was seen. The composer is built
// once; no read ever touches it.
//
// A kind of conversation says what is its own, once for each layout, as `friendIn` does in friends/conversation.ts.
//
// The chat page opens it with `a2aRenderConv(key, false)` and refreshes it with `a2aRenderConv(key, true)`. Whatever else
// changes what a conversation shows calls `redrawConversation()`.

import { addressQuery, currentAddress, safeDecode } from "../../core/address";
import { needed } from "../../core/idle";
import { isSomebodyThere, whenBack } from "../../core/input/presence";
import { isComposing } from "../../core/input/typing";
import { isPhonePage } from "../../core/layout";
import { draw, drawChanged, html, type Markup, nothing } from "../../core/markup";
import { pageAfter, type Stop } from "../../core/page";
import { showFailure } from "../../core/page-parts/show";
import { type ApiError, isOffline } from "../../core/requests/daemon";
import { setAside } from "../../core/requests/unsaved";
import { bringToMiddle } from "../../core/scrolling/bring-to-middle";
import {
  chatNearBottom,
  chatScrollApply,
  chatScrollSnap,
  chatStickBottom,
} from "../../core/scrolling/follow";
import { messageOf, toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { composerOf } from "../composer/composer";
import { chatCaptureDraft, chatDraftBind, chatRestoreDraft } from "../composer/drafts";
import { forgetHistory, type History, historyRead } from "../composer/history";
import { pcQuoteRecalled } from "../composer/quote-chip";
import { face } from "../people/avatars";
import { chatDraftKey, partnerName } from "../people/conversations";
import { chat } from "../state";
import { ProcessPanel } from "../steps/panel";
import { currentWith, forgetReads, keepRead, lastRead } from "./as-it-was";
import { drawLatestFirst, type PlacedRow, watchEye } from "./latest-first";
import { wantedMessage } from "./linked-message";
import { toComposer } from "./next-letter";
import type { Paging } from "./paging";
import { selectionHolds } from "./selection";
import { tellNews } from "./tell-news";

/** What the owner writes in, or why they can't. */
export interface Composer {
  /** Names the conversation. What was typed in it and not sent is kept under this name (chat/composer/drafts.ts). */
  readonly draftKey: string;
  /** The id of its text area. */
  readonly input: string;
  /** It is built anew when this changes, with what was typed: another friend, or one who can't be written to now. */
  readonly form?: string;
  markup(): Markup;
  /** Wires what was just built. */
  built?(): void;
}

interface AsItWas {
  /** That of its drafts. */
  readonly draftKey: string;
  /** Nothing in the messages takes a press: as soon as they are read they may be others, or gone. */
  isHeld: boolean;
  /** Whether its owner has gone on in it, though it isn't the current one any more. That is tried once. */
  stays: "not yet" | "soon" | "tried";
}

interface Messages {
  readonly messages: readonly unknown[];
  /** The place of the first one in the whole conversation. */
  readonly offset: number;
}

/** What a kind of conversation brings along for one layout. `D` is what a read of it returns, `key` whose it is. */
export interface ConversationKind<D> {
  readonly phone: boolean;
  /** The ids of its elements begin with this: `grp` gives `grp-convwrap`, `grp-head` and `grp-body`. */
  readonly name: string;
  readonly paging: Paging<D>;
  /** Asks the daemon for the latest `limit` messages. Null when the answer is no longer wanted. */
  read(key: string, limit: number): Promise<D | null>;
  /** Takes note of a read before it is drawn. Answers that were overtaken don't come here. */
  taken?(d: D, key: string): void;
  /** What the page around the messages has to know of them. */
  shows?(d: D, key: string): void;
  /** The key of the drafts of the one that opens, as far as anybody knows before it is read. */
  expected?(): string;
  /** A read from before without whoever was at work then: nobody knows whether they still are. */
  atRest(d: D): D;
  /** Its owner goes on in the conversation with these drafts, though another one has become the current one. */
  stay?(draftKey: string): unknown;
  /** What the owner has said in person. */
  said(d: D): History;
  head?(d: D, key: string): Markup;
  /** Stands between the head and the messages, and stays there. */
  strips?(d: D, key: string): Markup;
  /** Everything in the message area. A single row with the key "welcome" greets in the middle of it. */
  rows(d: D, key: string): readonly PlacedRow[];
  /** Stands above the composer, such as a switch. */
  bar?(d: D, key: string): Markup;
  composer(d: D, key: string): Composer;
  /** Stands below the composer. */
  note?(d: D, key: string): Markup;
  /** After each drawing. */
  drawn?(d: D, key: string): void;
  /** The owner has seen what is new. False when it can't be marked yet; it is tried again with the next read. */
  markRead?(d: D, key: string): unknown;
  /** How soon to read again, in milliseconds; 0 leaves it to the page's poll. */
  readAgainIn?(d: D): number;
}

export interface ConversationView {
  /** Reads and draws. Without `soft` the owner opens the conversation: at its end, with the cursor in the composer. */
  render(key: string, soft: boolean): Promise<void>;
  /** Draws the last read again, after something else has changed. */
  redraw(toBottom?: boolean): void;
  /** What was saved counts as read. */
  take(key: string, saved: object): void;
  /** Puts the conversation away until one is opened. */
  leave(key: string): void;
  /** Shows it as it was, whether or not it can be read. */
  comeBack(key: string): Promise<void>;
}

/** Whether the owner looks at this conversation. */
export function isOpen(key: string, phone: boolean): boolean {
  if (!phone) return chat._a2aView === "chat" && chat._a2aPeer === key;
  const [, page, shown = ""] = currentAddress().split("?")[0]!.split("/");
  return (page === "chat" || page === "friends") && safeDecode(shown) === key;
}

/** The conversation that the owner has opened last. */
let latest: { readonly view: ConversationView; readonly key: string } | undefined;

/** Holds until the owner opens a conversation, be it the same once more. */
export function untilOneOpens(): () => boolean {
  const open = latest;
  return () => latest === open;
}

/** Draws the conversation on screen again, whichever it is. */
export const redrawConversation = (toBottom = false): void => latest?.view.redraw(toBottom);

/** What was saved of a conversation shows there until a read tells otherwise. */
export const savedInConversation = <D>(key: string, saved: Partial<D>): void => latest?.view.take(key, saved);

/** Reads it again and draws what has changed. */
export const refreshConversation = async (): Promise<void> => latest?.view.render(latest.key, true);

/**
 * The owner has asked for another conversation, which the daemon has yet to name: whatever they type or press until it is
 * there isn't for this one. Returns the way back, should there be no other.
 */
export function leaveConversation(): () => Promise<void> {
  const left = latest;
  left?.view.leave(left.key);
  return async () => left?.view.comeBack(left.key);
}

// A hidden tab marks nothing as read, nor does one that nobody sits at.
whenBack(() => refreshConversation());

/**
 * Whether the owner has written since their conversation shows as it was, or pressed something in the composer. A cursor that was
 * only put there, or a key that scrolls, holds nobody back from what is new in another one.
 */
let isTouched = false;
for (const touch of ["pointerdown", "keypress", "input", "paste", "drop"])
  document.addEventListener(
    touch,
    ({ target }) => {
      const place = target as Element;
      const isCursor = touch === "pointerdown" && place.matches("textarea");
      isTouched ||= touch === "drop" || (!isCursor && composerOf(place) !== null);
    },
    true,
  );

/** Signed out, not allowed, or not there. */
const GONE = [401, 403, 404, 410];

/** As if no more than `limit` messages had been asked for. */
function latestOf<D extends Messages>(d: D, limit: number): D {
  const earlier = Math.max(0, d.messages.length - limit);
  return { ...d, messages: d.messages.slice(earlier), offset: d.offset + earlier };
}

export function conversationView<D extends Messages>(kind: ConversationKind<D>): ConversationView {
  const { phone, name, paging } = kind;
  const paneOf = () => document.getElementById(phone ? "m-screen" : "wx-main");
  const part = (id: string) => document.getElementById(`${name}-${id}`);
  /** On the phone the messages of every conversation stand in an area of this name. */
  const bodyId = phone ? "mconv-body" : `${name}-body`;

  let last: { readonly key: string; readonly d: D } | undefined;
  let nextRead: Stop = () => {};
  /** Reads overlap; one that was asked for earlier than what is on screen is dropped. */
  let asked = 0;
  let shown = 0;
  let unread = false;
  /** The owner waits for another one, and refreshes come to nothing. */
  let left = false;
  /** There while the conversation shows as it was and hasn't been read yet. */
  let asItWas: AsItWas | undefined;

  async function render(key: string, soft: boolean): Promise<void> {
    const pane = paneOf();
    // The owner's conversations all have the same key, and nothing may bring back the one that they have left.
    if (!soft && left) {
      left = false;
      last = undefined;
    }
    // Messages that take no press can't be selected either, and their owner waits for this read.
    const isSelected = () => soft && !asItWas?.isHeld && selectionHolds(pane!, phone);
    if (!pane || !isOpen(key, phone) || (soft && left) || isSelected()) return;
    if (!soft) latest = { view, key };
    const focused = document.activeElement;
    const stillThere = () => pane.isConnected && isOpen(key, phone);
    const turn = ++asked;
    const began = performance.now();
    const jump = chat._flashMsgId;
    const opens = !soft;
    if (opens && !(last?.key === key && part("convwrap"))) {
      leaveBehind(pane, stillThere);
      // From then on the read is like any other refresh.
      soft = showAsItWas(pane, key);
      if (soft) putCursor(focused);
    }
    let d: D | null;
    try {
      const read = () => kind.read(key, paging.limit(key));
      d = await (opens ? needed({ isOver: () => !stillThere() }, read) : read());
    } catch (failure) {
      if (opens && !left && stillThere()) sayUnread(pane, key, failure);
      return;
    }
    if (!d || !stillThere() || turn < shown || left) return;
    shown = turn;
    const { draftKey } = kind.composer(d, key);
    const before = asItWas;
    const isAnother = before !== undefined && before.draftKey !== draftKey;
    if (isAnother && isTouched && kind.stay && before.stays !== "tried") {
      if (before.stays === "soon") return;
      before.stays = "soon";
      await kind.stay(before.draftKey);
      // Reads of the one that was opened meanwhile aren't late.
      if (!stillThere()) return;
      before.stays = "tried";
      // Reads that are still out don't know of it.
      shown = asked + 1;
      return render(key, soft);
    }
    if (paging.apply(d)) return render(key, soft);
    last = { key, d };
    keepRead(draftKey, d);
    historyRead(draftKey, kind.said(d), began);
    kind.taken?.(d, key);
    kind.shows?.(d, key);
    nextRead();
    const wait = kind.readAgainIn?.(d) ?? 0;
    if (wait > 0) nextRead = pageAfter(wait, () => render(key, true));
    if (isSelected()) return;

    asItWas = undefined;
    // Another one begins at its end.
    if (paint(pane, last, soft && !isAnother) || !soft || before) unread = true;
    // Found or not, the jump is over; one that began meanwhile waits for its own read. A drawing without a read can't tell
    // that a message isn't there.
    if (chat._flashMsgId === jump) chat._flashMsgId = "";
    // What is unread elsewhere stays so for an owner who has just opened a window for a new conversation.
    if (chat._sessMode && part("body")?.classList.contains("greets")) unread = false;
    markSeen();
    if (!soft) putCursor(focused);
  }

  /**
   * Nobody waits for a conversation that was open before. Until it has been read it can be scrolled and written in, but nothing in
   * it counts as seen. A jump waits for the read, and so does an earlier one that a notice has led to: only that tells whether one
   * can write there. False when nothing is known of it.
   */
  function showAsItWas(pane: HTMLElement, key: string): boolean {
    const draftKey = kind.expected?.() ?? chatDraftKey(key, currentWith(key));
    const conv = addressQuery().get("conv");
    const waits = wantedMessage() || (conv && conv !== currentWith(key));
    const before = waits ? undefined : (lastRead(draftKey) as D | undefined);
    asItWas = before && { draftKey, isHeld: true, stays: "not yet" };
    if (!before) return false;
    const d = kind.atRest(latestOf(before, paging.limit(key)));
    last = { key, d };
    unread = false;
    isTouched = false;
    paging.apply(d);
    kind.shows?.(d, key);
    paint(pane, last, false);
    // The same words may have been said there since, and mustn't be taken for those that are sent now.
    forgetHistory(draftKey);
    return true;
  }

  /** The composer always takes them, and the messages scroll. */
  function holdPresses(): void {
    const list = document.getElementById(bodyId)!.firstElementChild;
    for (const place of [list, part("strips"), part("bar")])
      (place as HTMLElement).inert = asItWas?.isHeld ?? false;
  }

  function sayUnread(pane: HTMLElement, key: string, failure: unknown): void {
    const isGone = GONE.includes((failure as ApiError).status ?? 0);
    // What is in use already stays. What was only remembered may be nobody's to see any more.
    const isInUse = last?.key === key && part("convwrap")?.inert === false && !(asItWas && isGone);
    if (!isInUse) {
      if (isGone) forgetReads();
      asItWas = undefined;
      showUnread(pane, key, failure, () => render(key, false));
    } else if (asItWas) {
      asItWas.isHeld = false;
      holdPresses();
      const before = asItWas;
      const says = t("新消息没读到：{message}", { message: messageOf(failure) });
      // While the owner's computer is offline, every page says so. And when the line is back, they are read at once.
      if (!isOffline(failure)) pageAfter(UNREAD_MS, () => asItWas === before && toast(says, "error"));
    }
  }

  /** What is new stands at the end, and whoever reads further up hasn't seen it yet. */
  function markSeen(): void {
    const area = unread && isSomebodyThere() && document.getElementById(bodyId);
    if (!area || !last || !(area.matches(".greets") || chatNearBottom(area))) return;
    unread = kind.markRead?.(last.d, last.key) === false;
  }

  /** Says whether there was anything new among the messages. */
  function paint(pane: HTMLElement, { key, d }: { key: string; d: D }, soft: boolean): boolean {
    const composer = kind.composer(d, key);
    setInert(pane, false);
    const stays = part("convwrap")?.dataset.form === (composer.form ?? "");
    const isNew = !stays && !(soft && isBeingWritten(composer));
    if (stays) chatDraftBind(composer.input, composer.draftKey);
    if (isNew) build(pane, key, composer);

    const area = document.getElementById(bodyId)!;
    const rows = kind.rows(d, key);
    const greets = rows[0]?.key === "welcome";
    // A greeting is read from its top. The first messages take its place, and are followed.
    const before = greets
      ? { stick: false, top: soft ? area.scrollTop : 0 }
      : chatScrollSnap(area, soft && !area.classList.contains("greets"));
    for (const place of ["head", "strips", "bar", "note"] as const)
      drawChanged(part(place)!, kind[place]?.(d, key) ?? nothing);
    area.classList.toggle("greets", greets);
    holdPresses();
    const moved = watchEye(area);
    const wanted = chat._flashMsgId && `msg-${chat._flashMsgId}`;
    const wrote = drawLatestFirst(area, composer.draftKey, rows, wanted);
    pcQuoteRecalled(composer.draftKey);
    tellNews(composer.draftKey, rows, area.firstElementChild!, soft);
    ProcessPanel.mount(pane);
    kind.drawn?.(d, key);

    const target = wanted && document.getElementById(wanted);
    if (wrote || target || !soft)
      chatScrollApply(
        area,
        target ? { stick: false, top: area.scrollTop } : { ...before, top: before.top + moved() },
      );
    if (target) {
      chat._flashMsgId = "";
      requestAnimationFrame(() => flash(target));
    }
    // It may have become possible to write here.
    if (isNew) putCursor(null);
    return wrote;
  }

  function build(pane: HTMLElement, key: string, { input, form = "", markup, built }: Composer): void {
    const typed = chatCaptureDraft(input);
    drawAnew(
      pane,
      html`<div class="conv-wrap" data-conversation id="${name}-convwrap" data-form="${form}"><div id="${name}-head"></div><div id="${name}-strips"></div>
        <div class="wx-convb ${phone && "mconv-body"}" id="${bodyId}" tabindex="-1"><div></div></div></div>
        <div id="${name}-bar"></div>${markup()}<div id="${name}-note"></div>`,
    );
    // Nobody may be able to write there any more, and whoever is writing elsewhere goes on with that.
    built?.();
    chatRestoreDraft(input, typed);
    const area = document.getElementById(bodyId)!;
    area.addEventListener("scroll", markSeen, { passive: true });
    paging.wire(area, () => render(key, true));
  }

  const view: ConversationView = {
    render,
    redraw(toBottom = false) {
      const pane = paneOf();
      if (!pane || !last || left || !isOpen(last.key, phone) || !part("convwrap")) return;
      paint(pane, last, true);
      if (toBottom) chatStickBottom(document.getElementById(bodyId)!);
    },
    take(key, saved) {
      if (last?.key !== key) return;
      const d = { ...last.d, ...saved };
      last = { key, d };
      keepRead(kind.composer(d, key).draftKey, d);
      // Reads that are still out don't know of it.
      shown = asked + 1;
      view.redraw();
    },
    leave(key) {
      const pane = paneOf();
      if (left || !pane || !isOpen(key, phone)) return;
      left = true;
      if (last?.key === key && part("convwrap")) leaveBehind(pane, () => left);
      // It was still being opened, and the one before it is none to come back to.
      else last = undefined;
    },
    async comeBack(key) {
      const pane = paneOf();
      if (!left || !pane || !isOpen(key, phone)) return;
      if (!last) return render(key, false);
      left = false;
      paint(pane, last, part("convwrap") !== null);
      toComposer();
      await render(key, true);
    },
  };
  return view;
}

/** Says why a conversation couldn't be read, under its name. */
export function showUnread(pane: Element, key: string, failure: unknown, read: () => unknown): void {
  const name = partnerName(key);
  const head = html`<header class="wx-convh" data-conversation>${face(key, name)}<h1 class="sess-ttl cut" data-no-i18n>${name}</h1></header>`;
  // The phone's frame names it already.
  drawAnew(pane, html`${!isPhonePage() && head}<div></div>`);
  showFailure(pane.lastElementChild!, failure, read);
}

/** How long the conversation before stays in sight while the next one is read. */
const STAYS_MS = 300;

/** So long new messages may be missing before their owner hears of it. */
const UNREAD_MS = 2000;

/** The owner has gone on to another conversation: whatever they type or press until it is there isn't for this one. */
function leaveBehind(pane: HTMLElement, stillThere: () => boolean): void {
  setInert(pane, true);
  // The browser takes the cursor away with its next frame only, and Enter would still send.
  if (pane.contains(document.activeElement)) (document.activeElement as HTMLElement).blur();
  const before = pane.firstElementChild as HTMLElement | null;
  pageAfter(STAYS_MS, () => {
    if (stillThere() && pane.firstElementChild === before && before?.inert !== false)
      drawAnew(pane, html`<div class="spin">载入中…</div>`);
  });
}

/** Its cards may have fields. What was typed there is back with them. */
function drawAnew(pane: Element, markup: Markup): void {
  setAside(pane);
  draw(pane, markup);
}

function setInert(pane: HTMLElement, inert: boolean): void {
  for (const child of pane.children as Iterable<HTMLElement>) child.inert = inert;
}

/** A composer that is to change waits until the input method has finished its word. */
function isBeingWritten({ input, draftKey }: Composer): boolean {
  const field = document.getElementById(input);
  return field?.dataset.draftKey === draftKey && isComposing(field);
}

const FLASH_MS = 1600;

/** A message that the owner has jumped to comes to the middle of the view, and lights up for a moment. */
function flash(row: HTMLElement): void {
  bringToMiddle(row);
  row.classList.add("msg-flash");
  pageAfter(FLASH_MS, () => row.classList.remove("msg-flash"));
}

/** Puts the cursor into the composer, unless the owner has gone on to something else since `focused`. */
function putCursor(focused: Element | null): void {
  const now = document.activeElement;
  if (now === document.body || now === focused) toComposer();
}
