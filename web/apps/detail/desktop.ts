// The page of one app on the desktop: what it is and how it stands, the run under way, what each workflow did run by run,
// and beside that how far it has read its sources. What it is made of, and told to do, unfolds.

import { callUp, type Exposed, expose, theElement } from "../../core/by-name";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { on as page } from "../../core/inspect/detail-page";
import { on as logs } from "../../core/inspect/log-drawer";
import { draw, drawChanged, html, type Markup, type Part } from "../../core/markup";
import { $view } from "../../core/page";
import { btn, pressable } from "../../core/page-parts/buttons";
import { section, tabBar } from "../../core/page-parts/pages";
import { listRow, rowList, statusPill } from "../../core/page-parts/pieces";
import { loadSchema } from "../../core/requests/schema";
import { openMenu } from "../../core/surfaces/menu";
import { fmtTime, trunc } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { homeAppBtnHTML } from "../host/home-app";
import { titleKnownOf } from "../state";
import { on as controls } from "./controls";
import { on as drawers } from "./drawers";
import { backfillText, drawProgress, mechanical, oneLine, promptName, on as steps } from "./flows";
import { appPicture, logoButtons, logoTip } from "./logo";
import { on as prompts } from "./prompts";
import type { AppDetail, Flow, Step } from "./records";
import { drawRuns } from "./run-cards";
import { followRun, runningRows } from "./running";
import { chosenRuns } from "./runs";
import { app, chosenFlow, showApp, titleOf } from "./state";
import { appTokenBudgetBtnHTML, appTokenBudgetExhausted, appTokenBudgetHTML } from "./token-budget";

/**
 * The frame is drawn at once with the title already known, and the body says it is loading. It
 * must be in the page before showApp() is called, because "page-body" is looked up for that call;
 * renderApp() then fills it from the detail.
 */
export function viewApp(name: string): Promise<void> {
  draw(
    $view(),
    html`<div class="page app-page"><div class="page-frame"><header class="page-head page-bar">${btn("← 返回应用", "#/apps", "quiet")}<h1 id="app-title" data-no-i18n>${titleKnownOf(name)}</h1><p></p><div class="btns" id="app-actions"></div></header>
      <div class="page-scroll" tabindex="0"><div class="page-body" id="page-body"><div class="spin">载入中…</div></div></div></div></div>`,
  );
  // For the names of the wiki's parts in a drawer; the page doesn't wait for it.
  loadSchema();
  return showApp(name, byId("page-body"), (detail) => renderApp(name, detail));
}

/**
 * Takes for granted that the element is there. The ids come from the frame in viewApp(), from
 * COLUMNS or from sideRows(), so each of those has to be drawn before its ids are asked for.
 */
const byId = (id: string): HTMLElement => document.getElementById(id)!;

/** What looks as before stays, with whatever the owner has unfolded and focused in it. */
function renderApp(name: string, detail: AppDetail): void {
  drawChanged(byId("app-title"), html`${titleOf(name, detail)}`);
  drawRows(byId("app-actions"), actionRows(name, detail), keepFocus);
  const { flows } = detail;
  const tabs = flows.map((flow) => ({ id: flow.name, label: flow.name }));
  // The keys tell drawRows() which row is which from one drawing to the next. The tabs are a row
  // only when there is more than one workflow to choose from.
  const rows: Row[] = [
    { key: "head", markup: headHTML(name, detail) },
    ...runningRows(detail),
    ...(flows.length > 1
      ? [
          {
            key: "flows",
            markup: html`<div class="app-flows" data-no-i18n>${tabBar(t("工 作 流"), app._appFlow, tabs, steps.pickAppFlow)}</div>`,
          },
        ]
      : []),
    { key: "columns", markup: COLUMNS },
  ];
  // The order of these drawings matters: this one brings "app-runs" and "app-side" into the page,
  // and the drawing of the side brings "src-rows", which drawProgress() fills.
  drawRows(byId("page-body"), rows, keepFocus);
  drawRuns(byId("app-runs"), name, chosenRuns(detail));
  const flow = chosenFlow(detail);
  drawRows(byId("app-side"), sideRows(name, detail, flow), keepFocus);
  drawProgress(byId("src-rows"), name, flow);
  followRun(name, detail);
}

/**
 * A constant with empty areas, so this row looks the same at each drawing and is left alone. What
 * is drawn into the areas separately therefore survives a redraw of the body.
 */
