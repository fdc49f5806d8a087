// The owner's conversation with their Vozud, on the desktop and on the phone. The daemon's history is the only truth; a
// sentence on its way and a turn that is running are drawn from local state and decided anew by every read.

import { byName, callUp } from "../../core/by-name";
import { html, type Markup, nothing } from "../../core/markup";
import { t } from "../../core/words/labels";
import { currentWith } from "../conversation/as-it-was";
import type { PlacedRow } from "../conversation/latest-first";
import { vozudOrganizationID } from "../conversation/paging";
import { type ConversationKind, type ConversationView, conversationView } from "../conversation/view";
import { lastSentAt, sentTo } from "../message/outbox";
import { chatLiveFollow, chatLiveStop } from "../message/push";
import { bubbleRow } from "../message/row";
import { rowsSentTo } from "../message/sent-rows";
import {
  chatHandoffEnded,
  chatHandoffLiveIndex,
  chatProcRowOn,
  chatStreamLanded,
  chatStreamOn,
  chatStreamPatch,
  streamRow,
  waitingDots,
} from "../message/streaming";
import { a2aMarkVozudRead } from "../people/badges";
import { chatDraftKey, conversationOf } from "../people/conversations";
import type { MainChatState } from "../records";
import { chat, VOZUD } from "../state";
import { ProcessPanel, stopTurn } from "../steps/panel";
import { procElapsedHTML, procHeadHTML, procLiveKey, procMeta } from "../steps/wiring";
import { vozudOnboardingHTML } from "./distillation";
import { notificationOwnerContext, notificationOwnerIsHistorical } from "./earlier";
import { idOf, type Layout } from "./layout";
import { vozudOrganizationBar, vozudOrganizationEmptyHTML } from "./organization";
import {
  chatVozudPollDelay,
  keepTo,
  keepToShown,
  keyExpected,
  type MainRead,
  mainPaging,
  mainWindow,
  ownWordsIn,
  readMainChat,
} from "./read";
import { messageRows } from "./rows";
import { isStopping, turnRuns } from "./stop";

const views = new WeakMap<Layout, ConversationView>();

function viewOf(layout: Layout): ConversationView {
  let view = views.get(layout);
  if (!view) views.set(layout, (view = conversationView(vozudIn(layout))));
  return view;
}

/** Reads the conversation and draws what changed. A hard drawing opens it: it always draws, at the bottom. */
export const renderMainChat = (layout: Layout, soft: boolean): Promise<void> =>
  viewOf(layout).render(VOZUD, soft);

/** What is the Vozud's own about its conversation. */
function vozudIn(layout: Layout): ConversationKind<MainRead> {
  const { phone } = layout;
  const input = idOf(layout, "vozud-input");
  const bubble = idOf(layout, "vozud-stream-text");
  return {
    phone,
    name: idOf(layout, "vozud"),
    paging: mainPaging,
    read: (_, limit) => readMainChat(limit),
    taken(d) {
      keepToShown(d);
      turnRuns(d);
      chatStreamLanded(bubble, d);
      if (vozudOrganizationID()) return chatLiveStop();
      const viewing = () => layout.onScreen() && !vozudOrganizationID();
      const write = (text: string) => chatStreamPatch(bubble, { streaming_text: text });
      const turn = d.streaming && d.streaming_since;
      const rerender = () => renderMainChat(layout, true);
      chatLiveFollow({ conv: d.conv_id, turn, write, viewing, rerender });
    },
    shows(d) {
      const organization = vozudOrganizationID();
      chat._vozudLastMsgs = d.messages;
      chat._vozudConvId = organization ? "" : d.conv_id;
      if (!organization) layout.shows?.(d);
    },
    expected: keyExpected,
    atRest: (d) => ({ ...d, processing: false, current_conv_id: currentWith(VOZUD) ?? d.current_conv_id }),
    stay: (draftKey) => keepTo(conversationOf(draftKey).conv),
    said: ownWordsIn,
    head: layout.head,
    strips: (d) =>
      html`${vozudOrganizationBar(d.organization, phone)}${d.messages.length > 0 && layout.strip()}`,
    rows: (d) => conversationRows(layout, d),
    composer(d) {
      const draftKey = keyOf(d);
      const form = layout.composer(draftKey, d);
      return {
        draftKey,
        input,
        markup: form.markup,
        built() {
          form.built();
          byName.matterReplyChipSync?.();
          notificationOwnerContext(d);
        },
      };
    },
    drawn(d) {
      if (chatStreamOn(d)) chatStreamPatch(bubble, d);
      layout.drawn?.(d);
    },
    markRead,
    readAgainIn: (d) => layout.pollDelay(chatVozudPollDelay(d, lastSentAt())),
  };
}

