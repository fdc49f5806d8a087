// The engine's inner state on the phone: what it counts in cards, what it keeps in lists that unfold. It shows what was read
// when it was opened; "刷新" reads again.

import { ProcessPanel } from "../../chat/steps/panel";
import { type Exposed, expose, theValue } from "../../core/by-name";
import { addSheet } from "../../core/look/sheets";
import { html, type Markup, type Part } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { openPage, section } from "../../core/page-parts/pages";
import { foldRow, listRow, rowList, statusPill, type Tone } from "../../core/page-parts/pieces";
import { show } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { mConfirm } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { fmtDayHM } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { on as traces } from "../birth";
import sheet from "./debug.css" with { type: "text" };
import { deleteMatter, marked, outcomeWord, readEngine, runByHand, sinceField } from "./duties";
import { loadEffectiveness } from "./effectiveness";
import {
  ASKS_DAY,
  type AsksDay,
  type DebugSnapshot,
  type Duty,
  type DutyRun,
  type EngineMatter,
  mdAsksURL,
  type Run,
} from "./records";
import { unfolds, unread } from "./section";

export { mDebugPurgeSelect } from "./purge";

addSheet("matters", sheet, "debug-sheet");

/**
 * The address is built anew for each read, so the zone and offset sent are those in force at that
 * moment.
 */
const readAsks = async (): Promise<AsksDay> => fit(ASKS_DAY, await api(mdAsksURL()));

/** The page of `#/internal-debug`. */
export async function mInternalDebug(): Promise<void> {
  // Refreshing calls the page's own function again: the page is opened afresh and everything on it
  // is read again, not patched in place.
  const refresh = html`<button type="button" class="m-act" onclick="${on.mInternalDebug()}">刷新</button>`;
  const body = openPage({ title: "内部调试", back: "#/me", phone: { action: refresh } });
  // The snapshot comes first; pageHTML leaves two empty blocks that `fill` then finds by id and
  // loads with requests of their own. With the engine off pageHTML puts in neither block, so both
  // lookups give null and nothing more is asked for.
  await show(body, readEngine, pageHTML, {
    fill() {
      const [asks, effectiveness] = ["md-asks", "md-oae"].map((id) => document.getElementById(id));
      // A block that already has content is not read a second time. The call isn't awaited, so a
      // slow count holds up nothing else here, and `unreadAsks` shows its failure inside its own
      // card.
      if (asks && !asks.firstChild) show(asks, readAsks, asksCard, { failed: unreadAsks });
      if (effectiveness) loadEffectiveness(effectiveness, { compact: true });
    },
    failed: unread,
  });
}

/**
 * Zero gives an empty string, which mdKV and `joined` leave out. Anything above it counts as at
 * least one second: 400 ms becomes "1 秒", and 125,000 ms rounds to 125 seconds and becomes "2 分 5
 * 秒".
 */
function mdDur(ms: number): string {
  if (!ms) return "";
  const seconds = Math.max(1, Math.round(ms / 1000));
  return t(ms < 60_000 ? `${seconds} 秒` : `${Math.floor(seconds / 60)} 分 ${seconds % 60} 秒`);
}

/**
 * Numbers below ten thousand stay exact, larger ones are shortened: 9,999 stays "9999", 12,345
 * becomes "12.3K" and 1,500,000 becomes "1.50M".
 */
function mdNum(n: number): string {
  if (n >= 1_000_000) return `${(n / 1_000_000).toFixed(2)}M`;
  return n >= 10_000 ? `${(n / 1000).toFixed(1)}K` : String(n);
}

type Count = Parameters<typeof ProcessPanel.tokenPair>[0];
/**
 * The "0" stands in when tokenPair gives nothing. An empty string would make mdKV drop the row or
 * leave a separator with nothing beside it.
 */
const mdTokPair = (nc: Count, all: Count): string => ProcessPanel.tokenPair(nc, all) || "0";