const COLUMNS = html`<div class="app-columns">${section("运 行 历 史 · 按 次", html`<div id="app-runs"></div>`)}<aside id="app-side"></aside></div>`;

function actionRows(name: string, { ui, paused, running, published, from_market }: AppDetail): Row[] {
  const enter = !!ui?.has_ui;
  const share = html`title="把应用分享出去：分享给好友 / 公开链接 / 发布到组织 / 上架应用广场"`;
  // The order of the entries is the order of the buttons, and their names become the row keys. A
  // condition that is false adds no entry. Entering is the main button unless the app is paused;
  // then it is running, and while a paused app is still at work neither is. Such an app has both
  // "run" and "stop".
  const buttons = {
    ...(enter && {
      enter: btn("▶ 进入应用界面", `#/appui/${encodeURIComponent(name)}`, paused ? "plain" : "main"),
    }),
    ...(paused && {
      run: btn("▶ 运行", controls.setAppRun(name), running ? "plain" : "main"),
    }),
    // It may be at work although it no longer runs by itself.
    ...((running || !paused) && {
      stop: btn("停止", controls.setAppStop(name), "stop"),
    }),
    share: btn("📤 分享", callUp("openFriendShare", name, published, from_market), "plain", undefined, share),
    more: btn(
      "⋯ 更多",
      on.appMoreToggle(theElement, name),
      "plain",
      undefined,
      html`title="更多操作" aria-haspopup="true"`,
    ),
  };
  return Object.entries(buttons).map(([key, markup]) => ({ key, markup }));
}

/** What is needed now and then. */
function appMoreToggle(button: HTMLElement, name: string): void {
  // Read when the button is pressed, so the menu goes by the newest detail, not by the one the
  // button was drawn with. Until there is one, nothing opens.
  const detail = app._appDetail;
  if (!detail) return;
  // The same channel that the replay log uses in controls.ts.
  const channel = `app-${name}`;
  openMenu(
    button,
    html`${pressable(page.agentHint(), "", "✎ 编辑")}${homeAppBtnHTML(name, detail)}${appTokenBudgetBtnHTML(name, detail)}${pressable(logs.openLogDrawer(channel, channel), "", "📜 应用日志")}`,
    { id: "app-more-menu" },
  );
}

function headHTML(name: string, detail: AppDetail): Markup {
  const { config, paused, runs, flows } = detail;
  const exhausted = appTokenBudgetExhausted(detail);
  const version = html`<span data-no-i18n>v${config.version || "1.0.0"}</span>`;
  // The first run is shown as the last one that took place, so `runs` has to come newest first. A
  // paused app keeps its times and counts but loses "已激活"; the pill beside its name says that it
  // is stopped.
  const facts: Part = runs[0]
    ? html`${!paused && html`<span class="ran">● 已激活</span>`}<span>上次 ${fmtTime(runs[0].started_at)}</span><span>累计 ${runs.length} 次运行</span>${version}${flows.length > 1 && html`<span>${flows.length} 条工作流</span>`}`
    : html`<span>○ 从未运行</span>${version}`;
  // Being stopped and having used up the day's tokens are independent of each other, so both pills
  // can show at once.
  return html`<header class="app-head">${appPicture(name, detail, "app-logo-prev")}
    <div class="app-name"><h1 data-no-i18n>${titleOf(name, detail)}</h1><small data-no-i18n>${name}</small>${paused && statusPill("over", "⏹ 已停止")}${exhausted && html`<span title="今日 token 额度已用尽，今天不再调用 Agent，明天零点自动恢复">${statusPill("soon", "⏸ 今日额度用尽")}</span>`}<p data-no-i18n>${config.description}</p></div>
    <p class="app-facts">${facts}</p></header>`;
}

const SOURCES_CHARS = 34;

