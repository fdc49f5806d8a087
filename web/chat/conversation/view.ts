// The view that draws every conversation, with the Vozud, friends, groups and named agents, on the desktop and the
// phone. It reads, draws what has changed, follows the end or keeps the reading position, jumps to a message, reads
// further back at the top, and marks as read what was seen. The composer is built once; no read ever touches it.
//
// A kind of conversation says what is its own, once for each layout. A friend's, on the desktop:
//
//   const friend = conversationView<FriendConversation>({
//     phone: false,
//     name: "a2a",
//     paging: pagesOf(_frPage),
//     read: async (key, limit) =>
//       fit(FRIEND_CONVERSATION, await api(`/api/a2a/conversations/${encodeURIComponent(key)}?limit=${limit}`)),
//     said: ({ messages, offset }) => historyOf(messages, offset, ({ dir, auto }) => dir === "out" && !auto),
//     head: ({ friend }) => html`<header class="wx-convh"><h1 data-no-i18n>${friend.note}</h1></header>`,
//     rows: ({ messages, offset }) =>
//       messages.map((m, i) => ({ key: m.id, at: offset + i, made: JSON.stringify(m), markup: () => messageRow(m) })),
//     composer: ({ vozud_on }, key) => ({
//       draftKey: chatDraftKey(key),
//       input: "a2a-direct-input",
//       form: `${key} ${vozud_on}`,
//       ...desktopComposer({ name: "a2a-direct", tray: `p:${key}`, … }),
//     }),
//     markRead: (_, key) => a2aMarkPeerRead(key),
//   });
//   export const a2aRenderConv = friend.render;
//
// The chat page opens it with `a2aRenderConv(key, false)` and refreshes it with `a2aRenderConv(key, true)`. Whatever else
// changes what a conversation shows calls `redrawConversation()`.

import { currentAddress, safeDecode } from "../../core/address";
import { needed } from "../../core/idle";
import { isSomebodyThere, whenBack } from "../../core/input/presence";
import { isComposing } from "../../core/input/typing";
import { isPhonePage } from "../../core/layout";
import { draw, drawChanged, html, type Markup, nothing } from "../../core/markup";
import { pageAfter, type Stop } from "../../core/page";
import { showFailure } from "../../core/page-parts/show";
import { setAside } from "../../core/requests/unsaved";
import { bringToMiddle } from "../../core/scrolling/bring-to-middle";
import {
  chatNearBottom,
  chatScrollApply,
  chatScrollSnap,
  chatStickBottom,
} from "../../core/scrolling/follow";
import { chatCaptureDraft, chatDraftBind, chatRestoreDraft } from "../composer/drafts";
import { type History, historyRead } from "../composer/history";
import { face } from "../people/avatars";
import { partnerName } from "../people/conversations";
import { chat } from "../state";
import { ProcessPanel } from "../steps/panel";
import { drawLatestFirst, type PlacedRow, watchEye } from "./latest-first";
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

export function conversationView<D>(kind: ConversationKind<D>): ConversationView {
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

  async function render(key: string, soft: boolean): Promise<void> {
    const pane = paneOf();
    // The owner's conversations all have the same key, and nothing may bring back the one that they have left.
    if (!soft && left) {
      left = false;
      last = undefined;
    }
    if (!pane || !isOpen(key, phone) || (soft && (left || selectionHolds(pane, phone)))) return;
    if (!soft) latest = { view, key };
    const focused = document.activeElement;
    const stillThere = () => pane.isConnected && isOpen(key, phone);
    const turn = ++asked;
    const began = performance.now();
    const jump = chat._flashMsgId;
    if (!soft && !(last?.key === key && part("convwrap"))) leaveBehind(pane, stillThere);
    let d: D | null;
    try {
      const read = () => kind.read(key, paging.limit(key));
      d = await (soft ? read() : needed({ isOver: () => !stillThere() }, read));
    } catch (failure) {
      // What is in use already stays.
      const inUse = soft || (last?.key === key && part("convwrap")?.inert === false);
      if (!inUse && !left && stillThere()) showUnread(pane, key, failure, () => render(key, false));
      return;
    }
    if (!d || !stillThere() || turn < shown || left) return;
    shown = turn;
    if (paging.apply(d)) return render(key, soft);
    last = { key, d };
    historyRead(kind.composer(d, key).draftKey, kind.said(d), began);
    kind.taken?.(d, key);
    nextRead();
    const wait = kind.readAgainIn?.(d) ?? 0;
    if (wait > 0) nextRead = pageAfter(wait, () => render(key, true));
    if (soft && selectionHolds(pane, phone)) return;

    if (paint(pane, last, soft) || !soft) unread = true;
    // Found or not, the jump is over; one that began meanwhile waits for its own read. A drawing without a read can't tell
    // that a message isn't there.
    if (chat._flashMsgId === jump) chat._flashMsgId = "";
    // What is unread elsewhere stays so for an owner who has just opened a window for a new conversation.
    if (chat._sessMode && part("body")?.classList.contains("greets")) unread = false;
    markSeen();
    if (!soft) putCursor(focused);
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
    const moved = watchEye(area);
    const wanted = chat._flashMsgId && `msg-${chat._flashMsgId}`;
    const wrote = drawLatestFirst(area, composer.draftKey, rows, wanted);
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
      last = { key, d: { ...last.d, ...saved } };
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
