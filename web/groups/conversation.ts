// A conversation in a group, on the desktop and on the phone. The owner's own words stand on the right; everybody else, also
// the owner's Vozud and agents, on the left under their names. Those who are at work show below, each with steps, clock and
// stop of their own.

import type { ComposerForm } from "../chat/composer/composer";
import { desktopComposer } from "../chat/composer/desktop";
import { historyOf } from "../chat/composer/history";
import { keptWordsBuilt, keptWordsHTML } from "../chat/composer/kept-words";
import { chatAttOpts } from "../chat/composer/limits";
import { phoneComposer } from "../chat/composer/phone";
import { chatQuoteHTML } from "../chat/composer/quotes";
import { chatFailBusy, chatFailHTML } from "../chat/composer/send-failures";
import { uploadOf } from "../chat/composer/tray";
import type { PlacedRow } from "../chat/conversation/latest-first";
import { followLinkedMessage, wantedMessage, wantedMessageQuery } from "../chat/conversation/linked-message";
import { _grPage, pagesOf } from "../chat/conversation/paging";
import { chatDaySep } from "../chat/conversation/time-marks";
import {
  type Composer,
  type ConversationKind,
  conversationView,
  refreshConversation,
} from "../chat/conversation/view";
import { leftMark } from "../chat/list/rows";
import { type AttachmentItem, chatAttsBubbleInner } from "../chat/message/attachments";
import { groupMergeBatches } from "../chat/message/group-batches";
import { channel, chatSend, on as outbox } from "../chat/message/outbox";
import { chatAttOfGroupMsg } from "../chat/message/people-attachments";
import { chatRecallAttr, chatRecalledHTML, chatRecallWinSet } from "../chat/message/recall";
import { bubbleRow, metaLine } from "../chat/message/row";
import { filesBehind, rowsSentTo } from "../chat/message/sent-rows";
import { waitingDots } from "../chat/message/streaming";
import { liveTracesHTML, msgTraceHTML } from "../chat/message/turns";
import { conversationGone } from "../chat/pages/desktop";
import { mConversation } from "../chat/pages/phone-conversation";
import { face, ME, SELF } from "../chat/people/avatars";
import { markRead } from "../chat/people/badges";
import { on as contacts } from "../chat/people/contact-actions";
import { chatDraftKey, groupKey, groupOf, isCalled, partnerOf } from "../chat/people/conversations";
import { chat } from "../chat/state";
import { stopTurn } from "../chat/steps/panel";
import { procHeadHTML, procVoiceTag } from "../chat/steps/wiring";
import { accountState, bvErrorCardHTML } from "../chat/vozud/account-cards";
import { endTurn, stoppedTurns } from "../chat/vozud/stop";
import { callUp, type Exposed, expose, theElement, theEvent } from "../core/by-name";
import { icon, mIcon } from "../core/drawing/icons";
import { mdActivity } from "../core/drawing/markdown";
import { addSheet } from "../core/look/sheets";
import { drawChanged, html, type Markup, nothing, type Part } from "../core/markup";
import { iconBtn } from "../core/page-parts/buttons";
import { infoStrip, statusPill } from "../core/page-parts/pieces";
import { api, isMissing, say } from "../core/requests/daemon";
import { deed, hasEnded } from "../core/requests/deed";
import { fit } from "../core/shape";
import { collapseB64, fmtDay, fmtTime, trunc } from "../core/words/format";
import { t } from "../core/words/labels";
import sheet from "./groups.css" with { type: "text" };
import { on as mentions, mentionsIn, wireLongPress, wireMentions } from "./mentions";
import {
  groupDutyText,
  groupLeftWords,
  groupMemberName,
  groupNameSaid,
  groupNamesMerge,
  leftAt,
  listedGroup,
  whyMute,
} from "./names";
import {
  GROUP_MESSAGES,
  GROUP_REPLY,
  type GroupDetails,
  type GroupMessage,
  type GroupMessagesPage,
  type GroupView,
  pathOf,
} from "./records";

addSheet("groups", sheet);

/**
 * What one refresh hands on: the page of messages, the group it belongs to, and the keys of those
 * at work elsewhere. The hooks of groupIn take it from here.
 */
type Read = GroupMessagesPage & { readonly view: GroupView; readonly typing: readonly string[] };

/** The group on screen, as it was read last. */
let _grpView: GroupView | null = null;

