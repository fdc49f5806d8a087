// What has changed in the wiki, the newest first: the list with its pages and read marks, and what the owner does about a
// change. The phone's list is drawn here, the desktop's in review.ts.

import { mGo } from "../core/back-stack";
import { btn } from "../core/buttons";
import { type Exposed, expose, theElement } from "../core/by-name";
import { api } from "../core/daemon";
import { messageOf, toast } from "../core/feedback";
import { daysAgo, fmtHM, timeOf } from "../core/format";
import { icon } from "../core/icons";
import { t } from "../core/labels";
import { draw, drawChanged, element, html, type Markup } from "../core/markup";
import { mCloseSheet, mSheet } from "../core/phone-sheets";
import { statusPill, type Tone } from "../core/pieces";
import { fit } from "../core/shape";
import { navigateToWiki } from "./markdown";
import { type DiffLine, UPDATES, type WikiUpdate } from "./records";
import { wiki, wikiAddress } from "./state";

const WU_PAGE = 10;
const NEAR_PX = 60;
/** A page that asked ahead this long ago has asked for this visit. */
const AHEAD_MS = 10_000;

export const WU = {
  items: [] as WikiUpdate[],
  /** Where the next older page begins; "" at the end. */
  next: "",
  loaded: false,
  loading: false,
  unread: 0,
  /** On the phone, the change that stands open. */
  open: "",
  mode: "desktop" as "desktop" | "mobile",
  host: null as HTMLElement | null,
  scroller: null as HTMLElement | null,
  prefetchAt: 0,
};

/** How the desktop draws (review.ts), and how it selects a change. */
export const desktop = { render: () => {}, pick: (_id: string) => {} };

const ACTIONS: Readonly<Record<string, readonly [label: string, tone: Tone]>> = {
  new: ["新记", "fine"],
  mod: ["修改", "going"],
  del: ["删除", "failed"],
  mrg: ["合并", "over"],
};
export function actionPill(action: string): Markup | false {
  const known = Object.hasOwn(ACTIONS, action) && ACTIONS[action]!;
  return known && statusPill(known[1], known[0]);
}

const KINDS: Readonly<Record<string, string>> = { P: "偏好", F: "事实", C: "承诺" };
export const kindOf = ({ entry_id }: WikiUpdate): string | undefined => KINDS[entry_id[0] ?? ""];

export const STATUS: Readonly<Record<string, Tone>> = {
  主人确认: "fine",
  主人说过: "fine",
  推断: "over",
  主人推翻过: "failed",
  已被替代: "failed",
};
const statusOf = ({ status }: WikiUpdate) => !!status && statusPill(STATUS[status] ?? "over", status);

export const wuFind = (id: string): WikiUpdate | undefined => WU.items.find((item) => item.id === id);

export function wuDayLabel(time: string, now = new Date()): string {
  const date = timeOf(time);
  if (!date) return "";
  const days = daysAgo(date);
  if (days === 0) return "今天";
  if (days === 1) return "昨天";
  const day = `${date.getMonth() + 1} 月 ${date.getDate()} 日`;
  return date.getFullYear() === now.getFullYear() ? day : `${date.getFullYear()} 年 ${day}`;
}

export const wuHM = (time: string): string => {
  const date = timeOf(time);
  return date ? fmtHM(date) : "";
};

/** Neighbours of the same day. */
export function byDay(items: readonly WikiUpdate[]): { label: string; items: WikiUpdate[] }[] {
  const days: { label: string; items: WikiUpdate[] }[] = [];
  for (const item of items) {
    const label = wuDayLabel(item.time);
    if (days.at(-1)?.label !== label) days.push({ label, items: [] });
    days.at(-1)!.items.push(item);
  }
  return days;
}

const shown = () => WU.host?.isConnected && WU.host.checkVisibility();

/** The first page, wanted while another one was on its way. */
let again: { promise: Promise<void>; start: () => void } | null = null;

