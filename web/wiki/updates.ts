// What has changed in the wiki, the newest first: the list with its pages and read marks, the way from a change to its
// entry, and taking a change back. review.ts shows all that on the desktop, updates-phone.ts on the phone.

import { mGo } from "../core/back-stack";
import { type Exposed, expose } from "../core/by-name";
import { isMobileMode } from "../core/layout";
import { element, html } from "../core/markup";
import { isDisplayed } from "../core/page";
import { api, quietly } from "../core/requests/daemon";
import { deed, hasBegun, hasEnded } from "../core/requests/deed";
import { restBelow } from "../core/scrolling/follow";
import { holdStill } from "../core/scrolling/hold-still";
import { leadsTo } from "../core/scrolling/left-off";
import { fit } from "../core/shape";
import { messageOf, toast } from "../core/toasts/toast";
import { navigateToWiki } from "./markdown";
import { UPDATES, type WikiUpdate } from "./records";
import { wiki, wikiAddress } from "./state";

const WU_PAGE = 10;
/** What is read anew at most, so that whoever was further down finds their place again. */
const WU_AGAIN = 200;
const NEAR_PX = 60;
/** A page that asked ahead this long ago has asked for this visit. */
const AHEAD_MS = 10_000;

/** How a layout shows the list. */
export interface Face {
  draw(): void;
  /** The owner has overturned an entry. That is a change as well, and the first one now. */
  follow(before: WikiUpdate, now: WikiUpdate): void;
}

/** Outlives the page: the next visit begins with what is here. */
export const WU = {
  items: [] as WikiUpdate[],
  /** Where the next older page begins; "" at the end. */
  next: "",
  loaded: false,
  loading: false,
  /** Why the first page didn't come, and why an older one didn't. */
  failure: "",
  stuck: "",
  unread: 0,
  /** On the phone, the change that stands open. */
  open: "",
  host: null as HTMLElement | null,
  scroller: null as HTMLElement | null,
  face: null as Face | null,
  prefetchAt: 0,
};

export const wuFind = (id: string): WikiUpdate | undefined => WU.items.find((item) => item.id === id);

/** It stands further down than the list was read. What is missing anywhere else was taken back, perhaps on another device. */
export function wuIsFurtherDown({ time }: WikiUpdate): boolean {
  const last = WU.items.at(-1);
  return WU.next !== "" && !!last && Date.parse(time) <= Date.parse(last.time);
}

let coming = Promise.resolve();
/** The first page, wanted while another one was on its way. */
let again: Promise<void> | null = null;

/** Loads the first page, or the next older one. `keeps`: what is there stays if it can't be read again. */
export function wuLoad(first: boolean, keeps = false): Promise<void> {
  if (!WU.loading) return (coming = load(first, keeps));
  if (!first) return coming;
  return (again ??= coming.then(() => {
    again = null;
    return wuLoad(true, keeps);
  }));
}

async function load(first: boolean, keeps: boolean): Promise<void> {
  if (!first && (!WU.loaded || !WU.next || WU.failure)) return;
  WU.loading = true;
  WU.stuck = "";
  if (first) WU.failure = "";
  wuRender();
  const from = first ? "" : `&before=${encodeURIComponent(WU.next)}`;
  const limit = first ? Math.min(Math.max(WU.items.length, WU_PAGE), WU_AGAIN) : WU_PAGE;
  try {
    const { items, unread, next } = fit(UPDATES, await api(`/api/wiki/updates?limit=${limit}${from}`));
    const kept = first ? [] : WU.items;
    const known = new Set(kept.map(({ id }) => id));
    WU.items = [...kept, ...items.filter(({ id }) => !known.has(id))];
    if (first) WU.unread = unread;
    Object.assign(WU, { next, loaded: true });
  } catch (failure) {
    // What was asked for ahead doesn't count as this visit's answer either.
    if (!first) WU.stuck = messageOf(failure);
    else if (!keeps || !WU.loaded) Object.assign(WU, { failure: messageOf(failure), prefetchAt: 0 });
    return;
  } finally {
    WU.loading = false;
    if (keeps) holdStill(wuRender);
    else wuRender();
  }
  if (!again) wuLoadMore();
}

/** Goes on while the end of the list is in sight. Out of sight everything measures 0, and all of it would come. */
export function wuLoadMore(): void {
  const { host, scroller, stuck } = WU;
  if (!stuck && host && isDisplayed(host) && restBelow(scroller!) <= NEAR_PX) wuLoad(false);
}

/** The list has come into sight, has more room, or is shorter than it was thought to be. */
const sizes = new ResizeObserver(wuLoadMore);

export function wuMount(host: HTMLElement, scroller: HTMLElement, face: Face): void {
  const asked = Date.now() - WU.prefetchAt < AHEAD_MS;
  if (scroller !== WU.scroller) scroller.addEventListener("scroll", wuLoadMore, { passive: true });
  Object.assign(WU, { host, scroller, face, prefetchAt: 0 });
  sizes.disconnect();
  for (const part of [host, ...host.children]) sizes.observe(part);
  wuRender();
  if (wiki._wuTab === "feed" && !asked) wuLoad(true);
}

/** Nobody is to overturn an entry that says something else by now. */
export const wuReadAgain = (): Promise<void> => wuLoad(true, true);

/** Asks for the first page before there is a place for it. */
export function wuPrefetch(): Promise<void> {
  WU.prefetchAt = Date.now();
  return wuLoad(true);
}

/** Tries again whatever didn't come. */
const wuAgain = (): Promise<void> => wuLoad(WU.failure !== "");

export const wuHasUnread = (): boolean => WU.unread > 0 || WU.items.some(({ unread }) => unread);

