// The app market: what others have published, as cards that one looks through by a word.

import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { drawManyRows } from "../../core/drawing/long-list";
import { followTyping } from "../../core/input/typing";
import { isPhonePage } from "../../core/layout";
import { draw, html, type Markup } from "../../core/markup";
import { onReread } from "../../core/page";
import { btn, pressable } from "../../core/page-parts/buttons";
import { searchField, toolbar } from "../../core/page-parts/pages";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { deed } from "../../core/requests/deed";
import { openApp } from "../frame";
import { coverHTML } from "./covers";
import { authorOf, emojiOf, entriesOf, installsOf, type MarketEntry, nameOf } from "./records";

export const market = {
  /** Those of the last answer; none before the first one. */
  entries: undefined as readonly MarketEntry[] | undefined,
  /** What the owner looks for. It stays while the panel is open. */
  search: "",
  /** The app that one comes back from. */
  left: "",
};

const SOON = "应用广场即将开放，敬请期待";
const AT_ONCE = 48;

const byId = (id: string) => document.getElementById(id);

/** Draws the market into a part of the page, with what is known of it, and reads it. */
export function discRenderAppPlaza(body: HTMLElement): Promise<void> {
  openApp.clear();
  const grid = html`<div id="market-grid"><div class="spin">加载中…</div></div>`;
  draw(body, html`<div class="market">${isPhonePage() ? phoneHead() : head()}${grid}</div>`);
  followTyping("market-q", (text) => {
    market.search = text;
    showCards();
  });
  const place = found().findIndex(({ id }) => id === market.left);
  showCards(place + AT_ONCE);
  byId("market-grid")!.children[place]?.querySelector("button")?.focus();
  market.left = "";
  onReread(openMarket);
  return openMarket();
}

/** An address of its own lets a step back lead to the list. */
export function discOpenApp(id: string): void {
  location.hash = `#/discover/app/${encodeURIComponent(id)}`;
}

const head = (): Markup =>
  html`${toolbar(
    searchField("market-q", "🔍 搜应用：周报 / 看板 / 提醒…", market.search),
    html`<small id="market-count" role="status"></small>`,
    btn("↺ 刷新", on.discLoadAppMarket(), "quiet", undefined, html`title="重新从广场拉取最新应用"`),
  )}<p>通用模板——装上跑你自己的数据，数据不外流，只复用界面与结构。封面是 📸 应用界面预览（示例数据），点卡看大图预览。</p>`;

const phoneHead = (): Markup =>
  toolbar(
    searchField("market-q", "搜应用：周报 / 看板…", market.search),
    btn("↺", on.discLoadAppMarket(), "quiet", undefined, html`title="刷新" aria-label="刷新"`),
  );

/** What is shown stays when it can't be read again. */
async function openMarket(): Promise<void> {
  try {
    await readMarket();
  } catch (failure) {
    const grid = byId("market-grid");
    if (grid && !market.entries) showFailure(grid, failure, openMarket);
  }
}

/** The owner asks for it; the field keeps its word, which counts from the next key on. */
async function discLoadAppMarket(): Promise<void> {
  market.search = "";
  await deed("刷新失败：{message}", readMarket);
}

const ask = latest();

async function readMarket(): Promise<void> {
  const isLatest = ask();
  const reply = await api("/api/app-market");
  if (!isLatest()) return;
  market.entries = entriesOf(reply);
  showCards();
}

/** Shows the apps that the word leaves, `atOnce` of them now and the others soon. */
function showCards(atOnce = AT_ONCE): void {
  const grid = byId("market-grid");
  // Before the first answer there is nothing to look through.
  if (!grid || !market.entries) return;
  const entries = found();
  const count = byId("market-count");
  if (count) count.textContent = entries.length > 0 ? `共 ${entries.length} 个应用上架中` : "";
  const rows = entries.map((entry, i) => ({
    key: entry.id || String(i),
    made: JSON.stringify(entry),
    markup: () => cardHTML(entry),
  }));
  drawManyRows(grid, rows.length > 0 ? rows : [{ key: "none", markup: nothingHTML() }], atOnce);
}

/** The apps that the word leaves. */
function found(): readonly MarketEntry[] {
  const word = market.search.trim().toLowerCase();
  const textOf = (entry: MarketEntry) =>
    [nameOf(entry), authorOf(entry), entry.description, ...entry.tags].join(" ").toLowerCase();
  return (market.entries ?? []).filter((entry) => textOf(entry).includes(word));
}

function nothingHTML(): Markup {
  const phone = isPhonePage();
  const title = market.search.trim() && !phone ? "没有匹配的应用" : SOON;
  return html`<div class="empty"><span aria-hidden="true">📦</span><h2>${title}</h2><p>装上通用模板，跑你自己的数据。封面是 📸 应用界面预览（示例数据）${!phone && "，点卡看大图预览"}。</p></div>`;
}

function cardHTML(entry: MarketEntry): Markup {
  const [name, author, installs] = [nameOf(entry), authorOf(entry), installsOf(entry)];
  const cover = coverHTML(entry, isPhonePage() ? "" : `${name} 封面预览`);
  const who = html`<span data-no-i18n><i>${emojiOf(entry)}</i> <b>${name}</b>${!!author && html` <small>· ${author}</small>`}</span>`;
  const tail = installs > 0 && html` <small>· ${installs} 装</small>`;
  return html`<article class="market-card">${pressable(on.discOpenApp(entry.id), "", html`${cover}<span>${who}${tail}</span>`)}</article>`;
}

const on = expose({ discOpenApp, discLoadAppMarket });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