/**
 * The empty key is the neutral look, which mdTag takes when its caller names no kind.
 */
const TONES: Readonly<Record<string, Tone>> = { ok: "fine", warn: "failed", "": "over" };
/**
 * Empty text gives false and not an empty pill, so callers can pass fields that may be blank, such
 * as `tz_note`. The text is translated here; callers hand over the plain words.
 */
const mdTag = (text: string, kind: "ok" | "warn" | "" = ""): Part =>
  !!text && statusPill(TONES[kind]!, t(text));

/** Labels with their values; those without a value are left out, and 0 is one. */
function mdKV(rows: readonly (readonly [label: string, value: Part])[]): Markup {
  const there = rows.filter(([, value]) => value !== "" && value != null && value !== false);
  // Strings go through `marked`; numbers and ready markup go in as they are, which is how the
  // runner's value in overviewCard can carry a pill.
  return html`<dl class="md-kv">${there.map(([label, value]) => html`<div><dt>${label}</dt><dd data-no-i18n>${typeof value === "string" ? marked(value) : value}</dd></div>`)}</dl>`;
}

/** What the engine says is its own; the panel's words in it are translated where they are put in. */
function mdItem(name: string, says: string | false, detail?: Part, pills?: Part): Markup {
  const row = { name, own: true, soft: !!says && html`<span data-no-i18n>${marked(says)}</span>`, pills };
  // The detail decides the kind of row: with one it unfolds, without one it is a plain line.
  // Callers that have pills but no detail pass undefined in its place.
  return detail ? foldRow(row, detail) : listRow(row);
}

/**
 * The count is given apart from the items because the two may differ: the events' heading counts
 * all of them while fewer rows are listed. Without items, false is passed on as the body in place
 * of an empty list.
 */
const mdSection = (title: string, count: Part, items: readonly Markup[], open = false): Markup =>
  unfolds(title, count, items.length > 0 && rowList(items), open);

const card = (title: Part, body: Part, beside?: Part): Markup =>
  section(title, html`<div class="card">${body}</div>`, { control: beside });

/**
 * This turns the order round and compares no times, so it gives newest first just for lists that
 * arrive oldest first. The copy matters: `reverse` works in place and would turn round the
 * snapshot's own array.
 */
const newestFirst = <One>(all: readonly One[]): One[] => [...all].reverse();
/**
 * Empty and false parts fall out before joining, so a missing field leaves no stray dot: "a", ""
 * and "b" give "a · b".
 */
const joined = (...parts: readonly (string | false)[]): string => parts.filter(Boolean).join(" · ");

function pageHTML(d: DebugSnapshot): Markup {
  // Returning here also leaves out the `md-asks` and `md-oae` blocks, which is what keeps
  // mInternalDebug from loading them.
  if (!d.engine_on) return html`<div class="empty">事项引擎未启用（当前引擎：${d.engine || "未知"}）</div>`;
  const fake =
    d.runner === "mock" &&
    html`<p class="md-alert">模拟数据：当前 runner 是 Mock，下面的事项、问题、成果都是模拟生成的，不是真实运行成果。</p>`;
  const purge = rowList(listRow({ name: "清理调试数据", icon: "gear", act: "#/internal-debug/purge" }));
  // The ids of the two empty blocks are the ones mInternalDebug looks up after drawing; renaming
  // one here without the other leaves its block blank. jevCard may give false, and then has no
  // card.
  return html`<p class="md-soft">只读 · 更新于 ${fmtDayHM(d.now)}</p>${fake}${purge}<div id="md-asks"></div>${card("OAE", html`<div id="md-oae"></div>`)}${overviewCard(d)}${guardCard(d)}${jevCard(d)}${listsHTML(d)}`;
}

const ASKS = "今日打扰主人";
/**
 * The failure is wrapped in a card with the same title as asksCard, so the owner can tell which
 * part of the page couldn't be read.
 */
const unreadAsks = (failure: unknown, again: Markup): Markup => card(ASKS, unread(failure, again));

