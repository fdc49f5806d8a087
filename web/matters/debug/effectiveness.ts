// How well the Vozud carries out its matters, as the daemon measures it: a few rates, what eats into them, and the faults.
// The view explains nothing by itself; a click on a figure unfolds how it came about.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { addSheet } from "../../core/look/sheets";
import { drawChanged, html, type Markup, type Part } from "../../core/markup";
import { dotted } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { anything, dict, fit, optional, type Shaped } from "../../core/shape";
import { messageOf } from "../../core/toasts/toast";
import { fmtDay } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { marked } from "./duties";
import sheet from "./effectiveness.css" with { type: "text" };

// Fetches the daemon's report and draws it as tables whose figures unfold into the sums behind
// them. One shared `view` record holds the host, the last report and the key of the unfolded
// figure. loadEffectiveness fills it and calls paint, which builds the tables anew from it; a
// click goes through a handler exposed by name, changes the open key and paints again without
// asking the daemon. The explaining functions read the same report, so paint must not go on before
// there is one.
addSheet("matters", sheet, "oae-css");

const RATES = {
  A: optional(0),
  P: optional(0),
  Q: optional(0),
  OAE: optional(0),
  avail_on: 0,
  avail_n: 0,
  std_min_sum: 0,
  act_min_sum: 0,
  perf_n: 0,
  one_pass: 0,
  closed: 0,
  iv: { correct: 0, selfcheck: 0, rework: 0, overstep: 0 },
  auto: 0,
};
/**
 * `value` is what the table shows, "—" when it is missing. `num` and `den` are written out in the
 * explanation, and `extra` is read for `idle` alone.
 */
const LOSS = { value: optional(0), num: 0, den: 0, extra: 0 };
/**
 * Measured against the first matter of a type: `rounds`, `act` and `tokens` are printed as
 * factors, `iv` as a pair, before and after.
 */
const LEARNT = { rounds: 0, act: optional(0), tokens: optional(0), iv: optional([0]) };
const TYPE = {
  type: "",
  rows: 0,
  closed: 0,
  one_pass: 0,
  Q: optional(0),
  P: optional(0),
  std_min: optional(0),
  learn: dict(LEARNT),
  ids: [""],
};
/**
 * `top` is keyed by rate names and loss keys alike, and the meaning of its `n` goes with the key:
 * minutes late for A, minutes taken for P, with the standard in `x`, and a count for Q. `avail`
 * holds pairs, first how many were due, then how many were on time.
 */
const PERIOD = {
  from: "",
  to: "",
  rates: RATES,
  avail: dict([0]),
  top: dict([{ id: "", n: 0, x: 0 }]),
  std_min: dict(0),
  losses: dict(LOSS),
  types: [TYPE],
  faults: dict({ n: 0, m: [""], min: 0 }),
};
type Period = Shaped<typeof PERIOD>;

/**
 * Without `base` the baseline columns fall away. Points of `trend` are left unshaped here;
 * lossesTable fits them one loss at a time.
 */
const REPORT = {
  now: PERIOD,
  prev: PERIOD,
  base: optional(PERIOD),
  trend: [anything<Record<string, number | null>>()],
  leak: [{ week: "", sampled: 0, promised: [""], suspect: [""] }],
  titles: dict(""),
  scenes: optional({
    by: dict({ name: "", n: 0, ok: 0 }),
    n: 0,
    ok: 0,
    stopped: 0,
    tokens: 0,
    funnel: { picked: 0, opened: 0, started: 0, ok: 0 },
  }),
};
type Report = Shaped<typeof REPORT>;

const RATE_NAMES = [
  ["A", "可用率"],
  ["P", "性能率"],
  ["Q", "质量率"],
  ["OAE", "OAE"],
] as const;
type Rate = (typeof RATE_NAMES)[number][0];

type Unit = "count" | "matter" | "percent";
/**
 * The key finds the loss in `losses`, in `top`, in the trend's points and in the texts of
 * explainLoss, so a new line here needs its sums there too, or it unfolds without any.
 */
const LOSSES: readonly (readonly [key: string, name: string, unit: Unit, fix: string])[] = [
  ["leak", "漏事", "count", "登记与采集"],
  ["misread", "理解错", "matter", "登记提示词"],
  ["nocontext", "没查上下文", "percent", "会话材料"],
  ["rework", "返工", "matter", "办事提示词"],
  ["idle", "空转", "percent", "止损"],
  ["overstep", "越界", "count", "办事边界"],
];

