// Gets rid of what tests have left behind: what is chosen from the list, or all of it. The daemon backs it up first and says
// where.

import { signedIn } from "../../chat/steps/whole-trace";
import { type Exposed, expose } from "../../core/by-name";
import { html, type Markup } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { theTick } from "../../core/page-parts/forms";
import { openPage } from "../../core/page-parts/pages";
import { show } from "../../core/page-parts/show";
import { query } from "../../core/requests/daemon";
import { deed } from "../../core/requests/deed";
import { anything, fit, type Shaped } from "../../core/shape";
import { mConfirm } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { fmtDayHM } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { mdInputISO, mdLocalInput } from "./duties";
import { unfolds, unread } from "./section";

/** From when on there were tests at all. */
const MD_PURGE_SINCE = "2026-10-02T14:08:00Z";

/**
 * `kind` ties a group to its "全选" box, and `key` is what gets selected and sent for deletion.
 */
const GROUP = { kind: "", title: "", items: [{ key: "", title: "", ts: "", sub: "" }] };
type Group = Shaped<typeof GROUP>;
const LIST = { groups: [GROUP] };
/**
 * Just the category is needed, since the dialog shows numbers and no single items. Of
 * `not_touched` the length is all that is used, so its entries may have any form.
 */
const DRY = { items: [{ category: "" }], not_touched: [anything()] };
const PURGED = { error: "", backup_dir: "", not_touched: [anything()] };

/**
 * Shared by the page and its handlers, and it outlives a redraw: the range and the selection are
 * still there when the page is opened again. `sel` holds keys of items from all groups together.
 */
const _mdPurge = { groups: [] as readonly Group[], sel: new Set<string>(), since: MD_PURGE_SINCE, until: "" };

const PATH = "/api/matters/debug/purge-test-data";
const range = () => ({ since: _mdPurge.since, until: _mdPurge.until });

async function read(): Promise<readonly Group[]> {
  const { groups } = fit(LIST, await signedIn(query(PATH, { ...range(), mode: "list" })));
  const listed = new Set(groups.flatMap(({ items }) => items.map(({ key }) => key)));
  _mdPurge.groups = groups;
  // Drops chosen keys that the new list no longer has. With a and b chosen and b and c listed, b
  // remains. Otherwise the button would count, and mdPurgeGo would send, items the owner can't
  // see. A failed read throws before this and leaves the state as it was.
  _mdPurge.sel = new Set([..._mdPurge.sel].filter((key) => listed.has(key)));
  return groups;
}

/** The page of `#/internal-debug/purge`. */
export async function mDebugPurgeSelect(): Promise<void> {
  const body = openPage({ title: "清理调试数据", back: "#/internal-debug" });
  // `read` has to finish before pageHTML runs, because the ticks and the number on the button come
  // from the selection it has just trimmed.
  await show(body, read, pageHTML, { failed: unread });
}

function pageHTML(groups: readonly Group[]): Markup {
  // The stored time is turned into the field's own format here, and mdPurgeRange turns it back.
  const field = (id: string, label: string, value: string) =>
    html`<label>${label}<input class="inp" type="datetime-local" step="1" id="${id}" data-passing value="${mdLocalInput(value)}"></label>`;
  const card = html`<div class="card md-range">${field("md-from", "从", _mdPurge.since)}${field("md-to", "到", _mdPurge.until)}${btn("筛选", on.mdPurgeRange())}</div>`;
  return html`${card}${groups.map(groupHTML)}<div class="md-all">${btn("整批清理", on.mDebugPurge(), "danger")}</div><div class="md-bar">${goButton()}</div>`;
}

/**
 * Draws the button's first state; after that `choose` changes its text and `disabled` in place,
 * finding it by this id. The wording stands in both places and has to stay the same.
 */
function goButton(): Markup {
  const { size } = _mdPurge.sel;
  return btn(`删除所选（${size} 项）`, on.mdPurgeGo(), "danger", undefined, [
    html`id="md-go"`,
    size === 0 && "disabled",
  ]);
}

function groupHTML({ kind, title, items }: Group): Markup {
  const chosen = ({ key }: { key: string }) => _mdPurge.sel.has(key);
  const box = (label: Markup, checked: boolean, change: Markup, more?: Markup) =>
    html`<label class="md-tick"><input type="checkbox" ${more} ${checked && "checked"} onchange="${change}"><span>${label}</span></label>`;
  // `every` is true for an empty list, but a group without items gets no box at all. `data-all`
  // here and `data-key` on the rows are how `choose` finds the boxes again.
  const all = box(
    html`<b>全选</b>`,
    items.every(chosen),
    on.mdPurgeAll(kind, theTick),
    html`data-all="${kind}"`,
  );
  const rows = items.map((item) => {
    const soft = [fmtDayHM(item.ts), item.sub].filter(Boolean).join(" · ");
    const label = html`<span data-no-i18n>${item.title || item.key}</span><small data-no-i18n>${soft}</small>`;
    return box(label, chosen(item), on.mdPurgeToggle(kind, item.key, theTick), html`data-key="${item.key}"`);
  });
  return unfolds(title, items.length, items.length > 0 && html`${all}${rows}`);
}

