// Reading the owner's conversation: only its latest messages, more when the owner scrolls back or jumps to an old
// one, and how soon to read again while the Vozud works.

import { addressQuery } from "../../core/address";
import { isMobileMode } from "../../core/layout";
import { api, isMissing } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { replacePage } from "../../core/surfaces/history";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { chatDraftMove } from "../composer/drafts";
import { type History, historyOf } from "../composer/history";
import { currentWith, forgetReads, noteCurrent } from "../conversation/as-it-was";
import { followLinkedMessage } from "../conversation/linked-message";
import { needsRead } from "../conversation/new-conversations";
import { type Paging, readBackAtTop, vozudOrganizationID } from "../conversation/paging";
import { chatLiveConnected } from "../message/push";
import { chatStreamOn } from "../message/streaming";
import { chatDraftKey, sessIdFor } from "../people/conversations";
import { MAIN_CHAT, type MainChatState, type OwnerMsg } from "../records";
import { chat, VOZUD } from "../state";

const PAGE = 100;
/** How much older than the message jumped to the window then begins. */
const BEFORE_JUMP = 20;
/** This many screens before the top the next page is read, so that the owner seldom has to wait there. */
const AHEAD = 2;

/** What is loaded of the conversation: its latest messages, as far back as the owner has gone. */
export const mainWindow = {
  /** How many messages the next read asks for. */
  limit: PAGE,
  conv: null as string | null,
  /** Place of the first loaded message in the whole conversation. */
  offset: 0,
  total: 0,
  messages: [] as OwnerMsg[],
  /** What the last read brought, as text. */
  latest: "",
};

/** A read, with the number of messages that it asked for. */
export type MainRead = MainChatState & { readonly limit: number };

/** The conversation that this page keeps to, whatever other tabs and devices open; "" is the daemon's current one. */
let kept = "";

/** The owner opens a conversation: this one, or else the daemon's current one. */
export function keepTo(conv = ""): void {
  kept = conv;
}

/** It is on screen, and stays there until the owner opens another one. */
export function keepToShown({ conv_id }: MainChatState): void {
  if (!vozudOrganizationID()) kept ||= conv_id;
}

export const conversationKept = (): string => addressQuery().get("conv") || kept;

/** The key of the drafts of the one that opens, as far as anybody knows before it is read. */
export function keyExpected(): string {
  const organization = vozudOrganizationID();
  const conv = organization ? `org:${organization}` : conversationKept() || currentWith(VOZUD);
  return chatDraftKey(VOZUD, conv);
}

/** One read; null when the owner has opened another conversation meanwhile. */
export async function readMainChat(limit: number): Promise<MainRead | null> {
  const organization = vozudOrganizationID();
  const conv = conversationKept();
  if (!organization && conv && !needsRead(conv))
    return { ...fit(MAIN_CHAT, { conv_id: conv, current_conv_id: conv }), limit };
  const d = await readConversation(organization, conv, limit).catch((failure) => {
    if (!isMissing(failure) || !conv || conv !== mainWindow.conv) throw failure;
    return currentInPlaceOf(conv, limit);
  });
  if (!d || organization !== vozudOrganizationID()) return null;
  const outdated = !organization && conv !== conversationKept() && d.conv_id !== conversationKept();
  return outdated ? null : { ...d, limit };
}

/** Another tab or device has deleted the conversation on screen: what was typed there goes on in the current one. */
async function currentInPlaceOf(conv: string, limit: number): Promise<MainChatState | null> {
  forgetReads();
  const current = await readConversation("", "", limit);
  if (conv !== conversationKept()) return null;
  chatDraftMove(chatDraftKey(VOZUD, conv), chatDraftKey(VOZUD, current.conv_id));
  toast(t("这个会话在别处删掉了。写到一半的话带到了现在这个会话"));
  keepTo(current.conv_id);
  if (!chat._sessMode && !addressQuery().has("conv")) return current;
  // The address names the one that is gone.
  replacePage(isMobileMode() ? `#/chat/${VOZUD}` : "#/chat");
  return null;
}

export async function readConversation(
  organization: string,
  conv: string,
  limit: number,
): Promise<MainChatState> {
  const query = new URLSearchParams();
  if (organization) query.set("org_id", organization);
  else {
    if (conv) query.set("conv", conv);
    query.set("limit", String(limit));
  }
  const askedAt = performance.now();
  const d = fit(MAIN_CHAT, await api(`/api/autonomy/chat?${query}`));
  if (!organization) noteCurrent(sessIdFor(VOZUD, d.current_conv_id), askedAt);
  return d;
}

