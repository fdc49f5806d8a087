// The list itself, in both layouts: the pinned apps, the others, or why there are none. A card that looks as before keeps
// its element, so each change costs no more than what it changes. The search box and the toolbar are only brought in line.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { keepFocus, type Row } from "../../core/drawing/keyed";
import { drawManyRows } from "../../core/drawing/long-list";
import { isPhonePage } from "../../core/layout";
import { html, type Markup, nothing, type Part } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { bringToMiddle } from "../../core/scrolling/bring-to-middle";
import { LANG, t } from "../../core/words/labels";
import { on as asking } from "../detail/ask-agent";
import type { AppListItem } from "../records";
import { apps } from "../state";
import { type Arrangement, appsArrange, appsTagsOf, appsUsageOf, appsView } from "./arrange";
import { appsCardHTML, appsRowHTML, mAppsRowHTML, type Place } from "./cards";
import { on as preferences } from "./preferences";
import { offerButton } from "./recommended";
import { syncToolbar } from "./toolbar";

/** Where the list is drawn. What the phone still shows of the last visit isn't that. */
let _host: HTMLElement | undefined;

/** The page has read the apps and has a place for them. */
export function openList(host: HTMLElement): void {
  _host = host;
}

/** On the phone the cards stand below one another. */
const moreThanOneSees = () => (isPhonePage() ? 8 : 16);
const FLASH_MS = 2000;

/** Brings the card of an app into the middle and lets it stand out for a moment, unless the filters hide it. */
export function appsFlashCard(name: string): void {
  const card = () => _host?.querySelector(`[data-app="${CSS.escape(name)}"]`);
  const found = card();
  if (!found) return;
  bringToMiddle(found);
  found.classList.add("app-flash");
  setTimeout(() => card()?.classList.remove("app-flash"), FLASH_MS);
}

const NO_PLACE: Place = { at: 0, of: 0 };

/** Draws what can be seen and then the rest, or everything at once (`all`) for a card that is about to be shown. */
export function appsRepaint(all = false): void {
  if (!_host?.isConnected) return;
  const view = appsView();
  _host.className = `apps-list ${view.layout}`;
  const rows = rowsOf(appsArrange(apps._appsList, view, apps._appsSearch));
  drawManyRows(_host, rows, all ? rows.length : moreThanOneSees(), carryOver);
  syncToolbar();
}

/** What the owner is using, and what they are being shown, stays so when its card changes. */
function carryOver(old: Element, fresh: Element): void {
  keepFocus(old, fresh);
  fresh.classList.toggle("app-flash", old.classList.contains("app-flash"));
}

function rowsOf(arranged: Arrangement): Row[] {
  const { pinned, rest, shown } = arranged;
  if (shown === 0) return [{ key: "none", markup: noneHTML(arranged) }];
  const phone = isPhonePage();
  const grid = appsView().layout === "grid";
  const draw = phone ? (app: AppListItem) => mAppsRowHTML(app, !grid) : grid ? appsCardHTML : appsRowHTML;
  const row = (app: AppListItem, place: Place) => ({
    key: `app ${app.name}`,
    made: JSON.stringify([app, place, appsTagsOf(app.name), appsUsageOf(app.name), phone, grid]),
    markup: () => draw(app, place),
  });
  return [
    ...headOf(arranged, "pinned"),
    ...pinned.map((app, at) => row(app, { at, of: pinned.length })),
    ...headOf(arranged, "rest"),
    ...rest.map((app) => row(app, NO_PLACE)),
    ...(phone || grid ? [{ key: "add", markup: phone ? mAddHTML() : addHTML() }] : []),
  ];
}

const MARKET = "#/discover/app";

/** Why no app is shown. */
function noneHTML({ total, hidden }: Arrangement): Markup {
  const phone = isPhonePage();
  if (appsView().source === "friend") {
    const where = phone ? "好友共享给我的应用在下面" : "好友分享给我的应用在下面";
    const soft = !phone && html`<p>这类应用跑在好友机器上，你只是有权打开它的界面。</p>`;
    return html`<div class="empty"><b>${where}</b>${soft}${btn("看我自己的应用", preferences.appsSetView({ source: "" }))}</div>`;
  }
  if (total === 0) return noAppsHTML(phone);
  const search = apps._appsSearch.trim();
  const why = search
    ? html`<b data-no-i18n>${t("没有应用匹配「{search}」", { search })}</b>`
    : html`<b>当前筛选条件下没有应用</b>`;
  return html`<div class="empty">${icon("search")}${why}<p>共 ${total} 个应用，被当前条件筛掉 ${hidden} 个${!phone && "。"}</p>${btn("清空筛选", preferences.appsClearFilters(), "main", "undo")}</div>`;
}

function noAppsHTML(phone: boolean): Markup {
  const [offer] = phone ? [] : apps._appsRec;
  const install =
    offer &&
    offerButton(
      offer,
      html`安装推荐 · <span data-no-i18n>${offer.display_name || offer.name}</span>`,
      "main",
    );
  const soft = phone
    ? "应用把你的数据蒸馏成可用的界面与行动"
    : "应用把你的数据蒸馏成可用的界面与行动——装一个试试。";
  return html`<div class="empty">${icon("box")}<b>还没有应用</b><p>${soft}</p>${install} ${btn("去应用广场逛逛", MARKET, offer ? "plain" : "main")}</div>`;
}

function headOf({ pinned, rest, hidden }: Arrangement, of: "pinned" | "rest"): Row[] {
  const phone = isPhonePage();
  const count = of === "pinned" ? pinned.length : rest.length;
  if (count === 0) return [];
  const row = (title: Part, more: Part) => [
    {
      key: of,
      markup: section(title, nothing, { soft: count, control: !!more && html`<span>${more}</span>` }),
    },
  ];
  if (of === "pinned")
    return row(
      html`${icon("pin")} ${LANG === "en" ? "Pinned" : "置顶"}`,
      !phone && count > 1 && "用右上角箭头调顺序",
    );
  if (!phone && pinned.length === 0) return [];
  return row(
    pinned.length > 0 ? "全部应用" : "我的应用",
    hidden > 0 && `已筛掉 ${hidden}${phone ? "" : " 个"}`,
  );
}

/** On the desktop a card among the others. */
const addHTML = (): Markup =>
  html`<div class="apps-card apps-add">${icon("plus")}<div class="apps-name"><a href="${MARKET}">添加应用</a></div><p>逛应用广场，或跟 Agent 说想法让它帮你建</p><div class="btns">${btn("应用广场", MARKET, "quiet")}${btn("让分身帮你建", asking.askAgentForApp(), "quiet")}</div></div>`;

const mAddHTML = (): Markup =>
  rowList(
    listRow({
      name: "添加应用",
      soft: "去应用广场装一个，或在「我的分身」里说想法让它帮你建",
      icon: "plus",
      act: "#/discover",
    }),
  );

const on = expose({ appsRepaint });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
