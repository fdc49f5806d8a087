// The observation page: everything that the engine behind the matters knows of itself, in tables, and how well it does in a
// second view. It reads when it is opened and when it is asked to; two of its buttons act, all else only shows.

import { SESSION_RECORDS } from "../../chat/records";
import { ProcessPanel } from "../../chat/steps/panel";
import { type Exposed, expose } from "../../core/by-name";
import { addSheet } from "../../core/look/sheets";
import { draw, html, type Markup, nothing, type Part } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { fit, oneOf, type Shaped } from "../../core/shape";
import { stored } from "../../core/stored";
import { messageOf } from "../../core/toasts/toast";
import { timeOf } from "../../core/words/format";
import { t } from "../../core/words/labels";
import sheet from "./desktop.css" with { type: "text" };
import { deleteMatter, outcomeWord, readEngine, runByHand, sinceField } from "./duties";
import { loadEffectiveness } from "./effectiveness";
import {
  ASKS_DAY,
  type AsksDay,
  type DebugSnapshot,
  type Duty,
  type DutyRun,
  type EngineMatter,
  FLOW_USAGE,
  type FlowUsage,
  mdAsksURL,
  type Run,
  type Tokens,
} from "./records";

addSheet("matters", sheet, "observation-sheet");

/**
 * Only a tap on a tab or the restoring in openObservation goes through dbgTab and writes this; the
 * plain show("run") at the start leaves the remembered choice alone.
 */
const chosenTab = stored("qz.debug.tab", oneOf("run", "oae"));
/**
 * The `!` is a promise that the id has been drawn before. The frame's ids exist once
 * openObservation has drawn, but "asks-day", "flow-usage" and "chat-runs" only after load has
 * drawn a snapshot of an engine that is on.
 */
const area = (id: string): HTMLElement => document.getElementById(id)!;

/** Draws the frame of the page into `host`, and reads. */
export async function openObservation(host: HTMLElement): Promise<void> {
  // The ids built here, "tab-run" and "tab-oae", are what show looks up. Both start unpressed, and
  // show sets the right one straight after the drawing.
  const tab = (id: string, word: string) =>
    html`<button type="button" id="tab-${id}" aria-pressed="false" onclick="${on.dbgTab(id)}">${word}</button>`;
  draw(
    host,
    html`<header><h1>后台任务 · 内部观察</h1><button type="button" class="btn ghost" onclick="${on.dbgRefresh()}">刷新</button><small id="read-at"></small>
      <p>排队、Session、租约这些运行状态只在这里出现，不进用户界面。除「删除这件事」「立即跑一次」（可改上次看到的时间）外都是只读的。</p></header>
      <nav class="tab-bar">${tab("run", "运行")}${tab("oae", "OAE")}</nav><main id="area-run"><p class="soft">载入中…</p></main><main id="area-oae" hidden></main>`,
  );
  // Shown before the reading starts, so that the placeholder in "area-run" is on view meanwhile.
  show("run");
  await load();
  // The remembered tab comes back only after the first tab has been read. So the engine's tables
  // are filled in any case, and going to them later needs no request.
  if (chosenTab.get() === "oae") dbgTab("oae");
}

/**
 * Switches by attributes alone and draws nothing, so what an area holds survives a change of tabs.
 * An id other than the two would hide both areas.
 */
function show(id: string): void {
  for (const one of ["run", "oae"]) {
    area(`area-${one}`).hidden = one !== id;
    area(`tab-${one}`).classList.toggle("on", one === id);
    area(`tab-${one}`).setAttribute("aria-pressed", String(one === id));
  }
}

/**
 * Going to "oae" reads its figures again each time. Going back to "run" shows what load drew last,
 * until the owner refreshes.
 */
function dbgTab(id: string): void {
  show(id);
  // The id arrives as a plain string; the comparison narrows it to the two values that the store
  // takes.
  chosenTab.set(id === "oae" ? "oae" : "run");
  if (id === "oae") loadEffectiveness(area("area-oae"));
}

/**
 * The `hidden` of the first area is the only record of which tab is in front, so a refresh reads
 * just the one that can be seen.
 */
const dbgRefresh = (): Promise<void> =>
  area("area-run").hidden ? loadEffectiveness(area("area-oae")) : load();

/**
 * A time that can't be read, such as the empty string of something that hasn't happened yet,
 * leaves its cell blank instead of showing an invalid date.
 */
const time = (wire: string): string => timeOf(wire)?.toLocaleString() ?? "";