/** Members, notices and rules that are still on their way; another question would only wait behind them. */
const lateDetails = new Map<string, Promise<GroupDetails>>();

/** What was read before, or what the list says. */
function knownDetails(gid: string): GroupDetails | undefined {
  // Names and typing stay empty because only the view is kept between reads. When this answer is
  // used, the rows of others at work are absent from that draw.
  if (_grpView?.gid === gid) return { group: _grpView, names: {}, typing: [] };
  const listed = listedGroup(gid);
  // A group that isn't listed either gives undefined, and then read has nothing to fall back on
  // and waits for the details however long they take.
  return listed && fit(GROUP_REPLY, { group: listed });
}

/** How much longer than on the messages themselves their reader waits. */
const DETAILS_MS = 1000;

/**
 * Gives the asked details if they come in time, otherwise the known ones. A failed request is
 * turned into `known` as well, so comparing with that very object tells both slow and failed apart
 * from answered.
 */
async function detailsOr(known: GroupDetails, gid: string, asked: Promise<GroupDetails>) {
  const late = new Promise<GroupDetails>((over) => setTimeout(over, DETAILS_MS, known));
  const details = await Promise.race([asked.catch(() => known), late]);
  if (details !== known) return details;
  // A request that has already failed passes here too. Its rejection runs `end` directly
  // afterwards, so the entry goes again and the next read asks anew instead of meeting the old
  // failure.
  lateDetails.set(gid, asked);
  const end = () => lateDetails.delete(gid);
  asked.then(({ group, names }) => {
    end();
    // They may always be late: the next read has them at least.
    groupNamesMerge(gid, names);
    // The owner may have opened another group meanwhile, whose view must not be overwritten.
    // Nothing is redrawn here; the newer view serves as the known one in the next read.
    if (_grpView?.gid === gid) _grpView = { ...group, gid };
  }, end);
  return known;
}

/**
 * Asks for details and messages at the same time. A failure of the messages fails the read; a
 * failure of the details does so only when nothing is known of the group yet.
 */
async function read(key: string, limit: number): Promise<Read> {
  const gid = groupOf(key);
  const askDetails = async () => fit(GROUP_REPLY, await api(`${pathOf(gid)}?members=30`));
  // A request still under way from an earlier read is joined, not repeated.
  const asked = lateDetails.get(gid) ?? askDetails();
  // Whether they fail matters only once the messages are there.
  asked.catch(() => {});
  // The messages are awaited first, and the extra time for the details starts after them: with
  // messages there at 300 ms, the details have until about 1300 ms.
  const messages = await api(`${pathOf(gid)}/messages?limit=${limit}${wantedMessageQuery()}`);
  const page = fit(GROUP_MESSAGES, messages);
  // Looked up after the wait, so that a view which came in during it is used.
  const known = knownDetails(gid);
  const { group: view, names, typing } = await (known ? detailsOr(known, gid, asked) : asked);
  groupNamesMerge(gid, names);
  groupNamesMerge(gid, page.names);
  return { ...page, view: { ...view, gid }, typing };
}

/**
 * The owner's typed words alone: what their Vozud wrote is also "out", but carries `by`.
 */
const ownWordsIn = ({ messages, offset }: GroupMessagesPage) =>
  historyOf(messages, offset, ({ dir, by }) => dir === "out" && !by);

const pages = pagesOf(_grPage);

/**
 * Describes a group conversation to the shared view, once for each layout. Both share the paging
 * and the group on screen; `name` keeps their element ids apart.
 */
