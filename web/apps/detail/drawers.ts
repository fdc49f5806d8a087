// What the page of an app shows beside itself: its sources, what it wrote into the wiki, the page that it has and the data
// for it, and the whole record of a run.

import { type Exposed, expose } from "../../core/by-name";
import { html, type Markup, type Part } from "../../core/markup";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { dimName } from "../../core/requests/schema";
import { openDrawer } from "../../core/surfaces/drawer";
import { t } from "../../core/words/labels";
import type { AppDetail } from "./records";
import { sourceLink } from "./runs";
import { app, titleOf } from "./state";

const light = (title: string, name: string, body: Markup) =>
  openDrawer(
    title,
    html`<span data-no-i18n>${name}</span>`,
    html`<div class="app-drawer">${body}</div>`,
    undefined,
    true,
  );

const rowsOr = (rows: readonly Markup[], otherwise: string): Markup =>
  rows.length > 0 ? rowList(rows) : html`<p class="soft">${otherwise}</p>`;

/** The sources that an app reads, each with the names of the workflows that use it. */
export const sourcesOf = ({ subscriptions, flows }: AppDetail) =>
  subscriptions.map(({ collector }) => {
    const uses = flows.filter(({ progress }) => progress.some((row) => row.collector === collector));
    return { collector, uses: uses.map(({ name }) => name) };
  });

export const usesText = (uses: readonly string[], names: Markup): Markup =>
  uses.length > 0 ? html`<span>${names}</span> <span>使用</span>` : html`<span>暂无工作流使用</span>`;

function showAppSources(name: string): void {
  if (!app._appDetail) return;
  const rows = sourcesOf(app._appDetail).map(({ collector, uses }) =>
    listRow({
      name: sourceLink(collector),
      soft: usesText(uses, html`<span data-no-i18n>${uses.join(", ")}</span>`),
    }),
  );
  const note = html`<p class="soft">各工作流自己的消费进度看下方工作流卡「触发与消费」。</p>`;
  light("🔌 数据源 · 接入总览", name, html`${rowsOr(rows, t("noData"))}${note}`);
}

/** How often each part of the wiki was written, by all runs together. */
function contributionsOf({ runs }: AppDetail): { dimension: string; count: number }[] {
  const counts = new Map<string, number>();
  for (const { path } of runs.flatMap((run) => run.organize?.writes ?? [])) {
    const key = path.split("/").slice(0, 2).join("/");
    counts.set(key, (counts.get(key) ?? 0) + 1);
  }
  return [...counts]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(([key, count]) => ({ dimension: dimName(key), count }));
}

export const contributionRows = (detail: AppDetail): Markup[] =>
  contributionsOf(detail).map(({ dimension, count }) =>
    listRow({ name: dimension, own: true, value: `写入 ${count} 次` }),
  );

function showAppContrib(name: string): void {
  if (app._appDetail)
    light("📝 写入贡献 · 应用累计", name, rowsOr(contributionRows(app._appDetail), t("noData")));
}

/** What the app's own page can count on: a text, or a structure. */
function appDataSchemaText({ ui, data_schema }: AppDetail["config"]): string {
  return ui?.data_schema || (data_schema ? JSON.stringify(data_schema, null, 2) : "");
}

/** The owner only looks: the page and its data are changed by telling the Vozud. */
function showUISchema(name: string): void {
  const detail = app._appDetail;
  if (!detail?.config.ui) return;
  const line = (label: string, text: Part) => html`<p><b>${label}</b>：${text}</p>`;
  const place = html`<code data-no-i18n>~/.quazel/apps/${name}/ui/index.html</code>`;
  const data = html`<code data-no-i18n>~/.quazel/apps/${name}/data/latest.json</code><span>（行动阶段每次覆写，历史在 data/history/）</span>`;
  const called = titleOf(name, detail);
  const title = html`<span data-no-i18n>${detail.config.ui.title || called}</span>`;
  light(
    t("🖥 应用界面 · {name}", { name: called }),
    name,
    html`${line("入口标题", title)}${line("界面文件", place)}${line("运行数据", data)}
      <p><b>data_schema · 数据契约</b><span>（行动阶段按它产出，界面按它取数）：</span></p>
      <pre data-no-i18n>${appDataSchemaText(detail.config)}</pre>
      <p class="soft">要改界面或契约：跟你的 Agent 说，按 app-ui-spec 流程改 —— 不在网页编辑。</p>`,
  );
}

function showRunContext(runId: string): void {
  const run = app._appDetail?.runs.find(({ run_id }) => run_id === runId);
  if (run) light("📄 完整 Run Context", runId, html`<pre data-no-i18n>${JSON.stringify(run, null, 2)}</pre>`);
}

export const on = expose({ showAppSources, showAppContrib, showUISchema, showRunContext });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