/**
 * Zero counts as not measured and gives an empty cell. Seconds are rounded before they are split,
 * so the part after the minutes never reads 60: 119,600 ms becomes 120 seconds and shows as 2 分 0
 * 秒, and 125,400 ms as 2 分 5 秒.
 */
function duration(ms: number): string {
  if (!ms) return "";
  const seconds = Math.round(ms / 1000);
  return ms < 60_000 ? `${seconds} 秒` : `${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`;
}

/**
 * Taken from tokenPair itself, so that its callers here may hand on whatever it accepts, null for
 * an unknown count included.
 */
type Count = Parameters<typeof ProcessPanel.tokenPair>[0];
/**
 * Where tokenPair has nothing to show, this shows "0". The table of chat rounds calls tokenPair
 * directly instead, because it wants a dash there.
 */
const tokens = (nc: Count, all: Count): string => ProcessPanel.tokenPair(nc, all) || "0";
const tag = (text: Part, look = "plain"): Markup => html`<span class="chip ${look}">${text}</span>`;
const note = (text: Part, look = ""): Markup => html`<p class="note ${look}">${text}</p>`;
const soft = (text: Part): Markup => html`<small>${text}</small>`;

/**
 * Cells meet their headings by position alone and nothing compares the lengths, so a column added
 * to `heads` needs its cell at the same place in each row. Without rows the headings go too. The
 * tabindex lets the keyboard reach a wide table and scroll it.
 */
function table(heads: readonly string[], rows: readonly (readonly Part[])[]): Markup {
  if (rows.length === 0) return html`<p class="soft">无</p>`;
  const cells = (row: readonly Part[]) => row.map((cell) => html`<td>${cell}</td>`);
  return html`<div class="scrolls" tabindex="0"><table><thead><tr>${heads.map((head) => html`<th scope="col">${head}</th>`)}</tr></thead><tbody>${rows.map((row) => html`<tr>${cells(row)}</tr>`)}</tbody></table></div>`;
}

const tiles = (all: readonly (readonly [label: Part, value: Part])[]): Markup =>
  html`<dl class="tiles">${all.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>`;

/**
 * Copies first, because reverse works in place and would turn round the snapshot's own list.
 */
const newestFirst = <One>(all: readonly One[]): One[] => [...all].reverse();

/**
 * Everything on the first tab comes from one snapshot, apart from the parts that the fill
 * functions fetch once their places are drawn. Each call draws the whole area anew, which is why
 * the two acting buttons end with it.
 */
async function load(): Promise<void> {
  const host = area("area-run");
  let d: DebugSnapshot;
  try {
    d = await readEngine();
  } catch (failure) {
    // The tables give way to the message, while "read-at" keeps the time of the last reading that
    // worked.
    return draw(host, note(t("读取失败：{message}", { message: messageOf(failure) })));
  }
  area("read-at").textContent = `${t("更新于")} ${time(d.now)}`;
  // Stops here because the places for the later parts haven't been drawn; the fill functions would
  // find no element.
  if (!d.engine_on) return draw(host, note(`事项引擎未启用（当前引擎：${d.engine || "未知"}）。`));
  // Each run is paired with its matter, since the table of runs names both. The start times are
  // compared as text, the latest first. flatMap has made a new list, so sorting it leaves the
  // matters' own sessions in their order.
  const runs = d.matters
    .flatMap((matter) => matter.sessions.map((run) => ({ run, matter })))
    .sort((a, b) => b.run.started.localeCompare(a.run.started));
  // Has to come before the fill functions: it puts down the empty elements that they look up by
  // id.
  draw(
    host,
    html`${engineHTML(d, runs.length)}<div id="asks-day"></div><div id="flow-usage"></div>
      <h2>能力缺口（如实上报）</h2>${d.gaps.map((gap) => note(gap))}${guardHTML(d)}${jevHTML(d)}${dutiesHTML(d.duties)}${mattersHTML(d.matters)}${runsHTML(runs.slice(0, MOST_RUNS))}
      <h2>主聊回合</h2><p class="soft">最近 20 轮；全过程同样按会话 ID 取。</p><div id="chat-runs"><p class="soft">载入中…</p></div>${recordsHTML(d)}`,
  );
  // None of the four is awaited, so a slow one holds up neither the others nor the page. Each
  // deals with its own failed request, as nobody here would catch it.
  fillAsks();
  fillUsage();
  fillChatRuns();
  fillWikiReads();
  // An address can name a session to open at once: "session=a%2Fb&x=1" gives "a%2Fb", decoded
  // below to "a/b". This runs at the end of each full load, so a refresh opens it again while the
  // address still names it.
  const wanted = /session=([^&]+)/.exec(location.hash)?.[1];
  if (!wanted) return;
  const id = decodeURIComponent(wanted);
  // The kind is stated only if the session is among the rows drawn above. For any other id it
  // isn't known here whether it was a matter or a chat, so it is left out; spreading `false` adds
  // nothing.
  ProcessPanel.openTrace({
    id,
    ...(runs.slice(0, MOST_RUNS).some(({ run }) => run.id === id) && { kind: "matter" }),
  });
}

