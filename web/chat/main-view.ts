// Draws the owner's conversation with their Vozud and keeps it current, on the desktop and on the phone. The
// daemon's history is the only truth; a sentence on its way and a turn that is running are drawn from local state
// and decided anew by every read. What differs between the two layouts is their `Face`.

import { byName, callUp, type Exposed, expose } from "../core/by-name";
import { chatCaptureDraft, chatDraftBind, chatDraftKey, chatRestoreDraft } from "../core/drafts";
import { chatScrollApply, chatScrollSnap, chatStickBottom } from "../core/follow";
import { t } from "../core/labels";
import { draw, drawChanged, html, type Markup, nothing } from "../core/markup";
import { pageAfter, type Stop } from "../core/page";
import { chatPendingTypingText, chatProcTypingText } from "../core/sent";
import { chatOwnerPendingInner } from "./attachments";
import { chatFlashRow } from "./flash-row";
import { drawLatestFirst, type PlacedRow } from "./latest-first";
import { type Face, idOf, inputOf, type Sentence, saidIn, sending, stopping } from "./main-face";
import {
  applyWindow,
  chatVozudPollDelay,
  isReachingBack,
  loadEarlierOnScroll,
  type MainRead,
  mainWindow,
  readMainChat,
} from "./main-read";
import { bubbleRow, messageRows, metaLine, ownerBubble, stopControl, workingRow } from "./main-rows";
import { reconcile, takeBack } from "./main-settle";
import { vozudOrganizationBar, vozudOrganizationEmptyHTML } from "./organization";
import { vozudOrganizationID } from "./paging";
import { ProcessPanel } from "./process-panel";
import { procHeadHTML, procLiveKey, procMeta } from "./process-wiring";
import type { MainChatState } from "./records";
import { selectionHolds } from "./selection";
import { chat, VOZUD } from "./state";
import { chatLiveFollow, chatLiveStop } from "./stream";
import {
  chatHandoffEnded,
  chatHandoffLiveIndex,
  chatHandoffSig,
  chatProcRowOn,
  chatStreamBubble,
  chatStreamOn,
  chatStreamPatch,
  waitingDots,
} from "./streaming";

/** On the phone the messages of every conversation stand in an area of this name. */
const bodyId = (face: Face) => (face.phone ? "mconv-body" : "vozud-body");
const scrollerOf = (face: Face) => document.getElementById(bodyId(face));

/** The last read that was drawn, to draw from again when only local state changed. */
let last: { face: Face; d: MainChatState } | null = null;
/**
 * Cancels the read that is scheduled next. It starts as an empty function so that the first call
 * needs no check.
 */
let nextRead: Stop = () => {};
/** Reads overlap; one that was asked for earlier than what is on screen is dropped. */
let asked = 0;
/**
 * The number of the newest read that was let through, compared with the number each read drew from
 * `asked`.
 */
let shown = 0;

/** Reads the conversation and draws what changed. A hard drawing opens it: it always draws, at the bottom. */
export async function renderMainChat(face: Face, soft: boolean): Promise<void> {
  const pane = face.pane();
  if (!pane || !face.onScreen() || (soft && selectionHolds(pane))) return;
  // Numbered before the wait, so that the order of asking counts and not that of the answers. If
  // reads 4 and 5 overlap and 5 answers first, `shown` is 5 and 4 is dropped; if 4 answers first,
  // both are drawn.
  const turn = ++asked;
  let d: MainRead | null;
  try {
    d = await readMainChat();
  } catch (failure) {
    // Only a hard drawing replaces the pane with the failure. A soft one leaves the conversation
    // on screen as it was.
    if (!soft && pane.isConnected && face.onScreen()) draw(pane, face.failed(failure));
    return;
  }
  if (!d || !face.onScreen() || turn < shown) return;
  shown = turn;
  const organization = vozudOrganizationID();
  // The window has to change before this read can be used, so it is read again under a new number.
  // Nothing of this read has been stored or drawn by then.
  if (!organization && applyWindow(d, chat._flashMsgId)) return renderMainChat(face, soft);

  // `sendFrom` counts equal messages in this list to know later whether its own has arrived, and
  // the stop request names this conversation. For an organization the id is "", which makes
  // `saidIn` match its sentences by organization alone.
  chat._vozudLastMsgs = d.messages;
  chat._vozudConvId = organization ? "" : d.conv_id;
  if (organization) chatLiveStop();
  else {
    const viewing = () => face.onScreen() && !vozudOrganizationID();
    const rerender = () => renderMainChat(face, true);
    const write = (text: string) =>
      chatStreamPatch(idOf(face, "vozud-stream-text"), { streaming_text: text });
    chatLiveFollow({ conv: d.conv_id, write, viewing, rerender });
    face.afterRead(d);
  }
  // Comes before the drawing, so that a sentence found in the history isn't drawn a second time as
  // still on its way, and one that timed out is back with the owner.
  reconcile(face, d);
  if (!d.processing) stopping.on = false;
  paint(face, d, soft);
  scheduleRead(face, d);
}