const keyOf = (d: MainChatState) =>
  chatDraftKey(VOZUD, d.organization ? `org:${d.organization.id}` : d.conv_id);

function markRead(d: MainChatState): boolean {
  const organization = vozudOrganizationID();
  if (organization) byName.sessOrgMarkRead?.(organization);
  // A window of its own marks only its conversation, and the daemon takes the current one for that.
  else if (notificationOwnerIsHistorical(d) || (chat._sessMode && d.conv_id !== d.current_conv_id))
    return false;
  else a2aMarkVozudRead();
  return true;
}

/** Everything in the message area, in order: the history, the sentence on its way, the turn that is running. */
function conversationRows(layout: Layout, d: MainChatState): PlacedRow[] {
  const { phone, prefix } = layout;
  const liveHandoff = chatHandoffLiveIndex(d.messages, d.processing);
  if (liveHandoff < 0) chatHandoffEnded();
  const { processing_since: since } = d;
  const stop = phone ? callUp("mVozudStop", since) : callUp("a2aStopProcessing", "", since);
  const stopping = isStopping();
  const offset = d.organization ? 0 : mainWindow.offset;
  const rows = messageRows(d, { phone, offset, liveHandoff, footer: footerOf(d), stop, stopping });
  const said = sentTo(keyOf(d));
  if (d.messages.length === 0 && said.length === 0) {
    const greeting = d.organization ? vozudOrganizationEmptyHTML(d.organization) : vozudOnboardingHTML();
    rows.push({ key: "welcome", markup: greeting });
  }
  rows.push(...rowsSentTo(keyOf(d), idOf(layout, "vozud"), phone));
  const working = chatProcRowOn(d, liveHandoff);
  const net = !d.processing && said.some(({ state }) => state === "unsure");
  // Nobody works on what hasn't left yet.
  if (working || net || said.some(({ state }) => state === "taken")) {
    rows.push({ key: "working", markup: workingRow(layout, d, net, working && stop) });
  }
  if (chatStreamOn(d)) rows.push(streamRow(prefix, phone, stop, stopping));
  return rows;
}

const footerOf = (d: MainChatState) => procMeta({ runner: d.processing_runner, model: d.processing_model });

/** The Vozud at work: one line that says so, and its steps with the stop below. `stop` ends the turn, once there is one. */
function workingRow(layout: Layout, d: MainChatState, net: boolean, stop: Markup | false): Markup {
  const { phone } = layout;
  const stopping = isStopping();
  const since = (d.processing && d.processing_since) || lastSentAt() || Date.now();
  const words = stopping ? t("正在停止…") : underWay(d, net);
  const controls = stopping
    ? html`<span>${t("正在停止…")}</span>`
    : html`${!phone && procElapsedHTML(since)}${stop && stopTurn(stop)}`;
  const steps =
    stop &&
    ProcessPanel.render({
      id: procLiveKey(VOZUD, ""),
      live: true,
      rawLines: d.processing_lines,
      steps: [],
      meta: footerOf(d),
      controls,
    });
  const bubble = html`<div class="${phone ? "mb-typing" : "wx-typing"}">${waitingDots} ${words} ${!net && procHeadHTML({ since, mobile: phone })}</div>`;
  return bubbleRow({
    id: idOf(layout, "vozud-loading"),
    mine: false,
    phone,
    bubble,
    below: steps || nothing,
  });
}

/** `net` is true while nobody knows whether the owner's words have arrived. */
function underWay({ processing, processing_image }: MainChatState, net: boolean): string {
  if (processing && processing_image) return "正在看图，图片较大，需要一点时间…";
  return net ? "连接中断，正在确认这句话是否送达…" : "分身正在处理…";
}