function asksCard(asks: AsksDay): Markup {
  const { day, tz, tz_note, rounds, questions, repeats, important, consults } = asks;
  const rows = mdKV([
    ["打扰轮次", rounds],
    ["问题数", questions],
    ["重复催问", repeats],
    ["重要决策", important],
    ["主人主动咨询", consults],
    ["时区", tz],
  ]);
  // The repeats are mentioned from one upwards; at zero the part is false and `joined` drops it. A
  // category without a label goes by its code.
  const categories = asks.categories.map((one) =>
    mdItem(
      one.label || one.category,
      joined(t(`问题 ${one.questions}`), one.repeats > 0 && t(`重复 ${one.repeats}`)),
      undefined,
      mdTag(`${one.rounds} 轮`),
    ),
  );
  // An item that reports zero questions is shown as one. The ordinal of a repeat appears when
  // `repeat_n` is above zero, as in "重复 · 第 2 次"; otherwise the pill just says "重复".
  const items = asks.items.map((one) =>
    mdItem(
      one.category_label || one.category,
      joined(fmtDayHM(one.at), one.matter_title || one.matter_id),
      mdKV([
        ["问题 / 拍板项", one.title],
        ["原因", one.reason],
        ["问题数", one.questions || 1],
        ["通道", one.channels.join(" / ")],
      ]),
      [
        one.repeat && mdTag(one.repeat_n ? `重复 · 第 ${one.repeat_n} 次` : "重复", "warn"),
        one.matter_deleted && mdTag("已删除"),
      ],
    ),
  );
  const asked = asks.consult_items.map((one) => mdItem(one.title, fmtDayHM(one.at)));
  return card(
    ASKS,
    html`${rows}${mdSection("分类", asks.categories.length, categories, true)}${mdSection("明细", items.length, items)}${mdSection("主人主动咨询", asked.length, asked)}`,
    [mdTag(day), mdTag(tz_note, "warn")],
  );
}

function overviewCard(d: DebugSnapshot): Markup {
  // Counts over the matters of every kind, ideas included. listsHTML leaves ideas out, so the
  // totals in this card can be higher than the number in the heading of its list.
  const having = (status: string) => d.matters.filter((matter) => matter.status === status).length;
  // Starts from zero, so without matters the sums are 0 and their rows still appear.
  const sum = (of: (matter: EngineMatter) => number) =>
    d.matters.reduce((total, matter) => total + of(matter), 0);
  // A daily cap of zero is shown as "未设" and not as the number 0.
  return card(
    "概况",
    mdKV([
      ["引擎", d.engine],
      ["进行中 / 并发上限", `${having("running")} / ${d.max_parallel}`],
      ["排队", having("queued")],
      [
        "runner",
        html`${d.runner || t("无")} ${d.constrained ? mdTag("受约束", "ok") : mdTag("不可约束", "warn")}`,
      ],
      [
        "今日后台用量 / 保护上限（非缓存）",
        `${mdNum(d.auto_used)} / ${d.daily_cap ? mdNum(d.daily_cap) : t("未设")}`,
      ],
      ["每次运行预留（非缓存）", mdNum(d.reserve)],
      ["事项 / 后台运行次数", `${d.matters.length} / ${sum(({ sessions }) => sessions.length)}`],
      [
        "事项累计用量",
        mdTokPair(
          sum((one) => one.non_cached_tokens),
          sum((one) => one.tokens),
        ),
      ],
      ["本机被接管", t(d.frozen ? "是" : "否")],
    ]),
  );
}

