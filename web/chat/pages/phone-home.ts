// The phone's first page: every conversation, the latest first below the owner's Vozud and their agents. Its other
// segments are the conversations about organizations, for an owner who belongs to any, and the contacts.

import { currentAddress } from "../../core/address";
import { callUp, type Exposed, expose, theValue } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import type { Row } from "../../core/drawing/keyed";
import { draw, drawChanged, html, type Markup } from "../../core/markup";
import { onPageEnd, onReread, pageAfter, pageEvery } from "../../core/page";
import { countText, refreshBells } from "../../core/page-parts/counts";
import { mBell, mShell } from "../../core/page-parts/phone-frame";
import { keepPicture, mSpin } from "../../core/page-parts/snapshots";
import { oneOf } from "../../core/shape";
import { panel } from "../../core/state";
import { perTab, stored } from "../../core/stored";
import {
  drawList,
  friendsByName,
  ifKnown,
  isKnown,
  listed,
  missingRows,
  rowsOr,
  talkRows,
} from "../list/column";
import { NAMES, oneTabStop } from "../list/one-tab-stop";
import { phoneContactRow, phoneOrganizationRow } from "../list/phone-rows";
import { agentRows, groupContactRow, requestsRow, vozudRow } from "../list/rows";
import { a2aFilterList, a2aRenderSearchResults, on as search, searchText } from "../list/search";
import { refreshChatBadge } from "../people/badges";
import type { A2aData } from "../records";
import { chat, type ListPart } from "../state";
import { onLists, pollLists, readLists } from "./lists";

const POLL_MS = 5000;
const FRAMES = 3;
/** Under other addresses the page stays as it was opened. */
const REFRESHED_AT = ["#/", "#/chat", "#/friends"];

const SEGMENTS = { msg: "消息", org: "组织", contacts: "通讯录" } as const;
type Segment = keyof typeof SEGMENTS;
const _mChatTab = stored("m_chattab", oneOf("msg", "org", "contacts"), perTab);

/** An owner who has left their last organization finds its segment again with the next one. */
function mChatTabActive(): Segment {
  const chosen = _mChatTab.get();
  return chosen === "org" && !mayBeInOrganizations() ? "msg" : chosen;
}

const mayBeInOrganizations = (): boolean =>
  chat._sessOrgs.length > 0 || chat._notRead.organizations !== undefined;

function mChatTab(segment: Segment): void {
  _mChatTab.set(segment);
  isPicture = false;
  mRenderChat();
  screen!.scrollTop = 0;
  load();
}

let screen: HTMLElement | undefined;
/** A row that the owner saw when they left, and where. */
let seen: Place | undefined;
let openedAt = 0;
/** The rows are those of last time. */
let isPicture = false;

/** The page. */
export async function mChat(): Promise<void> {
  // Nothing is open beside this list.
  chat._a2aPeer = "";
  openedAt = Date.now();
  const before = screen;
  screen = mShell({ tab: "home", title: "聊天", action: mBell() });
  refreshBells();
  if (before) {
    // The very rows, as they were left, however many there are.
    keepPicture(screen);
    screen.append(...before.childNodes);
    if (seen) bringBack(seen, FRAMES);
  } else showPicture();
  onPageEnd(() => {
    seen = firstInSight(screen!);
  });
  mRenderChat();
  onReread(load);
  pageEvery(POLL_MS, poll);
  if (isPicture) pageAfter(SLOW_MS, mRenderChat);
  await load();
}

interface Place {
  readonly row: Element;
  readonly y: number;
}

function firstInSight(area: Element): Place | undefined {
  const { top } = area.getBoundingClientRect();
  for (const row of area.querySelectorAll(".wx-ci")) {
    const { top: y, bottom } = row.getBoundingClientRect();
    if (bottom > top) return { row, y: y - top };
  }
  return undefined;
}

/** Heights of rows out of sight are guesses, which only become true as they come into view. */
function bringBack(place: Place, framesLeft: number): void {
  const { row, y } = place;
  if (framesLeft === 0 || !row.isConnected) return;
  screen!.scrollTop += row.getBoundingClientRect().top - screen!.getBoundingClientRect().top - y;
  requestAnimationFrame(() => bringBack(place, framesLeft - 1));
}

/** Until the first answer the rows are those of last time. The frame around them is new: the owner may search at once. */
function showPicture(): void {
  isPicture = mSpin(screen);
  if (!isPicture) return;
  const picture = document.createElement("div");
  picture.append(...screen!.childNodes);
  const segment = picture.querySelector<HTMLElement>("#m-chat")?.dataset.segment as Segment;
  draw(screen!, frame(segment));
  for (const part of ["#m-chat-seg", "#wx-rows"]) {
    // An earlier version of the panel may have left the picture.
    screen!.querySelector(part)!.append(...(picture.querySelector(part)?.childNodes ?? []));
  }
}

const ROWS = ["people", "groups", "agents"] as const;
/** From then on nobody waits for a part that is slow to see who has written. */
const SLOW_MS = 5000;
const PARTS = [...ROWS, "organizations"] as const;