function mdPurgeRange(): Promise<void> {
  const timeIn = (id: string) => mdInputISO((document.getElementById(id) as HTMLInputElement).value);
  // A cleared start falls back to the fixed beginning, while a cleared end stays empty. Both
  // fields are read before the page is opened again, as the redraw fills them from these values.
  _mdPurge.since = timeIn("md-from") || MD_PURGE_SINCE;
  _mdPurge.until = timeIn("md-to");
  return mDebugPurgeSelect();
}

/**
 * Gathers the keys from every group of that kind, should several share it.
 */
const keysOf = (kind: string): string[] =>
  _mdPurge.groups.filter((group) => group.kind === kind).flatMap(({ items }) => items.map(({ key }) => key));

/**
 * The set is changed first and all boxes are then set from it, so the page can't drift from what
 * will be deleted. With a and b in a group and just a chosen, the group's "全选" is unticked;
 * ticking b ticks it too.
 */
function choose(keys: readonly string[], chosen: boolean): void {
  for (const key of keys) {
    if (chosen) _mdPurge.sel.add(key);
    else _mdPurge.sel.delete(key);
  }
  for (const box of document.querySelectorAll<HTMLInputElement>("[data-key]"))
    box.checked = _mdPurge.sel.has(box.dataset.key!);
  for (const box of document.querySelectorAll<HTMLInputElement>("[data-all]"))
    box.checked = keysOf(box.dataset.all!).every((key) => _mdPurge.sel.has(key));
  const go = document.getElementById("md-go") as HTMLButtonElement;
  go.textContent = t(`删除所选（${_mdPurge.sel.size} 项）`);
  go.disabled = _mdPurge.sel.size === 0;
}

const mdPurgeToggle = (_kind: string, key: string, chosen: boolean): void => choose([key], chosen);
const mdPurgeAll = (kind: string, chosen: boolean): void => choose(keysOf(kind), chosen);

/** Deletes for good. What went before it stopped halfway has its backup as well. */
async function purge(failed: string, body: object): Promise<Shaped<typeof PURGED> | undefined> {
  // `dry_run` comes after the spread, so nothing in `body` can turn the deletion into a trial.
  const reply = await deed<unknown>(failed, (send) =>
    signedIn(send(PATH, "POST", { ...body, dry_run: false })),
  );
  // Undefined is passed on as it is, so callers can tell "no reply" from a reply that carries an
  // error.
  return reply === undefined ? undefined : fit(PURGED, reply);
}

async function mdPurgeGo(): Promise<void> {
  // A copy, so the number in the question and the keys sent agree even if the selection changes
  // meanwhile.
  const keys = [..._mdPurge.sel];
  if (keys.length === 0) return;
  const sure = await mConfirm(`删除 ${keys.length} 项？`, "删前备份", { danger: true, okText: "删除" });
  if (!sure) return;
  const alive = viewGuard();
  const done = await purge("没有删除：{message}", { ...range(), keys });
  // The selection is cleared after a halfway stop too, as part of it may be gone already. Without
  // a reply it stays, and the owner can try again.
  if (done) {
    const { error, backup_dir, not_touched } = done;
    const left = not_touched.length > 0 ? `；${not_touched.length} 项已变化没删` : "";
    if (error) toast(`清理停在半路：${error}（备份：${backup_dir}）`, "error");
    else toast(`已删除，备份在 ${backup_dir}${left}`);
    _mdPurge.sel.clear();
  }
  if (alive()) await mDebugPurgeSelect();
}

/** All of it, whatever is chosen; the owner sees first how much that is. */
async function mDebugPurge(): Promise<void> {
  const alive = viewGuard();
  // The fixed beginning, not the range set on the page: the filter fields don't narrow this
  // deletion.
  const since = MD_PURGE_SINCE;
  const list = () => signedIn(query(PATH, { since, dry_run: true }));
  const dry = await deed("没能列出清单：{message}", list);
  // Stops if the listing failed, and also if the owner left while it ran, so the question doesn't
  // open over another page.
  if (dry === undefined || !alive()) return;
  const { items, not_touched } = fit(DRY, dry);
  if (items.length === 0) return toast("没有要清理的调试数据");
  const counts = new Map<string, number>();
  // Items without a category are counted together: "a", "a" and "" give a 2 and 其它 1.
  for (const { category } of items) counts.set(category || "其它", (counts.get(category || "其它") ?? 0) + 1);
  const left = not_touched.length;
  // The time in this sentence is MD_PURGE_SINCE, 14:08 UTC, written as 22:08 at UTC+8. It is plain
  // text, so changing the constant means changing it here as well.
  const question = html`<p>只删 10 月 2 日 22:08 之后后台任务产生的数据，之前的一律不动；删前整份备份。</p><ul>${[...counts].map(([name, count]) => html`<li><span>${name}</span>：${count} 项</li>`)}</ul>${left > 0 && html`<p>另有 ${left} 项不在清理范围，不动。</p>`}`;
  if (!(await mConfirm("删除这些调试数据？", question, { danger: true, okText: "删除" }))) return;
  const done = await purge("没有清理：{message}", { since });
  if (done?.error) return toast(`清理停在半路：${done.error}（已删的有备份：${done.backup_dir}）`, "error");
  if (done) toast(`已清理，备份在 ${done.backup_dir}`);
  // The selection isn't cleared here; reading the list again drops the keys that are gone.
  if (alive()) await mDebugPurgeSelect();
}

const on = expose({ mdPurgeRange, mdPurgeToggle, mdPurgeAll, mdPurgeGo, mDebugPurge });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