/**
 * Limits both the table and the lookup for the address, which must agree. The tile with the number
 * of sessions still counts all of them.
 */
const MOST_RUNS = 100;

/**
 * `runs` is the full number of sessions, before the table is cut. A quota or cap of 0 means that
 * none is set, so those two tiles show a word in place of the number.
 */
function engineHTML(d: DebugSnapshot, runs: number): Markup {
  const having = (status: string) => d.matters.filter((matter) => matter.status === status).length;
  const sum = (key: "tokens" | "non_cached_tokens") =>
    d.matters.reduce((total, matter) => total + matter[key], 0);
  const quota = html`后台每日额度${soft("主人在「额度」里给后台设的（token_budget.by_module.auto）；0 = 不限")}`;
  const cap = html`后台每日保护上限${soft("程序内置的兜底，防后台失控；与上面的额度是两个数，谁先到谁拦")}`;
  const fake =
    d.runner === "mock" &&
    note(
      html`<b>模拟数据：当前 runner 是 Mock。下面的事项、问题、成果都是模拟生成的，不是真实运行成果；没有调用真实模型，也没有任何真实对外动作。</b>`,
      "bad",
    );
  return html`${fake}${tiles([
    ["引擎", d.engine],
    ["进行中 / 并发上限", `${having("running")} / ${d.max_parallel}`],
    ["排队", having("queued")],
    ["事项总数", d.matters.length],
    ["Session 次数", runs],
    ["Token 合计", tokens(sum("non_cached_tokens"), sum("tokens"))],
    ["每次预留 Token（非缓存）", d.reserve],
    ["今日后台已用 Token（非缓存）", d.auto_used],
    [quota, d.auto_quota || "不限"],
    [cap, d.daily_cap || "未设"],
    ["runner", html`${d.runner} ${d.constrained ? tag("受约束") : tag("不可约束", "failed")}`],
    ["设备纪元", d.epoch],
    ["本机被接管", d.frozen ? "是" : "否"],
  ])}`;
}

/**
 * Null stands for a failed request and is said in words; a day without any asks still gets its
 * tiles, with an empty mark for each table.
 */
function asksHTML(day: AsksDay | null): Markup {
  if (!day) return html`<h2>今日打扰主人</h2><p class="soft">读取失败</p>`;
  // A repeat whose number isn't known arrives as 0 and is marked without one; with 3 the mark
  // reads 重复 · 第 3 次.
  const repeated = (n: number) => (n ? tag(`重复 · 第 ${n} 次`, "failed") : tag("重复", "failed"));
  return html`<h2>今日打扰主人 · ${day.day} · ${day.tz} ${!!day.tz_note && tag(day.tz_note, "failed")}</h2>${tiles(
    [
      ["打扰轮次", day.rounds],
      ["问题数", day.questions],
      ["重复催问", day.repeats],
      ["重要决策", day.important],
      ["主人主动咨询", day.consults],
    ],
  )}${table(
    ["类别", "轮次", "问题数", "重复"],
    day.categories.map((one) => [one.label || one.category, one.rounds, one.questions, one.repeats || ""]),
  )}${table(
    ["时间", "类别", "事项", "问题 / 拍板项", "原因", "问题数", "重复"],
    day.items.map((one) => [
      time(one.at),
      one.category_label || one.category,
      html`${one.matter_title || one.matter_id} ${one.matter_deleted && tag("已删除", "over")}`,
      one.title,
      one.reason,
      one.questions || 1,
      one.repeat && repeated(one.repeat_n),
    ]),
  )}<h2>主人主动咨询</h2>${table(
    ["时间", "内容"],
    day.consult_items.map((one) => [time(one.at), one.title]),
  )}`;
}

/**
 * With `off` set, even the heading is left out, so the page shows no empty section.
 */