function guardCard({ guard }: DebugSnapshot): Markup {
  const { block, plan, running_usage, caps, gate, overshoots } = guard;
  // Without a block this is null or undefined, not an empty string, and the `??` in the first row
  // turns it into "无". A block restored from an old record says so until it is confirmed.
  const since =
    block &&
    `${block.cause} ${t(`· 自 ${fmtDayHM(block.since)}`)}${block.confirmed ? "" : t("（按旧记录恢复，待确认）")}`;
  // Without a block, its next trial and raw error are nullish and mdKV drops their rows. A missing
  // `running_usage` means it couldn't be had, whereas 0 is shown as a real figure. The peak is
  // replaced by words when nothing was measured, but the reserve is shown either way. A cap of
  // kind "day" with 12,000 used of 500,000 reads "day 12.0K / 500.0K".
  return card(
    "后台阻塞与用量保护",
    mdKV([
      ["阻塞", since ?? t("无")],
      ["下一次确认", block && fmtDayHM(block.next_trial)],
      ["错误原文摘要", block?.raw],
      [
        "预留口径",
        plan.strict
          ? t(`从严：只放一个、预留取剩余额度（${plan.strict_why}）`)
          : t("最近会话最大用量 ×（在跑数+1）"),
      ],
      [
        "该 runner 最近最大用量 / 预留",
        `${plan.measured ? mdNum(plan.peak) : t("无测量值")} / ${mdNum(plan.reserve)}`,
      ],
      ["在跑会话累计用量", running_usage == null ? t("拿不到") : mdNum(running_usage)],
      ["各道上限", caps.map(({ kind, used, cap }) => `${kind} ${mdNum(used)} / ${mdNum(cap)}`).join("；")],
      ["派发闸此刻", gate || t("放行")],
      ["结束时已超上限", t(`${overshoots.length} 次`)],
      ["因上限中止", t("无（拿不到运行中用量）")],
    ]),
    block ? mdTag("暂停", "warn") : mdTag("无阻塞", "ok"),
  );
}

/**
 * A state missing from this table is shown by its raw code, so a new one from the daemon stays
 * visible before it has a word here.
 */
const JEV_STATES: Readonly<Record<string, string>> = {
  ready: "可用",
  unknown: "未调用过 / 待确认",
  error: "最近一次调用失败",
  not_configured: "服务端未配置",
  not_admitted: "本设备未被准入",
  dev_blocked: "开发构建被服务端拦下",
  daily_limit: "今日次数已用完",
  upstream_down: "上游拒绝服务端（暂停中）",
  off: "已关闭",
};