const FAULTS = [
  ["bug", "程序 bug"],
  ["model_net", "模型 / 网络连不上"],
  ["model_quota", "模型额度用完"],
  ["model_auth", "模型认证失败"],
  ["jev_down", "判断接口不可用"],
  ["restart", "澄枢重启恢复"],
  ["pause", "暂停 / 停止"],
  ["collector", "采集断流"],
] as const;

/**
 * The last number is the limit in minutes, which is only printed. The counts of what was on time
 * arrive ready from the daemon, so changing a limit here changes the text and not the rate.
 */
const OCCASIONS = [
  ["reply", "对方回话", 30],
  ["owner", "主人答复", 10],
  ["timer", "闹钟到点", 15],
  ["commit", "承诺到期", 120],
] as const;

const MINUTES = LANG === "en" ? "min" : "分";

type Figure = number | null | undefined;

/**
 * Takes a fraction: 0.873 gives "87.3%". Zero is a real value and gives "0.0%"; only a missing one
 * gives the dash.
 */
const percent = (value: Figure): string => (value == null ? "—" : `${(value * 100).toFixed(1)}%`);
/**
 * Turning the fixed text back into a number drops trailing zeros: 1.50 becomes "1.5" and 2.00
 * becomes "2".
 */
const number = (value: number, digits = 2): string => String(Number(value.toFixed(digits)));

function lossText(unit: Unit, value: Figure): string {
  if (value == null) return "—";
  if (unit === "percent") return percent(value);
  return unit === "matter" ? `${number(value)} 次/件` : `${number(value, 0)} 次`;
}

/** An arrow for the direction, a colour for whether that is good. */
function change(now: Figure, before: Figure, higherIsBetter: boolean): Markup | false {
  // The tolerance keeps rounding noise in the fractions from drawing an arrow between values that
  // are equal in effect.
  if (now == null || before == null || Math.abs(now - before) < 1e-9) return false;
  const up = now > before;
  // Colour follows whether the direction is the wanted one. A loss going from 0.2 to 0.3 is up
  // while lower is better, so it gets an up arrow marked "worse".
  return html`<i class="oae-change ${up === higherIsBetter ? "better" : "worse"}">${icon(up ? "up" : "down")}</i>`;
}

/**
 * There is one such record for the module, so the view lives in one host at a time and the latest
 * load decides which. Keys in `open` carry a prefix for their table, such as "rate:A:now",
 * "loss:idle" or "fault:bug", which keeps equal names in different tables apart.
 */
const view = {
  host: null as HTMLElement | null,
  compact: false,
  report: null as Report | null,
  /** The figure that is unfolded. */
  open: "",
};

interface OaeOptions {
  /** Only the rates and what eats into them. */
  readonly compact?: boolean;
  readonly days?: number;
}

/** Draws the view into `host`: what is known at once, then what the daemon answers. */
export async function loadEffectiveness(
  host: HTMLElement,
  { compact = false, days = 7 }: OaeOptions = {},
): Promise<void> {
  // Set before the wait, so that a click in the meantime paints into the new host. A report from
  // an earlier load is drawn at once and stays until the answer replaces it.
  Object.assign(view, { host, compact });
  if (view.report) paint();
  else drawChanged(host, html`<p class="oae-soft">载入中…</p>`);
  const month = new Date();
  // The day goes to the 1st before the month is stepped back; otherwise 31 March would become 31
  // February and roll over into March again. In January the month becomes -1, which Date takes as
  // December of the year before.
  month.setDate(1);
  month.setMonth(month.getMonth() - 1);
  // Only year and month are kept: any day in March 2025 asks for the baseline "2025-02".
  const base = fmtDay(month).slice(0, 7);
  try {
    // When the request or the fitting throws, nothing is assigned, so `view.report` keeps the
    // earlier report and the next load can still show it.
    view.report = fit(REPORT, await api(`/api/matters/oae?days=${days}&base=${base}`));
  } catch (failure) {
    const says = t("读取失败：{message}", { message: messageOf(failure) });
    // The button carries `days` because the view doesn't keep it; host and compactness are read
    // from the view when it is pressed.
    const again = html`<button type="button" class="link-btn" onclick="${on.oaeAgain(days)}">重试</button>`;
    // Another load may have moved the view during the wait, so the message goes to the host that
    // is current now.
    drawChanged(view.host ?? host, html`<p class="oae-soft">${says} ${again}</p>`);
    return;
  }
  paint();
}

