// A conversation with a friend, on the desktop and on the phone. The owner reads what the two Vozuds settle between them,
// steps in personally, and hands back.

import type { PlacedRow } from "../chat/conversation/latest-first";
import { followLinkedMessage, wantedMessageQuery } from "../chat/conversation/linked-message";
import { _frPage, pagesOf } from "../chat/conversation/paging";
import { type ConversationKind, conversationView, redrawConversation } from "../chat/conversation/view";
import { chatRecallWinSet } from "../chat/message/recall";
import { bubbleRow, type MessageRow } from "../chat/message/row";
import { rowsSentTo } from "../chat/message/sent-rows";
import { waitingDots } from "../chat/message/streaming";
import { a2aMarkPeerRead } from "../chat/people/badges";
import { chatDraftKey, isCalled } from "../chat/people/conversations";
import {
  friendWaitPillHTML,
  notMutualStripHTML,
  peerStatusLine,
  peerStatusOf,
} from "../chat/people/peer-status";
import { ProcessPanel, stopTurn } from "../chat/steps/panel";
import { PP_PRIVACY, procHeadHTML, procLiveKey, procSinceOf, procVoiceTag } from "../chat/steps/wiring";
import { isStopping, on as stopping } from "../chat/vozud/stop";
import { callUp, type Exposed, expose } from "../core/by-name";
import { drawChanged, html, type Markup, nothing } from "../core/markup";
import { iconBtn } from "../core/page-parts/buttons";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { friendComposer, ownWordsNote, vozudBar } from "./composer";
import { friendFace, messageRows, ownWordsIn } from "./messages";
import { ACTIVITY, type FriendConversation, readConversation } from "./records";

/**
 * True when the owner's Vozud is at work but the answer holds no live traces. read then asks for
 * the activity separately, and workingRow shows those lines in place of steps.
 */
const isBlind = ({ self_processing, live_traces }: FriendConversation): boolean =>
  self_processing && live_traces.length === 0;

/**
 * Reads one page of the conversation. What wantedMessageQuery returns is joined straight onto the
 * limit, so it has to bring its own separator.
 */
async function read(fingerprint: string, limit: number): Promise<FriendConversation> {
  const d = await readConversation(fingerprint, `limit=${limit}${wantedMessageQuery()}`);
  // Not awaited on purpose: the conversation can be shown first, and readActivity redraws it once
  // the lines have come.
  if (isBlind(d)) readActivity(fingerprint);
  return d;
}

/** What the owner's Vozud is doing for a friend when it leaves no steps. The conversation doesn't wait for it. */
let activity = { of: "", ...ACTIVITY };

/**
 * A request that fails becomes null and ends here, so the activity read before stays as it is and
 * nothing is redrawn.
 */
async function readActivity(fingerprint: string): Promise<void> {
  const reply = await api(`/api/a2a/activity/${encodeURIComponent(fingerprint)}`).catch(() => null);
  if (!reply) return;
  // There is one slot for all friends, and a late reply may fill it for a friend who is no longer
  // open. That is why the fingerprint is kept with the lines: workingRow uses them only when it
  // matches.
  activity = { of: fingerprint, ...fit(ACTIVITY, reply) };
  redrawConversation();
}

/**
 * Describes a friend's conversation to conversationView, which calls these functions with what
 * read returned. Desktop and phone differ in name, head and title, and the flag is handed on to
 * the parts that draw rows, bar and composer.
 */
function friendIn(phone: boolean): ConversationKind<FriendConversation> {
  const name = phone ? "m-a2a" : "a2a";
  return {
    phone,
    name,
    paging: pagesOf(_frPage),
    read,
    taken: followLinkedMessage,
    // The phone has no head of its own here, so its title is written into the surrounding frame
    // instead.
    shows(d, fingerprint) {
      isCalled(fingerprint, d.friend.note);
      chatRecallWinSet(d);
      if (phone) drawTitle(d, fingerprint);
    },
    // With both flags off, workingRow returns no row and isBlind is false, while messages and
    // settings stay as they were read.
    atRest: (d) => ({ ...d, processing: false, self_processing: false }),
    said: ownWordsIn,
    head: phone ? undefined : desktopHead,
    strips: (d, fingerprint) => (d.not_mutual ? notMutualStripHTML(fingerprint, d.friend.note) : nothing),
    rows(d, fingerprint) {
      const rows = [
        ...messageRows(d, fingerprint, phone),
        ...rowsSentTo(chatDraftKey(fingerprint), name, phone),
      ];
      // The waiting pill is added even below existing messages; the welcome only when there are
      // neither messages nor rows just sent. The working row is joined afterwards and so doesn't
      // count: an empty conversation in which a Vozud is at work shows both the welcome and that
      // row.
      if (d.pending_confirm) rows.push({ key: "waits", markup: friendWaitPillHTML() });
      else if (rows.length === 0) rows.push({ key: "welcome", markup: nothingYet(d, fingerprint) });
      return [...rows, ...workingRow(d, fingerprint, phone)];
    },
    bar: (d, fingerprint) => vozudBar(d, fingerprint, phone),
    composer: (d, fingerprint) => friendComposer(d, fingerprint, phone),
    note: ownWordsNote,
    markRead: (_, fingerprint) => a2aMarkPeerRead(fingerprint),
  };
}