function groupIn(phone: boolean): ConversationKind<Read> {
  const name = phone ? "m-grp" : "grp";
  return {
    phone,
    name,
    paging: {
      ...pages,
      // When the linked message is the oldest one loaded and part of a batch, more is read so that
      // the batch's beginning comes in. With a total of 200, an offset of 150 and a maxCount of 9,
      // needed is 59: a limit of 50 rises to 59 and the result is true. At offset 0 there is
      // nothing earlier, and needed stays 0.
      apply(d) {
        const [first] = d.messages;
        const isPart = d.offset > 0 && !!first?.batch && first.id === wantedMessage();
        // Its row may begin earlier, and would be another one as soon as that is read.
        const needed = isPart ? d.total - d.offset + chatAttOpts("g:").maxCount : 0;
        const readsOn = _grPage.limit < needed;
        if (readsOn) _grPage.limit = needed;
        return pages.apply(d) || readsOn;
      },
    },
    // Gives null when the group can no longer be read though it was on screen; other failures go
    // on to the caller.
    async read(key, limit) {
      const began = performance.now();
      try {
        return await read(key, limit);
      } catch (failure) {
        // One that was never seen here says why it can't be read.
        const wasHere = _grpView?.gid === groupOf(key);
        if (!wasHere || !isMissing(failure)) throw failure;
        // A read that began before the moment noted in leftAt was overtaken by the leaving itself.
        // Its missing group is expected, so conversationGone isn't called. Both times come from
        // the page's running clock, which is why `began` is taken before the request.
        if (began < (leftAt.get(groupOf(key)) ?? 0)) return null;
        await conversationGone(key, _grpView!.name);
        return null;
      }
    },
    // A message inside a batch has no row of its own, so the one to flash is exchanged for the
    // message whose row holds it. Stops that have taken effect are cleared here, before the rows
    // are made.
    taken(d) {
      followLinkedMessage();
      chat._flashMsgId = rowOf(chat._flashMsgId, d);
      prune(d);
    },
    // The view is set first: later reads fall back on it, and the list of mentions asks for it
    // while the owner types.
    shows(d) {
      _grpView = d.view;
      isCalled(groupKey(d.view.gid), d.view.name);
      mentionsIn(d.view);
      chatRecallWinSet(d);
      if (phone) drawTitle(d.view);
    },
    atRest: (d) => ({ ...d, live_traces: [], typing: [] }),
    said: ownWordsIn,
    head: phone ? undefined : ({ view }) => headHTML(view),
    strips: ({ view }) => stripsHTML(view, phone),
    // From top to bottom: messages, what is still being sent, the owner's own agents at work, then
    // those of others. The index ties each piece of markup to its trace, so liveTracesHTML has to
    // keep their order. A group that was left shows nobody else at work, and the welcome stands
    // only where all four are empty.
    rows(d) {
      const { view, live_traces, typing } = d;
      const { gid, left } = view;
      const rows = [
        ...messageRows(d, phone),
        ...rowsSentTo(chatDraftKey(groupKey(gid)), name, phone, batchAtEnd(d)),
        ...liveTracesHTML(live_traces, `g:${gid}`, phone, ownName(view), (voice) =>
          stopControl(gid, voice),
        ).map((markup, i) => ({ key: `live ${live_traces[i]!.voice}`, markup })),
        ...(left ? [] : typing.map((key) => typingRow(view, key, phone))),
      ];
      const none = html`<div class="empty">群里还没消息 —— 说第一句吧</div>`;
      return rows.length > 0 ? rows : [{ key: "welcome", markup: none }];
    },
    composer: ({ view }) => composerOf(view, phone),
    // Runs again after later draws. The mark on the element keeps the long press from being wired
    // twice; a new element has no mark and is wired afresh.
    drawn: ({ view }) => {
      const area = phone && document.getElementById("mconv-body");
      if (area && !area.dataset.holds) {
        area.dataset.holds = view.gid;
        wireLongPress(area);
      }
    },
    markRead: (_, key) => markRead(key, `${pathOf(groupOf(key))}/read`),
  };
}

/** On the phone a conversation can open before the lists are known. */
const ownName = ({ member_list, my_fp }: GroupView): string =>
  chat._a2aData?.name || member_list.find(({ fp }) => fp === my_fp)?.name || t("我");

function headHTML(view: GroupView): Markup {
  const { gid, name, members, mine, local } = view;
  const onDuty = html`<span class="chip" title="我的分身在本群参与自动应答">${icon("bot")}分身在岗</span>`;
  const state = leftMark(view) || (local.vozud_on && onDuty);
  return html`<header class="wx-convh">${face(groupKey(gid), name)}<h1 class="sess-ttl cut" data-no-i18n>${name || t("群")}</h1><span class="conv-note"><span>${members}人</span>${mine && html` · <span>我是群主</span>`}</span>${state}
    <span class="conv-tools">${iconBtn("chatlog", "聊天记录", callUp("chOpen", groupKey(gid), name))}${iconBtn("more", "群设置", callUp("groupSettingsDrawer", gid))}</span></header>`;
}