async function oaeAgain(days: number): Promise<void> {
  const { host, compact } = view;
  if (host) await loadEffectiveness(host, { compact, days });
}

/**
 * A single key serves all the tables: unfolding one figure folds the one open before, and a second
 * click on the same figure leaves none open.
 */
function oaeOpen(key: string): void {
  view.open = view.open === key ? "" : key;
  paint();
}

function paint(): void {
  const { host, report, compact } = view;
  if (!host || !report) return;
  const rates = html`${ratesTable(report)}<h2>六大损失</h2>${lossesTable(report, compact)}`;
  // The compact form leaves out types, faults and scenes. An open key from one of those tables
  // stays set but matches no line here.
  if (compact) return void drawChanged(host, html`<div class="oae">${rates}</div>`);
  const types = html`<h2>按类型</h2>${typesTable(report)}`;
  const beside = html`<h2>故障 <small>不进三率</small></h2>${faultsTable(report)}<h2>场景</h2>${scenesTable(report)}`;
  drawChanged(host, html`<div class="oae wide"><div>${rates}${types}</div><div>${beside}</div></div>`);
}

/**
 * The first cell becomes the button that unfolds the line, the others plain cells. There must be
 * as many cells as the table has heads, in the same order.
 */
interface Line {
  readonly key: string;
  readonly cells: readonly Part[];
  readonly look?: string;
}

/** A table whose lines unfold; the open one has its explanation below it. */
function table(heads: readonly Part[], lines: readonly Line[], explain: (key: string) => Markup): Markup {
  const head = html`<tr>${heads.map((one) => html`<th scope="col">${one}</th>`)}</tr>`;
  const rows = lines.map(({ key, cells, look }) => {
    const [first, ...others] = cells;
    const open = view.open === key;
    const name = html`<button type="button" aria-expanded="${String(open)}" onclick="${on.oaeOpen(key)}">${first}</button>`;
    // `explain` runs for the open line alone, and its row spans the full width of the heads.
    return html`<tr class="${look}"><th scope="row">${name}</th>${others.map((cell) => html`<td>${cell}</td>`)}</tr>${open && detailRow(explain(key), heads.length)}`;
  });
  return html`<table>${head}${rows}</table>`;
}

const detailRow = (content: Markup, span: number): Markup =>
  html`<tr class="oae-detail"><td colspan="${span}">${content}</td></tr>`;

/**
 * The line break goes before each line but the first, since inside `pre` a break at either end
 * would show as an empty line.
 */
const sums = (...lines: readonly Part[]): Markup =>
  html`<pre data-i18n>${lines.map((line, i) => html`${i > 0 && "\n"}<span>${line}</span>`)}</pre>`;

interface Named {
  readonly id: string;
  readonly value?: string;
}

/**
 * An empty list gives false, so its heading isn't drawn either. With `titled` off, the ids stand
 * alone without a look into the titles.
 */
function matterList(heading: string, all: readonly Named[], titled = true): Markup | false {
  if (all.length === 0) return false;
  // Drawing starts in paint, which has checked that there is a report.
  const titles = view.report!.titles;
  return html`<h3>${heading}</h3><ul>${all.map(
    ({ id, value }) =>
      html`<li><code data-no-i18n>${id}</code> <span data-no-i18n>${titled && titles[id]}</span>${!!value && html`<b>${value}</b>`}</li>`,
  )}</ul>`;
}

type PeriodKey = "now" | "prev" | "base";

/**
 * Both the heads and the cells of the rates are made from this list, which keeps their columns in
 * step; a missing baseline drops out of both.
 */
function periodsOf(
  report: Report,
): { readonly key: PeriodKey; readonly period: Period; readonly head: Markup }[] {
  // Cuts the year off: 2025-03-10 to 2025-03-16 reads "03-10～03-16", and marked puts in the
  // English dash where the panel is in English.
  const days = ({ from, to }: Period) => marked(`${from.slice(5)}～${to.slice(5)}`);
  const head = (name: string, soft: string) => html`${name}<small>${soft}</small>`;
  const { now, prev, base } = report;
  return [
    { key: "now", period: now, head: head("本段", days(now)) },
    { key: "prev", period: prev, head: head("上一段", days(prev)) },
    ...(base ? [{ key: "base" as const, period: base, head: head("基线", base.from.slice(0, 7)) }] : []),
  ];
}