/** What the app stands on; each leads to a drawer. */
function assetsHTML(name: string, { ui, subscriptions, runs }: AppDetail): Markup {
  const row = (sign: string, label: string, soft: Part, act: Markup) =>
    listRow({ name: html`${sign} <span>${label}</span>`, soft, act, opens: true });
  // English puts a space after the comma and before the bracket; the Chinese marks are full width
  // and need none.
  const [comma, before, after] = LANG === "en" ? [", ", " (", ")"] : ["、", "（", "）"];
  // The limit holds for the joined list, not for each name.
  const ids = trunc(subscriptions.map(({ collector }) => collector).join(comma), SOURCES_CHARS);
  // A run without `organize` counts as 0: three runs with 2, none and 5 writes make 7.
  const writes = runs.reduce((sum, { organize }) => sum + (organize?.writes.length ?? 0), 0);
  // Without a `ui` this is empty and the row is left out below. The `!!` keeps an unset time from
  // being drawn as a value of its own.
  const page =
    ui &&
    html`<span data-no-i18n>ui/ ${ui.has_ui ? "✓" : "⚠"}</span>${!!ui.data_updated_at && html` · <span>数据 ${fmtTime(ui.data_updated_at)}</span>`}`;
  const sources = html`<span>接入 ${subscriptions.length} 个</span>${!!ids && html`<span data-no-i18n>${before}${ids}${after}</span>`}`;
  return rowList([
    !!page && row("🖥", "界面与数据", page, drawers.showUISchema(name)),
    row("🔌", "数据源", sources, drawers.showAppSources(name)),
    row(
      "📝",
      "写入贡献",
      LANG === "en" ? `${writes} total` : `累计 ${writes} 次`,
      drawers.showAppContrib(name),
    ),
  ]);
}

/**
 * `flow` is undefined for an app without workflows. Then the order, the backfill and the steps are
 * left out, while the sections that concern the whole app stay.
 */
function sideRows(name: string, detail: AppDetail, flow: Flow | undefined): Row[] {
  // The order only tells something when there are several workflows.
  const order = !!flow && detail.flows.length > 1 && html`<small>order ${flow.order}</small>`;
  const began = flow && html`<span>${order} ${statusPill("over", backfillText(flow))}</span>`;
  const sources = html`<div id="src-rows"></div><p class="soft">★ 点 collector 名进它的详情页（采集日志在那里）</p>`;
  const steps = flow?.actions.map((step) => stepRow(flow, step)) ?? [];
  // The key contains the workflow's name, so choosing another one makes this a different row with
  // a fresh "src-rows", and no progress of the previous workflow is left standing in it.
  return [
    { key: `sources ${flow?.name}`, markup: section("触 发 与 消 费", sources, { control: began }) },
    {
      key: "budget",
      markup: section(
        "每 日 T O K E N 上 限",
        html`<div class="app-budget">${appTokenBudgetHTML(name, detail)}</div>`,
      ),
    },
    ...(steps.length > 0
      ? [{ key: "steps", markup: section("阶 段 与 提 示 词", rowList(steps), { folded: true }) }]
      : []),
    {
      key: "assets",
      markup: section(html`<span>界面与数据</span> · <span>写入贡献</span>`, assetsHTML(name, detail), {
        folded: true,
      }),
    },
    {
      key: "logo",
      markup: section(
        html`<span>应用 Logo</span>${logoTip(name)}`,
        html`<div class="btns">${logoButtons(name, detail)}</div>`,
        { folded: true },
      ),
    },
    // Here, since below all the runs nobody would find it.
    { key: "danger", markup: dangerHTML(name) },
  ];
}

const PROMPT_CHARS = 28;

/**
 * Only "agent" steps have a prompt to open, found by workflow and stage together. Every other type
 * is a row without an action.
 */
function stepRow(flow: Flow, step: Step): Markup {
  if (step.type !== "agent")
    return listRow({ name: mechanical(step), own: true, soft: "（机械步骤 · 只读）" });
  // The prompt is made one line first and shortened after that, so the limit counts the text as it
  // is shown.
  return listRow({
    name: promptName(step.stage),
    soft: html`<span data-no-i18n>${trunc(oneLine(step.prompt), PROMPT_CHARS)}</span>`,
    value: "✎ 编辑",
    act: prompts.showPrompt(flow.name, step.stage),
    opens: true,
  });
}

/**
 * Folded, so the button takes a deliberate step to reach. Pressing it deletes nothing yet:
 * openAppUninstall() first fetches the plan and asks.
 */
const dangerHTML = (name: string): Markup =>
  section(
    "危险操作",
    html`<p>删除这个应用</p><p class="soft">完整移除应用文件、运行数据和由该应用安装的独占采集数据；共享或原有数据源会保留。</p>${btn("删除应用", controls.openAppUninstall(name), "danger")}`,
    { folded: true },
  );

/**
 * The buttons above use `on` although it is set only here. That works because they are built when
 * a page is drawn, after this module has run; markup made while it loads, like COLUMNS, couldn't
 * use it.
 */
const on = expose({ appMoreToggle });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
