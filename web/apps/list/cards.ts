// The apps as cards and as compact rows, with their buttons: on the desktop and on the phone. A press anywhere on a card is
// one on its name; the other buttons lie above that.

import { on as nav } from "../../core/back-stack";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { type IconName, icon } from "../../core/drawing/icons";
import { html, type Markup, type Part } from "../../core/markup";
import { appIconHTML } from "../../core/page-parts/app-icon";
import { type Attributes, btn, iconBtn, pressable } from "../../core/page-parts/buttons";
import { statusPill } from "../../core/page-parts/pieces";
import { openMenu } from "../../core/surfaces/menu";
import { fmtTime } from "../../core/words/format";
import { on as limits } from "../detail/token-budget";
import type { AppListItem } from "../records";
import { apps } from "../state";
import { appsArrange, appsSyncing, appsTagsOf, appsView, titleOf } from "./arrange";
import { addressOf, appsMetaLine, appsStatusDot, appsUsageText, detailOf, on as item } from "./item";
import { on as preferences } from "./preferences";
import { on as tagging } from "./tags";

/** Where an app stands among the pinned ones; the others have no place. */
export interface Place {
  /**
   * Counts from 0, so the last of three pinned apps has `at` 2 and `of` 3. Unpinned apps get 0 and
   * 0 from the list.
   */
  readonly at: number;
  readonly of: number;
}

/**
 * Spreading splits by code points, so an emoji at the start of a title isn't cut in half as `[0]`
 * on the string would do. A title of nothing but spaces gives "?".
 */
const firstOf = (app: AppListItem): string => [...titleOf(app).trim()][0] ?? "?";

/** The name, which opens the app, with what is to be known of it at once. */
function nameHTML(app: AppListItem, more?: Part): Markup {
  const syncing = appsSyncing(app);
  // While the app's data is still arriving, the name keeps its place as a button but leads to
  // `appsSyncBlocked` and not to the app's address.
  const act = syncing ? item.appsSyncBlocked() : addressOf(app);
  const name = pressable(act, "", titleOf(app), html`data-no-i18n`);
  return html`<div class="apps-name">${name}${syncing && statusPill("soon", "同步中")}${app.is_new && statusPill("going", "新")}${app.has_ui && statusPill("over", "界面")}${more}</div>`;
}

const aboutHTML = ({ description }: AppListItem, look = ""): Markup =>
  description ? html`<p class="${look}" data-no-i18n>${description}</p>` : html`<p>还没有描述</p>`;

/**
 * The shell shared by all three looks. `data-app` has to hold the plain name, because
 * `appsFlashCard` finds the card of an app by it.
 */
function frame(look: string, app: AppListItem, content: Markup): Markup {
  const syncing = appsSyncing(app);
  const state = syncing && html`role="group" aria-disabled="true"`;
  return html`<div class="${look} ${syncing && "syncing"}" data-app="${app.name}" ${state}>${content}</div>`;
}

/** Pins the app; among several pinned ones it also moves it. */
function pinHTML({ name, pinned }: AppListItem, { at, of }: Place, stopsAtEnds = true): Markup {
  const word = pinned ? "取消置顶" : "置顶";
  // `aria-pressed` is written out as a word, so an unpinned app says "false" outright.
  const state = html`title="${word}" aria-label="${word}" aria-pressed="${String(pinned)}"`;
  const pin = pressable(
    preferences.appsTogglePin(name, !pinned),
    `icon-btn ${pinned ? "on" : ""}`,
    icon("pin"),
    state,
  );
  // A single pinned app has nowhere to move, so arrows appear only from two on.
  if (!pinned || of < 2) return pin;
  // `end` is the place where this direction stops: of three pinned apps, "up" is disabled at 0 and
  // "down" at 2. The desktop rows pass `stopsAtEnds` as false, which leaves both arrows enabled
  // everywhere.
  const move = (sign: IconName, word: string, by: number, end: number) =>
    iconBtn(sign, word, preferences.appsMoveInPinned(name, by), stopsAtEnds && at === end && "disabled");
  return html`${pin}${move("up", "上移", -1, 0)}${move("down", "下移", 1, of - 1)}`;
}

/** As a word, or where there are many as an icon alone. */
function pauseHTML({ name, paused }: AppListItem, iconOnly = false): Markup {
  const word = paused ? "恢复" : "暂停";
  const sign = paused ? icon("check") : icon("stop", "filled");
  // Hands over the state as it is now, unlike `appsTogglePin`, which is given the state that is
  // wanted.
  const act = item.appsQuickPause(name, paused);
  return iconOnly
    ? pressable(act, "icon-btn", sign, html`title="${word}" aria-label="${word}"`)
    : btn(html`${sign}${word}`, act, "quiet");
}

/**
 * A label without any action, for the rows and the phone; on the desktop card `tagButton` takes
 * its place.
 */
const tagHTML = (tag: string): Markup => html`<span class="chip over" data-no-i18n>${tag}</span>`;

/** Adds a tag to those that the list is filtered by. */
const tagButton = (tag: string): Markup =>
  pressable(tagging.appsToggleTagFilter(tag, true), "chip over", tag, html`data-no-i18n`);

/**
 * `has` changes the wording only; the same editor opens either way.
 */
const editTags = (name: string, has: boolean): Markup =>
  pressable(
    tagging.appsTagEditor(name),
    "chip apps-edit-tags",
    html`${icon("tag")}${has ? "改标签" : "＋标签"}`,
  );

/**
 * The list sums up what a card is made from in the `made` string of its row: app, place, tags,
 * usage and layout. Anything further that is shown here belongs in that string too, or a change in
 * it may leave the old card standing.
 */
