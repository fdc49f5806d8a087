// How the wiki came to be what it is: in the drawer, what one run of an app has changed in it, and the revisions of one
// file, each with the file as it was then or with the log of the run that wrote it.

import { type Exposed, expose } from "../by-name";
import { api } from "../daemon";
import { openDrawer } from "../drawer";
import { messageOf } from "../feedback";
import { fmtTime } from "../format";
import { t } from "../labels";
import { draw, html, type Markup } from "../markup";
import { fit, type Shaped } from "../shape";
import { diffHTML, fileDiffHTML } from "./diff";
import { LOG, logLineHTML } from "./log-drawer";

const REVISIONS = [{ hash: "", time: "", message: "" }];
type WikiRevision = Shaped<typeof REVISIONS>[number];

async function diffAt(address: string): Promise<string> {
  return fit({ diff: "" }, await api(address)).diff;
}

const noDiff = (failure: unknown) => html`载入 diff 失败: <span>${messageOf(failure)}</span>`;

export async function showWikiDiff(app: string, runId: string): Promise<void> {
  const body = openDrawer("🔀 本次运行的 wiki 变更", runId, html`载入中…`);
  const address = `/api/apps/${encodeURIComponent(app)}/runs/${encodeURIComponent(runId)}/wikidiff`;
  draw(body, await diffAt(address).then(diffHTML, noDiff));
}

async function historyOf(path: string): Promise<WikiRevision[]> {
  return fit(REVISIONS, await api(`/api/wiki/history?path=${encodeURIComponent(path)}`));
}

/** Writes into the link beside a document's name how many revisions there are. */
export async function loadWikiHistory(path: string): Promise<void> {
  const link = document.getElementById("doc-hist-link");
  if (!link) return;
  const { length } = await historyOf(path).catch(() => []);
  // It stands among the owner's own texts, which nobody else translates.
  link.textContent = length > 0 ? t(`🕘 修改历史 · ${length} ›`) : "";
}

/** The file whose revisions the drawer lists. */
let _histPath = "";
let _histRevs: readonly WikiRevision[] = [];

export async function openWikiHistoryDrawer(path: string): Promise<void> {
  const lists = html`<div id="hist-list">载入中…</div><div id="hist-diff"></div>`;
  const body = openDrawer("🕘 修改历史", path.split("/").at(-1)!, lists);
  body.classList.add("hist-mode");
  const list = body.firstElementChild!;
  try {
    const revisions = await historyOf(path);
    if (!list.isConnected) return;
    _histPath = path;
    _histRevs = revisions;
    draw(list, revisions.length > 0 ? html`${revisions.map(revisionHTML)}` : html`暂无修改记录`);
    selectRevision(0);
  } catch (failure) {
    draw(list, html`载入失败: <span>${messageOf(failure)}</span>`);
  }
}

/** The run of an app that wrote a revision. */
const runOf = ({ message }: WikiRevision): string | undefined => /^run (\S+)$/.exec(message.trim())?.[1];

function revisionHTML(revision: WikiRevision, i: number): Markup {
  return html`<div class="hist-row" id="hrow-${i}">
    <button type="button" onclick="${on.selectRevision(i)}"><time>${fmtTime(revision.time)}</time><span data-no-i18n>${revision.message}</span></button>
    ${!!runOf(revision) && html`<button type="button" class="tool" title="看这次运行的应用日志" onclick="${on.showRunLog(i)}">📜 运行日志 ›</button>`}</div>`;
}

/** Only what was chosen last is shown below the list. */
let chosen = 0;

async function showBelow(i: number, meanwhile: string, load: Promise<Markup>): Promise<void> {
  const pane = document.getElementById("hist-diff");
  if (!pane) return;
  const turn = ++chosen;
  for (const row of document.querySelectorAll(".hist-row"))
    row.classList.toggle("on", row.id === `hrow-${i}`);
  draw(pane, html`${meanwhile}`);
  const shown = await load;
  if (turn === chosen) draw(pane, shown);
}

function selectRevision(i: number): void {
  const revision = _histRevs[i];
  if (!revision) return;
  const address = `/api/wiki/filediff?path=${encodeURIComponent(_histPath)}&commit=${encodeURIComponent(revision.hash)}`;
  showBelow(i, "载入中…", diffAt(address).then(fileDiffHTML, noDiff));
}

function showRunLog(i: number): void {
  const run = _histRevs[i] && runOf(_histRevs[i]);
  if (run) showBelow(i, "载入运行日志…", runLog(run));
}

async function runLog(run: string): Promise<Markup> {
  try {
    // The app that writes the wiki.
    const lines = fit(LOG, await api(`/api/apps/agenda/runs/${encodeURIComponent(run)}/log`));
    if (lines.length === 0) return html`没找到这次运行的日志记录。`;
    return html`<h3 class="runlog-h">📜 运行日志 · ${run}</h3><div class="runlog">${lines.map(logLineHTML)}</div>`;
  } catch (failure) {
    return html`载入失败: <span>${messageOf(failure)}</span>`;
  }
}

export const on = expose({
  loadWikiHistory,
  showWikiDiff,
  openWikiHistoryDrawer,
  selectRevision,
  showRunLog,
});
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