/**
 * The phone's title stands outside the conversation, so it is drawn apart from the rows. Having
 * left takes precedence over being on duty, and where the page has no title nothing happens.
 */
function drawTitle({ name, members, left, left_reason, local }: GroupView): void {
  const title = document.querySelector(".m-top .m-title");
  const tag = left ? groupLeftWords({ left_reason }).tag : local.vozud_on && "分身在岗";
  const count = html`<small>（${members}人）</small>${!!tag && html`<small> · <span>${tag}</span></small>`}`;
  if (title) drawChanged(title, html`<span data-no-i18n>${name || t("群")}</span>${count}`);
}

const PIN_LENGTH = { desktop: 120, phone: 60 };

/** Who is on duty, and the latest notice; or that the owner is no longer in. */
function stripsHTML(view: GroupView, phone: boolean): Markup {
  const { gid, left, pins } = view;
  if (left) return infoStrip("logout", groupLeftWords(view).bar);
  const duty = groupDutyText(view);
  // The newest notice is the last in the list: of three, the third is shown with 共3条 beside it.
  // With a single one the count is left out.
  const pin = pins.at(-1);
  const settings = callUp(phone ? "mGroupInfoSheet" : "groupSettingsDrawer", gid, "board");
  const notice =
    !!pin &&
    html`<button type="button" class="info-strip" title="点开群设置查看/管理公告" onclick="${settings}">${icon("pin")}<span class="cut" data-no-i18n>${trunc(pin.body, phone ? PIN_LENGTH.phone : PIN_LENGTH.desktop)}</span>${pins.length > 1 && html`<small>共${pins.length}条 ›</small>`}</button>`;
  return html`${!!duty && infoStrip("bot", html`在岗：<span data-no-i18n title="${duty}">${duty}</span>`)}${notice}`;
}

/** What was sent in one go stands in the row of its first message. */
const rowOf = (message: string, { messages }: Read): string =>
  groupMergeBatches(messages).find(({ _batch = [] }) => _batch.some(({ id }) => id === message))?.id ??
  message;

/** What belongs to it and is still on its way stands with it. If it was recalled, that stands by itself. */
function batchAtEnd({ messages }: Read): string | undefined {
  // Undefined for an empty list, for a last message that came alone and for a recalled one; files
  // still on their way then get no place in its row.
  const last = messages.at(-1);
  return last?.recalled ? undefined : last?.batch;
}

/**
 * Makes the rows, with a day's heading before a message where one is due. The markup is a
 * function, so a row costs little until it is really drawn.
 */
function messageRows(d: Read, phone: boolean): PlacedRow[] {
  const { view, offset, artifact_peer } = d;
  const pending = new Set(d.artifacts_pending);
  const peer = artifact_peer || groupKey(view.gid);
  // What rows depend on besides their message. Today's date is among it, so that what was made
  // yesterday doesn't count as the same after midnight.
  const always = [view.gid, phone, fmtDay(new Date()), chat._a2aData?.name];
  let before = "";
  let place = offset;
  const merged = groupMergeBatches(d.messages);
  return merged.flatMap((m) => {
    const at = place;
    // Places count messages, not rows. With an offset of 40 and a first row holding three
    // messages, the next row stands at 43.
    place += 1 + (m._batch?.length ?? 0);
    // A message that was sent anew gets no row, but its place is already counted, so the later
    // ones stay right. `before` is untouched too: a day's heading due here falls to the next
    // message drawn.
    if (m.status === "retried") return [];
    const separator = chatDaySep(before, m.ts);
    before = m.ts;
    const all = [m, ...(m._batch ?? [])];
    // For a message that isn't pending this is false; for a pending one without progress it is
    // undefined, which becomes null in `made`. The two states therefore differ there.
    const progress = all.map(({ id }) => pending.has(id) && d.artifacts_progress[id]);
    const speaker = [groupMemberName(view, m.from), groupNameSaid(view, m.from)];
    // Files still on their way can join the last row alone, since that is where their batch is
    // still growing.
    const batch = m === merged.at(-1) && batchAtEnd(d);
    const behind = batch ? filesBehind(chatDraftKey(groupKey(view.gid)), batch) : [];
    // `made` puts into one string what the row is drawn from. Whatever messageRow newly comes to
    // show belongs in it as well, or a change of it leaves the string the same.
    const row = {
      key: `msg-${m.id}`,
      at,
      made: JSON.stringify([
        all,
        speaker,
        progress,
        behind.length,
        d.traces[m.id],
        m.error_kind && accountState(),
        always,
      ]),
      markup: () => messageRow(d, m, all, { phone, peer, pending, behind }),
    };
    return separator.text ? [{ key: `day ${m.id}`, at, markup: separator }, row] : [row];
  });
}