export function wuRender(): void {
  if (WU.host?.isConnected) WU.face!.draw();
  for (const tab of document.querySelectorAll(".wkd-tab[data-t=feed]")) {
    const dot = tab.querySelector(".wkd-dot");
    if (!wuHasUnread()) dot?.remove();
    else if (!dot) tab.append(element(html`<i class="wkd-dot"></i>`));
  }
}

export function wuSetTab(tab: "feed" | "tree"): void {
  wiki._wuTab = tab;
  for (const button of document.querySelectorAll<HTMLElement>(".wkd-tab")) {
    button.classList.toggle("on", button.dataset.t === tab);
    button.setAttribute("aria-pressed", String(button.dataset.t === tab));
  }
  for (const pane of document.querySelectorAll<HTMLElement>("[data-wu-pane]"))
    pane.hidden = pane.dataset.wuPane !== tab;
  if (isMobileMode()) toTop(tab);
  if (tab !== "feed" || !WU.host) return;
  wuRender();
  if (!WU.loading) wuLoad(true);
}

/** The phone's two pages share one scroller: whoever is far down in one begins the other at its top. */
function toTop(tab: string): void {
  const below = document.querySelector(".wkd-tab")?.closest(".m-seg")?.getBoundingClientRect().bottom ?? 0;
  const top = document.querySelector(`[data-wu-pane=${tab}]`)?.getBoundingClientRect().top ?? 0;
  // The last picture of the page can be pressed as well, before there is a list.
  if (top < below) document.getElementById("m-screen")?.scrollBy(0, top - below);
}

export async function wuMarkRead(item: WikiUpdate): Promise<void> {
  if (!item.unread) return;
  item.unread = false;
  WU.unread = Math.max(0, WU.unread - 1);
  const reply = await quietly("/api/wiki/updates/read", { ids: [item.id] });
  const { unread } = fit({ unread: -1 }, reply);
  if (unread < 0) return;
  WU.unread = unread;
  wuRender();
}

async function wuReadAll(): Promise<void> {
  const before = { unread: WU.unread, items: WU.items.filter(({ unread }) => unread) };
  for (const item of before.items) item.unread = false;
  WU.unread = 0;
  wuRender();
  const done = deed("没标成全部已读", (send) => send("/api/wiki/updates/read", "POST", { all: true }), {
    look: hasBegun(async () => fit(UPDATES, await api("/api/wiki/updates?limit=1")).unread === 0),
  });
  if (await done) return;
  for (const item of before.items) item.unread = true;
  WU.unread = before.unread;
  wuRender();
}

/** The entry that the owner is on the way to. */
let _wuHit: { readonly path: string; readonly entry: string } | null = null;

function wuOpenPage(id: string): void {
  const item = wuFind(id);
  if (!item) return;
  _wuHit = { path: item.path, entry: item.entry_id };
  if (isMobileMode()) return mGo(wikiAddress(item.path));
  wuSetTab("tree");
  navigateToWiki(item.path);
}

/** P1 isn't P12. */
function isAbout(heading: Element, entry: string): boolean {
  const text = heading.textContent.trim();
  return text.startsWith(entry) && !/\w/.test(text[entry.length] ?? "");
}

/** In a document that was just drawn, lights up the entry that led here. */
export function wuApplyHit(root: HTMLElement, path: string): void {
  if (_wuHit?.path !== path) return;
  const { entry } = _wuHit;
  _wuHit = null;
  const heading = entry && [...root.querySelectorAll("h1, h2, h3, h4")].find((one) => isAbout(one, entry));
  if (!heading) return;
  heading.classList.add("wu-hit");
  leadsTo(heading);
  const area = root.getBoundingClientRect();
  root.scrollTop += heading.getBoundingClientRect().top - area.top - area.height / 2;
}

/** A change that the daemon has taken back can't be taken back again. */
const isTakenBack = ({ id }: WikiUpdate) =>
  hasEnded(async () => {
    const { items } = fit(UPDATES, await api(`/api/wiki/updates?limit=${WU.items.length + WU_PAGE}`));
    const now = items.find((item) => item.id === id);
    return now && (now.rejectable || now.revertable);
  });

/** It is dealt with. By now the owner may be reading another one. */
function fold({ id }: WikiUpdate): void {
  if (WU.open === id) WU.open = "";
}

/** The entry is wrong. Says whether the daemon has taken that; `done` closes the question then, in which `at` was pressed. */
export async function wuReject(
  item: WikiUpdate,
  reason: string,
  done: () => void,
  at?: Element,
): Promise<boolean> {
  const request = { id: item.entry_id, action: "reject", reason };
  const isTaken = await deed("没标成推翻", (send) => send("/api/wiki/entries/op", "POST", request), {
    at,
    look: isTakenBack(item),
  });
  if (!isTaken) return false;
  done();
  toast("已标成主人推翻过");
  fold(item);
  await wuLoad(true);
  const [first] = WU.items;
  if (first?.entry_id === item.entry_id) WU.face!.follow(item, first);
  return true;
}

/** The file goes back to what it was. */
export async function wuRevert(item: WikiUpdate, done: () => void, at?: Element): Promise<boolean> {
  const { patch } = item;
  const isBack = await deed("修改没撤回", (send) => send("/api/wiki/updates/revert", "POST", { patch }), {
    at,
    look: isTakenBack(item),
  });
  done();
  if (!isBack) return false;
  toast("已撤回");
  fold(item);
  await wuLoad(true);
  return true;
}

export const on = expose({ wuAgain, wuSetTab, wuReadAll, wuOpenPage });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