function jevCard({ jev }: DebugSnapshot): Markup | false {
  if (!jev) return false;
  const { proxy, today, thresholds, retries, recent_calls } = jev;
  // Empty strings fall through as well: the engine's own state comes first, then what the proxy
  // reported, then "unknown". The pill at the card's end takes its tone from this same value.
  const state = jev.state || proxy.server || "unknown";
  const word = t(JEV_STATES[state] ?? state);
  // Without a text the result is false and the row goes, whatever the time says.
  const at = (text: string, time: string) => !!text && `${text}（${fmtDayHM(time)}）`;
  const { relate_deliver_at, verify_pass_at, verify_reject_at, verify_rule } = thresholds;
  // Anything neither pending nor done counts as handed on, so a new status would appear under
  // "已转交" until it gets a branch of its own.
  const tried = newestFirst(retries).map((one) =>
    mdItem(
      joined(one.kind, one.ref),
      one.reason || one.outcome,
      mdKV([
        ["已调用次数", one.attempts],
        ["下次重试", fmtDayHM(one.next_at)],
        ["结论", one.outcome],
        ["登记", fmtDayHM(one.created_at)],
        ["更新", fmtDayHM(one.updated_at)],
      ]),
      one.status === "pending" ? mdTag("待重试", "warn") : mdTag(one.status === "done" ? "已了结" : "已转交"),
    ),
  );
  // A call without a measured duration or an error just has a shorter line, since mdDur gives an
  // empty string for 0 and `joined` skips it.
  const calls = newestFirst(recent_calls).map((one) =>
    mdItem(
      joined(one.point, one.ref),
      joined(fmtDayHM(one.at), mdDur(one.elapsed_ms), one.error),
      undefined,
      one.ok ? mdTag("成功", "ok") : mdTag(one.kind || "失败", "warn"),
    ),
  );
  const { input_tokens, output_tokens } = today;
  // The row of thresholds depends on `relate_deliver_at` alone; the test is against null, so a
  // threshold of 0 still shows. Used tokens appear once input and output together exceed zero. In
  // the pill "ready" is good, "unknown" neutral and every other state a warning, those without a
  // word in JEV_STATES included.
  return card(
    "JEV 判断",
    html`${mdKV([
      ["不可用原因", !jev.usable && jev.unusable_why],
      ["状态", proxy.checked_at ? `${word}（${fmtDayHM(proxy.checked_at)}）` : word],
      ["状态说明", jev.state_zh],
      ["服务端代理", proxy.proxy],
      ["本机身份指纹", jev.fingerprint],
      ["密钥位置", jev.key_location],
      ["今日调用", t(`${today.calls} 次（成功 ${today.ok} · 失败 ${today.failed}）`)],
      ["今日耗时", mdDur(today.elapsed_ms)],
      [
        "今日用量",
        input_tokens + output_tokens > 0 && t(`入 ${mdNum(input_tokens)} · 出 ${mdNum(output_tokens)}`),
      ],
      ["待重试", retries.filter(({ status }) => status === "pending").length],
      ["最近成功", fmtDayHM(jev.last_ok_at)],
      ["最近错误", at(jev.last_error, jev.last_error_at)],
      ["最近跳过", at(jev.last_skip, jev.last_skip_at)],
      [
        "关联投递线 / 验收通过线 / 拒绝线",
        relate_deliver_at != null && `≥ ${relate_deliver_at} / ≥ ${verify_pass_at} / ≤ ${verify_reject_at}`,
      ],
      ["语义验收规则", verify_rule],
    ])}${tried.length > 0 && mdSection("重试记录", tried.length, tried)}${calls.length > 0 && mdSection("最近调用", calls.length, calls)}`,
    mdTag(word, state === "ready" ? "ok" : state === "unknown" ? "" : "warn"),
  );
}

/**
 * Limits the rows drawn, not the number in the heading. With 200 events the last 80 are listed,
 * from index 199 down to 120, under a heading that says 200.
 */
const MOST_EVENTS = 80;

