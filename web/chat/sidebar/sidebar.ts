// The conversations in the desktop's rail: the owner's with their Vozud and their named agents, and one about each
// organization that they belong to. The rail is on every desktop page, so the list keeps itself current for as long as
// the panel is open.

import { currentAddress } from "../../core/address";
import { type Exposed, expose, PATIENCE_MS } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { isPhonePage, organizationChatURL } from "../../core/layout";
import { html } from "../../core/markup";
import { every } from "../../core/page";
import { api, say } from "../../core/requests/daemon";
import { staying } from "../../core/scrolling/stay-put";
import { fit } from "../../core/shape";
import { stored } from "../../core/stored";
import { isThere, noteCurrent } from "../conversation/as-it-was";
import { newConversations } from "../conversation/new-conversations";
import { vozudOrganizationID } from "../conversation/paging";
import { oneTabStop } from "../list/one-tab-stop";
import { unreadMark } from "../people/badges";
import { sessIdFor, sessParseId } from "../people/conversations";
import { ORG_SESSIONS, SESSIONS, type SessionRow } from "../records";
import { chat, VOZUD } from "../state";
import { conversationKept } from "../vozud/read";
import { draftRow, organizationRow, sessionRow } from "./rows";

const SESS_PAGE = 20;
const POLL_MS = 5000;

/** How many rows of each kind the owner has asked to see. */
let _sessLimit = SESS_PAGE;
let _sessOrgLimit = SESS_PAGE;

/** What the daemon counts, rows that aren't loaded included; nothing before its first answer. */
let counted: { total: number; unread: number } | null = null;

let polling = false;

/** Called on every desktop page; the first starts the poll. A panel that opens on the phone has no rail. */
function sessStartPoll(): void {
  if (polling || isPhonePage()) return;
  polling = true;
  every(POLL_MS, sessRefresh);
}

/** The read that is under way, and whether something has changed since it began. */
let reading: Promise<void> | undefined;
let readsSince = 0;
let isOutdated = false;

/** Every page asks for it, and an owner in a hurry opens many: one read at a time leaves room for the pages themselves. */
export function sessRefresh(): Promise<void> {
  // The open conversation is marked at once, whatever the network does.
  sessRenderList();
  isOutdated = true;
  if (!reading || Date.now() > readsSince + PATIENCE_MS) {
    readsSince = Date.now();
    reading = readOn();
  }
  return reading;
}

async function readOn(): Promise<void> {
  while (isOutdated) {
    isOutdated = false;
    await readSessions();
  }
  reading = undefined;
}

async function readSessions(): Promise<void> {
  const askedAt = performance.now();
  const organizations = api("/api/chat/sessions/organizations").catch(() => null);
  const reply = await api(`/api/chat/sessions?offset=0&limit=${_sessLimit}`).catch(() => null);
  if (!reply) return counted ? undefined : sayUnread();
  const { sessions, total, unread_total } = fit(SESSIONS, reply);
  chat._sessList = sessions;
  for (const { id, current } of sessions) if (current) noteCurrent(id, askedAt);
  counted = { total, unread: unread_total };
  takeOrganizations(await organizations);
  showEnteredOrganization();
  sessRenderList();
}

/** Nothing is known yet, and the first read has failed. */
function sayUnread(): void {
  const list = document.getElementById("sess-list");
  const again = html`<button type="button" class="sess-more" title="没读到会话，点一下再试" onclick="${on.sessRefresh()}"><span class="rail-label">没读到会话，点一下再试</span></button>`;
  if (list) drawRows(list, [{ key: "unread", markup: again }]);
}

/** The rows that the rail has loaded. */
function sessLoaded(): readonly SessionRow[] {
  return chat._sessList;
}

/** An older daemon knows of no organizations and answers nothing. */
export function takeOrganizations(reply: unknown): void {
  if (!reply) return;
  const { organizations, unread_total } = fit(ORG_SESSIONS, reply);
  chat._sessOrgs = organizations;
  chat._sessOrgUnread = unread_total;
}

/** Draws the list from what is known. */
export function sessRenderList(): void {
  const list = document.getElementById("sess-list");
  if (!list || !counted) return;
  const groups: Row[] = [{ key: "personal", markup: html`<div id="sess-personal"></div>` }];
  if (chat._sessOrgs.length > 0) {
    groups.unshift(groupHead("personal", counted.unread));
    groups.push(groupHead("org", chat._sessOrgUnread), {
      key: "org",
      markup: html`<div id="sess-org"></div>`,
    });
  }
  drawRows(list, groups, keepFocus);
  const personal = list.querySelector("#sess-personal")!;
  drawRows(personal, staying(personal, personalRows(counted.total)), keepFocus);
  const organizations = list.querySelector("#sess-org");
  if (organizations) drawRows(organizations, organizationRows(), keepFocus);
  markOpen(list);
  oneTabStop(list, "button");
}