/**
 * Shared by the desktop head and the phone title, so that both tell the same state.
 */
const statusLine = ({ peer_online, peer_human, pending_confirm }: FriendConversation) =>
  peerStatusLine(peerStatusOf(peer_online, peer_human, pending_confirm));

/**
 * A friend without a note is shown by the whole fingerprint here, where drawTitle cuts it.
 */
function desktopHead(d: FriendConversation, fingerprint: string): Markup {
  const { note } = d.friend;
  return html`<header class="wx-convh friend-head">${friendFace(fingerprint, note)}<h1 class="sess-ttl cut" data-no-i18n>${note || fingerprint}</h1>${statusLine(d)}
    <span class="conv-tools">${iconBtn("chatlog", "聊天记录", callUp("chOpen", fingerprint, note))}${iconBtn("more", "好友设置", callUp("a2aFriendSettings", fingerprint))}</span></header>`;
}

/**
 * How many characters of the fingerprint stand in for a missing note in the phone title:
 * "0123456789abcdef" shows as "0123456789".
 */
const NAMELESS = 10;

/** The phone's frame has a title of its own, which says how the friend can be reached. */
function drawTitle(d: FriendConversation, fingerprint: string): void {
  const title = document.querySelector(".m-top .m-title");
  const name = d.friend.note || fingerprint.slice(0, NAMELESS);
  // The frame may have no title element at this moment; then nothing is drawn.
  if (title)
    drawChanged(
      title,
      html`<span class="friend-title"><span class="cut" data-no-i18n>${name}</span>${statusLine(d)}</span>`,
    );
}

/**
 * Each of the two sentences is matched from end to end by a rule in en.ts. Whoever rewords one
 * here has to change its pattern too, or the English no longer applies.
 */
function nothingYet({ friend, vozud_on }: FriendConversation, fingerprint: string): Markup {
  const name = friend.note || fingerprint;
  const how = vozud_on
    ? html`${name} 来消息时分身会替你接话；要自己先开口，先关掉下方的「分身参与」`
    : html`在下面直接说点什么，或吩咐自己的分身去问 ${name}`;
  return html`<div class="empty">还没往来 —— ${how}</div>`;
}

/** Whichever Vozud is at work on an answer; the friend's comes first, since its answer is what is waited for. */
function workingRow(d: FriendConversation, fingerprint: string, phone: boolean): PlacedRow[] {
  const { note } = d.friend;
  // Both sides go through this one helper, so there is at most one working row and its key stays
  // "working" whichever Vozud it speaks of.
  const row = (message: Pick<MessageRow, "mine" | "who" | "meta" | "below">, says: string) => {
    const bubble = html`<div class="typing-bubble">${waitingDots}<span class="sr">${says}</span></div>`;
    const id = phone ? "m-a2a-working" : "a2a-working";
    return [{ key: "working", markup: bubbleRow({ id, phone, bubble, ...message }) }];
  };
  const tag = procVoiceTag("");
  // Tested before self_processing, so when both flags are set only the friend's row appears.
  if (d.processing) {
    const meta = procHeadHTML({ who: note || fingerprint.slice(0, 8), tag, mobile: phone });
    return row({ mine: false, who: friendFace(fingerprint, note), meta }, `${note || "对方"}的分身正在处理…`);
  }
  if (!d.self_processing) return [];
  // Only the first trace is shown. Without traces the steps are an empty list, and the activity
  // lines take their place below.
  const steps = d.live_traces[0]?.steps ?? [];
  // A start of 0 counts as unknown, and the time is then taken from the steps.
  const since = d.self_processing_since || procSinceOf(steps);
  // The raw lines are passed only if there are no traces and the activity belongs to this friend;
  // otherwise the list is empty. The phone gets no stop control in the panel.
  const below = ProcessPanel.render({
    id: procLiveKey(fingerprint),
    live: true,
    privacyNote: PP_PRIVACY,
    steps,
    rawLines: isBlind(d) && activity.of === fingerprint ? activity.lines : [],
    controls: phone ? nothing : stopControl(fingerprint, d.self_processing_since),
  });
  return row({ mine: true, meta: procHeadHTML({ tag, since, mobile: phone }), below }, "我的分身正在处理…");
}

/**
 * A turn is told apart by friend and start, and the same pair goes to the question and to the
 * call. The start is the daemon's own value, not the one workingRow may have taken from the steps.
 */
const stopControl = (fingerprint: string, since: number): Markup =>
  isStopping(fingerprint, since)
    ? html`<span class="wx-elapsed">正在停止…</span>`
    : stopTurn(stopping.a2aStopProcessing(fingerprint, since));

/** Each draws the conversation with this friend; softly when it refreshes. */
const a2aRenderConv = conversationView(friendIn(false)).render;
const mRenderConv = conversationView(friendIn(true)).render;

/**
 * Makes both functions callable by name; the declaration below adds their types to the shared
 * list.
 */
const on = expose({ a2aRenderConv, mRenderConv });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
