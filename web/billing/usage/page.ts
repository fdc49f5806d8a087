// The cost centre: how many tokens the Vozud has used, for what, at whose expense, and how it went over the last week.

import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { isPhonePage } from "../../core/layout";
import { draw, html, type Markup, type Part } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { btn, pressable } from "../../core/page-parts/buttons";
import { choiceChips, openPage, section, viewSwitch } from "../../core/page-parts/pages";
import { type Figure, figures } from "../../core/page-parts/pieces";
import { onSeenAgain } from "../../core/page-parts/seen-again";
import { mSpin } from "../../core/page-parts/snapshots";
import { api } from "../../core/requests/daemon";
import { keepTyped } from "../../core/requests/fields";
import { fit } from "../../core/shape";
import { errCard, messageOf } from "../../core/toasts/toast";
import { uKfmt } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { on as budget, budgetHTML, readBudget } from "./budget";
import { dot, uKindMeta, uSourceMeta } from "./names";
import { USAGE, type UsageReport } from "./records";
import { paintSessions, resetSessions, on as sessions, sessionsHTML, toFirstPage } from "./sessions";
import { percent, RANGES, rangeLabel, usage, uYuan } from "./state";

type Summary = UsageReport["summary"];

/**
 * Falls back to the plain count where no billed one is given: billed 0 and tokens 1200 show as
 * 1200.
 */
const tokensOf = ({ billed_tokens, tokens }: { billed_tokens: number; tokens: number }): number =>
  billed_tokens || tokens;

function cardsHTML(summary: Summary): Markup {
  const phone = isPhonePage();
  // The same fallback as in `tokensOf`, under the summary's own field names. The average per
  // session is also worked out from it.
  const billed = summary.billed_tokens || summary.total_tokens;
  const { session_count: count, unpriced_count: unpriced, by_kind } = summary;
  const cached = uKfmt(summary.cache_read_tokens + summary.cache_create_tokens);
  const flow = phone ? ["入", "出", "缓存"] : ["输入", "输出", "缓存"];
  const parts = [uKfmt(summary.input_tokens), uKfmt(summary.output_tokens), cached].map(
    (n, i) => html`${i > 0 && " · "}<span>${flow[i]}</span> ${n}`,
  );
  const mostly = phone
    ? "大头是缓存读（每步重读上下文）"
    : "大头是缓存读：每步重读上下文，量最大（Claude Code 官方计费）";
  // Empty kinds are dropped before the numbering, so the first one shown has index 0 and no
  // separator in front.
  const kinds = by_kind
    .filter((kind) => kind.count > 0)
    .map(({ kind, count }, i) => html`${i > 0 && " · "}<span>${uKindMeta(kind).label}</span> ${count}`);
  // The cost card owns up to sessions without a known price before it explains anything else, as
  // the sum doesn't contain them. The average is 0 when there are no sessions, which avoids a
  // division by zero.
  const cards: Figure[] = [
    {
      label: `${rangeLabel()}计费总量`,
      value: uKfmt(billed),
      unit: "tok",
      soft: parts,
    },
    {
      label: "估算成本",
      value: uYuan(summary.est_cost_cny),
      soft: unpriced > 0 ? `另有 ${unpriced} 段未知价格，未计入` : mostly,
      main: true,
    },
    {
      label: "会话数",
      value: count,
      unit: html`<span>段</span>`,
      soft: phone ? "这段时间内" : kinds.length ? kinds : "—",
    },
    {
      label: "单段均耗",
      value: uKfmt(count ? Math.round(billed / count) : 0),
      unit: "tok",
      soft: phone ? "计费总量 ÷ 段数" : "计费总量 ÷ 会话数",
    },
  ];
  return figures(cards);
}

