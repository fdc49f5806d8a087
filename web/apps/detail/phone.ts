// The page of one app on the phone: what came of it last and what can be done with it; the rest unfolds. It is drawn on
// arrival and after whatever the owner does here, and doesn't follow a run.

import { callUp } from "../../core/by-name";
import type { PhoneIconName } from "../../core/drawing/icons";
import { drawRows, keepFocus, type Row } from "../../core/drawing/keyed";
import { html, type Markup, type Part } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { choiceChips, openPage, section } from "../../core/page-parts/pages";
import { mChip } from "../../core/page-parts/phone-frame";
import { listRow, nameList, rowList, statusPill } from "../../core/page-parts/pieces";
import { mSpin } from "../../core/page-parts/snapshots";
import { loadSchema } from "../../core/requests/schema";
import { fmtTime, trunc } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { on as unfold } from "../../wiki/unfold";
import { titleKnownOf } from "../state";
import { on as controls } from "./controls";
import { contributionRows, sourcesOf, usesText } from "./drawers";
import { backfillText, mechanical, oneLine, promptName, readingOf, resetButton, on as steps } from "./flows";
import { appPicture, logoButtons, logoTip } from "./logo";
import type { AppDetail, Flow, RunContext, Step } from "./records";
import { chosenRuns, runClass, runDuration, runSummary, runTrigger, stagesHTML } from "./runs";
import { app, chosenFlow, paintApp, showApp, titleOf } from "./state";

/**
 * Shows the title already known and a spinner, then lets `showApp` fetch the detail and hand it to
 * `mRenderAppDetail`. The guard is taken before the first await, so that it stands for this visit:
 * an owner who has left by the time the schema arrives causes no second drawing.
 */
export async function mAppDetail(name: string): Promise<void> {
  const screen = openPage({ title: titleKnownOf(name), own: true, back: "#/" });
  screen.classList.add("mad-page");
  mSpin(screen);
  const alive = viewGuard();
  // Begun here but awaited only after `showApp`, so that the two loads overlap and a slow schema
  // doesn't hold up the first drawing.
  const schema = loadSchema();
  await showApp(name, screen, (detail) => mRenderAppDetail(screen, name, detail));
  await schema;
  // Now the wiki's parts have names.
  if (alive()) paintApp();
}

/**
 * Builds the whole page anew from the detail at every drawing and keeps nothing of its own; which
 * workflow is chosen lives in the shared state.
 */
function mRenderAppDetail(screen: HTMLElement, name: string, detail: AppDetail): void {
  document.querySelector(".m-title > span")!.textContent = titleOf(name, detail);
  // May be undefined; the workflow section then unfolds to nothing.
  const flow = chosenFlow(detail);
  const several = detail.flows.length > 1;
  const runs = chosenRuns(detail);
  const count = several ? `工作流（${detail.flows.length}）` : "工作流";
  const sources = sourcesOf(detail).map(({ collector, uses }) =>
    listRow({
      name: `📥 ${collector}`,
      own: true,
      soft: usesText(uses, nameList(uses)),
      act: sourceAddress(collector),
    }),
  );
  const written = contributionRows(detail);
  // The order of the keys is the order on the page. Each key also names its section to `drawRows`
  // from one drawing to the next, so it should stay the same when a title or the content changes.
  const rows: Record<string, Markup> = {
    card: cardHTML(name, detail),
    share: section("首页与分享", rowList(actionRows(name, detail))),
    runs: folded(
      html`<span>运行记录（${runs.length}${several && ` · ${app._appFlow}`}）</span>`,
      runs.length > 0 ? rowList(runs.slice(0, MOST_RUNS).map(runRow)) : none("还没有运行记录"),
    ),
    flows: folded(
      html`<span>${count}</span> · <span>触发与消费</span>`,
      flow && flowHTML(name, detail, flow),
    ),
    sources: folded("订阅的数据源 · 接入总览", sources.length > 0 ? rowList(sources) : none("未订阅数据源")),
    written: folded("写入贡献 · 应用累计", written.length > 0 ? rowList(written) : none("还没有写入")),
    logo: folded("应用 Logo", logoHTML(name, detail)),
  };
  const keyed: Row[] = Object.entries(rows).map(([key, markup]) => ({ key, markup }));
  drawRows(screen, keyed, keepFocus);
}