/** Whether there is a network is asked once for each visit. */
const parts = (): ListPart[] => (chat._askedAt.network < openedAt ? ["network", ...PARTS] : [...PARTS]);

/** Whoever had friends at the last visit has them still; the next poll asks. */
const load = (): Promise<void> => readLists(chat._network?.enabled ? PARTS : parts());

/** Nothing moves while the owner searches. */
function poll(): void {
  const searching = searchText().trim() !== "" || document.activeElement?.matches("#m-chat input");
  if (searching || !REFRESHED_AT.includes(currentAddress())) return;
  pollLists(parts());
  refreshChatBadge();
}

onLists(mRenderChat);

/** Draws the page from what is known; elsewhere it does nothing. */
function mRenderChat(): void {
  if (!screen?.isConnected) return;
  // Last time's rows lead to the same conversations, and are better than some: those would move once more.
  const needed = Date.now() - openedAt < SLOW_MS ? ROWS : (["people"] as const);
  if (isPicture && needed.some((part) => !isKnown(part) && chat._notRead[part] === undefined)) return;
  isPicture = false;
  const data = listed();
  const segment = mChatTabActive();
  if (screen.querySelector<HTMLElement>("#m-chat")?.dataset.segment !== segment) draw(screen, frame(segment));
  drawChanged(screen.querySelector("#m-chat-seg")!, mChatSeg(segment));
  const rows = LISTS[segment](data);
  const list = screen.querySelector<HTMLElement>("#wx-rows")!;
  const wrote = drawList(list, rows, mRenderChat);
  oneTabStop(list, NAMES);
  const box = screen.querySelector("input");
  if (!box) return;
  if (box !== document.activeElement) box.value = searchText();
  a2aRenderSearchResults();
  if (wrote && searchText()) a2aFilterList(searchText());
}

function frame(segment: Segment): Markup {
  const box = html`<label class="m-search">${icon("search")}<input type="search" placeholder="搜索聊天记录" aria-label="搜索聊天记录" autocomplete="off" oninput="${search.a2aFilterList(theValue)}"></label>`;
  // What is found in messages comes late, and would move the people above it under the finger.
  return html`<div id="m-chat" data-segment="${segment}"><div id="m-chat-seg" class="m-seg"></div>${segment === "msg" && box}<div id="wx-rows"></div><div id="wx-srch-box"></div></div>
    <button type="button" class="m-fab" data-foot title="加好友 / 发起群聊 / 加入群 / 创建 Agent" onclick="${callUp("mPlusSheet")}">${icon("plus")}</button>`;
}

function mChatSeg(active: Segment): Markup {
  const organizations = mayBeInOrganizations();
  const unread = { msg: panel._mChatUnread, org: chat._sessOrgUnread, contacts: 0 };
  const button = (segment: Segment) => {
    const count = organizations ? unread[segment] : 0;
    return html`<button type="button" class="${segment === active && "on"}" aria-pressed="${String(segment === active)}" onclick="${on.mChatTab(segment)}"><span>${SEGMENTS[segment]}</span>${
      count > 0 && html` <span class="pending-badge">${countText(count)}</span>`
    }</button>`;
  };
  return html`${button("msg")}${organizations && button("org")}${button("contacts")}`;
}

const LISTS: Record<Segment, (data: A2aData) => Row[]> = {
  msg: (data) => [
    // Whatever else is known, the owner's Vozud can be reached.
    vozudRow(data.vozud_unread),
    ...agentRows(),
    ...missingRows("people", "groups", "agents"),
    ...ifKnown("people", () => [requestsRow(data.requests_in)]),
    ...rowsOr(none("还没有会话", "点右下角 ＋ 加好友或建群"), talkRows(data), "people", "groups"),
  ],
  org: () => [
    ...missingRows("organizations"),
    ...ifKnown("organizations", () => [
      title("我的组织", chat._sessOrgs),
      ...chat._sessOrgs.map(phoneOrganizationRow),
    ]),
  ],
  contacts: (data) => [
    ...missingRows("people", "groups"),
    ...ifKnown("people", () => [
      requestsRow(data.requests_in),
      title("好友", data.friends),
      ...rowsOr(none("通讯录还没有人", "点右下角 ＋ 加好友"), friendsByName(data).map(phoneContactRow)),
    ]),
    ...ifKnown("groups", () => [
      title("群", data.groups),
      ...rowsOr(none("还没有群", "点右下角 ＋ 发起群聊或加入群"), data.groups.map(groupContactRow)),
    ]),
  ],
};

const title = (name: string, { length }: readonly unknown[]): Row => ({
  key: name,
  markup: html`<h2 class="wx-sec">${name} (${length})</h2>`,
});

const none = (nobody: string, hint: string): Markup =>
  html`<div class="empty">${nobody}<small>${hint}</small></div>`;

export const on = expose({ mChatTab, mRenderChat });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
