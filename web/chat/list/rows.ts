// The rows of the conversation lists: the owner's Vozud, named agents, friends and groups, and the contacts of the
// desktop's column. A click anywhere on a row opens it; for the keyboard its name is a button.

import { callUp } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import type { Row } from "../../core/drawing/keyed";
import { isPhonePage } from "../../core/layout";
import { html, type Markup, nothing, type Part } from "../../core/markup";
import { mChev } from "../../core/page-parts/phone-frame";
import { fmtRowTime, timeOf } from "../../core/words/format";
import { currentWith } from "../conversation/as-it-was";
import { groupLastPreview, recalledBy } from "../message/recall";
import { saidSince, waitsHTML } from "../message/sent-rows";
import { a2aAvatar, avaVer, face } from "../people/avatars";
import { stillUnread } from "../people/badges";
import { agentKey, agentOf, chatDraftKey, groupKey, groupOf, namelessName } from "../people/conversations";
import { notMutualListTag, peerStatusLine, peerStatusOf } from "../people/peer-status";
import { vozudAgentBadge } from "../people/runners";
import type { A2aData, Friend, GroupSummary, NamedAgent } from "../records";
import { chat, type ListPart, VOZUD } from "../state";
import { agByRecent, agFoldChipHTML, agVisible } from "./agent-fold";
import { lastWords } from "./preview";

interface RowParts {
  /** The attribute that the selection finds the row by. */
  readonly mark?: Markup;
  readonly click: Markup;
  readonly face: Markup;
  readonly name: Markup;
  /** Beside the name. */
  readonly tags?: Part;
  /** When something last happened, as the daemon writes times. */
  readonly time?: string;
  readonly line: Part;
}

/** On the phone an arrow stands where there is no time. */
export function rowMarkup({ mark, click, face, name, tags, time, line }: RowParts): Markup {
  return html`<div class="wx-ci" ${mark} onclick="${click}">${face}
    <div class="wx-ci-h"><button type="button" class="cut">${name}</button>${tags}${!!time && html`<time>${fmtRowTime(time)}</time>`}</div>
    <div class="wx-ci-l cut">${line}</div>${!time && isPhonePage() && mChev()}</div>`;
}

/** What names a person, a group or an agent; never translated. */
export const named = (name: string): Markup => html`<span data-no-i18n>${name}</span>`;

export const friendName = ({ note, fingerprint }: Friend): string => note || namelessName(fingerprint);

/** What was said last. An attachment without words is the panel's to name, in its own language. */
const spoken = (text: string): Markup =>
  /^\[(图片|附件 .+)\]$/.test(text) ? html`<span>${text}</span>` : named(lastWords(text));

/** What stands beside a name and goes when there is no room for both. */
const marks = (all: Markup): Markup => html`<span class="wx-marks">${all}</span>`;

export const opens = (key: string) => ({
  mark: html`data-peer="${key}"`,
  click: callUp("a2aOpenConv", key),
});

const unreadOf = (key: string, counted: number) => stillUnread(key, counted, chat._askedAt[partOf(key)]);

const partOf = (key: string): ListPart => (groupOf(key) ? "groups" : agentOf(key) ? "agents" : "people");

/** Left out for the conversation on screen, whose composer holds it. */
const draftLine = (key: string): Markup => (key === chat._a2aPeer ? nothing : waitsHTML(chatDraftKey(key)));

/** The lists are asked every few seconds, and may not know yet what their owner has just said. */
const justSaid = (key: string) => saidSince(chatDraftKey(key, currentWith(key)), chat._askedAt[partOf(key)]);

export function vozudRow(unread: number): Row {
  const tags = html`<i class="live-dot"></i>${agFoldChipHTML(chat._myAgents)}${!isPhonePage() && vozudAgentBadge()}`;
  const line = "跟你的分身直接对话";
  return {
    key: VOZUD,
    markup: rowMarkup({
      ...opens(VOZUD),
      face: face(VOZUD, "", { count: unreadOf(VOZUD, unread) }),
      name: html`我的分身`,
      tags,
      line,
    }),
  };
}

const SPOKEN_BY: Readonly<Record<string, string>> = { owner: "我：", group: "群里发言：" };

export function agentRows(): Row[] {
  const agents = agVisible(chat._myAgents, chat._a2aPeer).map((agent) => {
    const said = justSaid(agentKey(agent.name));
    return said ? { ...agent, last_role: "owner", last_body: said.text, last_ts: said.at } : agent;
  });
  return agByRecent(agents).map((agent) => {
    const key = agentKey(agent.name);
    return { key, markup: agentRow(key, agent) };
  });
}

function agentRow(key: string, { name, unread, busy, last_role, last_body }: NamedAgent): Markup {
  return rowMarkup({
    ...opens(key),
    face: face(key, name, { count: unreadOf(key, unread) }),
    name: named(name),
    tags: marks(
      html`<span class="chip plain">Agent</span>${busy && html`<span class="ag-busy" title="正在干活"><i></i>运行中</span>`}`,
    ),
    line: last_body
      ? html`${SPOKEN_BY[last_role]}${spoken(last_body)}`
      : isPhonePage()
        ? "点开吩咐它干活"
        : "点开吩咐它干活——它在自己的目录里干、在这里汇报",
  });
}

/** Milliseconds as the daemon writes times; "" for never. */
const wireTime = (ts: number): string => (ts > 0 ? new Date(ts).toISOString() : "");

/** A row with the time that it is sorted by. */
interface TimedRow {
  readonly ts: number;
  readonly row: Row;
}