/** Loads the first page, or the next older one. */
export async function wuLoad(first: boolean): Promise<void> {
  if (WU.loading) {
    if (!first) return;
    if (!again) {
      let start = () => {};
      const promise = new Promise<void>((done) => {
        start = () => wuLoad(true).then(done);
      });
      again = { promise, start };
    }
    return again.promise;
  }
  if (!first && (!WU.loaded || !WU.next)) return;
  WU.loading = true;
  if (!first) wuRender();
  const from = first ? "" : `&before=${encodeURIComponent(WU.next)}`;
  try {
    const { items, unread, next } = fit(UPDATES, await api(`/api/wiki/updates?limit=${WU_PAGE}${from}`));
    const known = new Set(first ? [] : WU.items.map(({ id }) => id));
    WU.items = [...(first ? [] : WU.items), ...items.filter(({ id }) => !known.has(id))];
    if (first) WU.unread = unread;
    WU.next = next;
    WU.loaded = true;
    WU.loading = false;
    wuRender();
    fillUp();
  } catch (failure) {
    WU.loading = false;
    if (!first || WU.loaded) wuRender();
    else if (WU.host) draw(WU.host, html`<p class="empty">${messageOf(failure)}</p>`);
  }
  const wanted = again;
  again = null;
  wanted?.start();
}

/** A list that doesn't fill its area can't be scrolled for more. */
export function fillUp(): void {
  const { scroller, next } = WU;
  if (next && scroller && shown() && scroller.scrollHeight <= scroller.clientHeight + NEAR_PX) wuLoad(false);
}

function onScroll(): void {
  const { scroller } = WU;
  if (!scroller || !shown()) return;
  if (scroller.scrollTop + scroller.clientHeight >= scroller.scrollHeight - NEAR_PX) wuLoad(false);
}

export function wuMount(host: HTMLElement, scroller: HTMLElement, mode: typeof WU.mode): void {
  const asked = Date.now() - WU.prefetchAt < AHEAD_MS;
  Object.assign(WU, { host, mode, prefetchAt: 0 });
  if (scroller !== WU.scroller) {
    WU.scroller = scroller;
    scroller.addEventListener("scroll", onScroll, { passive: true });
  }
  if (WU.loaded) wuRender();
  if (wiki._wuTab === "feed" && !asked) wuLoad(true);
}

/** Asks for the first page beside what the wiki's page asks for itself. */
export function wuPrefetch(tab = wiki._wuTab): void {
  if (tab !== "feed" || WU.loading) return;
  WU.prefetchAt = Date.now();
  wuLoad(true);
}

export const wuHasUnread = (): boolean => WU.unread > 0 || WU.items.some(({ unread }) => unread);

export function wuRender(): void {
  if (WU.host?.isConnected) {
    if (WU.mode === "desktop") desktop.render();
    else drawChanged(WU.host, phoneList());
  }
  for (const tab of document.querySelectorAll(".wkd-tab[data-t=feed]")) {
    const dot = tab.querySelector(".wkd-dot");
    if (!wuHasUnread()) dot?.remove();
    else if (!dot) tab.append(element(html`<i class="wkd-dot"></i>`));
  }
}

export const loadingLine = () => WU.loading && html`<p class="wu-loading">加载中…</p>`;
export const readAll = () =>
  wuHasUnread() && html`<button type="button" class="link-btn" onclick="${on.wuReadAll()}">全部已读</button>`;

function phoneList(): Markup {
  if (WU.loaded && WU.items.length === 0) return html`<p class="empty">还没有改动</p>`;
  return html`${byDay(WU.items).map(
    ({ label, items }, i) =>
      html`<div class="wu-day"><h2>${label}</h2>${i === 0 && readAll()}</div><div class="m-cells">${items.map(phoneItem)}</div>`,
  )}${loadingLine()}`;
}