/**
 * Ending the earlier timer first keeps a single read scheduled, however many reads were asked for
 * by hand meanwhile. A delay of 0 schedules none.
 */
function scheduleRead(face: Face, d: MainChatState): void {
  nextRead();
  const delay = face.pollDelay(chatVozudPollDelay(d, sending.at));
  if (delay > 0) nextRead = pageAfter(delay, () => renderMainChat(face, true));
}

/** Draws the last read again at once, after local state has changed. */
export function repaint(face: Face, toBottom = false): void {
  if (last?.face !== face || !face.onScreen()) return;
  // An empty signature never equals a real one, which is a JSON array, so `paint` can't stop at
  // its comparison.
  chat[signatureOf(face)] = "";
  paint(face, last.d, true, true);
  const scroller = toBottom && scrollerOf(face);
  if (scroller) chatStickBottom(scroller);
}

/**
 * Each layout remembers its own signature, since what one has drawn says nothing about the other's
 * pane.
 */
const signatureOf = (face: Face) => (face.phone ? "_mConvSig" : "_a2aConvSig");

/**
 * Sums up what the drawing depends on; a soft read with the same result leaves the rows alone.
 * Whatever the rows newly depend on has to be added here, or a change in it stays undrawn. A
 * running turn that goes from 3 lines to 4 changes it, while the streamed text is left out because
 * `paint` patches that in place.
 */
function signature(d: MainChatState): string {
  const organization = vozudOrganizationID();
  return JSON.stringify([
    VOZUD,
    organization,
    d.conv_id,
    d.messages.length,
    mainWindow.total,
    mainWindow.offset,
    chatHandoffSig(d.messages),
    d.processing && [d.processing_lines.length, d.processing_image],
    chatStreamOn(d),
    [...d.pending, ...d.app_pending].map((item) => [item.id, item.status]),
    saidIn(d).map(({ since, net, failure }) => [since, net, failure !== null]),
    stopping.on,
    d.queued_ts,
  ]);
}

/**
 * `soft` allows the drawing to be skipped when nothing changed or text is selected. `force` marks
 * a drawing from the last read: it overrides a selection, and it neither marks the owner's own
 * conversation as read nor gives up on a message to flash.
 */
