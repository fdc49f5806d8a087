// Every change of the owner's points, the latest first: on the desktop a table with filters, on the phone cards.

import { type Arguments, theValue } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup, type Part } from "../../core/markup";
import type { Act } from "../../core/page-parts/buttons";
import { choiceChips, section, toolbar, wordChoice } from "../../core/page-parts/pages";
import { dataTable, listRow, statusPill, type Tone } from "../../core/page-parts/pieces";
import { DAY_MS, timeOf } from "../../core/words/format";
import type { DozuvadaEntry } from "../records";
import { dayAndTime } from "./detail";
import { missionAddress } from "./status";

/**
 * Turns point entries into markup for two layouts: ledgerSection gives a filtered table with its
 * controls, ledgerCard a single card for one entry. Nothing is stored here: the caller holds the
 * filter and passes `choose`, which writes the call that each control makes. In all three fields
 * "all" means no restriction. Both layouts share the pill, the signed amount, the mission link and
 * the memo, so an entry reads alike in each.
 */
export interface LedgerFilter {
  readonly dir: string;
  readonly kind: string;
  readonly range: string;
}

const KINDS = new Map<string, readonly [label: string, tone: Tone]>([
  ["recharge", ["充值", "fine"]],
  ["earn", ["赚入", "going"]],
  ["pay", ["花出", "failed"]],
  ["fee", ["抽成", "failed"]],
  ["freeze", ["冻结", "soon"]],
  ["refund", ["退款", "fine"]],
  ["seed", ["初始额度", "fine"]],
  ["grant", ["平台发放", "fine"]],
]);

/**
 * An entry without a kind counts as "fee". A kind that the map doesn't know shows its raw name in
 * the "over" tone.
 */
function kindPill({ kind = "fee" }: DozuvadaEntry): Markup {
  const [label, tone] = KINDS.get(kind) ?? [kind, "over"];
  return statusPill(tone, label);
}

const DIRS = [
  { id: "all", label: "全部" },
  { id: "in", label: "赚入" },
  { id: "out", label: "花出" },
];
const KIND_CHOICES = [
  { id: "all", label: "所有类型" },
  { id: "earn", label: "完活" },
  { id: "fee", label: "抽成" },
  { id: "seed", label: "初始额度" },
  { id: "recharge", label: "充值" },
  { id: "freeze", label: "冻结" },
  { id: "refund", label: "退款" },
];
/**
 * Apart from "all", an id must start with its number of days, because passes reads the number out
 * of it.
 */
const RANGES = [
  { id: "all", label: "全部时间" },
  { id: "7d", label: "近 7 天" },
  { id: "30d", label: "近 30 天" },
];

/**
 * An amount of 0 is neither in nor out, so it shows only when the direction is "all".
 */
function passes({ amount, kind, ts }: DozuvadaEntry, { dir, kind: wanted, range }: LedgerFilter): boolean {
  if (dir === "in" && amount <= 0) return false;
  if (dir === "out" && amount >= 0) return false;
  if (wanted !== "all" && kind !== wanted) return false;
  const booked = timeOf(ts);
  // "7d" parses to 7, so the entry may be at most 7 × DAY_MS old, counted back from this moment
  // and not from midnight. An entry without a usable time passes every range. "all" is tested
  // first, so it never reaches the parsing.
  return range === "all" || !booked || Date.now() - booked.getTime() <= Number.parseInt(range, 10) * DAY_MS;
}

/**
 * Relies on the entries arriving oldest first. They are copied because reverse works in place and
 * would turn the caller's list around.
 */
export const latestFirst = (entries: readonly DozuvadaEntry[]) => [...entries].reverse();

/**
 * Only the plus has to be added, as a negative number prints its own minus: 30 gives "+30", -30
 * gives "-30", and 0 has no sign.
 */
const change = ({ amount }: DozuvadaEntry): Markup =>
  html`<b class="zu ${amount > 0 && "in"}">✦ ${amount > 0 && "+"}${amount}</b>`;

function missionLink({ mission_id: id, task_title: title }: DozuvadaEntry, sign: Part): Markup | false {
  const words = title ? html`<span data-no-i18n>${title}</span>` : html`<span>查看关联任务</span>`;
  return !!id && html`<a class="zu-mission" href="${missionAddress(id)}">${sign}${words} ›</a>`;
}

const memoHTML = ({ memo }: DozuvadaEntry): Markup | false =>
  !!memo && html`<span class="zu-memo" data-no-i18n>${memo}</span>`;

export const NO_ENTRIES = html`<div class="empty">暂无流水记录</div>`;

const PEER_CHARS = 12;
/**
 * The cells of each row in ledgerSection follow this order, so a column added or moved here must
 * be added or moved there too.
 */
const COLUMNS = [
  { label: "类型" },
  { label: "对方 / 说明" },
  { label: "时间" },
  { label: "变动", number: true },
  { label: "余额", number: true },
];

/** `choose` writes the call that changes one field of the filter. */
export function ledgerSection(
  entries: readonly DozuvadaEntry[],
  filter: LedgerFilter,
  choose: (...change: Arguments<[field: keyof LedgerFilter, value: string]>) => Markup,
): Markup {
  const filtered = Object.values(filter).some((value) => value !== "all");
  const shown = latestFirst(entries).filter((entry) => passes(entry, filter));
  const rows = shown.map((entry) => {
    const { peer, ts, balance_after: left } = entry;
    // Spreading the name before cutting counts whole code points, so a character made of two
    // UTF-16 units isn't split in half.
    const who = html`<span data-no-i18n>${peer ? [...peer].slice(0, PEER_CHARS).join("") : "—"}</span>`;
    const about = html`<div class="zu-about">${who}${missionLink(entry, icon("link"))}${memoHTML(entry)}</div>`;
    // A balance of 0 still shows as "0"; the dash is only for an entry that has no balance.
    return { cells: [kindPill(entry), about, dayAndTime(ts), change(entry), left?.toLocaleString() ?? "—"] };
  });
  // Tells a ledger that is empty from one whose entries were all filtered out.
  const none = entries.length > 0 ? html`<div class="empty">没有符合筛选条件的记录</div>` : NO_ENTRIES;
  const table = rows.length > 0 ? dataTable("zu流水", COLUMNS, rows) : none;
  // The chips ask for a finished call for each id, while the two menus get a single call in which
  // theValue stands for whatever is chosen.
  const tools = toolbar(
    choiceChips("收支", filter.dir, DIRS, (id): Act => choose("dir", id)),
    wordChoice("类型", "coin", filter.kind, KIND_CHOICES, choose("kind", theValue)),
    wordChoice("时间", "clock", filter.range, RANGES, choose("range", theValue)),
  );
  const soft = html`<span>· 只读</span>${filtered && html` <span>· 筛出 ${shown.length} 条</span>`}`;
  return section("zu流水", html`${tools}${table}`, { soft });
}

export function ledgerCard(entry: DozuvadaEntry): Markup {
  return listRow({
    name: entry.peer || "—",
    own: true,
    pills: kindPill(entry),
    soft: html`${missionLink(entry, "🔗 ")}${memoHTML(entry)}`,
    value: html`${change(entry)}<span>余 ${entry.balance_after ?? "—"}</span>`,
  });
}