/** Each cell has an explanation of its own. */
function ratesTable(report: Report): Markup {
  const periods = periodsOf(report);
  const rows = RATE_NAMES.map(([rate, name]) => {
    const cells = periods.map(({ key, period }) => {
      const cell = `rate:${rate}:${key}`;
      const value = period.rates[rate];
      // Only the current period gets an arrow, measured against the one before it; for rates,
      // higher is better.
      const mark = key === "now" && change(value, report.prev.rates[rate], true);
      return html`<td><button type="button" aria-expanded="${String(view.open === cell)}" onclick="${on.oaeOpen(cell)}">${percent(value)}${mark}</button></td>`;
    });
    // As one key is open at a time, a row has at most one open cell, and its explanation goes
    // below the whole row. The extra column in the span is the row's name.
    const open = periods.find(({ key }) => view.open === `rate:${rate}:${key}`);
    const detail = open && detailRow(explainRate(rate, open.period), periods.length + 1);
    return html`<tr class="${rate === "OAE" && "whole"}"><th scope="row">${name}</th>${cells}</tr>${detail}`;
  });
  return html`<table class="oae-rates"><tr><td></td>${periods.map(({ head }) => html`<th scope="col">${head}</th>`)}</tr>${rows}</table>`;
}

function explainRate(rate: Rate, { rates, avail, top, std_min }: Period): Markup {
  const { iv, avail_on, avail_n, std_min_sum, act_min_sum, perf_n, one_pass, closed, auto } = rates;
  const worst = top[rate] ?? [];
  if (rate === "A") {
    const lines = OCCASIONS.map(([key, name, limit]) => {
      // With 8 due and 6 on time the line ends "6 / 8  75.0%". An occasion the daemon doesn't name
      // counts as 0 of 0, which gives the dash instead of a division by zero.
      const [all = 0, onTime = 0] = avail[key] ?? [];
      return `${name}  ≤ ${limit} 分 · ${onTime} / ${all}  ${percent(all ? onTime / all : null)}`;
    });
    // `n` is in minutes: 150 is 2.5 hours and shows as 3.
    const late = worst.map(({ id, n }) => ({ id, value: `迟 ${Math.round(n / 60)} 小时` }));
    return html`${sums(`准时 ${avail_on} ÷ 该动 ${avail_n} = ${percent(rates.A)}`, ...lines)}${matterList("迟到最多", late)}`;
  }
  if (rate === "P") {
    const standards = Object.entries(std_min).map(
      ([type, minutes]) => `${type} ${minutes.toFixed(1)} ${MINUTES}`,
    );
    const slow = worst.map(({ id, n, x }) => ({ id, value: `${n.toFixed(1)} / ${x.toFixed(1)} ${MINUTES}` }));
    return html`${sums(
      `Σ 标准耗时 ${std_min_sum.toFixed(1)} 分 ÷ Σ 实际耗时 ${act_min_sum.toFixed(1)} 分 = ${percent(rates.P)} · ${perf_n} 件`,
      html`标准：${standards.length > 0 ? dotted(...standards) : "—"}`,
    )}${matterList("比标准慢最多", slow)}`;
  }
  if (rate === "Q") {
    const corrected = worst.map(({ id, n }) => ({ id, value: `${n.toFixed(1)} 次` }));
    return html`${sums(
      `一次通过 ${one_pass} ÷ 结案 ${closed} = ${percent(rates.Q)}`,
      `纠正 ${iv.correct} · 本可自查 ${iv.selfcheck} · 返工 ${iv.rework} · 越界 ${iv.overstep} · 自动确认 ${auto}`,
    )}${matterList("非计划干预最多", corrected)}`;
  }
  // What is left is OAE. The product comes from the daemon and isn't worked out here; as each
  // factor is rounded for print, multiplying the printed ones may differ in the last digit.
  return sums(`${percent(rates.A)} × ${percent(rates.P)} × ${percent(rates.Q)} = ${percent(rates.OAE)}`);
}