/** What the owner has said there. */
export const ownWordsIn = ({ messages, offset }: MainChatState): History =>
  historyOf(messages, offset, ({ dir, kind }) => dir === "in" && !kind);

/** Takes over the window of a read. True when the message to jump to lies before it: the next read reaches back to it. */
function applyWindow(d: MainRead): boolean {
  const same = mainWindow.conv === d.conv_id;
  const latest = JSON.stringify([d.offset, d.messages]);
  // The very same messages cost nothing to draw.
  if (same && latest === mainWindow.latest) {
    d.messages = mainWindow.messages;
    d.offset = mainWindow.offset;
  } else if (same) keepEarlier(d);
  mainWindow.latest = latest;
  if (!same || d.limit >= mainWindow.limit) mainWindow.limit = PAGE;
  mainWindow.conv = d.conv_id;
  mainWindow.offset = Math.max(0, d.offset);
  mainWindow.total = d.total || d.messages.length;
  mainWindow.messages = d.messages;
  const index = placeToJumpTo();
  const back = mainWindow.total - index;
  // A daemon may cap what it returns: what was asked for and didn't come isn't asked for again.
  if (!(index < mainWindow.offset) || d.limit >= back) return false;
  mainWindow.limit = back + BEFORE_JUMP;
  return true;
}

/** Notices also name a message by its time. One from before what is loaded may stand anywhere there. */
function placeToJumpTo(): number {
  const { messages, offset } = mainWindow;
  const wanted = chat._flashMsgId;
  const at = wanted ? messages.findIndex(({ ts }) => ts === wanted) : -1;
  if (at >= 0) chat._flashMsgId = `${VOZUD}-${offset + at}`;
  const [, place] = /__vozud__-(\d+)$/.exec(chat._flashMsgId) ?? [];
  if (place) return Number(place);
  return Date.parse(wanted) < Date.parse(messages[0]?.ts ?? "") ? 0 : Number.NaN;
}

/** A refresh brings the latest messages only; what was loaded before them doesn't change any more. */
function keepEarlier(d: MainChatState): void {
  const { offset, total, messages } = mainWindow;
  const earlier = d.offset - offset;
  if (earlier <= 0 || earlier > messages.length || d.total < total) return;
  d.messages = [...messages.slice(0, earlier), ...d.messages];
  d.offset = offset;
}

/** The id of a message's row: its place in the whole conversation, however much of that is loaded. */
export const messageAnchor = (place: number) => `msg-${VOZUD}-${place}`;

/** A long page, since owners come back to what was said. Refreshes bring the latest messages only. */
export const mainPaging: Paging<MainRead> = {
  limit: () => mainWindow.limit,
  apply(d) {
    if (vozudOrganizationID()) return false;
    followLinkedMessage();
    return applyWindow(d);
  },
  wire: loadEarlierOnScroll,
};

/** Scrolling towards the top loads an earlier page, which is then drawn above what the owner is looking at. */
function loadEarlierOnScroll(scroller: HTMLElement, rerender: () => Promise<void>): void {
  readBackAtTop(
    scroller,
    () => AHEAD * scroller.clientHeight,
    async () => {
      const { offset, total } = mainWindow;
      if (offset === 0 || vozudOrganizationID()) return false;
      const loaded = total - offset;
      // Each read brings everything from there on, so the steps grow with the way.
      mainWindow.limit = loaded + Math.max(PAGE, Math.round(loaded / 2));
      await rerender();
      return mainWindow.offset < offset;
    },
  );
}

export const STREAM_POLL_MS = 400;
const WORK_POLL_MS = 2500;
const FRESH_SEND_MS = 3000;

/** How soon to read again; 0 while the Vozud rests, when the page's own poll is enough. */
export function chatVozudPollDelay(d: MainChatState, sentAt: number): number {
  if (!d.processing) return 0;
  if (chatLiveConnected()) return WORK_POLL_MS;
  return chatStreamOn(d) || Date.now() - sentAt < FRESH_SEND_MS ? STREAM_POLL_MS : WORK_POLL_MS;
}