function usageHTML(usage: FlowUsage): Markup {
  if (usage.off) return nothing;
  // The order here is that of the four headings from 调用 to 缓存读取. Every row below spreads it in
  // after four cells of its own.
  const four = ({ calls, input, output, cache_read }: Tokens) => [calls, input, output, cache_read];
  const { matters, total, chat, jev_unattributed, jev_unattributed_refs } = usage;
  const rows = matters.map((one) => [
    one.matter,
    one.panel,
    one.title,
    one.rounds,
    ...four(one),
    one.jev.calls,
    one.from,
    one.mismatch && tag(Object.values(one.kernel).join(" / "), "failed"),
  ]);
  // Eleven columns. The three closing rows aren't built from `matters`, so they fill the gaps with
  // empty strings: four cells, the four counts, then three more. A new column has to be added to
  // them by hand as well.
  const heads = [
    "事项",
    "面板",
    "标题",
    "轮",
    "调用",
    "非缓存输入",
    "输出",
    "缓存读取",
    "判断接口",
    "来源",
    "对不上（内核）",
  ];
  return html`<h2>新内核用量 · ${time(usage.since)} – ${time(usage.until)}</h2>${table(heads, [
    ...rows,
    ["合计", "", "", usage.rounds, ...four(total), "", "", usage.mismatches],
    ["主聊", "", "", "", ...four(chat), "", "", ""],
    ["判断接口未归", "", jev_unattributed_refs.join(" "), "", ...four(jev_unattributed), "", "", ""],
  ])}`;
}

const CAPS: Readonly<Record<string, string>> = {
  total: "全天总额",
  auto: "后台每日额度",
  protect: "后台每日保护上限",
};
/**
 * A kind that the table doesn't know is shown as it came, so a new one from the engine is still
 * visible. The other word lists on this page do the same.
 */
const capName = (kind: string): string => CAPS[kind] ?? kind;

/**
 * `block` is empty while nothing is blocked. Then the first tile says so, and the tiles about the
 * next trial, the count and the raw error stay without a value.
 */
function guardHTML({ guard }: DebugSnapshot): Markup {
  const { block, plan, running_usage, gate, caps, overshoots, block_history } = guard;
  // A block that was restored from an older record and not yet confirmed says so beside its start.
  const since =
    block &&
    html`${tag(block.cause, "failed")} 自 ${time(block.since)}${!block.confirmed && "（按旧记录恢复，待确认）"}`;
  const next =
    block && `${time(block.next_trial)}${guard.trial_due ? `（现在：${guard.trial_due_why}）` : ""}`;
  const strict = plan.strict
    ? `从严：只放一个会话，预留取今日剩余额度（${plan.strict_why}）`
    : "按最近会话最大用量 ×（在跑数+1）";
  // `??` and not `||` for the usage of running sessions: 0 is a real measurement and must show as
  // 0, while null means that it can't be had.
  return html`<h2>后台阻塞与用量保护</h2>${tiles([
    ["需要主人处理的阻塞", since ?? "无"],
    ["下一次确认", next],
    ["已确认次数", block?.trials],
    ["错误原文摘要", block?.raw],
    ["预留口径", `${strict}；runner ${plan.runner}`],
    ["该 runner 最近最大用量 / 预留", `${plan.measured ? plan.peak : "无测量值"} / ${plan.reserve}`],
    ["在跑会话的累计用量", running_usage ?? "拿不到"],
    ["派发闸此刻", gate || "放行"],
  ])}${!!guard.running_usage_why && note(guard.running_usage_why)}${table(
    ["上限", "今日已用", "上限值"],
    caps.map(({ kind, used, cap }) => [capName(kind), used, cap]),
  )}<h3>会话结束时已超过上限的记录（运行中拿不到用量，只能事后记账）</h3>${table(
    ["时间", "事项", "会话", "runner", "这次用量（非缓存）", "结束时已用（非缓存）", "上限"],
    newestFirst(overshoots).map((one) => [
      time(one.at),
      one.matter,
      one.session,
      one.runner,
      one.tokens,
      one.used_after,
      `${one.cap}（${capName(one.cap_kind)}）`,
    ]),
  )}<h3>因上限中止的记录</h3>${note("无：拿不到运行中用量，程序没有事中按用量中止。")}<h3>阻塞历史</h3>${table(
    ["类别", "开始", "解除", "解除依据", "最先碰到的事项", "确认次数"],
    newestFirst(block_history).map((one) => [
      one.cause,
      time(one.since),
      time(one.cleared),
      one.cleared_by,
      one.matter,
      one.trials,
    ]),
  )}`;
}

const JEV_STATES: Readonly<Record<string, string>> = {
  ready: "可用",
  unknown: "未调用过 / 待确认",
  error: "最近一次调用失败",
  not_configured: "服务端未配置",
  not_admitted: "本设备未被准入",
  dev_blocked: "服务端不接受开发构建",
  daily_limit: "今日次数已用完",
  upstream_down: "上游拒绝服务端（暂停中）",
  off: "未启用",
};

