// Every session of the range: filtered, searched, sorted, and a page of it at a time, so that ten thousand are as quick as
// ten. Typing draws only the rows.

import { type Exposed, expose, theValue } from "../../core/by-name";
import { isPhonePage } from "../../core/layout";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { iconBtn, pressable } from "../../core/page-parts/buttons";
import { choiceChips, options, searchField, section } from "../../core/page-parts/pages";
import { dataTable, pageSteps, type TableRow } from "../../core/page-parts/pieces";
import { fmtMs, fmtTimeSec, uKfmt } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { runnerLabel } from "../../core/words/runners";
import { dot, kindBadge, labelOf, sourceOf, uKindMeta, uSourceMeta } from "./names";
import type { UsageReport, UsageSession } from "./records";
import { usage, uYuan } from "./state";

const SIZES = [20, 50, 100, 200];
const PHONE_SIZE = 20;

type SortKey = "at" | "in" | "out" | "tot" | "cost";

const list = {
  kind: "all",
  query: "",
  sort: "at" as SortKey,
  dir: -1 as 1 | -1,
  page: 1,
  size: 50,
  open: "",
  jumping: false,
};

/** Opening the page begins anew; the size of a page stays. */
export function resetSessions(): void {
  Object.assign(list, { kind: "all", query: "", sort: "at", dir: -1, page: 1, open: "", jumping: false });
}

/** Another range on the phone keeps what the owner looks for. */
export function toFirstPage(): void {
  Object.assign(list, { page: 1, open: "", jumping: false });
}

const billed = ({
  input_tokens,
  output_tokens,
  cache_read_tokens,
  cache_create_tokens,
}: UsageSession): number => input_tokens + output_tokens + cache_read_tokens + cache_create_tokens;

const VALUES: Readonly<Record<Exclude<SortKey, "at">, (session: UsageSession) => number>> = {
  in: ({ input_tokens }) => input_tokens,
  out: ({ output_tokens }) => output_tokens,
  cost: ({ est_cost_cny }) => est_cost_cny,
  tot: billed,
};

let matchedFor: { report: UsageReport; key: string; sessions: readonly UsageSession[] } | undefined;

/** Worked out once for a report and a wish; paging through it costs nothing. */
function matched(): readonly UsageSession[] {
  const report = usage.report!;
  const { kind, query, sort, dir } = list;
  const text = query.trim().toLowerCase();
  const key = [kind, usage.source, text, sort, dir].join("|");
  if (matchedFor?.report === report && matchedFor.key === key) return matchedFor.sessions;
  const phone = isPhonePage();
  const names = new Map(
    sourcesIn(report.sessions).map((source) => [source, t(uSourceMeta(source, report).label)]),
  );
  const finds = (session: UsageSession) =>
    [
      t(labelOf(session)),
      session.model,
      !phone && runnerLabel(session.runner),
      session.runner,
      names.get(sourceOf(session)),
      session.session_id,
    ]
      .join(" ")
      .toLowerCase()
      .includes(text);
  const sessions = report.sessions.filter(
    (session) =>
      (kind === "all" || session.kind === kind) &&
      (usage.source === "all" || sourceOf(session) === usage.source) &&
      (!text || finds(session)),
  );
  if (sort === "at") {
    // The daemon's order is the newest first.
    if (dir > 0) sessions.reverse();
  } else {
    const value = VALUES[sort];
    const known = ({ available }: UsageSession) => available !== false;
    sessions.sort((a, b) =>
      known(a) && known(b) ? dir * (value(a) - value(b)) : Number(known(b)) - Number(known(a)),
    );
  }
  matchedFor = { report, key, sessions };
  return sessions;
}

const sizeNow = (): number => (isPhonePage() ? PHONE_SIZE : list.size);
const pagesOf = (count: number): number => Math.max(1, Math.ceil(count / sizeNow()));

const kindsIn = (sessions: readonly UsageSession[]) => [...new Set(sessions.map(({ kind }) => kind))];
const sourcesIn = (sessions: readonly UsageSession[]) => [...new Set(sessions.map(sourceOf))];

export function sessionsHTML(): Markup {
  const { sessions } = usage.report!;
  const kinds = [
    { id: "all", label: "全部" },
    ...kindsIn(sessions).map((id) => ({ id, label: uKindMeta(id).label })),
  ];
  const sources = [
    { id: "all", label: "全部来源" },
    ...sourcesIn(sessions)
      .map((id) => ({ id, ...uSourceMeta(id, usage.report) }))
      .map(({ id, label, colour }) => ({ id, label, colour })),
  ];
  const control = searchField("usage-q", "搜类型 / 模型 / 会话 ID", list.query, on.usageSetQuery(theValue));
  return section(
    "会话明细",
    html`<div class="usage-filters" id="usage-filters">${choiceChips("类型", list.kind, kinds, (id) => on.usageSetFilter(id))}${choiceChips("来源", usage.source, sources, (id) => on.usageSetSource(id))}</div><div id="usage-rows"></div>`,
    { control },
  );
}