export function friendRow(listed: Friend): TimedRow {
  const key = listed.fingerprint;
  const said = justSaid(key);
  const friend = said
    ? { ...listed, last_msg: said.text, last_at: wireTime(said.at), last_dir: "out", last_recalled: false }
    : listed;
  const ts = a2aFriendTS(friend);
  const unread = unreadOf(key, friend.unread);
  const draft = draftLine(key);
  const made = JSON.stringify([friend, avaVer(key), unread, draft.text]);
  const markup = () =>
    rowMarkup({
      ...opens(key),
      face: face(key, friend.note, { count: unread, status: statusOf(friend) }),
      name: named(friendName(friend)),
      time: wireTime(ts),
      line: html`${friend.not_mutual && notMutualListTag()}${draft.text ? draft : friendLastLine(friend)}`,
    });
  return { ts, row: { key, made, markup } };
}

/** When something last happened with a friend: a message, or else becoming friends. */
function a2aFriendTS({ last_at, added_at }: Friend): number {
  const times = [last_at, added_at].map((wire) => timeOf(wire)?.getTime() ?? 0);
  return Math.max(0, ...times);
}

function friendLastLine({ note, last_msg, last_dir, last_recalled, msg_count }: Friend): Part {
  const mine = last_dir === "out";
  if (last_recalled) return recalledBy(mine ? "" : note || "对方");
  // What comes without words, such as a step of a mission, is a message as well.
  if (!last_msg) return msg_count > 0 ? nothing : "（还没往来）";
  const [we, they] = isPhonePage() ? ["我方：", "对方："] : ["我的分身：", "对方分身："];
  return html`${mine ? we : they}${spoken(last_msg)}`;
}

export const statusOf = ({ online, peer_human, pending_confirm }: Friend) =>
  peerStatusOf(online, peer_human, pending_confirm);

export function groupRow(listed: GroupSummary): TimedRow {
  const key = groupKey(listed.gid);
  const said = justSaid(key);
  const group = said ? { ...listed, last_body: said.text, last_recalled: false, last_ts: said.at } : listed;
  const unread = group.muted || group.left ? 0 : unreadOf(key, group.unread);
  const draft = draftLine(key);
  const made = JSON.stringify([group, unread, draft.text]);
  const markup = () => {
    const { applications, last_body, last_ts, left, members, name } = group;
    const said = groupLastPreview(group);
    const waiting = html`<span class="grp-appbadge" title="有入群申请等你审批">${icon("addc")}${applications}</span>`;
    return rowMarkup({
      ...opens(key),
      face: face(key, name, { count: unread }),
      name: named(name),
      tags: html`${marks(html`${!left && html`<span class="grp-cnt">${members}人</span>`}${leftMark(group)}`)}${applications > 0 && waiting}${mutedMark(group)}`,
      time: wireTime(last_ts),
      line: draft.text ? draft : said === last_body ? spoken(said) : said,
    });
  };
  return { ts: group.last_ts, row: { key, made, markup } };
}

/** Says of a group that its owner is no longer in it. */
export function leftMark({ left, left_reason }: Pick<GroupSummary, "left" | "left_reason">): Markup | false {
  const [tag, why] =
    left_reason === "dissolved"
      ? ["已解散", "群主已解散此群，历史保留在本机"]
      : ["已不在群", "你已被移出此群，历史保留在本机"];
  return left && html`<span class="chip plain" title="${why}">${tag}</span>`;
}

/** It stays, however long the name is: whoever sees no count has to know why. */
const mutedMark = ({ muted }: GroupSummary): Markup | false =>
  muted && html`<span class="grp-mutetag" role="img" title="已开免打扰">${icon("mute")}</span>`;

const selects = (contact: string) => ({
  mark: html`data-contact="${contact}"`,
  click: callUp("a2aSelContact", contact),
});

export function requestsRow(requests: A2aData["requests_in"]): Row {
  const [first] = requests;
  const none = isPhonePage() ? "加好友 / 看申请" : "暂无新申请";
  return {
    key: "new",
    markup: rowMarkup({
      ...(isPhonePage() ? { click: callUp("mFriendRequests") } : selects("new")),
      face: html`<span class="wx-face"><span class="ava requests">${icon("addc")}</span></span>`,
      name: html`新的朋友`,
      tags: requests.length > 0 && html`<span class="pending-badge">${requests.length}</span>`,
      line: first ? html`${first.name || namelessName(first.from)} 请求加你` : none,
    }),
  };
}

export function contactRow(friend: Friend): Row {
  const { fingerprint, msg_count, pending_confirm } = friend;
  const name = friendName(friend);
  const markup = () =>
    rowMarkup({
      ...selects(fingerprint),
      face: html`<span class="wx-face">${a2aAvatar(name)}</span>`,
      name: named(name),
      line: pending_confirm ? peerStatusLine("wait") : `往来 ${msg_count} 条`,
    });
  return { key: fingerprint, made: JSON.stringify([name, msg_count, pending_confirm]), markup };
}

/** A group among the contacts. */
export function groupContactRow(group: GroupSummary): Row {
  const { gid, name, members, mine } = group;
  const key = groupKey(gid);
  return {
    key,
    markup: rowMarkup({
      // Without the attribute that marks the open conversation: what is selected here is a contact.
      click: opens(key).click,
      face: face(key, name, { count: 0 }),
      name: named(name),
      tags: html`${marks(html`${leftMark(group)}`)}${mutedMark(group)}`,
      line: html`<span>${members}人</span>${mine && html` · <span>我是群主</span>`}`,
    }),
  };
}