function listsHTML(d: DebugSnapshot): Markup {
  // `filter` makes a new array, so the in-place sort leaves the snapshot's order alone. The times
  // are compared as text, which matches their order in time as long as they share one format and
  // zone.
  const matters = d.matters
    .filter(({ kind }) => kind !== "idea")
    .sort((a, b) => b.updated_at.localeCompare(a.updated_at));
  const questions = newestFirst(d.questions).map((one) =>
    mdItem(
      one.title,
      joined(one.id, one.matter_id, [one.kind, one.role].filter(Boolean).join(" / ")),
      mdKV([
        ["答复", one.answer],
        ["作答方式", one.answer_how],
        ["选项", one.options.join(" / ")],
        ["过期", fmtDayHM(one.expires_at)],
        ["备注", one.note],
      ]),
      mdTag(one.status, ["open", "clarifying"].includes(one.status) ? "warn" : ""),
    ),
  );
  // An event may have no route yet; `?.` then gives undefined and mdKV leaves those rows out. Each
  // delivery is one line, for instance "m1（唤醒）：reason", and without deliveries the joined text is
  // empty and the row goes too.
  const events = newestFirst(d.events.slice(-MOST_EVENTS)).map((one) =>
    mdItem(
      one.summary || one.id,
      joined(one.id, one.source, fmtDayHM(one.ts), one.status),
      mdKV([
        ["命中规则", one.route?.rule],
        ["结论", one.route?.conclusion],
        ["依据原则", one.route?.principles.join("；")],
        ["JEV", one.route?.jev],
        [
          "投递",
          one.deliveries
            .map(
              ({ matter_id, wake, reason }) =>
                `${matter_id}${wake ? t("（唤醒）") : ""}${reason && `：${reason}`}`,
            )
            .join("\n"),
        ],
      ]),
    ),
  );
  const patches = newestFirst(d.wiki_patches).map((one) =>
    mdItem(
      one.path,
      joined(one.id, fmtDayHM(one.ts), one.matter_id),
      mdKV([
        ["原因", one.reason],
        ["来源", one.sources.join("；")],
      ]),
      mdTag(one.state, one.state === "rejected" ? "warn" : one.state === "committed" ? "ok" : ""),
    ),
  );
  // Unlike the questions, events, patches and memory around them, the commitments keep the order
  // in which they arrive.
  const commitments = d.commitments.map((one) =>
    mdItem(
      one.what,
      joined(one.id, t(`对 ${one.to}`), t(`${fmtDayHM(one.due)} 到期`), one.status),
      mdKV([["来源", one.source]]),
    ),
  );
  const memory = newestFirst(d.memory).map((one) =>
    mdItem(one.text, joined(one.id, one.type, one.owner_said && t("主人说的")), mdKV([["来源", one.source]])),
  );
  // The duties and the matters start unfolded; the other sections pass no `open` and start closed.
  return html`${mdSection(
    "能力缺口（如实上报）",
    d.gaps.length,
    d.gaps.map((gap) => mdItem(gap, false)),
  )}${mdSection("内置后台职责", d.duties.length, d.duties.map(dutyHTML), true)}${mdSection("事项", matters.length, matters.map(matterHTML), true)}${mdSection("问题", questions.length, questions)}${mdSection("变化登记与路由", d.events.length, events)}${mdSection("Wiki 补丁日志", patches.length, patches)}${mdSection("承诺", commitments.length, commitments)}${mdSection("共同记忆（最近 100 条）", memory.length, memory)}`;
}

/**
 * An outcome that isn't listed looks up as undefined, which makes mdTag fall back to its neutral
 * look.
 */
const DUTY_LOOKS: Readonly<Record<string, "ok" | "warn">> = { fired: "ok", disabled: "warn" };

function dutyHTML(duty: Duty): Markup {
  const { name, title, last_outcome, skips, notice, summary, manual_run } = duty;
  // A duty without a last outcome reads "未运行". Skips are added from one upwards, so three of them
  // append " ×3".
  const outcome = `${t(outcomeWord(last_outcome) || "未运行")}${skips > 0 ? ` ×${skips}` : ""}`;
  const since = sinceField(duty);
  // A non-cached count of 0 beside a positive total is passed as null, not as a measured zero. The
  // button takes along the time of the last run by hand, or an empty string if there was none,
  // which mDebugRunDuty hands to `runByHand`.
  const detail = html`${mdKV([
    ["触发方式", duty.trigger],
    ["上次检查", fmtDayHM(duty.last_check)],
    ["上次触发", fmtDayHM(duty.last_fired)],
    ["下次", fmtDayHM(duty.next_due)],
    ["是否通知主人", notice],
    ["产出", summary],
    ["对应事项", duty.matter_id],
    ["用量", duty.tokens > 0 && mdTokPair(duty.non_cached_tokens || null, duty.tokens)],
    ["错误", duty.error],
    ["依据原则", duty.principles.join("；")],
  ])}${manual_run && lastRunHTML(manual_run)}${since && html`<p class="md-since">上次看到 ${since}</p>`}${btn("立即跑一次", on.mDebugRunDuty(name, title, manual_run?.at ?? ""))}`;
  // The folded row has room for one reason: why it was skipped goes before the notice, and that
  // before the summary. All three empty leaves just the title and the pill.
  return mdItem(
    title,
    duty.skip_reason || notice || summary,
    detail,
    mdTag(outcome, DUTY_LOOKS[last_outcome]),
  );
}