export function appsCardHTML(app: AppListItem, place: Place): Markup {
  const { name, paused } = app;
  const syncing = appsSyncing(app);
  const tags = appsTagsOf(name);
  // An app that is still syncing loses the whole footer, while its pin and its tags stay usable.
  const actions =
    !syncing &&
    html`<footer>${btn("运行", item.appsQuickRun(name), "quiet", "zap")}${pauseHTML(app)}${btn("上限", limits.appsQuickTokenBudget(name), "quiet", "coin", html`title="这个应用每天最多用多少 token"`)}${btn("详情", detailOf(name), "quiet", "info")}</footer>`;
  return frame(
    "apps-card",
    app,
    html`<div class="apps-card-top">${appIconHTML(app, "", firstOf(app))}
      ${nameHTML(app, paused && !syncing && statusPill("over", "已停止"))}<div class="apps-pin">${pinHTML(app, place)}</div>${aboutHTML(app)}</div>
      <div class="apps-state">${appsMetaLine(app)}<br>${appsUsageText(name, "近 7 天 无消耗")}</div>
      <div class="apps-tags">${tags.map(tagButton)}${editTags(name, tags.length > 0)}</div>${actions}`,
  );
}

export function appsRowHTML(app: AppListItem, place: Place): Markup {
  const { name, runs, last_run } = app;
  const syncing = appsSyncing(app);
  // Here the tag editor is among the tools, so syncing takes it away too; only the pin is added
  // outside `actions` and remains.
  const actions =
    !syncing &&
    html`${iconBtn("zap", "运行", item.appsQuickRun(name))}${pauseHTML(app, true)}${iconBtn("tag", "标签", tagging.appsTagEditor(name))}${iconBtn("coin", "每日 Token 上限", limits.appsQuickTokenBudget(name))}`;
  return frame(
    "apps-row",
    app,
    html`${appIconHTML(app, "", firstOf(app))}
      <div class="apps-row-text">${nameHTML(app, appsTagsOf(name).map(tagHTML))}${aboutHTML(app)}</div>
      <span>${syncing ? "应用数据还在同步" : appsStatusDot(app)}</span>
      <span>${runs > 0 ? `${runs} 次 · ${fmtTime(last_run)}` : "—"}</span>
      <span>${appsUsageText(name, "近 7 天 无消耗")}</span>
      <div class="apps-row-tools">${actions}${pinHTML(app, place, false)}</div>`,
  );
}

/** The phone's card; compact it has only its head. What stands in the foot never opens the app. */
export function mAppsRowHTML(app: AppListItem, compact: boolean): Markup {
  const { name, paused } = app;
  const syncing = appsSyncing(app);
  // `theElement` stands for the pressed button, which `mAppsMore` receives as its first argument
  // and opens the menu at.
  const more = iconBtn("more", "更多", on.mAppsMore(theElement, name), html`aria-haspopup="true"`);
  // The "more" button appears once at most: in the head of a compact card, in the foot of a full
  // one, and nowhere while the app is syncing. Where the head doesn't have it, an arrow takes its
  // place.
  const head = html`<div class="apps-head">${appIconHTML(app, "", firstOf(app))}
    <div>${nameHTML(app, paused && !syncing && statusPill("over", "已停"))}${!compact && aboutHTML(app, "brief")}
    <div class="apps-state">${appsMetaLine(app)}${!compact && html`<br>${appsUsageText(name, "近 7 天无消耗")}`}</div></div>
    ${compact && !syncing ? html`<div class="apps-pin">${more}</div>` : icon("chev", "arrow")}</div>`;
  const foot =
    !compact &&
    !syncing &&
    html`<footer><div class="apps-tags">${appsTagsOf(name).map(tagHTML)}</div>${btn("运行", item.appsQuickRun(name), "quiet", "zap")}${pauseHTML(app)}${more}</footer>`;
  return frame(`mapp-card ${compact ? "compact" : ""}`, app, html`${head}${foot}`);
}

/** On the phone: what is needed now and then. */
function mAppsMore(button: HTMLElement, name: string): void {
  // Arranged again at the press with the view and search in force, so neighbours are counted among
  // the pinned apps that pass the filters, as on the screen.
  const { pinned: all } = appsArrange(apps._appsList, appsView(), apps._appsSearch);
  const { has_ui, pinned } = apps._appsList.find((app) => app.name === name)!;
  // Gives -1 for an app that isn't pinned; the moves are then left out of the menu, so the number
  // goes unused.
  const at = all.findIndex((app) => app.name === name);
  const entry = (sign: IconName, word: string, act: Markup, more?: Attributes) =>
    pressable(act, "", html`${icon(sign)}${word}`, more);
  // Past either end there is no neighbour: for the first app "up" looks at `all[-1]`, for the last
  // of two "down" looks at `all[2]`. Both are undefined, and the entry is disabled.
  const move = (sign: IconName, word: string, by: number) =>
    entry(sign, word, preferences.appsMoveInPinned(name, by), !all[at + by] && "disabled");
  openMenu(
    button,
    html`${entry("tag", appsTagsOf(name).length > 0 ? "改标签" : "＋标签", tagging.appsTagEditor(name))}${entry("coin", "每天最多用多少 token", limits.appsQuickTokenBudget(name))}${has_ui && entry("info", "详情 · 设置", nav.mGo(detailOf(name)))}${entry("pin", pinned ? "取消置顶" : "置顶", preferences.appsTogglePin(name, !pinned))}${pinned && all.length > 1 && [move("up", "上移", -1), move("down", "下移", 1)]}`,
  );
}

/**
 * Makes `mAppsMore` callable from markup. The phone card reads `on` only while it is being drawn,
 * when this line has long run.
 */
const on = expose({ mAppsMore });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