function sourcesHTML({ by_source }: Summary): Part {
  if (!by_source.length) return false;
  const phone = isPhonePage();
  // The shares are parts of the estimated cost, not of the tokens or the bill.
  const whole = by_source.reduce((sum, { est_cost_cny }) => sum + est_cost_cny, 0);
  const row = (entry: Summary["by_source"][number]) => {
    const { source, count, est_cost_cny: cost, unpriced_count: unpriced, bill_cny, bill_note } = entry;
    // `key` is the source with an empty one replaced by "unknown". Filter and pressed state use
    // it, so such a row can be chosen too.
    const { label, soft, colour, key } = uSourceMeta(source, usage.report);
    const [input, output] = [uKfmt(entry.input_tokens), uKfmt(entry.output_tokens)];
    const [read, written] = [entry.cache_read_tokens, entry.cache_create_tokens];
    const flow = html`<span>入</span> ${input} · <span>出</span> ${output} · <span>缓存</span> ${uKfmt(read + written)}`;
    // A whole attribute, put on two elements below. The phone gets none.
    const tip =
      !phone &&
      html`title="输入 ${input} · 输出 ${output} · 缓存读 ${uKfmt(read)} · 缓存写 ${uKfmt(written)}"`;
    // Takes the last part of the note: "账单 · 今日" gives 今日, and so does an empty note, by the
    // fallback.
    const period = bill_note.split("·").at(-1)?.trim() || "今日";
    // Just the account has a bill to show. The test is for undefined because a bill of 0 is a real
    // amount and must be shown as one.
    const bill =
      source === "brivora" &&
      html`<small>${bill_cny === undefined ? html`<span title="Brivora 账单只有「今日」口径；其它范围看账单页">账单见 Brivora</span>` : html`<span title="${bill_note || "Brivora 账单"}">账单 ${uYuan(bill_cny)}</span> · <span>${period}</span>`} <a href="#/brivora-bill">看账单 ›</a></small>`;
    const missing = unpriced > 0 && html`<small>另有 ${unpriced} 段未知价格，未计入</small>`;
    const inside = html`${dot(colour)}<span><b>${label}</b> <small>${soft}</small></span><span ${tip}><span>${count} 段</span> · ${uKfmt(tokensOf(entry))} tok</span><small class="usage-flow" ${tip}>${flow}</small><b>${uYuan(cost)}</b><small>${!phone && html`<span>估算</span> · `}${percent(cost, whole)}%</small>`;
    return html`<div class="usage-source ${usage.source === key && "on"}">${pressable(sessions.usageSetSource(key), "", inside, html`aria-pressed="${String(usage.source === key)}" title="点击只看这个来源"`)}<div class="usage-more">${missing}${bill}</div></div>`;
  };
  // The way back from a filter. It is there while one is set, whether or not that source has a row
  // in this report.
  const only =
    usage.source !== "all" &&
    pressable(
      sessions.usageSetSource("all"),
      "chip",
      html`<span>只看</span> <span>${uSourceMeta(usage.source, usage.report).label}</span> · <span>取消</span>`,
    );
  const soft = html`<span>${rangeLabel()}</span> · <span>每一轮实际走的上游</span>`;
  return section("按智能来源", html`<div class="usage-sources">${by_source.map(row)}</div>`, {
    soft,
    control: only || undefined,
  });
}

function splitHTML({ by_kind }: Summary): Markup {
  const whole = by_kind.reduce((sum, { est_cost_cny }) => sum + est_cost_cny, 0);
  // With no cost at all the divisor becomes 1, so each share is 0 and not NaN. A cost of 3 out of
  // 12 gives 25.
  const share = (cost: number) => (cost / (whole || 1)) * 100;
  // Kinds that cost nothing get no segment in the bar, but the legend still lists them with 0%.
  const segment = ({ kind, est_cost_cny: cost }: Summary["by_kind"][number]) =>
    cost > 0 && html`<i style="width:${share(cost).toFixed(2)}%;background:${uKindMeta(kind).colour}"></i>`;
  const row = (entry: Summary["by_kind"][number]) => {
    const { label, colour } = uKindMeta(entry.kind);
    const name = entry.label ? html`<span data-no-i18n>${entry.label}</span>` : html`<span>${label}</span>`;
    return html`<li>${dot(colour)}${name}<span>${Math.round(share(entry.est_cost_cny))}%</span><b>${uYuan(entry.est_cost_cny)}</b><small>${uKfmt(tokensOf(entry))}</small></li>`;
  };
  const legend = by_kind.length
    ? html`<ul class="usage-legend">${by_kind.map(row)}</ul>`
    : html`<p class="bv-soft">暂无分布数据</p>`;
  return section("按会话类型分布", html`<div class="usage-split">${by_kind.map(segment)}</div>${legend}`, {
    soft: "按成本占比",
  });
}

