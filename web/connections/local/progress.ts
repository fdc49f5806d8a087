// How far an import of conversations has come. The daemon does it in the background, whether somebody looks or not, so
// this window can be left at any time and opened again from the WeChat card.

import { type Exposed, expose } from "../../core/by-name";
import { drawLong } from "../../core/drawing/long-list";
import { drawChanged, element, html, type Markup, nothing, type Part } from "../../core/markup";
import { every, type Stop } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { progress } from "../../core/page-parts/pieces";
import { api, quietly } from "../../core/requests/daemon";
import { deed, hasBecome } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { type Layer, openLayer } from "../../core/surfaces/layers";
import { toast } from "../../core/toasts/toast";
import { spinner } from "../accounts/look";
import { IMPORT_JOB, type ImportJob } from "../accounts/records";
import { cxLoad } from "../accounts/state";
import { wxiAvHTML } from "./faces";
import { WXI_DRAW } from "./state";

const LOCAL_ONLY = "本机解密读取，只落到你分身的记忆里，不上传";
const GOES_ON = "已安排到后台，关掉这页也会继续";
const DONE_WITH_FAILURES = "采集完成，有几个没读成";

/** The last that the daemon has said since the window was opened. */
let _impSt: ImportJob | undefined;
/** Names for rows that come without one. */
const _impNames = new Map<string, string>();

/**
 * Undefined while there is no window. It keeps together the three things that wxiImpHide() has to
 * undo.
 */
let open: { readonly mask: HTMLElement; readonly layer: Layer; readonly stop: Stop } | undefined;

/** Opens the window; `job` and `names` are those of an import that has just begun. */
export function wxiImpOpen(job?: ImportJob, names: Readonly<Record<string, string>> = {}): void {
  // The names outlive the window, so an import looked at again later still has them; a newer name
  // for the same key replaces the older.
  for (const [key, name] of Object.entries(names)) _impNames.set(key, name);
  // A window that is already there is used again, and only its contents change.
  if (!open) {
    const mask =
      element(html`<div id="wxi-imp" class="wxi-mask on"><div class="wxi-imp" aria-labelledby="wxi-imp-title">
      <header><h2 id="wxi-imp-title"></h2><p>${LOCAL_ONLY}</p><div id="wxi-imp-bar" role="status"></div></header>
      <div id="wxi-imp-rows" tabindex="0"></div><footer id="wxi-imp-foot"></footer></div></div>`);
    document.body.append(mask);
    const layer = openLayer({ element: mask.firstElementChild as HTMLElement, close: leave });
    open = { mask, layer, stop: every(POLL_MS, wxiImpPoll) };
  }
  // Without a job this forgets the previous import, so that leave() doesn't judge by an old state.
  _impSt = job;
  // An empty job has no state, which stateOf() shows as loading until the first answer.
  wxiImpPaint(job ?? fit(IMPORT_JOB, null));
  // Asks at once instead of leaving the window empty for the first 1.5 seconds.
  wxiImpPoll();
}

const POLL_MS = 1500;

const ADDRESS = "/api/connectors/wechat/import";

/**
 * Fails when the daemon can't be asked: the polling swallows that, other callers have to deal with
 * it.
 */
export const readImport = async (): Promise<ImportJob> => fit(IMPORT_JOB, await api(`${ADDRESS}/status`));

/** A failed question changes nothing: the next one comes soon. */
async function wxiImpPoll(): Promise<void> {
  take(await readImport().catch(() => undefined));
}

/**
 * Answers of the polling and of a retry both come through here. One without a state is dropped and
 * the last good one stays. With the window closed the job is kept but not painted, as its elements
 * are gone.
 */
function take(job: ImportJob | undefined): void {
  if (!job?.state) return;
  _impSt = job;
  if (open) wxiImpPaint(job);
}

function wxiImpPaint(job: ImportJob): void {
  const { total, done, failed, msgs } = job;
  const $ = (id: string) => document.getElementById(id)!;
  const { title, says, buttons } = stateOf(job);
  drawChanged($("wxi-imp-title"), html`${title}`);
  const failures = failed > 0 && html` · <span class="err">${failed} 个失败</span>`;
  // 3 of 8 make 37.5 and so 38 percent. With a total of 0 the division gives no number, but the
  // bar isn't drawn then.
  const bar = html`<p><span>已导入 ${done} / ${total} 人</span> · <span>${msgs} 条</span>${failures}</p>${progress(Math.round((done / total) * 100))}`;
  drawChanged($("wxi-imp-bar"), total > 0 ? bar : nothing);
  // These are copies, so the sorting below leaves the order in the job alone. A row without any
  // name shows its key.
  const rows = job.rows.map((row) => ({ ...row, name: row.name || _impNames.get(row.key) || row.key }));
  const inOrder = rows.sort((a, b) => placeOf(a.state) - placeOf(b.state));
  // Cut only after sorting, so that in a long import the finished rows are the ones left out,
  // before those running or failed.
  drawLong($("wxi-imp-rows"), inOrder.slice(0, WXI_DRAW), rowHTML);
  drawChanged($("wxi-imp-foot"), html`<p>${says}</p><div class="btns">${buttons}</div>`);
}