const POINTS: Readonly<Record<string, string>> = {
  relate: "语义关联",
  priority: "优先级",
  verify: "语义成果验证",
  external: "外部事实证据核对",
  classify: "验收条件分类",
  dedupe: "登记查重",
  chat_answer: "聊天里是否已答",
  owner_qa: "问答类验收核对",
  matter_type: "事项类型",
  intervention: "干预分类",
  self_check: "本可自查",
  leak_sample: "漏事抽样",
};
const pointName = (point: string): string => POINTS[point] ?? point;

/**
 * Word and look as a pair, since the row spreads it straight into the two parameters of `tag`.
 */
const RETRIES: Readonly<Record<string, readonly [string, string]>> = {
  pending: ["待重试", "failed"],
  done: ["已了结", "plain"],
  handed_off: ["已走明确出口", "over"],
};

/**
 * The whole of `jev` may be absent. The defaults then give an unknown state, zero counts and empty
 * tables, and as `usable` is missing too, the note that nothing will be called appears.
 */
function jevHTML({ jev }: DebugSnapshot): Markup {
  const {
    state = "",
    state_zh,
    proxy,
    fingerprint,
    today,
    pending_retries,
    thresholds,
    usable,
    unusable_why,
    last_error,
    last_error_at,
    last_skip,
    last_skip_at,
    retries = [],
    recent_calls = [],
  } = jev ?? {};
  // Compared with null further down rather than tested for truth, so that a threshold of 0 is
  // still shown.
  const { relate_deliver_at, verify_pass_at, verify_reject_at, verify_rule } = thresholds ?? {};
  // "unknown" only means not tried yet and gets a look between the two. Any state not named here,
  // the empty one included, counts as failed.
  const look = state === "ready" ? "plain" : state === "unknown" ? "over" : "failed";
  const { calls = 0, ok = 0, failed = 0, elapsed_ms = 0, input_tokens = 0, output_tokens = 0 } = today ?? {};
  return html`<h2>JEV 判断接口</h2>${tiles([
    ["状态", tag(JEV_STATES[state] ?? (state || "未知"), look)],
    ["上游密钥", "只在服务端代理，本机不持有"],
    ["服务端代理", proxy?.proxy || "本机没有配置服务端地址"],
    ["状态说明", state_zh],
    ["本机身份指纹（准入名单用）", fingerprint || "本机还没有身份"],
    ["今日调用（成功 / 失败）", `${calls}（${ok} / ${failed}）`],
    ["今日耗时合计", `${elapsed_ms} ms`],
    ["今日上游 Token（入 / 出）", `${input_tokens} / ${output_tokens}`],
    ["待重试", pending_retries ?? 0],
    ["语义关联投递阈值", relate_deliver_at != null && `≥ ${relate_deliver_at}`],
    ["语义验收通过 / 拒绝线", verify_pass_at != null && `≥ ${verify_pass_at} / ≤ ${verify_reject_at}`],
  ])}${
    !usable &&
    note(
      `本机现在不会去调用：${unusable_why || "未知"}。语义关联与优先级只用程序规则；从未进入语义验收的成果只凭程序核验完成并标明「未执行」；已经进入语义验收的（被拒绝过 / 待核验）不降级放行，转主人核对。`,
    )
  }${!!verify_rule && note(`语义成果验证：${verify_rule}。`)}${!!last_error && note(`最近错误（${time(last_error_at ?? "")}）：${last_error}`)}${!!last_skip && note(`最近一次该问但没问（${time(last_skip_at ?? "")}）：${last_skip}`)}
    <h2>JEV 重试记录</h2>${table(
      ["类型", "对应", "状态", "已试次数", "下次重试", "原因", "结论", "登记"],
      newestFirst(retries).map((one) => [
        pointName(one.kind),
        one.ref,
        tag(...(RETRIES[one.status] ?? [one.status, "plain"])),
        one.attempts,
        time(one.next_at),
        one.reason,
        one.outcome,
        time(one.created_at),
      ]),
    )}<h2>JEV 最近调用</h2>${table(
      ["时间", "介入点", "对应", "结果", "耗时", "问题数", "上游用量", "错误"],
      newestFirst(recent_calls).map((one) => [
        time(one.at),
        pointName(one.point),
        one.ref,
        one.ok ? tag("成功") : tag(one.kind || "失败", "failed"),
        `${one.elapsed_ms} ms`,
        one.questions,
        one.usage ? JSON.stringify(one.usage) : "",
        one.error,
      ]),
    )}`;
}