function trendHTML({ trend, by_source }: Summary): Part {
  // Takes the last seven entries as they come, whatever range is chosen above.
  const days = trend.slice(-7);
  const phone = isPhonePage();
  if (!days.length) return !phone && section("近 7 天 Token 趋势", html`<p class="bv-soft">暂无趋势数据</p>`);
  const place = (source: string) => {
    // A source that the days know but the summary doesn't is put at 99, behind the others; -1
    // would sort it to the front.
    const at = by_source.findIndex((entry) => entry.source === source);
    return at < 0 ? 99 : at;
  };
  // Each source of these days once, in the order of the list by source. Segments, chips and
  // tooltips all follow this one order.
  const all = [...new Set(days.flatMap(({ by_source }) => Object.keys(by_source)))].sort(
    (a, b) => place(a) - place(b),
  );
  // A source chosen earlier may be missing from the new days. The choice then goes back to "all"
  // before it is read, or the columns would be empty with no chip marked.
  if (!all.includes(usage.trendSource)) usage.trendSource = "all";
  const chosen = usage.trendSource;
  const tokensOn = (day: (typeof days)[number]) =>
    chosen === "all" ? day.tokens : (day.by_source[chosen] ?? 0);
  // The tallest column sets the scale. If all days are 0 it becomes 1, so that nothing is divided
  // by zero.
  const most = Math.max(...days.map(tokensOn)) || 1;
  const named = (source: string, n = 0) => `${t(uSourceMeta(source, usage.report).label)} ${uKfmt(n)}`;

  const column = (day: (typeof days)[number]) => {
    const value = tokensOn(day);
    // Keeps small days visible: 10 against a most of 1000 would be 0.01 and is raised to 0.040.
    // Days without tokens get the same height, and the class "none" tells them apart.
    const part = value ? Math.max(0.04, value / most).toFixed(3) : 0.04;
    const shown = chosen === "all" ? all.filter((source) => (day.by_source[source] ?? 0) > 0) : [chosen];
    const segments = shown.map((source) => {
      // Stacked, a segment is its part of that day's tokens: 300 of 1200 gives 25.0. A single
      // source fills its column, whose height already follows from that source's tokens.
      const share = chosen === "all" ? ((day.by_source[source]! / day.tokens) * 100).toFixed(1) : "100";
      return html`<i style="height:${share}%;background:${uSourceMeta(source, usage.report).colour}" title="${named(source, day.by_source[source])}"></i>`;
    });
    // Brings the day into a form that can be translated: "03-07" becomes 3月7日. In other languages
    // this is false, and the day is shown as it came, on the phone without its leading zero.
    const inWords = LANG === "en" && t(day.day.replace(/^0?(\d+)-0?(\d+)$/, "$1月$2日"));
    const tip = [
      t(`${inWords || day.day} 合计 ${uKfmt(day.tokens)} tok`),
      ...all.map((source) => named(source, day.by_source[source])),
    ].join(" · ");
    const label = inWords || (phone ? day.day.replace(/^0/, "") : day.day);
    return html`<li title="${tip}"><small>${value > 0 && uKfmt(value)}</small><div class="${!value && "none"}" style="--part:${part}">${value > 0 && segments}</div><span>${label}</span></li>`;
  };
  const chips =
    all.length > 0 &&
    choiceChips(
      "趋势",
      chosen,
      [
        { id: "all", label: "叠加" },
        ...all.map((id) => ({
          id,
          label: uSourceMeta(id, usage.report).label,
          colour: uSourceMeta(id, usage.report).colour,
        })),
      ],
      (id) => on.usageSetTrendSrc(id),
    );
  // Follows the chosen source, while the total in a day's tooltip covers all of them.
  const sum = days.reduce((total, day) => total + tokensOn(day), 0);
  return section("近 7 天 Token 趋势", html`${chips}<ol class="usage-trend">${days.map(column)}</ol>`, {
    soft: `合计 ${uKfmt(sum)}`,
  });
}

function reportHTML(): Markup {
  const { report, failed } = usage;
  const phone = isPhonePage();
  // A failure comes first; `readReport` sets one only when there is no report to go on showing.
  // After that, no report means that the first answer is still out.
  if (failed)
    return errCard(
      failed,
      btn("重试", budget.usageAgain()),
      html`<h2>暂时拿不到用量数据</h2><p><span data-no-i18n>${failed}</span>${!phone && html` <span>—— 后端计量接口可能还没就绪，或这台机器没产生过会话。</span>`}</p>`,
    );
  if (!report) return html`<div class="spin">载入中…</div>`;
  const { summary } = report;
  // Tokens, count and list must all be empty. Sessions that used nothing are still listed.
  if (!summary.total_tokens && !summary.session_count && !report.sessions.length)
    return html`<div class="empty">${icon("chart")}<h2>这段时间还没有会话记录</h2><p>${phone ? "分身跑过心跳、聊天或应答后会出现计量。" : "分身在后台办过事、和你聊天或应答 A2A 后，这里会出现每段会话的 Token 计量。"}</p></div>`;
  return html`${cardsHTML(summary)}${sourcesHTML(summary)}<div class="usage-halves">${splitHTML(summary)}${trendHTML(summary)}</div>${sessionsHTML()}`;
}