/**
 * The order of the cases matters: what is neither empty, "idle" nor "done" counts as still
 * running, including a state that isn't known here.
 */
function stateOf({ state, total, done, failed, msgs, note }: ImportJob): {
  readonly title: string;
  readonly says: string;
  readonly buttons: Part;
} {
  const finish = btn("完成", on.wxiImpDone(), "main");
  if (!state) return { title: "载入中…", says: "", buttons: btn("后台继续", on.wxiImpHide()) };
  if (state === "idle")
    return { title: "没有在进行的导入", says: "", buttons: btn("知道了", on.wxiImpHide()) };
  if (state !== "done")
    return { title: "正在导入…", says: note || GOES_ON, buttons: btn("后台继续", on.wxiImpBackground()) };
  if (failed === 0)
    return { title: "采集完成", says: `${total} 个会话 · ${msgs} 条，已落到分身记忆`, buttons: finish };
  // Called without a key, which means all that have failed.
  const again = btn(`重试失败的 ${failed} 个`, on.wxiImpRetry());
  return { title: DONE_WITH_FAILURES, says: `${done} 个读完，${failed} 个失败`, buttons: [again, finish] };
}

const ORDER = ["running", "failed", "queued", "done"];
/**
 * An unknown state gets place 4, after the finished ones; the -1 of indexOf() would put it first.
 * Rows of the same state keep the order in which they came.
 */
const placeOf = (state: string): number => (ORDER.includes(state) ? ORDER.indexOf(state) : ORDER.length);

function rowHTML(row: ImportJob["rows"][number]): Markup {
  const { key, name } = row;
  // Without an address the face is only the letter, on the colour that follows from the key.
  return html`<div class="wxi-change">${wxiAvHTML({ key, name, avatar_url: "" })}<span class="cut" data-no-i18n>${name}</span>${howItGoes(row)}</div>`;
}

function howItGoes({ key, state, n, err }: ImportJob["rows"][number]): Markup {
  if (state === "done") return html`<small>${n > 0 ? `已采集 · 共 ${n} 条` : "已采集"}</small>`;
  if (state === "running") return html`<small>${spinner}${n > 0 ? `正在读 · 已 ${n} 条` : "正在读"}</small>`;
  // Any state other than the three named here is shown as waiting.
  if (state !== "failed") return html`<small>排队中</small>`;
  return html`<small class="err"><span>失败</span> · <span data-no-i18n>${err}</span></small>${btn("重试", on.wxiImpRetry(key), "quiet")}`;
}

/**
 * Stops the questions before the elements go, and can be called again without harm. It only ends
 * the looking; nothing is said to the daemon.
 */
function wxiImpHide(): void {
  open?.stop();
  open?.mask.remove();
  open?.layer.close();
  open = undefined;
}

/** The import goes on; the WeChat card tells how far it is. */
export function wxiImpBackground(): void {
  wxiImpHide();
  toast(`${GOES_ON}；进度在卡片上看`, "success");
  cxLoad();
}

/**
 * For closing without a button: an import under way gets the message that it goes on, while an
 * idle, finished or still unknown one just disappears.
 */
const leave = (): void => {
  if (!_impSt || ["idle", "done"].includes(_impSt.state)) wxiImpHide();
  else wxiImpBackground();
};

async function wxiImpDone(): Promise<void> {
  // Taken before the waits, since an answer arriving meanwhile may replace _impSt. The button for
  // this exists only once a finished job is known.
  const { failed } = _impSt!;
  // Should it fail, the card still tells of the import.
  await quietly(`${ADDRESS}/dismiss`, {});
  wxiImpHide();
  if (failed > 0) toast(DONE_WITH_FAILURES);
  else toast("采集完成，已落到分身记忆", "success");
  await cxLoad();
}

/** One conversation, or all that have failed. */
async function wxiImpRetry(key?: string): Promise<void> {
  // An empty list stands for all failed ones.
  const keys = key === undefined ? [] : [key];
  const isMeant = (row: ImportJob["rows"][number]) => key === undefined || row.key === key;
  // A retry counts as registered once none of the rows meant is failed any more. With A and B
  // failed and only A retried, A waiting in the queue is enough, whatever B does. Without a job as
  // the result, take() changes nothing.
  const again = await deed(
    "重试没登记上",
    async (send) => fit(IMPORT_JOB, await send(`${ADDRESS}/retry`, "POST", { keys })),
    {
      look: hasBecome(
        _impSt,
        readImport,
        (job) => !job.rows.some((row) => isMeant(row) && row.state === "failed") && job,
      ),
    },
  );
  take(again);
}

const on = expose({ wxiImpOpen, wxiImpHide, wxiImpBackground, wxiImpDone, wxiImpRetry });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