/**
 * Outcomes not listed give undefined, which makes `tag` fall back to its plain look.
 */
const DUTY_LOOKS: Readonly<Record<string, string>> = { disabled: "failed", skipped: "over" };
const outcomeTag = (outcome: string, skips = 0): Markup =>
  html`${tag(outcomeWord(outcome) || "未运行", DUTY_LOOKS[outcome])}${skips > 0 && ` ×${skips}`}`;

/**
 * Twelve headings and twelve cells. For a duty that has used tokens, a non-cached count of 0 is
 * passed on as null, that is as unknown. The button carries the time of the last run by hand,
 * which runByHand is given.
 */
const dutiesHTML = (duties: readonly Duty[]): Markup =>
  html`<h2>内置后台职责</h2>${table(
    [
      "职责",
      "上次检查",
      "上次触发",
      "下次",
      "最近结论",
      "跳过 / 停用原因",
      "是否通知主人",
      "产出",
      "Token",
      "错误",
      "上次看到",
      "立即跑一次",
    ],
    duties.map((duty) => [
      html`${duty.title}${soft(duty.trigger)}`,
      time(duty.last_check),
      time(duty.last_fired),
      time(duty.next_due),
      outcomeTag(duty.last_outcome, duty.skips),
      duty.skip_reason,
      duty.notice,
      html`${duty.summary}${soft(duty.matter_id)}`,
      duty.tokens > 0 && tokens(duty.non_cached_tokens || null, duty.tokens),
      duty.error,
      sinceField(duty),
      html`<button type="button" class="btn ghost" onclick="${on.runDuty(duty.name, duty.title, duty.manual_run?.at ?? "")}">立即跑一次</button>${duty.manual_run && lastRunHTML(duty.manual_run)}`,
    ]),
  )}`;

/**
 * What isn't named in the parameter stays in `run` and goes to resultLines. Conditions that don't
 * hold leave false or an empty string in the list, and the filter drops both.
 */
function lastRunHTML({ at, outcome, since, reregister_note, ...run }: DutyRun): Markup {
  const lines = [
    !!since && `起点：${time(since)}`,
    ...resultLines(run),
    reregister_note && `没登记成：${reregister_note}`,
  ];
  return html`<small>上次立即跑：${time(at)} ${outcomeTag(outcome)}</small>${lines.filter(Boolean).map(soft)}`;
}

/**
 * Empty lines are dropped, so the first entry is the reason only if there is one. runDuty relies
 * on that place and fills it beforehand.
 */
const resultLines = ({
  reason,
  reregistered,
  batch,
  matter_ids,
  budget,
}: Pick<DutyRun, "reason" | "reregistered" | "batch" | "matter_ids" | "budget">): string[] =>
  [
    reason,
    reregistered > 0 ? `重新登记：${reregistered} 条（${batch}）` : "",
    matter_ids.length > 0 ? `生成的维护事项：${matter_ids.join("，")}` : "",
    budget,
  ].filter(Boolean);

/** The page has no place for what it has to say, and nobody loses a dialog. */
function say(text: string): boolean {
  // Blocks until it is closed, so the reload that follows in runDuty and delMatter starts only
  // after the owner has read it.
  alert(text);
  return true;
}

async function runDuty(duty: string, title: string, lastAt: string): Promise<void> {
  const run = await runByHand(duty, lastAt, say);
  if (run) {
    // A space stands in for an empty reason, because it survives the filter in resultLines and
    // holds the first place. Without it, the budget or the list of matters would slip up and be
    // read as the reason. trim takes the space away again.
    const [reason = "", ...others] = resultLines({ ...run, reason: run.reason || " " });
    say([`「${title || duty}」${outcomeWord(run.outcome)}：${reason.trim()}`, ...others].join("\n"));
  }
  // Also when no run came back, so that the table shows how the duty stands now.
  await load();
}

const STATES: Readonly<Record<string, string>> = {
  queued: "排队",
  running: "进行中",
  waiting_info: "等信息",
  waiting_auth: "等授权",
  waiting_external: "等外部",
  done: "完成",
  failed: "失败",
  cancelled: "取消",
};

/** Part of what a matter has used can't be worked back; then it is at least this much. */
function matterTokens({ non_cached_unknown, non_cached_tokens, tokens: all }: EngineMatter): string {
  // With an unknown part, 1234 known tokens show as ≥1,234. If nothing is known, null is passed,
  // since "at least 0" would say nothing.
  if (!non_cached_unknown) return tokens(non_cached_tokens, all);
  return tokens(non_cached_tokens ? `≥${non_cached_tokens.toLocaleString()}` : null, all);
}

