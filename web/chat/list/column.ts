// The list column of the chat page: every conversation, newest first below the owner's Vozud and their agents, or in
// the contacts view everybody they know. Drawing it again is cheap and leaves unchanged rows alone, so whoever changes
// something that it shows just calls `a2aRenderList`.

import { callUp, type Exposed, expose, theElement, theEvent, theValue } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { draw, html, type Markup } from "../../core/markup";
import { pageAfter } from "../../core/page";
import { pressable } from "../../core/page-parts/buttons";
import { staying } from "../../core/scrolling/stay-put";
import { fit } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { avaMoveImgs } from "../people/avatars";
import { on as actions } from "../people/contact-actions";
import { type A2aData, FRIENDS, type Friend } from "../records";
import { chat, type ListPart } from "../state";
import { NAMES, oneTabStop } from "./one-tab-stop";
import {
  agentRows,
  contactRow,
  friendName,
  friendRow,
  groupContactRow,
  groupRow,
  requestsRow,
  vozudRow,
} from "./rows";
import { a2aFilterList, a2aRenderSearchResults, on as search, searchText } from "./search";

/** What is known of the friends and groups. */
export const listed = (): A2aData => chat._a2aData ?? { ...fit(FRIENDS, {}), groups: chat._groups };

/** Draws the column from what is known; without it on the page it does nothing. */
export function a2aRenderList(): void {
  const column = document.getElementById("wx-list");
  if (!column || chat._a2aView === "agent") return;
  if (column.dataset.view !== chat._a2aView) {
    column.dataset.view = chat._a2aView;
    draw(column, columnFrame());
    a2aRenderSearchResults();
  }
  const list = document.getElementById("wx-rows")!;
  const rows = chat._a2aView === "chat" ? conversations(listed()) : contacts(listed());
  const wrote = drawList(list, rows, a2aRenderList);
  markSelected(list);
  oneTabStop(list, NAMES);
  if (wrote && searchText()) a2aFilterList(searchText());
}

/** More than any window shows. */
const AT_FIRST = 40;
const AT_ONCE = 100;

/** Draws the first rows of a long list and calls `again` for more, so that one of thousands opens like one of ten. */
export function drawList(list: Element, rows: readonly Row[], again: () => void): boolean {
  const drawn = list.childElementCount;
  const shown = rows.slice(0, drawn ? drawn + AT_ONCE : AT_FIRST);
  const wrote = drawRows(list, staying(list, shown), adopt);
  if (list.childElementCount < rows.length) pageAfter(0, again);
  return wrote;
}

/** Hands the loaded pictures and the focus on to a row that is drawn again. */
function adopt(old: Element, fresh: Element): void {
  avaMoveImgs(old, fresh);
  keepFocus(old, fresh);
}

function columnFrame(): Markup {
  const plus =
    chat._a2aView === "chat" ? "加好友 / 发起群聊 / 加入群 / 创建 Agent" : "加好友 / 发起群聊 / 加入群";
  return html`<div class="wx-search">
      <label>${icon("search")}<input type="search" placeholder="搜索" aria-label="搜索" value="${searchText()}" autocomplete="off" oninput="${search.a2aFilterList(theValue)}" onkeydown="${search.a2aSearchKey(theEvent)}"></label>
      <button type="button" class="icon-btn" title="社交准则 · 设置" onclick="${actions.a2aEditProtocol()}">${icon("gear")}</button>
      <button type="button" class="icon-btn" title="${plus}" aria-haspopup="true" onclick="${callUp("a2aPlusMenu", theElement)}">${icon("plus")}</button>
    </div>
    <div class="wx-scroll"><div id="wx-rows"></div><div id="wx-srch-box"></div></div>`;
}

/** The conversations with friends and groups, the latest first. With a friend who hasn't accepted yet there is none. */
export function talkRows(data: A2aData): Row[] {
  const friends = data.friends.filter((friend) => !friend.pending_confirm).map(friendRow);
  return [...friends, ...data.groups.map(groupRow)].sort((a, b) => b.ts - a.ts).map(({ row }) => row);
}

const PARTS: Record<ListPart, string> = {
  network: "好友",
  people: "好友",
  groups: "群聊",
  organizations: "组织",
  // Always the last one named.
  agents: "Agent ",
};

export const isKnown = (part: ListPart): boolean => chat._askedAt[part] > 0;

/** Says above the others that parts of a list are on their way, or lets the owner ask for them again. */
export function missingRows(...parts: ListPart[]): Row[] {
  const missing = parts.filter((part) => !isKnown(part));
  const failed = missing.filter((part) => chat._notRead[part] !== undefined);
  const rows: Row[] = [];
  if (failed.length > 0) rows.push({ key: "failed", markup: failedHTML(failed) });
  if (missing.length > failed.length)
    rows.push({ key: "loading", markup: html`<p class="wx-none">载入中…</p>` });
  return rows;
}

function failedHTML(parts: readonly ListPart[]): Markup {
  const names = parts.map((part) => PARTS[part]).join("、");
  const says = t("{names}没读到：{message}", { names, message: messageOf(chat._notRead[parts[0]!]) });
  const again = pressable(callUp("chatListsAgain"), "link-btn", "重试");
  return html`<p class="wx-none" data-failed><span class="err" data-no-i18n>${says}</span> ${again}</p>`;
}

/** These rows, or that there are none, as soon as all of these parts are known. */
export function rowsOr(none: Markup, rows: readonly Row[], ...parts: ListPart[]): readonly Row[] {
  return rows.length > 0 || !parts.every(isKnown) ? rows : [{ key: "none", markup: none }];
}

function conversations(data: A2aData): Row[] {
  const none = html`<div class="empty">还没有会话<small>点上方 ＋ 加好友或建群</small></div>`;
  return [
    vozudRow(data.vozud_unread),
    ...agentRows(),
    ...missingRows("people", "groups", "agents"),
    ...rowsOr(none, talkRows(data), "people", "groups"),
  ];
}

export function friendsByName({ friends }: A2aData): Friend[] {
  // The first one takes the browser ten milliseconds, so it isn't made while the first screen waits.
  const { compare } = new Intl.Collator();
  return [...friends].sort((a, b) => compare(friendName(a), friendName(b)));
}

/** Headings count, so a part stands there when it is known. */
export const ifKnown = (part: ListPart, rows: () => readonly Row[]): readonly Row[] =>
  isKnown(part) ? rows() : [];

function contacts(data: A2aData): Row[] {
  const friends = friendsByName(data);
  const title = (key: string, text: string): Row => ({ key, markup: html`<h2 class="wx-sec">${text}</h2>` });
  const noGroup = html`<p class="wx-none">还没有群——点上方 ＋ 发起群聊或加入群</p>`;
  return [
    ...missingRows("people", "groups"),
    ...ifKnown("people", () => [
      title("title-new", "新的朋友"),
      requestsRow(data.requests_in),
      title("title-friends", `我的好友 (${friends.length})`),
      ...friends.map(contactRow),
    ]),
    ...ifKnown("groups", () => [
      title("title-groups", `群聊 (${data.groups.length})`),
      ...rowsOr(noGroup, data.groups.map(groupContactRow), "groups"),
    ]),
  ];
}

/** The selection isn't part of the rows, so moving it draws none of them again. */
function markSelected(list: HTMLElement): void {
  for (const row of list.querySelectorAll<HTMLElement>(".wx-ci")) {
    const { peer, contact } = row.dataset;
    const selected = contact === undefined ? peer === chat._a2aPeer : contact === chat._a2aContactSel;
    row.classList.toggle("on", selected);
  }
}

export const on = expose({ a2aRenderList });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