function paint(face: Face, d: MainChatState, soft: boolean, force = false): void {
  const pane = face.pane();
  if (!pane) return;
  const sig = signature(d);
  // Both the frame and the input have to be there; if either is missing, the pane is built anew.
  const built = document.getElementById(idOf(face, "vozud-convwrap")) && inputOf(face);
  if (soft && built && sig === chat[signatureOf(face)]) {
    if (!chatStreamOn(d) || chatStreamPatch(idOf(face, "vozud-stream-text"), d)) return;
  }
  // The owner may have begun to select while the read was under way. Leaving before the signature
  // is stored lets the next read try this drawing again.
  if (soft && !force && selectionHolds(pane)) return;
  chat[signatureOf(face)] = sig;
  last = { face, d };

  const organization = vozudOrganizationID();
  if (organization) byName.sessOrgMarkRead?.(organization);
  else if (!force && !byName.notificationOwnerIsHistorical?.(d)) face.markRead();

  const draftKey = chatDraftKey("vozud", organization, d.conv_id);
  if (built) chatDraftBind(idOf(face, "vozud-input"), draftKey);
  else build(face, pane, draftKey, d);
  // Waits until the composer is bound or built, because returned words are matched by the draft
  // key of the input.
  takeBack(face);

  const scroller = scrollerOf(face)!;
  // Taken before the head, the strips and the rows are drawn, since each of them can change the
  // heights that the position depends on.
  const snapshot = chatScrollSnap(scroller, soft);
  drawChanged(document.getElementById(idOf(face, "vozud-head"))!, face.head(d));
  drawChanged(document.getElementById(idOf(face, "vozud-strips"))!, strips(face, d));
  const wanted = chat._flashMsgId && `msg-${chat._flashMsgId}`;
  const rows = conversationRows(face, d);
  scroller.classList.toggle("greets", rows[0]?.key === "welcome");
  drawLatestFirst(scroller, organization || d.conv_id, rows, wanted);
  // The stream's row is made once and not drawn again, so its current text has to be put in
  // separately.
  if (chatStreamOn(d)) chatStreamPatch(idOf(face, "vozud-stream-text"), d);
  ProcessPanel.mount(pane);
  byName.notificationOwnerContext?.(d);
  face.afterDraw(d);

  const target = chat._flashMsgId && document.getElementById(`msg-${chat._flashMsgId}`);
  // Only a read can tell that a message isn't there.
  if (target || (!force && !isReachingBack())) chat._flashMsgId = "";
  // With a message to flash, the position reached by the drawing is kept instead of the one from
  // before, which could pull the view to the bottom. The flash waits for the next frame.
  chatScrollApply(scroller, target ? { stick: false, top: scroller.scrollTop } : snapshot);
  if (target) requestAnimationFrame(() => chatFlashRow(target));
}

function strips(face: Face, d: MainChatState): Markup {
  return html`${vozudOrganizationBar(d.organization, face.phone)}${d.messages.length > 0 && !d.organization && face.strip()}`;
}

/** The frame and the composer are built once; no read ever touches what the owner is typing. */
function build(face: Face, pane: HTMLElement, draftKey: string, d: MainChatState): void {
  const inputId = idOf(face, "vozud-input");
  // Captured before `draw` replaces the pane and with it any old input, then restored into the new
  // one.
  const draft = chatCaptureDraft(inputId);
  draw(
    pane,
    html`<div class="conv-wrap" id="${idOf(face, "vozud-convwrap")}"><div id="${idOf(face, "vozud-head")}"></div><div id="${idOf(
      face,
      "vozud-strips",
    )}"></div><div class="wx-convb ${face.phone && "mconv-body"}" id="${bodyId(face)}" tabindex="-1"><div></div></div></div>${face.composer(draftKey, d)}`,
  );
  chatRestoreDraft(inputId, draft);
  face.composerBuilt();
  byName.matterReplyChipSync?.();
  // The scroller is new with each build, so the listener has to be attached again here.
  loadEarlierOnScroll(scrollerOf(face)!, () => renderMainChat(face, true));
}