/**
 * What messageRows has worked out already and messageRow needs besides the message.
 */
interface Around {
  readonly phone: boolean;
  readonly peer: string;
  readonly pending: ReadonlySet<string>;
  readonly behind: readonly AttachmentItem[];
}

function messageRow(
  d: Read,
  m: GroupMessage,
  all: readonly GroupMessage[],
  { phone, peer, pending, behind }: Around,
): Markup {
  const { view } = d;
  const ours = m.dir === "out";
  // Only what the owner has typed stands on the right.
  const mine = ours && m.by !== "vozud";
  const name = ours ? ownName(view) : groupMemberName(view, m.from);
  const said = ours ? name : groupNameSaid(view, m.from);
  // Leaves before anything else is built: a recalled message shows no attachments, failure or
  // trace.
  if (m.recalled) return chatRecalledHTML(m, ours ? "" : name, phone);
  // Lists the ids of all messages in the row, such as "a b c", since the row itself bears just the
  // first one's id.
  const holds = all.length > 1 && html`data-holds="${all.map(({ id }) => id).join(" ")}"`;
  const attachments = all.map((one) => chatAttOfGroupMsg(one, peer, pending, d.artifacts_progress));
  // The words come from the first message alone; the others in the row add their attachments.
  const text = m.body ? chatQuoteHTML(collapseB64(m.body), mdActivity) : nothing;
  const inner = chatAttsBubbleInner([...attachments, ...behind], text);
  const at =
    !ours && html`data-fp="${m.from}" ${m.by === "vozud" && !!m.agent && html`data-at="${m.agent}"`}`;
  // A turn that was stopped, or that its account couldn't pay for, has said nothing.
  const isSilent = m.status === "stopped" || !inner.html.text;
  const bubble = isSilent
    ? nothing
    : html`<div class="${phone ? "mb-bub" : "wx-bubble"}${inner.cls}" data-no-i18n data-name="${said}" ${holds} ${at} ${chatRecallAttr("group", view.gid, m)}>${inner.html}</div>`;
  // Only the owner's side can send again. A failure on another's side becomes a mark in metaOf.
  const failed =
    ours && m.status === "error" && chatFailHTML("other", on.groupRetry(view.gid, m.id, theElement));
  return bubbleRow({
    id: `msg-${m.id}`,
    ts: m.ts,
    mine,
    phone,
    who: faceOf(m, { name, ours, mine, phone, view }),
    meta: metaLine(
      html`${metaOf(m, name, ours, mine && phone)}${behind.length > 0 && html` · <span>发送中…</span>`}`,
      phone,
    ),
    bubble,
    below: html`${failed}${bvErrorCardHTML(m)}${msgTraceHTML({ gid: view.gid }, m.id, d.traces[m.id])}`,
  });
}

/**
 * `ours` covers the owner and their Vozud and agents; `mine` only what the owner typed, and so
 * implies `ours`. An answer of the owner's Vozud is ours but not mine: it stands on the left, with
 * the owner's name.
 */
interface Speaker {
  readonly name: string;
  readonly ours: boolean;
  readonly mine: boolean;
  readonly phone: boolean;
  readonly view: GroupView;
}

/** Leads to their home page; pressed with the other button, or long, it mentions them. */
function faceOf(m: Pick<GroupMessage, "from" | "agent">, { name, ours, mine, phone, view }: Speaker): Markup {
  const picture = mine ? face(ME, "") : face(ours ? SELF : m.from, name);
  const menu = !ours && !phone && html`oncontextmenu="${mentions.grpMemberMenu(theEvent, m.from, name)}"`;
  const at = m.agent || (ours ? name : groupNameSaid(view, m.from));
  // The phone has no other button, so the name to mention waits in data-at for the long press. The
  // owner's own Vozud has it too.
  const hold = phone && !mine && html`data-at="${at}"`;
  return html`<button type="button" class="ava-clk ${phone && !mine && "m-grp-ava"}" tabindex="-1" title="${ours ? "看我的主页" : "看 TA 的主页"}" ${menu} ${hold} onclick="${contacts.peerHomeGo(m.from, name, ours)}">${picture}</button>`;
}