function lossesTable(report: Report, compact: boolean): Markup {
  const { now, prev, base, trend } = report;
  const wide = !compact;
  // The trend and the baseline appear under the same conditions here as in the cells below; change
  // both together or the columns shift.
  const heads = ["损失", "本段", ...(wide ? ["走势"] : []), ...(wide && base ? ["基线"] : []), "修什么"];
  const lines = LOSSES.map(([key, name, unit, fix]) => {
    const value = now.losses[key]?.value;
    const warns = key === "overstep" && (value ?? 0) > 0;
    // A lower loss is the better one, hence the false given to change. Each trend point is fitted
    // for this one key, which may be absent and then leaves a gap in the line.
    return {
      key: `loss:${key}`,
      cells: [
        name,
        html`${lossText(unit, value)}${change(value, prev.losses[key]?.value, false)}`,
        ...(wide ? [spark(trend.map((point) => fit({ [key]: optional(0) }, point)[key]))] : []),
        ...(wide && base ? [lossText(unit, base.losses[key]?.value)] : []),
        html`<span class="chip ${warns ? "failed" : "plain"}">${fix}</span>`,
      ],
    };
  });
  return table(heads, lines, (key) => explainLoss(key.slice("loss:".length), report));
}

function explainLoss(key: string, { now, leak }: Report): Markup {
  // A loss the report doesn't have is explained with zeros, while its cell in the table shows the
  // dash.
  const { num = 0, den = 0, extra = 0 } = now.losses[key] ?? {};
  const n = Math.round(num);
  const d = Math.round(den);
  if (key === "leak") {
    const samples = leak.map(
      ({ week, sampled, promised, suspect }) =>
        `抽样 ${week.slice(5)}：${sampled} 条 · 答应了 ${promised.length} · 对不上 ${suspect.length}`,
    );
    // The suspects of all sampled weeks go into one list, by id only.
    const suspects = leak.flatMap(({ suspect }) => suspect.map((id) => ({ id })));
    return html`${sums(`主聊里主人说漏了：${n}`, ...samples)}${matterList("对不上的", suspects, false)}`;
  }
  const says: Readonly<Record<string, readonly string[]>> = {
    misread: [`纠正 ${n} ÷ 结案 ${d}`],
    nocontext: [`本可自查 ${n} ÷ 向主人要信息 ${d}`],
    rework: [`（主人拒 + 程序核对拒）${n} ÷ 结案 ${d}`],
    idle: [`无进展轮 ${n} ÷ 总轮数 ${d}`, `撞单轮用量上限 ${extra} 件`],
    overstep: [`没过拍板就发、被主人否决 / 撤回：${n}`],
  };
  const unit = key === "idle" ? "轮" : "次";
  const worst = (now.top[key] ?? []).map((one) => ({ id: one.id, value: `${one.n.toFixed(1)} ${unit}` }));
  return html`${sums(...(says[key] ?? []))}${matterList("最多的", worst)}`;
}

/** Where it has been going; the dot is the latest, green when it went down. */
function spark(series: readonly Figure[]): Markup {
  // The index is kept beside the value, so missing points leave their width in the line instead of
  // pulling the others together.
  const present = series.flatMap((value, i) => (value == null ? [] : [{ value, i }]));
  if (present.length < 2) return html`<span class="oae-soft">—</span>`;
  const values = present.map(({ value }) => value);
  const min = Math.min(...values);
  // A flat series has a span of 0; taking 1 instead avoids dividing by zero and puts the line at
  // the bottom, at 17.
  const span = Math.max(...values) - min || 1;
  // x runs from 4 to 68 and y from 17 for the lowest to 3 for the highest. The series 0.1,
  // nothing, 0.3 gives the points 4,17 and 68,3. Two present values are certain here, so the
  // divisor is at least 1.
  const points = present.map(({ value, i }) => [
    4 + (i * 64) / (series.length - 1),
    17 - ((value - min) / span) * 14,
  ]);
  // Taken from the whole series, gaps included: if either of the last two is missing, the dot has
  // no colour, though it still sits on the last value there is.
  const [before, last] = series.slice(-2);
  const tone = before == null || last == null || before === last ? "" : last < before ? "better" : "worse";
  const [x, y] = points.at(-1)!;
  return html`<svg class="oae-spark" viewBox="0 0 72 20" width="72" height="20" aria-hidden="true"><polyline points="${points.map((point) => point.join()).join(" ")}"></polyline><circle class="${tone}" cx="${x}" cy="${y}" r="2.6"></circle></svg>`;
}