function phoneItem(item: WikiUpdate): Markup {
  const { id, author, title, summary, time, action, source, status, unread } = item;
  const open = id === WU.open;
  const kind = kindOf(item);
  return html`<article class="wu-item ${unread && "unread"}"><button type="button" class="wu-row" aria-expanded="${String(open)}" onclick="${on.wuToggle(id)}">
      <span class="wu-who">${icon(author === "owner" ? "user" : "vozud")}</span><span class="wu-text"><span class="wu-title ${status === "主人推翻过" && "struck"}">${kind && html`<span>${kind}</span> · `}<span data-no-i18n>${title}</span></span>
      ${!open && html`<span class="cut" data-no-i18n>${summary}</span>`}<span class="wu-marks"><time>${wuHM(time)}</time>${actionPill(action)}<span data-no-i18n>${source}</span>${statusOf(item)}</span></span>${icon("chev")}</button>${open && phoneOpen(item)}</article>`;
}

const SHOWN_LINES = 8;
const SIGNS: Readonly<Record<string, string>> = { a: "+ ", d: "- ", x: "" };

function phoneOpen(item: WikiUpdate): Markup {
  const { summary, quote, path, entry_id, diff } = item;
  const lines: readonly DiffLine[] =
    diff.length > SHOWN_LINES ? [...diff.slice(0, SHOWN_LINES), { t: "x", s: "…" }] : diff;
  return html`<div class="wu-open" data-no-i18n><p>${summary}</p>${quote && html`<blockquote>${quote}</blockquote>`}
    <p class="wu-path">${path}${entry_id && ` · ${entry_id}`}</p>
    ${lines.length > 0 && html`<div class="wu-diff">${lines.map(({ t: kind, s }) => html`<p class="${kind}">${SIGNS[kind] ?? "\u00a0\u00a0"}${s}</p>`)}</div>`}
    <div class="btns">${actionsOf(item, (action) => (action === "reject" ? on.wuAskReject(item.id) : on.wuAskRevert(item.id)))}</div></div>`;
}

/** What can be done about a change. */
export function actionsOf(item: WikiUpdate, ask: (action: "reject" | "revert") => Markup): Markup {
  const { id, exists, rejectable, revertable, entry_id, patch } = item;
  return html`${exists && btn(t("打开 Wiki 页面"), on.wuOpenPage(id), "plain", "open")}${rejectable && entry_id && btn(t("这条记错了"), ask("reject"), "danger", "flag")}${
    revertable && patch != null && !entry_id && btn(t("撤回这次修改"), ask("revert"), "danger", "undo")
  }`;
}

export function wuSetTab(tab: "feed" | "tree"): void {
  wiki._wuTab = tab;
  for (const button of document.querySelectorAll<HTMLElement>(".wkd-tab")) {
    button.classList.toggle("on", button.dataset.t === tab);
    button.setAttribute("aria-pressed", String(button.dataset.t === tab));
  }
  for (const pane of document.querySelectorAll<HTMLElement>("[data-wu-pane]"))
    pane.hidden = pane.dataset.wuPane !== tab;
  if (tab !== "feed" || !WU.host) return;
  if (WU.loaded) wuRender();
  else wuLoad(true);
}

function wuToggle(id: string): void {
  WU.open = WU.open === id ? "" : id;
  const item = wuFind(id);
  if (WU.open && item) wuMarkRead(item);
  wuRender();
}

export async function wuMarkRead(item: WikiUpdate): Promise<void> {
  if (!item.unread) return;
  item.unread = false;
  WU.unread = Math.max(0, WU.unread - 1);
  const reply = await api("/api/wiki/updates/read", "POST", { ids: [item.id] }).catch(() => null);
  const { unread } = fit({ unread: -1 }, reply);
  if (unread < 0) return;
  WU.unread = unread;
  wuRender();
}

async function wuReadAll(): Promise<void> {
  for (const item of WU.items) item.unread = false;
  WU.unread = 0;
  wuRender();
  await api("/api/wiki/updates/read", "POST", { all: true }).catch((failure) => toast(messageOf(failure)));
}