function metaOf(m: GroupMessage, name: string, ours: boolean, nameless: boolean): Part {
  // Several marks can stand together, for instance 自动 and 待补发; those that don't apply are dropped,
  // so that no lone dot is drawn.
  const marks = [
    m.auto && "自动",
    m.status === "queued" && html`${icon("clock")}待补发`,
    m.status === "error" && !ours && html`${icon("warn")}失败`,
    m.status === "stopped" && statusPill("over", "已停止"),
  ].filter((mark) => !!mark);
  return html`${!nameless && html`<span data-no-i18n>${name}</span> `}${m.by === "vozud" && procVoiceTag(m.agent ?? "")} <time>${fmtTime(m.ts)}</time>${marks.map((mark) => html` · <span>${mark}</span>`)}`;
}

/** Somebody else's Vozud or agent at work; how far it is only they know. */
function typingRow(view: GroupView, key: string, phone: boolean): PlacedRow {
  // Splits at the first slash only: "ab12/helper/x" gives "ab12" and "helper/x". Without a slash
  // the voice is empty, which means the person's Vozud.
  const [fingerprint = "", voice = ""] = key.split(/\/(.*)/s);
  const name = groupMemberName(view, fingerprint);
  const label = voice ? `${name} 的 ${voice}` : `${name} 的分身`;
  const speaker = { from: fingerprint, agent: voice };
  const says = html`<div class="${phone ? "mb-typing" : "wx-typing"}">${waitingDots} ${label}正在处理…</div>`;
  const markup = bubbleRow({
    id: `typing-${key}`,
    mine: false,
    phone,
    who: phone ? faceOf(speaker, { name, ours: false, mine: false, phone, view }) : face(fingerprint, name),
    meta: procHeadHTML({ who: name, tag: procVoiceTag(voice), mobile: phone }),
    bubble: says,
  });
  return { key: `typing ${key}`, markup };
}

/**
 * The line break ends the group's id, so that prune, looking for "g1\n", doesn't touch the turns
 * of "g12".
 */
const turnOf = (gid: string, voice: string): string => `${gid}\n${voice}`;

/** Whoever has ended can be stopped again when they work next. */
function prune({ view: { gid }, live_traces }: Read): void {
  // Only this group's turns are compared, because the read says nothing about other conversations.
  // Deleting from a set while going through it is allowed.
  const running = new Set(live_traces.map(({ voice }) => turnOf(gid, voice)));
  for (const turn of stoppedTurns)
    if (turn.startsWith(`${gid}\n`) && !running.has(turn)) stoppedTurns.delete(turn);
}

const stopControl = (gid: string, voice: string): Markup =>
  stoppedTurns.has(turnOf(gid, voice))
    ? html`<span class="wx-elapsed">正在停止…</span>`
    : stopTurn(on.groupStopSeat(gid, voice), "停止这一轮", "停止");

const groupStopSeat = (gid: string, voice: string): Promise<void> =>
  endTurn({
    turn: turnOf(gid, voice),
    ask: async (send) => fit({ stopped: false }, await send(`${pathOf(gid)}/stop`, "POST", { voice })),
    async isRunning() {
      // One message is enough to ask for, as only the live traces are looked at.
      const { live_traces } = fit(GROUP_MESSAGES, await api(`${pathOf(gid)}/messages?limit=1`));
      return live_traces.some((turn) => turn.voice === voice);
    },
    words: { failed: "停止失败：{message}", none: "当前没在处理" },
  });

/** While the owner may not speak it says why; their draft waits in sight. */
function composerOf(view: GroupView, phone: boolean): Composer {
  const { gid, left } = view;
  const draftKey = chatDraftKey(groupKey(gid));
  // Having left outweighs being muted. An empty reason means that the owner may speak.
  const why = left ? groupLeftWords(view).ro : whyMute(view);
  const input = phone ? "m-grp-input" : "grp-input";
  // Changes whenever the reason does, so an open form and a muted one of the same group never look
  // alike.
  const form = `${gid} ${why}`;
  if (why) {
    const markup = () =>
      html`<div class="grp-mute" data-foot>${icon(left ? "logout" : "mute")}<span>${why}</span><textarea class="sr" id="${input}" data-draft-key="${draftKey}" aria-label="${why}" disabled></textarea>${keptWordsHTML(draftKey)}</div>`;
    return { draftKey, input, form, markup, built: keptWordsBuilt };
  }
  return {
    draftKey,
    input,
    form,
    ...openForm(gid, draftKey, phone),
  };
}