const lastRunHTML = (run: DutyRun): Markup =>
  html`<h3>上次立即跑</h3>${mdKV([
    ["时间", fmtDayHM(run.at)],
    ["起点", fmtDayHM(run.since)],
    ["结论", t(outcomeWord(run.outcome))],
    ["原因", run.reason],
    ["重新登记", run.reregistered > 0 && t(`${run.reregistered} 条（${run.batch}）`)],
    ["没登记成", run.reregister_note],
    ["生成的维护事项", run.matter_ids.join("，")],
    ["预算闸", run.budget],
  ])}`;

async function mDebugRunDuty(duty: string, title: string, lastAt: string): Promise<void> {
  // Taken before the wait. A run by hand can outlast the owner's stay on this page, and reopening
  // it afterwards would pull them back from wherever they went; the toast appears regardless.
  const alive = viewGuard();
  const run = await runByHand(duty, lastAt);
  // What didn't run stays as it was set up.
  if (!run) return;
  const { outcome, reason, reregistered, matter_ids } = run;
  const more = reregistered > 0 ? `；${t(`重新登记 ${reregistered} 条`)}` : "";
  const made = matter_ids.length > 0 ? `（${matter_ids.join("，")}）` : "";
  // The optional parts bring their own punctuation, so the sentence stays whole without them. With
  // three registered again and two matters made it ends in "；重新登记 3 条（m1，m2）".
  toast(marked(`「${title || duty}」${t(outcomeWord(outcome))}：${reason}${more}${made}`));
  if (alive()) await mInternalDebug();
}

/**
 * The waiting states come in two spellings, and both need their entry: matterHTML shows a status
 * it can't find here as its raw code.
 */
const MD_STATUS: Readonly<Record<string, string>> = {
  queued: "排队",
  running: "进行中",
  waiting_info: "等你回答",
  wait_info: "等你回答",
  waiting_auth: "等你拍板",
  wait_auth: "等你拍板",
  waiting_external: "等外部",
  wait_external: "等外部",
  done: "完成",
  failed: "没办成",
  cancelled: "不办了",
  candidate: "候选",
};

/** Part of the usage can't be worked back; then it is at least this much. */
function usageOf({ non_cached_unknown, non_cached_tokens, tokens }: EngineMatter): string {
  if (!non_cached_unknown) return mdTokPair(non_cached_tokens, tokens);
  // With 12,000 known of 50,000 in total, the first half is "≥12.0K". A known part of zero would
  // say nothing as a lower bound, so null is passed instead.
  return mdTokPair(non_cached_tokens > 0 ? `≥${mdNum(non_cached_tokens)}` : null, tokens);
}

function matterHTML(matter: EngineMatter): Markup {
  const { id, title, status, kind } = matter;
  // The same name heads the row and goes to the delete dialog, so a matter without a title is
  // still identified there by its id.
  const name = title || id;
  const lines = (all: readonly string[]) => all.join("\n");
  // Waits, actions and evidence each become one text with a line per entry, and an empty list
  // gives an empty text that mdKV drops. A wait reads, for instance, "w1 reply（门槛） 未满足：note". A
  // duration of 0 is written as 0, so that the slash after the usage has something on its right.
  const detail = html`${mdKV([
    ["目标", matter.goal],
    ["验收条件", matter.acceptance.join("；")],
    ["由来", matter.anchor],
    ["做到哪", matter.checkpoint],
    ["下一步", matter.next],
    ["结果", matter.result],
    ["依赖", matter.deps.join("；")],
    [
      "等待条件",
      lines(
        matter.waits.map(
          (one) =>
            `${one.id} ${one.kind}${one.gate ? t("（门槛）") : ""}${one.required ? "" : t("（非必需）")} ${t(one.satisfied ? "已满足" : "未满足")}${one.note && `：${one.note}`}`,
        ),
      ),
    ],
    [
      "对外动作",
      lines(
        matter.actions.map(
          (one) =>
            `${one.id} ${one.kind} ${one.status}：${one.summary}${one.last_error && `（${one.last_error}）`}`,
        ),
      ),
    ],
    [
      "证据",
      lines(
        matter.evidence.map(
          (one) =>
            `${t(one.verified ? "已核验" : "未核验")} ${one.ref} ${one.text}${one.check && `（${one.check}）`}`,
        ),
      ),
    ],
    ["累计用量 / 耗时", `${usageOf(matter)} / ${mdDur(matter.duration_ms) || 0}`],
  ])}${matter.sessions.length > 0 && html`<h3>后台运行</h3>${newestFirst(matter.sessions).map(runHTML)}`}${btn("删除这件事", on.mDebugDeleteMatter(id, name), "danger")}`;
  const look = status === "failed" ? "warn" : status === "done" ? "ok" : "";
  return mdItem(name, joined(id, fmtDayHM(matter.updated_at), matter.queue_reason, matter.error), detail, [
    mdTag(MD_STATUS[status] ?? status, look),
    kind === "maintenance" && mdTag("维护"),
  ]);
}

