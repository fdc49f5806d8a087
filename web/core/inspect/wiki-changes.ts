// How the wiki came to be what it is: in the drawer, what one run of an app has changed in it, and the revisions of one
// file, each with the file as it was then or with the log of the run that wrote it.

import { type Exposed, expose } from "../by-name";
import { draw, html, type Markup, nothing } from "../markup";
import { showOnce } from "../page-parts/show";
import { api } from "../requests/daemon";
import { fit, type Shaped } from "../shape";
import { openDrawer } from "../surfaces/drawer";
import { fmtTime } from "../words/format";
import { t } from "../words/labels";
import { diffHTML, fileDiffHTML } from "./diff";
import { LOG, type LogLine, logLineHTML } from "./log-drawer";

const REVISIONS = [{ hash: "", time: "", message: "" }];
type WikiRevision = Shaped<typeof REVISIONS>[number];

async function diffAt(address: string): Promise<string> {
  return fit({ diff: "" }, await api(address)).diff;
}

export async function showWikiDiff(app: string, runId: string): Promise<void> {
  const body = openDrawer("🔀 本次运行的 wiki 变更", runId, nothing);
  const address = `/api/apps/${encodeURIComponent(app)}/runs/${encodeURIComponent(runId)}/wikidiff`;
  await showOnce(
    body,
    () => diffAt(address),
    (diff) => draw(body, diffHTML(diff)),
  );
}

async function historyOf(path: string): Promise<WikiRevision[]> {
  return fit(REVISIONS, await api(`/api/wiki/history?path=${encodeURIComponent(path)}`));
}

/** Writes into the link beside a document's name how many revisions there are. */
export async function loadWikiHistory(path: string): Promise<void> {
  const link = document.getElementById("doc-hist-link");
  if (!link) return;
  const revisions = await historyOf(path).catch(() => undefined);
  // It stands among the owner's own texts, which nobody else translates. The drawer says why they can't be counted.
  if (!revisions) link.textContent = t("🕘 修改历史");
  else link.textContent = revisions.length > 0 ? t(`🕘 修改历史 · ${revisions.length} ›`) : "";
}

/** The file whose revisions the drawer lists. */
let _histPath = "";
let _histRevs: readonly WikiRevision[] = [];

export async function openWikiHistoryDrawer(path: string): Promise<void> {
  const lists = html`<div id="hist-list"></div><div id="hist-diff"></div>`;
  const body = openDrawer("🕘 修改历史", path.split("/").at(-1)!, lists);
  body.classList.add("hist-mode");
  const list = body.firstElementChild!;
  await showOnce(
    list,
    () => historyOf(path),
    (revisions) => {
      _histPath = path;
      _histRevs = revisions;
      draw(list, revisions.length > 0 ? html`${revisions.map(revisionHTML)}` : html`暂无修改记录`);
      selectRevision(0);
    },
  );
}

/** The run of an app that wrote a revision. */
const runOf = ({ message }: WikiRevision): string | undefined => /^run (\S+)$/.exec(message.trim())?.[1];

function revisionHTML(revision: WikiRevision, i: number): Markup {
  return html`<div class="hist-row" id="hrow-${i}">
    <button type="button" onclick="${on.selectRevision(i)}"><time>${fmtTime(revision.time)}</time><span data-no-i18n>${revision.message}</span></button>
    ${!!runOf(revision) && html`<button type="button" class="tool" title="看这次运行的应用日志" onclick="${on.showRunLog(i)}">📜 运行日志 ›</button>`}</div>`;
}

/** What is shown below the list belongs to one of its rows; each choice has an element of its own. */
function below(i: number): Element | undefined {
  for (const row of document.querySelectorAll(".hist-row"))
    row.classList.toggle("on", row.id === `hrow-${i}`);
  const pane = document.getElementById("hist-diff");
  pane?.replaceChildren(document.createElement("div"));
  return pane?.firstElementChild ?? undefined;
}

async function selectRevision(i: number): Promise<void> {
  const revision = _histRevs[i];
  const pane = revision && below(i);
  if (!pane) return;
  const address = `/api/wiki/filediff?path=${encodeURIComponent(_histPath)}&commit=${encodeURIComponent(revision.hash)}`;
  await showOnce(
    pane,
    () => diffAt(address),
    (diff) => draw(pane, fileDiffHTML(diff)),
  );
}

async function showRunLog(i: number): Promise<void> {
  const run = _histRevs[i] && runOf(_histRevs[i]);
  const pane = run && below(i);
  if (!pane) return;
  // The app that writes the wiki.
  const address = `/api/apps/agenda/runs/${encodeURIComponent(run)}/log`;
  await showOnce(
    pane,
    async () => fit(LOG, await api(address)),
    (lines) => draw(pane, runLogHTML(run, lines)),
  );
}

function runLogHTML(run: string, lines: readonly LogLine[]): Markup {
  if (lines.length === 0) return html`没找到这次运行的日志记录。`;
  return html`<h3 class="runlog-h">📜 运行日志 · ${run}</h3><div class="runlog">${lines.map(logLineHTML)}</div>`;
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