/**
 * Caps the list but not the number in its heading: with 45 runs the heading says 45 and the first
 * 30 are listed.
 */
const MOST_RUNS = 30;
const folded = (title: Part, body: Part): Markup => section(title, body, { folded: true });
const none = (words: string): Markup => html`<p class="soft">${words}</p>`;
/**
 * Encoded so that a slash or a question mark in the name can't break the address apart.
 */
const sourceAddress = (collector: string): string => `#/collector/${encodeURIComponent(collector)}`;

/**
 * Takes the first run as the latest, so it relies on `runs` coming newest first. Its total covers
 * the runs of all workflows, whereas the run list further down counts only what `chosenRuns`
 * gives.
 */
function cardHTML(name: string, detail: AppDetail): Markup {
  const { config, paused, running, runs, flows, ui } = detail;
  const last = runs[0];
  const ran = last
    ? html`${!paused && html`<span class="ran">● 已激活</span> · `}<span>累计 ${runs.length} 次</span>${flows.length > 1 && html` · <span>${flows.length} 条工作流</span>`}`
    : html`<span>● 从未运行</span>`;
  const data = ui?.data_updated_at
    ? html` · <span>数据 ${fmtTime(ui.data_updated_at)}</span>`
    : html`<span>（尚无数据）</span>`;
  // Decides which button leads: with a page of its own, entering the app is the main one and
  // distilling is plain; without, distilling is the main one.
  const own = !!ui?.has_ui;
  // Stopping is offered while the app isn't paused or a run is still going. A paused app whose
  // last run hasn't ended therefore shows both the run and the stop button.
  return html`<section class="app-card"><header>${appPicture(name, detail, "")}<div><h2><span data-no-i18n>${titleOf(name, detail)}</span>${paused && statusPill("over", "已停")}</h2><small data-no-i18n>${name} · v${config.version || "1.0.0"}</small></div></header>
    ${!!config.description && html`<p data-no-i18n>${config.description}</p>`}${!!last && html`<p class="brief"><span>上次 ${fmtTime(last.started_at)}</span> · ${runSummary(last)}</p>`}<p class="app-facts">${ran}${own && html` · <span>界面已配置</span>${data}`}</p>
    <div class="btns">${own && btn("▶ 进入应用", `#/appui/${encodeURIComponent(name)}`, "main")}${btn("⚗ 立即蒸馏", controls.mAppRun(name), own ? "plain" : "main", undefined, html`id="m-runbtn" data-busy="触发中…"`)}${paused && btn("▶ 运行", controls.mAppTogglePause(name, true))}${(running || !paused) && btn("停止", controls.mAppTogglePause(name, false), "stop")}</div></section>`;
}

/**
 * The tip and the busy button come from the map in `logo.ts`, so a repaint halfway through a
 * drawing still shows that it is under way.
 */
const logoHTML = (name: string, detail: AppDetail): Markup =>
  html`<div class="app-card"><header>${appPicture(name, detail, "")}<p>${detail.logo ? "已自定义" : "默认图标"}${logoTip(name)}</p></header><div class="btns">${logoButtons(name, detail)}</div></div>`;

/**
 * The market rows depend on two marks, and `published` is asked first: an app that is both
 * published and from the market gets the rows for updating, transferring and taking down. The home
 * row appears only when the app has a page to open.
 */