/** The entry that the owner is on the way to. */
let _wuHit: { readonly path: string; readonly entry: string } | null = null;

export function wuOpenPage(id: string): void {
  const item = wuFind(id);
  if (!item) return;
  _wuHit = { path: item.path, entry: item.entry_id };
  if (WU.mode === "mobile") return mGo(wikiAddress(item.path));
  wuSetTab("tree");
  navigateToWiki(item.path);
}

/** In a document that was just drawn, lights up the entry that led here. */
export function wuApplyHit(root: HTMLElement, path: string): void {
  if (_wuHit?.path !== path) return;
  const { entry } = _wuHit;
  _wuHit = null;
  const heading =
    entry && [...root.querySelectorAll("h1, h2, h3, h4")].find((h) => h.textContent.trim().startsWith(entry));
  if (!heading) return;
  heading.classList.add("wu-hit");
  const area = root.getBoundingClientRect();
  root.scrollTop += heading.getBoundingClientRect().top - area.top - area.height / 2;
}

export const REJECT = "标成〔主人推翻过〕，分身以后不再用这条？";
export const revertQuestion = (title: string) => t("撤回这次修改，「{title}」回到改之前的样子？", { title });

function wuAskReject(id: string): void {
  mSheet(html`<p>${REJECT}</p><input class="inp" id="wu-why" placeholder="原因（可不填）" aria-label="原因（可不填）">
    <div class="btns">${btn("取消", on.wuCloseAsk())}${btn("标成推翻", on.wuDoReject(id, theElement), "danger")}</div>`);
}

function wuAskRevert(id: string): void {
  const item = wuFind(id);
  if (item)
    mSheet(
      html`<p data-no-i18n>${revertQuestion(item.title)}</p><div class="btns">${btn("取消", on.wuCloseAsk())}${btn("撤回", on.wuDoRevert(id, theElement), "danger")}</div>`,
    );
}

const wuCloseAsk = (): void => mCloseSheet();

async function wuDoReject(id: string, button: HTMLButtonElement): Promise<void> {
  const item = wuFind(id);
  if (!item) return mCloseSheet();
  button.disabled = true;
  const why = (document.getElementById("wu-why") as HTMLInputElement).value.trim();
  if (!(await wuReject(item, why, mCloseSheet))) button.disabled = false;
}

async function wuDoRevert(id: string, button: HTMLButtonElement): Promise<void> {
  const item = wuFind(id);
  button.disabled = true;
  if (item) await wuRevert(item, mCloseSheet);
  else mCloseSheet();
}

/** The entry is wrong. Says whether the daemon has taken that; `done` closes the question then. */
export async function wuReject(item: WikiUpdate, reason: string, done: () => void): Promise<boolean> {
  const request = { id: item.entry_id, action: "reject", reason };
  try {
    await api("/api/wiki/entries/op", "POST", request);
  } catch (failure) {
    toast(messageOf(failure));
    return false;
  }
  done();
  toast("已标成主人推翻过");
  WU.open = "";
  await wuLoad(true);
  const [first] = WU.items;
  if (first?.entry_id !== item.entry_id) return true;
  if (WU.mode === "desktop") desktop.pick(first.id);
  else wuToggle(first.id);
  return true;
}

/** The file goes back to what it was. */
export async function wuRevert({ patch }: WikiUpdate, done: () => void): Promise<boolean> {
  try {
    await api("/api/wiki/updates/revert", "POST", { patch });
  } catch (failure) {
    done();
    toast(messageOf(failure));
    return false;
  }
  done();
  toast("已撤回");
  WU.open = "";
  await wuLoad(true);
  return true;
}

export const on = expose({
  wuSetTab,
  wuToggle,
  wuReadAll,
  wuOpenPage,
  wuAskReject,
  wuAskRevert,
  wuCloseAsk,
  wuDoReject,
  wuDoRevert,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