function personalRows(total: number): Row[] {
  const { _sessList: loaded } = chat;
  const rows = [...unlistedRows(), ...loaded.map(sessionRow)];
  const more = total - loaded.length;
  if (more > 0) {
    rows.push({
      key: "more",
      markup: html`<button type="button" class="sess-more" title="再加载 ${SESS_PAGE} 条（还有 ${more} 条）" onclick="${on.sessLoadMore()}"><span class="rail-label">加载更多（还有 ${more} 条）</span></button>`,
    });
  }
  const none = html`<p class="sess-none">还没有会话——点上方「新聊天」开一个</p>`;
  return rows.length > 0 ? rows : [{ key: "none", markup: none }];
}

/** New conversations, which the daemon doesn't list: the one on screen, and those in which something waits. An agent may be gone. */
function unlistedRows(): Row[] {
  const known = newConversations().filter((id) => isThere(sessParseId(id)!.partner));
  const shown = chat._sessMode && chat._sessDraft === chat._sessCur ? chat._sessDraft : "";
  const all = shown && !known.includes(shown) ? [shown, ...known] : known;
  return all
    .filter((id) => !chat._sessList.some((row) => row.id === id))
    .map((id) => draftRow(id, id === shown));
}

function organizationRows(): Row[] {
  const rows = chat._sessOrgs.slice(0, _sessOrgLimit).map(organizationRow);
  const more = chat._sessOrgs.length - rows.length;
  if (more > 0) {
    rows.push({
      key: "more",
      markup: html`<button type="button" class="sess-more" title="再显示 ${SESS_PAGE} 个（还有 ${more} 个）" onclick="${on.sessOrgLoadMore()}"><span class="rail-label">加载更多（还有 ${more} 个）</span></button>`,
    });
  }
  return rows;
}

function sessLoadMore(): Promise<void> {
  _sessLimit += SESS_PAGE;
  return sessRefresh();
}

function sessOrgLoadMore(): void {
  _sessOrgLimit += SESS_PAGE;
  sessRenderList();
}

/** Which row stands for what is on screen. It isn't part of the rows, so moving it draws none of them again. */
function markOpen(list: Element): void {
  const open = openRow();
  for (const row of list.querySelectorAll<HTMLElement>("[data-sess]")) {
    const marked = row.hasAttribute("aria-current");
    if (row.dataset.sess !== open) {
      if (marked) row.removeAttribute("aria-current");
    } else if (!marked) row.setAttribute("aria-current", "page");
  }
}

const CHAT_PAGE = /^#\/(chat)?$|^#\/(chat\/|friends)/;

function openRow(): string | undefined {
  if (chat._sessMode) return chat._sessCur;
  const organization = sessOrgRouteID();
  if (organization) return organization;
  if (!CHAT_PAGE.test(currentAddress()) || chat._a2aView !== "chat") return undefined;
  // Another tab may have made another conversation the current one.
  const kept = chat._a2aPeer === VOZUD && conversationKept();
  if (kept) return sessIdFor(VOZUD, kept);
  return chat._sessList.find(({ agent, current }) => current && agent === chat._a2aPeer)?.id;
}

/** The organization whose conversation the address opens. */
const sessOrgRouteID = (): string => (currentAddress().startsWith("#/chat") ? vozudOrganizationID() : "");

type Group = "personal" | "org";
const LABELS = { personal: "个人", org: "组织" };
const openGroups = stored("sidebar.sessGroups", { personal: true, org: true });
const _sessOpen = openGroups.get();

function groupHead(group: Group, unread: number): Row {
  const open = _sessOpen[group];
  const hint = `${open ? "收起" : "展开"}${LABELS[group]}会话`;
  return {
    key: `${group} head`,
    markup: html`<button type="button" class="sess-group" aria-expanded="${String(open)}" title="${hint}" onclick="${on.sessGroupToggle(group)}"><span>${LABELS[group]}</span>${unreadMark(unread)}${icon("chev")}</button>`,
  };
}

function sessGroupToggle(group: Group): void {
  _sessOpen[group] = !_sessOpen[group];
  openGroups.set(_sessOpen);
  sessRenderList();
}

/** Opens a group because something in it was opened; what the owner has chosen for it stays stored. */
export function sessShowGroup(group: Group): void {
  _sessOpen[group] = true;
}

let _sessOrgRoute = "";

function showEnteredOrganization(): void {
  const entered = sessOrgRouteID();
  if (entered !== _sessOrgRoute && chat._sessOrgs.some(({ id }) => id === entered)) sessShowGroup("org");
  _sessOrgRoute = entered;
}

function sessOpenOrg(id: string): void {
  location.hash = organizationChatURL(id);
}

/** The owner has looked at an organization's conversation; their own conversations stay as unread as they were. */
async function sessOrgMarkRead(id: string): Promise<void> {
  const row = chat._sessOrgs.find((organization) => organization.id === id);
  if (row?.unread) {
    chat._sessOrgUnread = Math.max(0, chat._sessOrgUnread - row.unread);
    row.unread = 0;
    sessRenderList();
  }
  await say(`/api/chat/sessions/organizations/${encodeURIComponent(id)}/read`, undefined).catch(() => {});
}

export const on = expose({
  sessStartPoll,
  sessRefresh,
  sessLoaded,
  sessLoadMore,
  sessOrgLoadMore,
  sessGroupToggle,
  sessOpenOrg,
  sessOrgMarkRead,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
