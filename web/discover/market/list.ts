// The app market: what others have published, as cards that one looks through by a word.

import { latest } from "../../core/asking";
import { btn, press } from "../../core/buttons";
import { callUp, type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { isMobileMode } from "../../core/layout";
import { drawManyRows } from "../../core/long-list";
import { draw, html, type Markup } from "../../core/markup";
import { onReread } from "../../core/page";
import { searchField, toolbar } from "../../core/pages";
import { followTyping } from "../../core/typing";
import { openApp, openFrame } from "../frame";
import { coverHTML } from "./covers";
import { authorOf, emojiOf, entriesOf, installsOf, type MarketEntry, nameOf } from "./records";

/** `entries` are those of the last answer; there are none before the first one. */
export const market: { entries?: readonly MarketEntry[]; keyword: string } = { keyword: "" };

const SOON = "应用广场即将开放，敬请期待";
const AT_ONCE = 48;

const byId = (id: string) => document.getElementById(id);

/** Draws the market into a part of the page and reads it. */
export function discRenderAppPlaza(body: HTMLElement): Promise<void> {
  drawMarket(body);
  return discLoadAppMarket();
}

/** Leaves the page of an app for its card. The phone keeps the list that it has. */
export async function discBackToMarket(): Promise<void> {
  const id = openApp.get();
  drawMarket(byId("page-body") ?? openFrame());
  const place = market.entries?.findIndex((entry) => entry.id === id) ?? -1;
  if (market.entries) showCards(place + AT_ONCE);
  const card = byId("market-grid")!.children[place]?.querySelector("button");
  card?.scrollIntoView({ block: "center" });
  card?.focus({ preventScroll: true });
  if (!isMobileMode() || !market.entries) await readMarket();
}

function drawMarket(body: HTMLElement): void {
  openApp.clear();
  market.keyword = "";
  const grid = html`<div id="market-grid"><div class="spin">加载中…</div></div>`;
  draw(body, html`<div class="market">${isMobileMode() ? phoneHead() : head()}${grid}</div>`);
  followTyping("market-q", (text) => {
    market.keyword = text.trim().toLowerCase();
    showCards();
  });
  onReread(readMarket);
}

const head = (): Markup =>
  html`${toolbar(
    searchField("market-q", "🔍 搜应用：周报 / 看板 / 提醒…", ""),
    html`<small id="market-count" role="status"></small>`,
    btn("↺ 刷新", on.discLoadAppMarket(), "quiet", undefined, html`title="重新从广场拉取最新应用"`),
  )}<p>通用模板——装上跑你自己的数据，数据不外流，只复用界面与结构。封面是 📸 应用界面预览（示例数据），点卡看大图预览。</p>`;

const phoneHead = (): Markup =>
  toolbar(
    searchField("market-q", "搜应用：周报 / 看板…", ""),
    btn("↺", on.discLoadAppMarket(), "quiet", undefined, html`title="刷新" aria-label="刷新"`),
  );

/** Reads the whole market again; the field keeps its word, which counts from the next key on. */
function discLoadAppMarket(): Promise<void> {
  market.keyword = "";
  return readMarket();
}

const ask = latest();

async function readMarket(): Promise<void> {
  const isLatest = ask();
  const reply = await api("/api/app-market").catch(() => null);
  if (!isLatest()) return;
  market.entries = entriesOf(reply);
  showCards();
}

/** Shows the apps that the word leaves, `atOnce` of them now and the others soon. */
function showCards(atOnce = AT_ONCE): void {
  const grid = byId("market-grid");
  // Before the first answer there is nothing to look through.
  if (!grid || !market.entries) return;
  const found = market.entries.filter(isWanted);
  const count = byId("market-count");
  if (count) count.textContent = found.length > 0 ? `共 ${found.length} 个应用上架中` : "";
  const rows = found.map((entry, i) => ({
    key: entry.id || String(i),
    made: JSON.stringify(entry),
    markup: () => cardHTML(entry),
  }));
  drawManyRows(grid, rows.length > 0 ? rows : [{ key: "none", markup: nothingHTML() }], atOnce);
}

function isWanted(entry: MarketEntry): boolean {
  const words = [nameOf(entry), authorOf(entry), entry.description, ...entry.tags].join(" ");
  return words.toLowerCase().includes(market.keyword);
}

function nothingHTML(): Markup {
  const phone = isMobileMode();
  const title = market.keyword && !phone ? "没有匹配的应用" : SOON;
  return html`<div class="empty"><span aria-hidden="true">📦</span><h2>${title}</h2><p>装上通用模板，跑你自己的数据。封面是 📸 应用界面预览（示例数据）${!phone && "，点卡看大图预览"}。</p></div>`;
}

function cardHTML(entry: MarketEntry): Markup {
  const [name, author, installs] = [nameOf(entry), authorOf(entry), installsOf(entry)];
  const cover = coverHTML(entry, isMobileMode() ? "" : `${name} 封面预览`);
  const who = html`<span data-no-i18n><i>${emojiOf(entry)}</i> <b>${name}</b>${!!author && html` <small>· ${author}</small>`}</span>`;
  const tail = installs > 0 && html` <small>· ${installs} 装</small>`;
  return html`<article class="market-card">${press(callUp("discOpenApp", entry.id), "", html`${cover}<span>${who}${tail}</span>`)}</article>`;
}

const on = expose({ discLoadAppMarket });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