/**
 * Ideas are left out of this table, though the tile with the total counts them. filter returns a
 * new list, so the sort, latest change first, doesn't reorder the snapshot.
 */
const mattersHTML = (matters: readonly EngineMatter[]): Markup =>
  html`<h2>事项</h2>${table(
    ["ID", "标题", "状态", "排队原因 / 错误", "Session", "Token", "耗时", "更新", "明细", "操作"],
    matters
      .filter(({ kind }) => kind !== "idea")
      .sort((a, b) => b.updated_at.localeCompare(a.updated_at))
      .map((matter) => [
        html`${matter.id} ${matter.kind === "maintenance" && tag("维护", "over")}`,
        matter.title,
        tag(STATES[matter.status] ?? matter.status),
        matter.queue_reason || matter.error,
        matter.sessions.length,
        matterTokens(matter),
        duration(matter.duration_ms),
        time(matter.updated_at),
        html`<details><summary>展开</summary><pre>${JSON.stringify(matter, null, 2)}</pre></details>`,
        html`<button type="button" class="btn danger" onclick="${on.delMatter(matter.id, matter.title)}">删除这件事</button>`,
      ]),
  )}`;

async function delMatter(id: string, title: string): Promise<void> {
  const name = title || id;
  const question = [
    `确定删除「${name}」（${id}）？`,
    "",
    "会删掉：这件事的记录、工作目录和成果文件、它的问题、它还没拍板的待确认动作（撤下，不再执行）；正在办的会先停下。",
    "不会删：Wiki、共同记忆和聊天历史——聊天里它以前的卡片保留为历史，显示「这件事已删除」。",
    "",
    "删除后不可恢复。",
  ];
  // Nothing has been sent up to here. Both dialogs can still call it off.
  if (!confirm(question.join("\n"))) return;
  const reason = prompt("删除原因（记进内部审计；可以不填）", "");
  // Cancelling gives null and ends it; an empty answer is a valid one and deletes without a
  // reason.
  if (reason === null) return;
  if (await deleteMatter(id, reason, say)) say(`已删除「${name}」`);
  // Runs whether or not the deletion worked, so the table shows what the engine really holds
  // afterwards.
  await load();
}

const traceButton = (id: string, kind: "matter" | "chat"): Markup =>
  html`<button type="button" class="link-btn" onclick="${on.dbgTrace(id, kind)}">看全过程</button>`;
const dbgTrace = (id: string, kind: "matter" | "chat"): Promise<void> => ProcessPanel.openTrace({ id, kind });

/**
 * An unknown non-cached count has two cases: with 500 tokens in all it stays null, with 0 in all
 * it must be 0 as well. The cell for the wiki is drawn empty and carries the session's id, by
 * which fillWikiReads finds it.
 */
const runsHTML = (runs: readonly { run: Run; matter: EngineMatter }[]): Markup =>
  html`<h2>Session</h2>${table(
    ["Session", "事项", "runner", "约束", "开始", "耗时", "Token", "读 Wiki", "做了什么", "错误", "全过程"],
    runs.map(({ run, matter }) => [
      run.id,
      `${matter.id} ${matter.title}`,
      run.runner,
      run.unconstrained ? tag("不可约束", "failed") : tag("受约束"),
      time(run.started),
      duration(run.duration_ms),
      tokens(run.non_cached_tokens ?? (run.tokens ? null : 0), run.tokens),
      html`<span data-wiki-read="${run.id}"></span>`,
      run.what,
      run.error,
      traceButton(run.id, "matter"),
    ]),
  )}`;

/**
 * The example that replies are fitted to: one session record as the chat has it, with the two
 * fields about the wiki that only this page reads. The Session type is derived from it, so a field
 * added here is typed at once.
 */
const SESSIONS = {
  sessions: [{ ...SESSION_RECORDS.sessions[0]!, wiki_read_chars: 0, wiki_read_over: false }],
};
type Session = Shaped<typeof SESSIONS>["sessions"][number];

/** How much of the wiki a session has read whole, where it should have searched. */
function wikiRead({ wiki_read_chars, wiki_read_over }: Session): Markup {
  // A small 0 means that the session is known and read nothing whole. A session that the reply
  // doesn't name gets a dash from fillWikiReads instead.
  if (!wiki_read_chars) return soft("0");
  const text = `${wiki_read_chars.toLocaleString()} 字`;
  return wiki_read_over
    ? html`<span title="整份读 Wiki 超过报警线：查主人的事应先 find 拿片段">${tag(text, "failed")}</span>`
    : html`${text}`;
}