const number = (n: number): string => n.toLocaleString("en-US");

function detailHTML(session: UsageSession): Markup {
  if (session.available === false)
    return html`<p class="bv-soft">该会话所用 runner 暂时拿不到用量明细（用量不可用）。</p>`;
  const {
    session_id,
    duration_ms,
    model,
    runner,
    input_tokens,
    output_tokens,
    cache_read_tokens,
    cache_create_tokens,
  } = session;
  const source = uSourceMeta(session.source, usage.report);
  const fact = (name: string, value: Part) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`;
  const share =
    input_tokens + output_tokens ? ((input_tokens / (input_tokens + output_tokens)) * 100).toFixed(1) : "0";
  return html`<dl class="usage-facts">${fact("会话 ID", html`<code data-no-i18n>${session_id || "—"}</code>`)}${!isPhonePage() && fact("类型", kindBadge(session))}${fact("时长", fmtMs(duration_ms) || "—")}${fact("模型 / Runner", html`<span data-no-i18n>${model || "—"}${!!runner && ` · ${runnerLabel(runner)}`}</span>`)}${fact(
    "智能来源",
    html`${dot(source.colour)}<span>${source.label}</span>${!!source.soft && html` · <span>${source.soft}</span>`}`,
  )}${fact("输入 token", html`<span class="usage-in">${number(input_tokens)}</span>`)}${fact("输出 token", html`<span class="usage-out">${number(output_tokens)}</span>`)}${fact("缓存读 / 写", `${number(cache_read_tokens)} / ${number(cache_create_tokens)}`)}${fact("估算成本", costOf(session, true))}${fact(
    "输入 vs 输出",
    html`<span class="usage-versus"><i style="width:${share}%"></i></span>`,
  )}</dl>`;
}

const costOf = ({ price_unknown, est_cost_cny }: UsageSession, signed: boolean): Part =>
  price_unknown ? html`<span>未知价格</span>` : signed ? uYuan(est_cost_cny) : est_cost_cny.toFixed(2);

function tableHTML(rows: readonly UsageSession[]): Markup {
  const column = (label: string, key: SortKey) => ({
    label,
    number: key !== "at",
    sort: on.usageSetSort(key),
    sorted: list.sort === key ? (list.dir > 0 ? ("up" as const) : ("down" as const)) : undefined,
  });
  const columns = [
    column("时间", "at"),
    { label: "类型" },
    { label: "来源" },
    { label: "模型 / Runner" },
    column("输入", "in"),
    column("输出", "out"),
    column("合计", "tot"),
    column("估算 ¥", "cost"),
  ];
  const row = (session: UsageSession): TableRow => {
    const source = uSourceMeta(session.source, usage.report);
    const known = session.available !== false;
    const figure = (n: number, look = "") => (known ? html`<span class="${look}">${uKfmt(n)}</span>` : "—");
    return {
      cells: [
        fmtTimeSec(session.at),
        kindBadge(session),
        html`${dot(source.colour)}<span title="${source.soft}">${source.label}</span>`,
        html`<span data-no-i18n>${session.model || "—"}${!!session.runner && ` · ${runnerLabel(session.runner)}`}</span>`,
        figure(session.input_tokens, "usage-in"),
        figure(session.output_tokens, "usage-out"),
        figure(billed(session)),
        known ? costOf(session, false) : "—",
      ],
      details: !!session.session_id && detailHTML(session),
    };
  };
  return dataTable("会话明细", columns, rows.map(row));
}

function cardHTML(session: UsageSession): Markup {
  const { session_id, at, source, model, runner, available } = session;
  const from = uSourceMeta(source, usage.report);
  const known = available !== false;
  const isOpen = session_id !== "" && session_id === list.open;
  const figure = (word: string, n: number) =>
    html`<span><span>${word}</span> ${known ? uKfmt(n) : "—"}</span>`;
  const head = html`${kindBadge(session)}<time>${fmtTimeSec(at)}</time><i>${isOpen ? "▴" : "▾"}</i>`;
  return html`<div class="usage-card ${!known && "off"}">${pressable(on.usageToggleRow(session_id), "usage-card-head", head, html`aria-expanded="${String(isOpen)}"`)}
    <p>${dot(from.colour)}<span>${from.label}</span> <span data-no-i18n>${model || "—"}${!!runner && ` · ${runner}`}</span></p>
    <p>${figure("入", session.input_tokens)}${figure("出", session.output_tokens)}${figure("合计", billed(session))}<b>${known ? costOf(session, true) : "—"}</b></p>${isOpen && detailHTML(session)}</div>`;
}

function sortBarHTML(count: number): Markup {
  const keys = [
    { id: "at", label: "按时间" },
    { id: "tot", label: "按合计" },
    { id: "cost", label: "按估算 ¥" },
    { id: "in", label: "按输入" },
    { id: "out", label: "按输出" },
  ];
  const down = list.dir < 0;
  return html`<div class="usage-sort"><span>共 ${number(count)} 条</span><select class="inp" aria-label="排序" onchange="${on.usageSetSort(theValue)}">${options(keys, list.sort)}</select>${iconBtn(down ? "down" : "up", down ? "从大到小" : "从小到大", on.usageFlipSort())}</div>`;
}

function jumpField(pages: number): Markup {
  return html`<input class="inp" type="number" id="usage-jump" data-passing min="1" max="${pages}" placeholder="${list.page}" aria-label="页码" onchange="${on.usageJump(theValue)}">`;
}

const stepsHTML = (pages: number, here: Part): Markup => {
  const { page } = list;
  return pageSteps(page > 1 && on.usageGoPage(page - 1), here, page < pages && on.usageGoPage(page + 1));
};

function phonePager(pages: number): Markup {
  const { page } = list;
  const here = list.jumping
    ? html`<span>第</span> ${jumpField(pages)} <span>/ ${pages} 页</span>`
    : pressable(on.usageJumpOpen(), "link-btn", `第 ${page} / ${pages} 页`);
  return html`<div class="usage-pager">${stepsHTML(pages, here)}</div>`;
}

function pagerHTML(count: number): Part {
  if (count <= PHONE_SIZE) return false;
  const pages = pagesOf(count);
  if (isPhonePage()) return phonePager(pages);
  const { page, size } = list;
  const near = Array.from({ length: pages }, (_, i) => i + 1).filter(
    (n) => n === 1 || n === pages || Math.abs(n - page) <= 2,
  );
  const numbers = near.map(
    (n, i) =>
      html`${i > 0 && n - near[i - 1]! > 1 && html`<i>…</i>`}${pressable(on.usageGoPage(n), `usage-page ${n === page ? "on" : ""}`, n, n === page && html`aria-current="page"`)}`,
  );
  const sizes = SIZES.map((n) => ({ id: String(n), label: `每页 ${n} 条` }));
  return html`<div class="usage-pager"><span>第 ${number((page - 1) * size + 1)}–${number(Math.min(count, page * size))} 条 / 共 ${number(count)} 条</span>
    <select class="inp" aria-label="每页" onchange="${on.usageSetPageSize(theValue)}">${options(sizes, String(size))}</select>${stepsHTML(pages, numbers)}<label><span>前往</span> ${jumpField(pages)} <span>/ ${pages} 页</span></label></div>`;
}

/** Draws the rows of the page, and nothing above them. */
export function paintSessions(): void {
  const host = document.getElementById("usage-rows");
  if (!host || !usage.report) return;
  const all = matched();
  list.page = Math.min(Math.max(1, list.page), pagesOf(all.length));
  const size = sizeNow();
  const rows = all.slice((list.page - 1) * size, list.page * size);
  const none = html`<p class="bv-soft">没有符合条件的会话</p>`;
  const phone = isPhonePage();
  const body = !rows.length
    ? none
    : phone
      ? html`<div class="usage-cards">${rows.map(cardHTML)}</div>`
      : tableHTML(rows);
  draw(host, html`${phone && sortBarHTML(all.length)}${body}${pagerHTML(all.length)}`);
}

function again(changes: Partial<typeof list>): void {
  Object.assign(list, { jumping: false, page: 1 }, changes);
  paintSessions();
}

function usageSetFilter(kind: string): void {
  list.kind = kind;
  list.page = 1;
  usage.paint();
}

/** The source, the trend and the list belong together; the same source again shows all. */
function usageSetSource(source: string): void {
  usage.source = source === usage.source ? "all" : source;
  usage.trendSource = usage.source;
  list.page = 1;
  usage.paint();
}

const usageSetQuery = (query: string): void => again({ query });

function usageSetSort(key: string): void {
  const same = key === list.sort && !isPhonePage();
  again({ sort: key as SortKey, dir: same ? (-list.dir as 1 | -1) : -1 });
}
const usageFlipSort = (): void => again({ dir: -list.dir as 1 | -1 });

function usageGoPage(n: number): void {
  if (Number.isNaN(n)) return;
  again({ page: isPhonePage() ? Math.trunc(n) : Math.round(n) });
  document.getElementById("usage-filters")?.closest(".section")?.scrollIntoView();
}

function usageJumpOpen(): void {
  list.jumping = true;
  paintSessions();
  const field = document.getElementById("usage-jump")!;
  field.focus();
  field.addEventListener("blur", () => {
    if (!list.jumping) return;
    list.jumping = false;
    paintSessions();
  });
}
const usageJump = (page: string): void => {
  if (page) usageGoPage(Number(page));
};

/** The first row that is shown stays in sight. */
function usageSetPageSize(size: string): void {
  const wanted = Number(size);
  if (SIZES.includes(wanted))
    again({ size: wanted, page: Math.floor(((list.page - 1) * list.size) / wanted) + 1 });
}

function usageToggleRow(id: string): void {
  list.open = id === list.open ? "" : id;
  paintSessions();
}

export const on = expose({
  usageSetFilter,
  usageSetSource,
  usageSetQuery,
  usageSetSort,
  usageFlipSort,
  usageGoPage,
  usageJumpOpen,
  usageJump,
  usageSetPageSize,
  usageToggleRow,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