/** Limits that are being typed survive whatever else is pressed. */
function paint(keep = true): void {
  const host = document.getElementById("usage-body");
  // An answer can arrive after the page was left; then there is nowhere to draw and nothing to do.
  if (!host) return;
  const switcher = document.getElementById("usage-range")!;
  draw(
    switcher,
    viewSwitch("时间范围", usage.range, RANGES, (id) => on.usageSetRange(id)),
  );
  // The keys let limits and figures be told apart between drawings, also when one of the rows is
  // missing, as the limits are on the phone.
  const rows = [
    ...(isPhonePage() ? [] : [{ key: "budget", markup: html`<div>${budgetHTML()}</div>` }]),
    { key: "report", markup: html`<div class="usage-report">${reportHTML()}</div>` },
  ];
  drawRows(host, rows, (old, fresh) => {
    // `endEditing` passes false here to get rid of what was typed. The focus is carried over in
    // either case.
    if (keep) keepTyped(old, fresh);
    keepFocus(old, fresh);
  });
  // Comes last because `sessionsHTML`, the place for the list, is part of the report that has just
  // been drawn.
  paintSessions();
}

/** What is shown already stays after a read that failed. */
async function readReport(): Promise<void> {
  // Noted before the request, to be compared with the range in force when the answer arrives.
  const { range } = usage;
  const alive = viewGuard();
  // The range "session" has no report of its own and is asked for as "today".
  const asked = range === "session" ? "today" : range;
  // A failure yields no `report` key, so the assignment below leaves a report already shown in
  // place. Its message is kept just when there is none.
  const read = await api(`/api/usage?range=${encodeURIComponent(asked)}`).then(
    (reply) => ({ report: fit(USAGE, reply), failed: "" }),
    (failure) => ({ failed: usage.report ? "" : messageOf(failure) || "拉取失败" }),
  );
  // Drops an answer if the view has been left or another range chosen meanwhile; its figures would
  // otherwise stand under the wrong range.
  if (!alive() || range !== usage.range) return;
  Object.assign(usage, read);
  paint();
}

/** The figures don't wait for the limits, which the phone doesn't show. */
async function load(): Promise<void> {
  // Each read paints as soon as it is done, so neither holds up the other. On the phone the second
  // entry is plain `true`, which `Promise.all` takes as settled.
  await Promise.all([readReport(), isPhonePage() || readBudget()]);
}

// Hands both functions to the shared state. The limits call them from there and needn't import
// this page, which itself imports them.
Object.assign(usage, { paint, load });

/** A picture of the last visit stays until there is a report. */
async function begin(isPicture = false): Promise<void> {
  // Filters and figures start afresh on each visit. The range stays out of it because the callers
  // set it beforehand, and known limits stay too.
  Object.assign(usage, { source: "all", trendSource: "all", report: undefined, failed: "" });
  resetSessions();
  if (!isPicture) paint();
  onReread(load);
  if (!isPhonePage()) onSeenAgain(readBudget);
  await load();
}

/** `range` stands in the address, so that back leads to the one before. */
export async function viewUsage(range: string): Promise<void> {
  // Has to be set before `begin`, whose first paint and request both read it.
  usage.range = range || "today";
  const body = openPage({
    title: "成本中心",
    soft: "每次会话从启动到关闭单独统计这一整段的 Token 消耗，按智能来源（澄枢账户 / 自带 key / 外部宿主）与类型（后台任务 / 主人聊天 / A2A 应答 / 应用）聚合，定位钱烧在哪、走了谁的账。",
    actions: html`<span id="usage-range"></span>`,
    back: "#/me/settings",
    wide: true,
  });
  // The place must exist before `begin`, as `paint` gives up without it.
  draw(body, html`<div id="usage-body"></div>`);
  await begin();
}

/** The phone remembers the range of the last visit. */
export async function mMeDetailUsage(): Promise<void> {
  const screen = openPage({ title: "成本中心", back: "#/me/settings" });
  const isPicture = mSpin(screen);
  // Drawn only if there is no picture; otherwise it would wipe out the one just put there.
  if (!isPicture) draw(screen, html`<div id="usage-range"></div><div id="usage-body"></div>`);
  await begin(isPicture);
}

function usageSetRange(range: string): void {
  if (range === usage.range) return;
  // Away from the phone only the address changes here. The state follows when the address leads to
  // `viewUsage`.
  if (!isPhonePage()) {
    location.hash = `#/usage/${range}`;
    return;
  }
  // The phone changes range in place. The old report is dropped first, so the paint shows that the
  // new one is loading and not old figures under a new name.
  Object.assign(usage, { range, report: undefined, failed: "" });
  toFirstPage();
  paint();
  load();
}

function usageSetTrendSrc(source: string): void {
  // No request is needed: the report at hand has every source's tokens by day, so a paint is
  // enough.
  usage.trendSource = source || "all";
  paint();
}

const on = expose({ usageSetRange, usageSetTrendSrc });
/**
 * Makes these two handlers known to the shared interface; types only, nothing runs.
 */
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