function typesTable({ now, base }: Report): Markup {
  // When the current period has no types, the baseline's are shown in their place, figures
  // included.
  const types = now.types.length > 0 ? now.types : (base?.types ?? []);
  const heads = ["类型", "件数", "结案", "一次通过", "性能率", "第 2 次", "第 3 次"];
  const learnt = (one?: Shaped<typeof LEARNT>) => (one ? `×${number(one.rounds)}` : "—");
  const lines = types.map(({ type, rows, closed, Q, P, learn }) => ({
    key: `type:${type}`,
    cells: [
      html`<span data-no-i18n>${type}</span>`,
      rows,
      closed,
      percent(Q),
      P == null ? (type === "其它" ? "不计" : "样本不足") : percent(P),
      learnt(learn["2"]),
      learnt(learn["3"]),
    ],
  }));
  // The keys were made from this same list, so the search finds its type.
  return table(heads, lines, (key) => explainType(types.find(({ type }) => key === `type:${type}`)!));
}

function explainType({ one_pass, closed, std_min, learn, ids }: Shaped<typeof TYPE>): Markup {
  const standard = std_min == null ? "" : ` · 标准耗时 ${std_min.toFixed(1)} 分`;
  const learning = ["2", "3"].flatMap((nth) => {
    const one = learn[nth];
    if (!one) return [];
    const { rounds, act, tokens, iv } = one;
    // Compared with null so that a factor of 0 still shows; missing parts are handed on as false.
    const parts = [
      `第 ${nth} 件 ÷ 第 1 件：轮数 ×${number(rounds)}`,
      act != null && `耗时 ×${number(act)}`,
      tokens != null && `非缓存 token ×${number(tokens)}`,
      iv && `非计划干预 ${iv[0]} → ${iv[1]}`,
    ];
    return [dotted(...parts)];
  });
  const matters = ids.slice(0, 12).map((id) => ({ id }));
  return html`${sums(`一次通过 ${one_pass} ÷ 结案 ${closed}${standard}`, ...learning)}${matterList("事项", matters)}`;
}

const NO_FAULT = { n: 0, m: [], min: 0 };

function faultsTable({ now, base }: Report): Markup {
  const unit = html`<small>次 / 件</small>`;
  const heads = ["故障", html`本段${unit}`, ...(base ? [html`基线${unit}`] : [])];
  // How often it happened, then how many matters it touched. A fault the period doesn't list falls
  // back to NO_FAULT and reads "0 / 0".
  const text = ({ n, m }: { n: number; m: readonly string[] } = NO_FAULT) => `${n} / ${m.length}`;
  const lines = FAULTS.map(([key, name]) => ({
    key: `fault:${key}`,
    cells: [name, text(now.faults[key]), ...(base ? [text(base.faults[key])] : [])],
  }));
  return table(heads, lines, (key) => {
    const fault = key.slice("fault:".length);
    const current = now.faults[fault];
    // The current period is explained if the fault occurred in it, otherwise the baseline. With 0
    // now and 3 in the baseline, the hours and matters shown are the baseline's.
    const { min, m } = (current?.n ? current : (base?.faults[fault] ?? current)) ?? NO_FAULT;
    const hours = min ? Math.round(min / 60) : "—";
    return html`${sums(`损失 ${hours} 小时`)}${matterList(
      "事项",
      m.slice(0, 8).map((id) => ({ id })),
    )}`;
  });
}

function scenesTable({ scenes }: Report): Markup {
  if (!scenes) return html`<p class="oae-soft">本段没有照场景办过事</p>`;
  const { by, n, ok, stopped, tokens, funnel } = scenes;
  const rate = (all: number, done: number) => percent(all ? done / all : null);
  // Most used first. Object.entries makes a new array, so sorting it leaves the report as it was.
  const rows = Object.entries(by)
    .sort(([, a], [, b]) => b.n - a.n)
    .map(
      ([key, one]) =>
        html`<tr><th scope="row" data-no-i18n>${one.name || key}</th><td>${one.n}</td><td>${rate(one.n, one.ok)}</td></tr>`,
    );
  const heads = ["做法", "次数", "办成"].map((head) => html`<th scope="col">${head}</th>`);
  return html`<table><tr>${heads}</tr>${rows}<tr class="whole"><th scope="row">合计</th><td>${n}</td><td>${rate(n, ok)}</td></tr></table>
    <p class="oae-soft">叫停 ${stopped} 次 · token ${tokens}</p><p class="oae-soft">出卡 ${funnel.picked} · 点开 ${funnel.opened} · 开始 ${funnel.started} · 办成 ${funnel.ok}</p>`;
}

/**
 * The drawing functions above use `on` only when they run, after the module has loaded, so it can
 * stand down here. The `Named` below extends the one in by-name and has nothing to do with this
 * file's own.
 */
const on = expose({ oaeAgain, oaeOpen });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
