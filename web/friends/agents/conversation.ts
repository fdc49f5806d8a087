// A conversation with one of the owner's named agents, on the desktop and on the phone. The owner gives it work there, also
// while it is busy, and it reports back, also about what it did in a group that woke it.

import { desktopComposer } from "../../chat/composer/desktop";
import { chatDraftMove, chatDraftsFor } from "../../chat/composer/drafts";
import { historyIn, historyOf } from "../../chat/composer/history";
import { composerHostFill, composerHostHTML } from "../../chat/composer/host-chip";
import { phoneComposer } from "../../chat/composer/phone";
import { answerHTML, chatQuoteHTML } from "../../chat/composer/quotes";
import { chatOwnerAttPayload } from "../../chat/composer/tray";
import { noteCurrent } from "../../chat/conversation/as-it-was";
import type { PlacedRow } from "../../chat/conversation/latest-first";
import { followLinkedMessage, wantedMessage } from "../../chat/conversation/linked-message";
import { chatPageApply, chatPageState, pagesOf } from "../../chat/conversation/paging";
import { chatTimeSep } from "../../chat/conversation/time-marks";
import {
  type Composer,
  type ConversationKind,
  conversationView,
  refreshConversation,
} from "../../chat/conversation/view";
import { agentReplyInner } from "../../chat/message/attachments";
import { channel, chatSend, on as outbox, sentTo } from "../../chat/message/outbox";
import { bubbleRow, metaLine, ownerBubble } from "../../chat/message/row";
import { rowsSentTo } from "../../chat/message/sent-rows";
import { waitingDots } from "../../chat/message/streaming";
import { agentTurnProcHTML } from "../../chat/message/turns";
import { conversationGone } from "../../chat/pages/desktop";
import { mConversation } from "../../chat/pages/phone-conversation";
import { face } from "../../chat/people/avatars";
import { markRead } from "../../chat/people/badges";
import {
  agentKey,
  agentOf,
  chatDraftKey,
  conversationOf,
  partnerOf,
  sessIdFor,
  sessParseId,
  sessTitleFor,
} from "../../chat/people/conversations";
import { sessLockedAgent, sessPickBtnHTML, sessPickSync } from "../../chat/sidebar/partner";
import { sessOpen } from "../../chat/sidebar/session-window";
import { canBeUsed, switchSoon, switchTo } from "../../chat/sidebar/switching";
import { chat } from "../../chat/state";
import { ProcessPanel, stopTurn } from "../../chat/steps/panel";
import { procHeadHTML, procLiveKey, procSinceOf } from "../../chat/steps/wiring";
import { accountState, bvErrorCardHTML } from "../../chat/vozud/account-cards";
import { callUp, type Exposed, expose } from "../../core/by-name";
import { icon, mIcon } from "../../core/drawing/icons";
import { mdActivity } from "../../core/drawing/markdown";
import { addSheet } from "../../core/look/sheets";
import { drawChanged, html, type Markup, nothing } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { statusPill, type Tone } from "../../core/page-parts/pieces";
import { type ApiError, api, isMissing, say, whenMissing } from "../../core/requests/daemon";
import { deed, hasBecome, type Send } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { messageOf, toast } from "../../core/toasts/toast";
import { collapseB64, fmtDay, timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { AGENT_CONVERSATION, type AgentConversation, type AgentMessage, type WokeInfo } from "../records";
import sheet from "./agents.css" with { type: "text" };

addSheet("friends", sheet, "agents-sheet");

const PHONE_POLL_MS = 3000;

const pathOf = (name: string) => `/api/a2a/agents/${encodeURIComponent(name)}`;

/** How much of the conversation is read: one for both layouts, of which only one is in use. */
const agPage = chatPageState();
const pages = pagesOf(agPage);

const ownWordsIn = ({ messages, offset }: AgentConversation) =>
  historyOf(messages, offset, ({ role }) => role === "owner");

function agentIn(phone: boolean): ConversationKind<AgentConversation> {
  /** The message that an address or a search leads to, by its time. */
  const wanted = () => /^ag-(\d+)$/.exec(wantedMessage())?.[1];
  const prefix = phone ? "m-ag" : "myag";
  return {
    phone,
    name: prefix,
    paging: {
      ...pages,
      apply(d) {
        chatPageApply(agPage, d);
        // Later reads bring along what the jump has reached back to.
        if (wanted() && agPage.offset > 0)
          agPage.limit = Math.max(agPage.limit, agPage.total - agPage.offset);
        return false;
      },
    },
    async read(key, limit) {
      const message = wanted();
      const query = `limit=${limit}${message ? `&message=${message}` : ""}`;
      const reply = await api(`${pathOf(agentOf(key))}/messages?${query}`).catch(whenMissing(null));
      if (!reply) {
        await myAgentGone(agentOf(key));
        return null;
      }
      const d = fit(AGENT_CONVERSATION, reply);
      return isOvertaken(d, key) ? null : d;
    },
    taken(d, key) {
      followLinkedMessage();
      keepSentence(draftKeyOf(agentOf(key), d), phone);
      noteCurrent(sessIdFor(key, d.conv_id));
    },
    shows: phone ? drawTitle : undefined,
    atRest: (d) => ({ ...d, busy: false }),
    stay: (draftKey) => hearsThere(draftKey, switchSoon).catch(() => {}),
    said: ownWordsIn,
    head: phone ? undefined : desktopHead,
    rows(d, key) {
      const name = agentOf(key);
      const rows = [
        ...messageRows(d, name, phone),
        ...rowsSentTo(draftKeyOf(name, d), prefix, phone),
        ...runningRows(d, name, phone),
      ];
      return rows.length > 0 ? rows : [{ key: "welcome", markup: nothingYet(name, phone) }];
    },
    composer: (d, key) => composerOf(d, agentOf(key), phone),
    drawn(d, key) {
      if (phone) return;
      composerHostFill("myag-host");
      sessPickSync(key, sessLockedAgent(d.messages));
    },
    markRead: (_, key) => markRead(key, `${pathOf(agentOf(key))}/read`),
  };
}

const composerOn = () => document.querySelector<HTMLTextAreaElement>("#myag-input, #m-ag-input");

/**
 * The daemon has answered with another of the agent's conversations, which is the current one by now. If the address names the one
 * that is shown, that stays until its owner is back, and if they have just said something there, it becomes the current one again.
 */
function isOvertaken({ conv_id }: AgentConversation, key: string): boolean {
  const shown = composerOn()?.dataset.draftKey ?? "";
  if (partnerOf(shown) !== key || shown === chatDraftKey(key, conv_id)) return false;
  const isNamed =
    chat._sessMode && shown === chatDraftKey(key, sessParseId(chat._sessCur)?.conv) && historyIn(shown);
  return !!isNamed || sentTo(shown).some(({ state }) => state === "waiting" || state === "leaving");
}

/**
 * Agents hear and show only their current conversation, which may be another one by now. An order does this in its turn, wherever
 * it was given.
 */
async function makeCurrent(id: string, isInTurn = false): Promise<void> {
  const isHere = () => chat._sessMode && chat._sessCur === id;
  // What can't be known holds nobody up.
  if (!(isInTurn || isHere()) || (await canBeUsed(id).catch(() => true))) return;
  try {
    await switchTo(id, isInTurn);
  } catch (failure) {
    // One without messages can't be made the current one: opened anew, its words go on in another.
    if (isMissing(failure) && isHere()) sessOpen(id);
    throw failure;
  }
}

addEventListener("focus", () => {
  if (agentOf(chat._a2aPeer)) makeCurrent(chat._sessCur).catch(() => {});
});

/**
 * Takes the owner's words along to the conversation that is shown by now: on the desktop those that are being typed, on the phone,
 * which shows only the agent's current conversation, all that were written for the agent.
 */
function keepSentence(draftKey: string, phone: boolean): void {
  const input = composerOn();
  const written = input === document.activeElement ? [input?.dataset.draftKey ?? ""] : [];
  const agent = partnerOf(draftKey);
  for (const before of phone ? chatDraftsFor(agent) : written)
    if (before !== draftKey && partnerOf(before) === agent) chatDraftMove(before, draftKey);
}

const myAgentGone = (name: string): Promise<void> => conversationGone(agentKey(name), name);

/** Every segment of an agent keeps its own draft. */
const draftKeyOf = (name: string, { conv_id }: AgentConversation) => chatDraftKey(agentKey(name), conv_id);

const busyMark = html`<span class="ag-busy" title="正在干活"><i></i>运行中</span>`;

function desktopHead({ busy, conv_id, messages }: AgentConversation, key: string): Markup {
  const name = agentOf(key);
  const settings = btn("Agent 设置", callUp("myAgentSettingsDrawer", name), "quiet", "gear");
  return html`<header class="wx-convh">${face(key, name)}<h1 class="sess-ttl cut" data-no-i18n>${sessTitleFor(key, conv_id, messages)}</h1>
    <span class="chip named ag-who">${icon("bot")}<span class="cut" data-no-i18n title="${name}">${name}</span></span>${busy && busyMark}<span class="conv-tools">${settings}</span></header>`;
}

function drawTitle({ busy }: AgentConversation, key: string): void {
  const title = document.querySelector(".m-top .m-title");
  if (title)
    drawChanged(
      title,
      html`<span data-no-i18n>${agentOf(key)}</span>${busy && html` · <span>运行中</span>`}`,
    );
}

const nothingYet = (name: string, phone: boolean): Markup =>
  phone
    ? html`<div class="empty"><p>还没吩咐过 ${name}</p><p>它会在自己的工作目录里干活、在这里向你汇报</p></div>`
    : html`<div class="empty">还没吩咐过 ${name} —— 它会在自己的工作目录里干活，并在这里向你汇报</div>`;

function messageRows(d: AgentConversation, name: string, phone: boolean): PlacedRow[] {
  // Time bars say "昨天".
  const always = [name, phone, fmtDay(new Date())];
  let before = "";
  const ids = new Set<string>();
  return d.messages.flatMap((m, i) => {
    const at = i + d.offset;
    // A search finds it by its time. Two messages can be of the same moment.
    const id = idOf(m);
    const key = ids.has(id) ? `${id}-${at}` : id;
    ids.add(id);
    const separator = chatTimeSep(before, m.ts);
    before = m.ts;
    const row = {
      key,
      at,
      made: JSON.stringify([m, always, m.error_kind && accountState()]),
      markup: () => messageRow(m, name, d.conv_id, phone),
    };
    const woke = agentWokeHTML(m.woke);
    return [
      ...(separator.text ? [{ key: `time ${key}`, at, markup: separator }] : []),
      ...(woke.text ? [{ key: `woke ${key}`, at, markup: woke }] : []),
      row,
    ];
  });
}

const idOf = ({ ts }: AgentMessage): string => `msg-ag-${timeOf(ts)?.getTime() ?? 0}`;

function messageRow(m: AgentMessage, name: string, conv: string, phone: boolean): Markup {
  const common = { id: idOf(m), ts: m.ts, phone };
  const body = collapseB64(m.body);
  if (m.role === "owner") {
    const bubble = ownerBubble(agentReplyInner(name, m, chatQuoteHTML(body)), phone);
    return bubbleRow({ ...common, mine: true, bubble });
  }
  const words = m.role === "group" ? chatQuoteHTML : answerHTML;
  const inner = agentReplyInner(name, m, words(body, mdActivity));
  return bubbleRow({
    ...common,
    mine: false,
    who: face(agentKey(name), name),
    meta: m.role === "group" && metaLine(groupLine(m), phone),
    bubble: html`<div class="ma-bubble${inner.cls} ${m.err && "ag-failed"}" data-no-i18n data-name="${name}">${inner.html}</div>`,
    below: html`${bvErrorCardHTML(m)}${agentTurnProcHTML(name, m, m.conv_id || conv)}`,
  });
}

const groupLine = (m: AgentMessage): Markup =>
  html`<span>${icon("group")}在群「<span data-no-i18n>${m.woke?.group}</span>」发言</span> ${agentOutcomeHTML(m)}`;

const OUTCOMES: Readonly<Record<string, readonly [Tone, string]>> = {
  sent: ["fine", "已发到群里"],
  skipped: ["over", "判定无需插话"],
  failed: ["failed", "这轮没干成"],
  stopped: ["over", "已停止"],
};

/** How a turn ended that a group had woken the agent for. */
function agentOutcomeHTML({ outcome = "" }: Pick<AgentMessage, "outcome">): Markup {
  const known = Object.hasOwn(OUTCOMES, outcome) && OUTCOMES[outcome];
  return known ? statusPill(...known) : nothing;
}

/** What woke the agent, when that wasn't the owner. */
function agentWokeHTML(woke: WokeInfo | undefined): Markup {
  if (woke?.kind !== "group") return nothing;
  const { group, from, body } = woke;
  return html`<div class="ag-woke"><p>${icon("megaphone")}唤醒自 <b>${group ? html`<span data-no-i18n>${group}</span>` : "群聊"}</b>${!!from && html`<span data-no-i18n> · ${from}</span>`}</p>${
    !!body && html`<blockquote class="brief" data-no-i18n>${body}</blockquote>`
  }</div>`;
}

function runningRows(d: AgentConversation, name: string, phone: boolean): PlacedRow[] {
  if (!d.busy) return [];
  const bubble = html`<div class="typing-bubble">${phone ? icon("brain") : waitingDots}${name} 正在干活…</div>`;
  const below = ProcessPanel.render({
    id: procLiveKey(`ag:${name}`),
    live: true,
    steps: d.live_trace,
    controls: stopControl(name, phone),
  });
  const running = bubbleRow({
    id: phone ? "m-ag-working" : "myag-working",
    phone,
    mine: false,
    who: face(agentKey(name), name),
    meta: procHeadHTML({ who: name, since: procSinceOf(d.live_trace), mobile: phone }),
    bubble,
    below,
  });
  const woke = agentWokeHTML(d.live_woke);
  return [...(woke.text ? [{ key: "woke", markup: woke }] : []), { key: "working", markup: running }];
}

const stopControl = (name: string, phone: boolean): Markup =>
  phone
    ? stopTurn(on.mMyAgentStop(name), "终止这一轮")
    : stopTurn(on.myAgentStop(name), "终止这一轮（排着的也一并清掉）");

function composerOf(d: AgentConversation, name: string, phone: boolean): Composer {
  const draftKey = draftKeyOf(name, d);
  const form = phone
    ? phoneComposer({
        name: "m-ag",
        tray: `mag:${name}`,
        draftKey,
        placeholder: `吩咐 ${name}…`,
        send: outbox.chatSend(),
      })
    : desktopComposer({
        name: "myag",
        tray: `ag:${name}`,
        draftKey,
        label: `吩咐 ${name}…`,
        placeholder: `吩咐 ${name}…（Enter 发送，Shift+Enter 换行）`,
        before: sessPickBtnHTML(agentKey(name), sessLockedAgent(d.messages)),
        after: composerHostHTML("myag-host"),
        send: chatSend,
        sendCall: outbox.chatSend(),
      });
  return { draftKey, input: phone ? "m-ag-input" : "myag-input", form: name, ...form };
}

/** Nobody has looked into it since it was open, and another device may have opened another one. */
async function hearsThere(draftKey: string, open = switchTo): Promise<void> {
  const { partner, conv } = conversationOf(draftKey);
  // One without messages can't be made the current one.
  if (conv) await open(sessIdFor(partner, conv), true).catch(whenMissing(undefined));
}

/** While the agent works on something else a message waits its turn there. */
channel("ag", {
  hearsThere,
  async post({ to, body, files }, stop) {
    const { partner, conv } = conversationOf(to);
    if (conv) await makeCurrent(sessIdFor(partner, conv), true);
    return say(`${pathOf(agentOf(partner))}/chat`, { body, ...chatOwnerAttPayload(files) }, stop);
  },
  async history(to, limit = 50) {
    const name = agentOf(partnerOf(to));
    const d = fit(AGENT_CONVERSATION, await api(`${pathOf(name)}/messages?limit=${limit}`));
    // Another conversation with the agent may be the current one now.
    return { ...ownWordsIn(d), isShut: ![draftKeyOf(name, d), chatDraftKey(agentKey(name))].includes(to) };
  },
  taken(answer, to) {
    const name = agentOf(partnerOf(to));
    if (fit({ queued: false }, answer).queued)
      toast(t("{name} 还在干上一件，这句排上了，干完接着办", { name }));
  },
  says(failure) {
    const { status, data } = (failure ?? {}) as Partial<ApiError>;
    // The agent's own answer needs no explanation.
    const isItsOwn = status === 409 || (status === 400 && data?.code === "chat_no_image");
    return isItsOwn ? messageOf(failure) : t("没吩咐成：{message}", { message: messageOf(failure) });
  },
});

async function myAgentStop(name: string): Promise<void> {
  const work = async (send: Send) => fit({ stopped: false }, await send(`${pathOf(name)}/stop`, "POST"));
  const isBusy = async () => fit(AGENT_CONVERSATION, await api(`${pathOf(name)}/messages?limit=1`)).busy;
  const reply = await deed("停止失败：{message}", work, {
    stops: true,
    look: hasBecome(true, isBusy, (is) => !is && { stopped: true }),
  });
  if (!reply) return;
  toast(t(reply.stopped ? "已停止 {name} 这一轮" : "{name} 当前没在干活", { name }));
  await refreshConversation();
}

const desktop = conversationView(agentIn(false));
const phone = conversationView(agentIn(true));

/** Draws the conversation with this agent; softly when it refreshes. */
const myAgentRenderConv = (name: string, soft: boolean): Promise<void> =>
  desktop.render(agentKey(name), soft);

/** The phone's page. */
async function mMyAgentConv(name: string): Promise<void> {
  const action = html`<button type="button" class="m-act" title="Agent 设置" onclick="${callUp("mMyAgentSheet", name)}">${mIcon("info")}</button>`;
  await mConversation({ title: name, action }, (soft) => phone.render(agentKey(name), soft), PHONE_POLL_MS);
}

const on = expose({
  myAgentGone,
  myAgentRenderConv,
  mMyAgentConv,
  myAgentStop,
  mMyAgentStop: myAgentStop,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