function runHTML(run: Run): Markup {
  // A recorded 0 is kept by `??`. When the field is missing, a run that used tokens gets null,
  // since its share isn't known, while a run with no tokens at all must have 0.
  const usage = mdTokPair(run.non_cached_tokens ?? (run.tokens > 0 ? null : 0), run.tokens);
  return html`<div class="md-run"><p><span data-no-i18n>${run.id} · ${run.runner}</span> ${run.unconstrained ? mdTag("不可约束", "warn") : mdTag("受约束", "ok")}</p>
    <p class="md-soft" data-no-i18n>${joined(fmtDayHM(run.started), mdDur(run.duration_ms), usage)}</p>${!!run.what && html`<p data-no-i18n>${run.what}</p>`}${!!run.error && html`<p class="err" data-no-i18n>${run.error}</p>`}
    ${btn("看全过程", traces.matterTrace(run.id, "matter"), "quiet")}</div>`;
}

const MD_DEL_WILL =
  "会删掉：这件事的记录、工作目录和成果文件、它的问题、它还没拍板的待确认动作（撤下，不再执行）；正在办的会先停下。";
/**
 * Together with MD_DEL_WILL this is what the owner agrees to in the dialog, so both have to be
 * changed along with what deleting really does.
 */
const MD_DEL_KEEP =
  "不会删：Wiki、共同记忆和聊天历史——聊天里它以前的卡片保留为历史，显示「这件事已删除」。删除后不可恢复。";

/**
 * Kept at module level because the textarea's handler is called by name from the markup and shares
 * no local variable with mDebugDeleteMatter, which picks the text up once the dialog has been
 * confirmed.
 */
let _mdDelReason = "";
const mdReason = (text: string): void => {
  _mdDelReason = text;
};

async function mDebugDeleteMatter(id: string, title: string): Promise<void> {
  // Clears what was typed for an earlier matter, even if that dialog was cancelled; otherwise it
  // would be sent as the reason for this one.
  _mdDelReason = "";
  const placeholder = "删除原因（记进内部审计；可以不填）";
  const question = html`<p>${MD_DEL_WILL}</p><p>${MD_DEL_KEEP}</p><textarea class="inp" rows="2" placeholder="${placeholder}" aria-label="${placeholder}" oninput="${on.mdReason(theValue)}"></textarea>`;
  if (!(await mConfirm(t("删除「{name}」？", { name: title }), question, { danger: true, okText: "删除" })))
    return;
  // Taken after the dialog, so it covers just the deletion itself. The page is then read again
  // whether or not that succeeded, provided the owner is still on it.
  const alive = viewGuard();
  if (await deleteMatter(id, _mdDelReason)) toast(t("已删除「{name}」", { name: title }));
  if (alive()) await mInternalDebug();
}

/**
 * The functions above use `on` although it is defined last. That works because they read it when
 * they are called, after the module has run; using it at the top level further up would throw. A
 * new handler has to be listed here to be reachable from the markup.
 */
const on = expose({ mInternalDebug, mDebugRunDuty, mDebugDeleteMatter, mdReason });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