function openForm(gid: string, draftKey: string, phone: boolean): ComposerForm {
  const form = phone
    ? phoneComposer({
        name: "m-grp",
        tray: `mg:${gid}`,
        draftKey,
        placeholder: "在群里说点什么…（@ 可点名）",
        send: outbox.chatSend(),
      })
    : desktopComposer({
        name: "grp",
        tray: `g:${gid}`,
        draftKey,
        label: "在群里说点什么…",
        placeholder: "在群里说点什么…（Enter 发送，Shift+Enter 换行，@ 可点名）",
        send: chatSend,
        sendCall: outbox.chatSend(),
      });
  return {
    markup: form.markup,
    built() {
      // The id has to match the composer's name above, and the field must be in the document by
      // now. The view is handed over as a function, so members who come in later are found as
      // well.
      const input = document.getElementById(phone ? "m-grp-input" : "grp-input") as HTMLTextAreaElement;
      // The list of names hears the keys first.
      wireMentions(input, () => _grpView);
      form.built();
    },
  };
}

channel("g", {
  apart: true,
  joins: true,
  again: true,
  // Takes one file at a time; several sent together are separate messages that share `batch`.
  // Without a file the attachment is left out of the request altogether.
  post({ to, body, files: [file], batch }, stop) {
    const gid = groupOf(partnerOf(to));
    return say(`${pathOf(gid)}/send`, { body, ...(file && { attachment: uploadOf(file) }), batch }, stop);
  },
  async history(to, limit = 50) {
    const gid = groupOf(partnerOf(to));
    // Both are needed: if either request fails, so does the whole.
    const [reply, page] = await Promise.all([
      api(`${pathOf(gid)}?members=30`),
      api(`${pathOf(gid)}/messages?limit=${limit}`),
    ]);
    const { group } = fit(GROUP_REPLY, reply);
    return { ...ownWordsIn(fit(GROUP_MESSAGES, page)), isShut: group.left || whyMute(group) !== "" };
  },
});

/** Sends once more what the daemon couldn't pass on. */
async function groupRetry(gid: string, id: string, button: HTMLButtonElement): Promise<void> {
  chatFailBusy(button, true);
  // Lets deed find out how things stand when the answer is lost. A message that isn't found counts
  // as not failed.
  const hasFailed = async () => {
    const { messages } = fit(GROUP_MESSAGES, await api(`${pathOf(gid)}/messages?limit=15&message=${id}`));
    return messages.find((m) => m.id === id)?.status === "error";
  };
  await deed("重发失败：{message}", (send) => send(`${pathOf(gid)}/retry`, "POST", { id }), {
    look: hasEnded(hasFailed),
  });
  // The button is freed before the refresh, which then draws the message's new status.
  chatFailBusy(button, false);
  await refreshConversation();
}

/**
 * Built once when the module loads, before `on` exists below. The hooks may use `on` because they
 * run later; reading it directly in groupIn would throw.
 */
const desktop = conversationView(groupIn(false));
const phone = conversationView(groupIn(true));

/** Draws the conversation of this group; softly when it refreshes. */
const groupRenderConv = (gid: string, soft: boolean): Promise<void> => desktop.render(groupKey(gid), soft);
const mRenderGroupConv = (gid: string, soft: boolean): Promise<void> => phone.render(groupKey(gid), soft);

/** The phone's page. */
async function mGroupConv(gid: string): Promise<void> {
  // The title is a general one until the first read is drawn and drawTitle puts in the group's
  // name.
  const action = html`<button type="button" class="m-act" title="群信息" onclick="${callUp("mGroupInfoSheet", gid)}">${mIcon("info")}</button>`;
  await mConversation({ title: "群聊", action }, (soft) => mRenderGroupConv(gid, soft));
}

/**
 * Makes these callable by name from the markup, where handlers are written as text.
 */
const on = expose({
  groupRenderConv,
  mRenderGroupConv,
  mGroupConv,
  groupRetry,
  groupStopSeat,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