const sessionsOf = async (query: string): Promise<readonly Session[]> =>
  fit(SESSIONS, await api(`/api/autonomy/sessions?${query}`)).sessions;

/**
 * A failed request becomes null, which asksHTML turns into words.
 */
async function fillAsks(): Promise<void> {
  const reply = await api(mdAsksURL()).catch(() => null);
  draw(area("asks-day"), asksHTML(reply ? fit(ASKS_DAY, reply) : null));
}

async function fillUsage(): Promise<void> {
  const reply = await api("/api/matters/usage").catch(() => null);
  // Unlike the asks, a failure here leaves the place empty, just as usage that is switched off
  // does.
  if (reply) draw(area("flow-usage"), usageHTML(fit(FLOW_USAGE, reply)));
}

async function fillChatRuns(): Promise<void> {
  const host = area("chat-runs");
  try {
    const sessions = await sessionsOf("kind=chat&limit=20");
    const heads = ["Session", "开始", "耗时", "runner", "模型", "结果", "Token", "读 Wiki", "全过程"];
    const rows = sessions.map((one) => [
      one.id,
      time(one.started_at),
      duration(one.duration_ms),
      one.runner,
      one.model,
      one.outcome,
      ProcessPanel.tokenPair(one.non_cached_tokens, one.tokens) || soft("—"),
      wikiRead(one),
      traceButton(one.id, "chat"),
    ]);
    draw(host, table(heads, rows));
  } catch (failure) {
    // Takes the place of the loading words, which would otherwise stand there for good.
    draw(host, html`<p class="soft">${t("读取失败：{message}", { message: messageOf(failure) })}</p>`);
  }
}

async function fillWikiReads(): Promise<void> {
  const sessions = await sessionsOf("kind=matter&limit=200").catch(() => null);
  // On failure the cells stay blank, which keeps them apart from the dash for a session that
  // wasn't in the reply.
  if (!sessions) return;
  // The cells are looked up after the answer has come and are matched by id, so they are filled
  // rightly even if load has drawn the table anew meanwhile.
  for (const cell of document.querySelectorAll<HTMLElement>("[data-wiki-read]")) {
    const session = sessions.find(({ id }) => id === cell.dataset.wikiRead);
    draw(cell, session ? wikiRead(session) : soft("—"));
  }
}

const MOST_EVENTS = 100;

/**
 * Only the events are cut here. The slice takes the end of the list before it is turned round: of
 * 250 events, numbers 151 to 250 remain and 250 stands on top. The other lists are shown as long
 * as the snapshot has them.
 */
const recordsHTML = (d: DebugSnapshot): Markup =>
  html`<h2>问题</h2>${table(
    ["ID", "事项", "类别", "问题", "状态", "答复", "方式", "备注"],
    newestFirst(d.questions).map((one) => [
      one.id,
      one.matter_id,
      [one.kind, one.role].filter(Boolean).join(" / "),
      one.title,
      one.status,
      one.answer,
      one.answer_how,
      one.note,
    ]),
  )}<h2>变化登记</h2>${table(
    ["ID", "时间", "来源", "摘要", "投递", "处置"],
    newestFirst(d.events.slice(-MOST_EVENTS)).map((one) => [
      one.id,
      time(one.at || one.ts),
      one.source,
      one.summary,
      one.deliveries.map(({ matter_id }) => matter_id).join("，"),
      `${one.status} ${one.route ? JSON.stringify(one.route) : ""}`,
    ]),
  )}<h2>Wiki 补丁日志</h2>${table(
    ["补丁", "时间", "状态", "路径", "事项", "来源", "原因"],
    newestFirst(d.wiki_patches).map((one) => [
      one.id,
      time(one.ts),
      one.state,
      one.path,
      one.matter_id,
      one.sources.join("，"),
      one.reason,
    ]),
  )}<h2>承诺</h2>${table(
    ["ID", "内容", "对谁", "期限", "来源", "状态"],
    d.commitments.map((one) => [one.id, one.what, one.to, time(one.due), one.source, one.status]),
  )}<h2>共同记忆（最近 100 条）</h2>${table(
    ["ID", "类型", "内容", "来源", "主人说的"],
    newestFirst(d.memory).map((one) => [one.id, one.type, one.text, one.source, one.owner_said && "是"]),
  )}`;

/**
 * The handlers in the markup above refer to `on` before this line. That works because those
 * functions run only when the page is opened, after the module has been evaluated; markup built at
 * the top level would fail.
 */
const on = expose({ dbgTab, dbgRefresh, runDuty, delMatter, dbgTrace });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