function actionRows(name: string, { ui, home, published, from_market }: AppDetail): Markup[] {
  const row = (sign: PhoneIconName, title: string, act: Markup, soft?: Part, warns = false) =>
    listRow({ name: title, soft, face: mChip(sign), act, warns, opens: true });
  // One action serves all three cases; `published` goes along as an argument.
  const publish = callUp("shareApp", name, published);
  const market = published
    ? [
        row("refresh", "更新广场版本", publish),
        row("user", "转交作者", callUp("transferApp", name)),
        row("down", "从广场下架", callUp("unpublishApp", name), undefined, true),
      ]
    : from_market
      ? [
          row("up", "发布为我的版本", publish),
          row("check", "接受作者转交", callUp("acceptAppTransfer", name)),
        ]
      : [row("discover", "分享到应用广场", publish, "作为通用模板上架，你的数据不外流")];
  return [
    ...(ui?.has_ui
      ? [
          home
            ? row("home", "取消首页", callUp("setHomeApp", name, false), "现在打开澄枢会直接进这个应用")
            : row("home", "设为首页", callUp("setHomeApp", name, true), "打开澄枢直接进这个应用"),
        ]
      : []),
    row(
      "user",
      "分享给好友",
      callUp("openFriendShare", name, published, from_market),
      "好友凭邀请看实时数据，或生成公开链接",
    ),
    ...market,
    row("x", "卸载应用", controls.mAppUninstall(name), undefined, true),
  ];
}

/**
 * With a single workflow, the chips and the order number are left out. Picking a chip sets the
 * shared choice and repaints the page, so the run list changes along with this section.
 */
function flowHTML(name: string, { flows }: AppDetail, flow: Flow): Markup {
  const several = flows.length > 1;
  const chips = flows.map((one) => ({ id: one.name, label: one.name }));
  const began = html`<span>${backfillText(flow)}</span>${several && ` · order ${flow.order}`}`;
  // The words already hold the percentage, so no bar is drawn: with `last_seq` 150 and `lake_max`
  // 200 a row says 50 waiting, 75%. The row itself leads to the source, while the reset button
  // sits apart in `controls`.
  const sources = flow.progress.map((row) => {
    // The button shows a bare arrow here, so a screen reader needs the label to tell which source
    // it resets.
    const more = html`aria-label="重置 ${row.collector} sequence"`;
    return listRow({
      name: `📥 ${row.collector}`,
      own: true,
      soft: readingOf(row).says,
      controls: resetButton(name, flow.name, row, "↺", more),
      act: sourceAddress(row.collector),
    });
  });
  return html`${several && html`<div data-no-i18n>${choiceChips(t("工作流"), flow.name, chips, steps.mPickAppFlow)}</div>`}
    ${rowList([listRow({ name: "起订策略", value: began }), ...sources, ...flow.actions.map(stepRow)])}`;
}

const PROMPT_CHARS = 60;

/**
 * Line breaks are folded before the cut, so that indentation doesn't use up the 60 characters.
 * Neither kind of step gets an action, so steps can only be read here.
 */
const stepRow = (step: Step): Markup =>
  step.type === "agent"
    ? listRow({
        name: promptName(step.stage),
        soft: html`<span data-no-i18n>${trunc(oneLine(step.prompt), PROMPT_CHARS)}</span>`,
      })
    : listRow({ name: mechanical(step), own: true, soft: "机械步骤 · 只读" });

const FOUND_CHARS = 400;

/**
 * `i` is the place in the list, handed over by `map`: the first run starts unfolded and the others
 * closed.
 */
function runRow(run: RunContext, i: number): Markup {
  const [, word, tone] = runClass(run);
  const open = i === 0;
  // The body carries this id and the arrow the same with `arr-` before it. `mwToggle` is given the
  // bare id alone, so both must keep these forms, and a `run_id` may occur only once in the list.
  const id = `mr-${run.run_id}`;
  return html`<article class="run-row"><header><button type="button" aria-expanded="${String(open)}" onclick="${unfold.mwToggle(id)}"><i id="arr-${id}">${open ? "▾" : "▸"}</i><span class="brief">${runSummary(run)}</span>${statusPill(tone, word)}</button>
    <small>${fmtTime(run.started_at)} · <span>触发</span> <span>${runTrigger(run)}</span> · ${runDuration(run)}</small></header>
    <div id="${id}" ${!open && "hidden"}>${stagesHTML(run, FOUND_CHARS)}</div></article>`;
}
