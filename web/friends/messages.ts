// One message of a conversation with a friend as a row. Who speaks can always be told: the friend stands on the left, the
// owner on the right, and what a Vozud wrote for either of them says so above its bubble.

import { type History, historyOf } from "../chat/composer/history";
import { chatQuoteHTML } from "../chat/composer/quotes";
import type { PlacedRow } from "../chat/conversation/latest-first";
import { chatTimeSep } from "../chat/conversation/time-marks";
import { chatAttBubbleInner, chatAttOfGroupMsg } from "../chat/message/people-attachments";
import { chatRecallAttr, chatRecalledHTML } from "../chat/message/recall";
import { bubbleRow, metaLine } from "../chat/message/row";
import { msgTraceHTML } from "../chat/message/turns";
import { face } from "../chat/people/avatars";
import { on as contacts } from "../chat/people/contact-actions";
import { notMutualUndelivHTML } from "../chat/people/peer-status";
import { procVoiceTag } from "../chat/steps/wiring";
import { accountState, bvErrorCardHTML } from "../chat/vozud/account-cards";
import { icon } from "../core/drawing/icons";
import { mdActivity } from "../core/drawing/markdown";
import { html, type Markup, nothing } from "../core/markup";
import { collapseB64, fmtDay } from "../core/words/format";
import { isMissionStep, missionCard, missionChip, missionStep } from "./missions/cards";
import { nameOnCard } from "./names";
import type { FriendConversation, FriendMessage } from "./records";

/** What the owner has said in person. */
export const ownWordsIn = ({ messages, offset }: FriendConversation): History =>
  historyOf(messages, offset, ({ dir, auto }) => dir === "out" && !auto);

/** The friend's face, which leads to their home page. */
export function friendFace(fingerprint: string, note: string, more: Markup = nothing): Markup {
  return html`<button type="button" class="ava-clk" title="看 TA 的主页" ${more} onclick="${contacts.peerHomeGo(fingerprint, note, false)}">${face(fingerprint, note)}</button>`;
}

/** There is one beside each message: the Tab key passes them by, and finds the one in the head. */
const BESIDE = html`tabindex="-1"`;

/** The rows of the last drawing. Those in which nothing has changed are handed out again. */
let made = new Map<string, PlacedRow>();

function rowOf(key: string, at: number, source: string, markup: () => Markup): PlacedRow {
  const known = made.get(key);
  return known?.made === source && known.at === at ? known : { key, at, made: source, markup };
}

interface Conversation {
  readonly d: FriendConversation;
  readonly fingerprint: string;
  readonly phone: boolean;
  /** What a quote calls the friend. */
  readonly quoted: string;
  /** Whose attachments are still arriving, and which messages never got there. */
  readonly pending: ReadonlySet<string>;
  readonly undelivered: ReadonlySet<string>;
}

/** The whole window as rows, with a time bar wherever time has passed. */
export function messageRows(d: FriendConversation, fingerprint: string, phone: boolean): PlacedRow[] {
  const pending = new Set(d.artifacts_pending);
  const undelivered = new Set(d.undelivered);
  const quoted = d.friend.name || nameOnCard(fingerprint, d.friend.note);
  const conversation = { d, fingerprint, phone, quoted, pending, undelivered };
  // Time bars say "昨天".
  const always = [fingerprint, d.friend.note, quoted, phone, fmtDay(new Date())];
  const rows: PlacedRow[] = [];
  let before = "";
  for (const [i, m] of d.messages.entries()) {
    if (m.type === "artifact_chunk") continue;
    const at = i + d.offset;
    const separator = chatTimeSep(before, m.ts);
    if (separator.text) rows.push(rowOf(`time ${m.id}`, at, separator.text, () => separator));
    const arriving = pending.has(m.id) && [d.artifacts_progress[m.id]];
    const around = [arriving, undelivered.has(m.id), d.traces[m.id], m.error_kind && accountState(), always];
    rows.push(rowOf(`msg-${m.id}`, at, JSON.stringify([m, around]), () => messageRow(m, conversation)));
    before = m.ts;
  }
  made = new Map(rows.map((row) => [row.key, row]));
  return rows;
}

function messageRow(m: FriendMessage, conversation: Conversation): Markup {
  const { d, fingerprint, phone, undelivered } = conversation;
  const { note } = d.friend;
  if (m.recalled) return chatRecalledHTML(m, note, phone);
  if (isMissionStep(m)) return missionStep(m, note, phone);
  const mine = m.dir === "out";
  const card = m.type === "task";
  const session = mine && !card ? m.session_id : "";
  return bubbleRow({
    id: `msg-${m.id}`,
    ts: m.ts,
    mine,
    phone,
    who: mine ? undefined : friendFace(fingerprint, note, BESIDE),
    meta: metaOf(m, phone),
    bubble: card ? missionCard(m, phone) : bubbleOf(m, conversation),
    below: html`${mine && undelivered.has(m.id) && notMutualUndelivHTML()}${bvErrorCardHTML(m)}${!card && missionChip(m)}${msgTraceHTML(
      { peer: fingerprint },
      m.id,
      d.traces[m.id],
      session,
      m.dur_ms,
    )}`,
  });
}

/** Who wrote it, if it wasn't the person; and what has become of it. */
function metaOf({ auto, status }: FriendMessage, phone: boolean): Markup | false {
  const marks = [
    auto && procVoiceTag(""),
    status === "queued" && html`${icon("clock")}待补发`,
    status === "error" && html`${icon("warn")}失败`,
  ].filter((mark) => !!mark);
  return marks.length > 0 && metaLine(html`${marks.map((mark, i) => [i > 0 && " · ", mark])}`, phone);
}

function bubbleOf(m: FriendMessage, { d, fingerprint, phone, quoted, pending }: Conversation): Markup {
  const attachment = chatAttOfGroupMsg(m, fingerprint, pending, d.artifacts_progress);
  const text = chatQuoteHTML(collapseB64(m.body), mdActivity);
  const inner = chatAttBubbleInner(attachment, text);
  const name = m.dir !== "out" && html`data-name="${quoted}"`;
  return html`<div class="${phone ? "mb-bub" : "wx-bubble"}${inner.cls}" data-no-i18n ${name} ${chatRecallAttr("friend", fingerprint, m)}>${inner.html}</div>`;
}