/** Everything in the message area, in order: the history, the sentence on its way, the turn that is running. */
function conversationRows(face: Face, d: MainChatState): PlacedRow[] {
  const { phone } = face;
  const liveHandoff = chatHandoffLiveIndex(d.messages, d.processing);
  if (liveHandoff < 0) chatHandoffEnded();
  const stopCall = callUp(phone ? "mVozudStop" : "a2aStopProcessing");
  const footer = procMeta({ runner: d.processing_runner, model: d.processing_model });
  // The window of earlier messages belongs to the owner's own conversation; an organization's rows
  // count from 0.
  const offset = d.organization ? 0 : mainWindow.offset;
  const rows = messageRows(d, { phone, offset, liveHandoff, footer, stop: stopCall, stopping: stopping.on });
  const add = (name: string, markup: Markup) => rows.push({ key: name, markup });

  const said = saidIn(d);
  const pending = said.filter(({ failure }) => !failure);
  // A first sentence on its way, or a refused one, already ends the greeting, though the history
  // is still empty.
  if (d.messages.length === 0 && said.length === 0) {
    add("welcome", d.organization ? vozudOrganizationEmptyHTML(d.organization) : face.welcome());
  }
  for (const { since, body, items, failure } of said) {
    const bubble = ownerBubble(chatOwnerPendingInner(body, items), phone);
    // `since` stays the same from drawing to drawing, so the row keeps its key, and the dismiss
    // button finds its sentence by it.
    const id = idOf(face, `vozud-optimistic-${since}`);
    add(id, bubbleRow({ id, mine: true, phone, meta: metaLine("刚刚", phone), bubble }));
    // A refused sentence stays until it is dismissed or the next one is sent, as `sendFrom`
    // carries over only those without a failure.
    if (!failure) continue;
    const dismiss = html`<button type="button" class="link-btn" onclick="${on.dismissSendFailure(since)}">知道了</button>`;
    add(`${id} failure`, html`<div class="send-failure">${failure}${dismiss}</div>`);
  }
  const working = chatProcRowOn(d, liveHandoff);
  // A sentence on its way is enough for this row, so that the owner sees a reaction before the
  // daemon reports a turn. The process panel in it needs `working`.
  if (working || pending.length > 0) add("working", workingNow(face, d, pending, working, stopCall));
  if (chatStreamOn(d)) {
    const bubble = chatStreamBubble(idOf(face, "vozud-stream-text"), d);
    const halt = html`<button type="button" class="link-btn ma-handoff-stop" onclick="event.stopPropagation();${stopCall}">停止</button>`;
    // The bubble grows by itself: the row is made once and then left alone.
    const row = () => bubbleRow({ id: idOf(face, "vozud-stream"), mine: false, phone, bubble, below: halt });
    rows.push({ key: "stream", made: "stream", markup: row });
  }
  return rows;
}

function workingNow(
  face: Face,
  d: MainChatState,
  pending: readonly Sentence[],
  working: boolean,
  stopCall: Markup,
): Markup {
  const { phone } = face;
  // The daemon's start of the turn counts first, then the moment of the last sending, and the
  // present if nothing was sent since the page opened.
  const since = (d.processing && d.processing_since) || sending.at || Date.now();
  // A broken connection matters only while no turn runs.
  const net = !d.processing && pending.some((sentence) => sentence.net);
  const words =
    stopping.on && d.processing
      ? t("正在停止…")
      : d.processing
        ? chatProcTypingText(d, net)
        : chatPendingTypingText(net);
  // The zeros are a placeholder: `a2aStartProcTimer` finds the element by its class and overwrites
  // its text with every tick.
  const elapsed = !phone && html`<span class="wx-elapsed">已处理 00:00</span>`;
  const panel = working
    ? ProcessPanel.render({
        id: procLiveKey(VOZUD, ""),
        live: true,
        rawLines: d.processing_lines,
        steps: [],
        meta: procMeta({ runner: d.processing_runner, model: d.processing_model }),
        controls: stopping.on ? html`<span>正在停止…</span>` : html`${elapsed}${stopControl(stopCall)}`,
      })
    : nothing;
  // `sendFrom` looks for this id, or that of the stream, to tell whether a sentence joined a turn
  // under way, and then reports a refusal as a toast instead of under the bubble.
  return workingRow(
    idOf(face, "vozud-loading"),
    phone,
    procHeadHTML({ since, mobile: phone }),
    html`${waitingDots} ${words}`,
    panel,
  );
}

/** Draws the conversation again from what is known, in whichever layout shows it. */
function redrawMainChat(): void {
  // Does nothing before the first drawing, and `repaint` does nothing if that layout has since
  // left the screen.
  if (last) repaint(last.face);
}

/**
 * Purely local: the words went back to the owner when the sentence was refused, so only the bubble
 * and its reason disappear.
 */
function dismissSendFailure(since: number): void {
  sending.sentences = sending.sentences.filter((sentence) => sentence.since !== since);
  redrawMainChat();
}

export const on = expose({ redrawMainChat, dismissSendFailure });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
