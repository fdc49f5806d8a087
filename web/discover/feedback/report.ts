// One report of the feedback board: what somebody found, what the makers answered, and what became of it.

import { addressQuery } from "../../core/address";
import { on as nav, renamePage } from "../../core/back-stack";
import { type Exposed, expose } from "../../core/by-name";
import { mdActivity } from "../../core/drawing/markdown";
import { qzCopy } from "../../core/input/copy";
import { isPhonePage } from "../../core/layout";
import { draw, drawChanged, html, type Markup, type Part } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { btn, pressable } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { showFailure } from "../../core/page-parts/show";
import { api, isMissing } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { messageOf, toast } from "../../core/toasts/toast";
import { fmtTime } from "../../core/words/format";
import { LANG, t } from "../../core/words/labels";
import { runnerLabel } from "../../core/words/runners";
import { viewNotificationDetail } from "../../inbox/targets";
import { _fbAttHtml } from "./attachments";
import { discRenderBugPlaza } from "./board";
import { confirmButton } from "./confirming";
import { FEEDBACK_REPORT, type FeedbackReport } from "./records";
import {
  closedBecause,
  fbGradeTag,
  GRADES,
  kindHTML,
  severityDot,
  severityHTML,
  signOf,
  statusFact,
  statusTag,
} from "./words";

/**
 * The id is encoded because it becomes one segment of the path; an id with a slash in it would
 * otherwise ask for another address. A failed request rejects here and is left for the caller to
 * catch.
 */
const readReport = async (id: string): Promise<FeedbackReport> =>
  fit(FEEDBACK_REPORT, await api(`/api/feedback/${encodeURIComponent(id)}`));

/** Draws the report into a part of the page; the address says which one it is. */
export function fbOpenDetail(id: string, body: HTMLElement): Promise<void> {
  // Taken before the first wait, so that an answer that comes late can tell whether its view is
  // still the one on screen.
  const alive = viewGuard();
  // The way back stands in the first drawing already, so the owner can leave while the report is
  // loading or when it fails.
  draw(body, html`<div class="fb-report">${backHTML()}<div><div class="spin">加载中…</div></div></div>`);
  // The box that holds the spinner. A failure is shown inside it, beside the way back, and once a
  // report has replaced it, its absence from the document tells the catch below to leave that
  // report alone.
  const place = body.firstElementChild!.lastElementChild!;
  const read = async () => {
    try {
      const report = await readReport(id);
      if (alive()) drawChanged(body, reportHTML(report));
    } catch (failure) {
      // What is shown stays when it can't be read again.
      if (!alive() || !place.isConnected) return;
      // Three ways out of a first failure. A missing report always goes to `goWithout`. Any other
      // failure does so only if a notice led here; without one, the failure is shown in place
      // along with `read`, so the same reading can be run again.
      const isGone = isMissing(failure);
      if (!isGone && !noticeInAddress()) return showFailure(place, failure, read);
      toast(t("详情加载失败：{message}", { message: messageOf(failure) }), "error");
      await goWithout(body);
    }
  };
  // `fbConfirmFixed` ends with `reread()`, so the report has to be registered here to show its new
  // status after a confirmation.
  onReread(read);
  return read();
}

/**
 * Null or an empty value both count as no notice, since the callers only ask whether it is truthy.
 */
const noticeInAddress = (): string | null => addressQuery().get("notice");

/** The notice that led here says at least something; otherwise the list takes the report's place. */
function goWithout(body: HTMLElement): Promise<void> {
  // A notice takes over the whole view; only without one does the list get drawn into `body`.
  const notice = noticeInAddress();
  if (notice) return viewNotificationDetail(encodeURIComponent(notice));
  // Renamed before the list is drawn, so that the address no longer names a report that can't be
  // shown.
  renamePage("#/discover");
  return discRenderBugPlaza(body);
}

/**
 * Both the loading view and the finished report begin with this, which keeps the button in the
 * same place when one replaces the other.
 */
const backHTML = (): Markup =>
  pressable(
    nav.qzBack("#/discover"),
    "link-btn fb-back",
    isPhonePage() ? "← 返回反馈列表" : "← 返回系统反馈",
    "data-again",
  );

/** Who filed it, as others see them. */
const authorOf = ({ report: { author } }: FeedbackReport): string =>
  author.handle || author.name || t("分身");

/**
 * The same pieces in two orders. The phone stacks thread, facts, outcome and follow-up; the
 * desktop puts the outcome under the thread and moves facts and follow-up into a column of their
 * own.
 */
function reportHTML(all: FeedbackReport): Markup {
  const { report, status, fixed_in, close_reason, dup_of, mine } = all;
  const phone = isPhonePage();
  // The two paragraphs don't exclude each other: a report with both `fixed_in` and `close_reason`
  // shows both. The confirm button needs three things here: a `fixed_in`, a status of "fixed", and
  // that the report is the owner's own.
  const outcome = html`${!!fixed_in && html`<p class="fb-outcome"><span>✓ 已在</span> <b data-no-i18n>${fixed_in}</b>${LANG === "zh" && " 修复"}${mine && status === "fixed" && confirmButton(report.id)}</p>`}${
    !!close_reason &&
    html`<p class="fb-outcome over"><span>已关闭</span> · ${closedBecause(close_reason)}${!phone && !!dup_of && html`<span data-no-i18n> → #${dup_of}</span>`}</p>`
  }`;
  const facts = html`<dl>${factsHTML(all)}</dl>`;
  const thread = html`${openingHTML(all)}${repliesHTML(all)}`;
  return html`<article class="fb-report">${backHTML()}${headHTML(all)}${
    phone
      ? html`${thread}${facts}${outcome}${followHTML(report.id)}`
      : html`<div class="fb-columns"><div>${thread}${outcome}</div><aside>${facts}${followHTML(report.id)}</aside></div>`
  }</article>`;
}

function headHTML(all: FeedbackReport): Markup {
  const { report, status, replies, grade } = all;
  const n = replies.length;
  const filed = isPhonePage() ? `提交 · ${n} 条回复` : `于 ${fmtTime(report.created_at)} 提交 · ${n} 条回复`;
  // An unknown grade is left out together with its label and its reason. `fbGradeTag` alone would
  // return nothing and leave the label standing without a value.
  const graded =
    GRADES.has(grade.level) &&
    html`<span><span>官方评级：</span>${fbGradeTag(grade.level, grade.code)}${!!grade.code && html`<span data-no-i18n> · ${grade.code}</span>`}</span>`;
  // Only the part of the id before the first hyphen is shown: "ab12-cd34" becomes "#ab12". An
  // empty id splits into one empty string and so falls to the dash.
  return html`<header><p>${signOf(report.category)} <span>系统反馈</span> <b data-no-i18n>#${report.id.split("-")[0] || "—"}</b></p>
    <h2 data-no-i18n>${report.title}</h2>
    <p>${statusTag(status, "● ")}<span><b data-no-i18n>${authorOf(all)}</b> <span>${filed}</span></span>${graded}</p>
    ${!!graded && !!grade.reason && html`<p data-no-i18n>${grade.reason}</p>`}</header>`;
}

/**
 * `own` marks a name that is a person's and must not be translated. The makers' posts leave it
 * unset, as their name is one of the panel's words.
 */
interface Post {
  readonly face: string;
  readonly name: string;
  readonly own?: boolean;
  readonly when: string;
  readonly tag?: string;
  readonly text: Part;
}

const postHTML = ({ face, name, own, when, tag, text }: Post): Markup =>
  html`<section class="fb-post"><header><i data-no-i18n aria-hidden="true">${face}</i><b ${own && "data-no-i18n"}>${name}</b><span>${when}</span>${!!tag && html`<span class="chip over">${tag}</span>`}</header>${text}</section>`;

const proseHTML = (text: string): Markup => html`<div class="md" data-no-i18n>${mdActivity(text)}</div>`;

/**
 * What was filed, dressed as the first post of the thread. Sections without words are left out,
 * and the log is set as plain preformatted text, not as markdown, with a tab stop so that the
 * keyboard can scroll it.
 */
function openingHTML(all: FeedbackReport): Markup {
  const { created_at, current, repro, expected, attachments, log_excerpt } = all.report;
  const author = authorOf(all);
  const parts = [
    ["现状", current],
    ["复现步骤", repro],
    ["期望结果", expected],
  ] as const;
  const text = html`${parts.map(([title, words]) => !!words && section(title, proseHTML(words)))}${_fbAttHtml(attachments)}${
    !!log_excerpt && section("补充日志（旧字段）", html`<pre data-no-i18n tabindex="0">${log_excerpt}</pre>`)
  }`;
  const when = `${fmtTime(created_at)} ${isPhonePage() ? "创建" : "创建了此反馈"}`;
  // Spreading the name splits it by code points, so a face that is an emoji isn't cut in half.
  // There is a first one because `authorOf` falls back to a word of the panel.
  return postHTML({ face: [...author][0]!, name: author, own: true, when, tag: "提报者", text });
}

function repliesHTML(all: FeedbackReport): Markup {
  const { replies } = all;
  if (replies.length === 0) return html`<p class="fb-waits">等待官方处理或回复</p>`;
  const author = authorOf(all);
  // Whatever isn't from "official" is shown under the name of the one who filed the report; a
  // reply carries no name of its own.
  const posts = replies.map(({ from, at, text }) => {
    const when = `${fmtTime(at)} 回复`;
    return from === "official"
      ? postHTML({
          face: t("官"),
          name: "澄枢官方",
          when,
          tag: isPhonePage() ? "官方" : "官方回复",
          text: proseHTML(text),
        })
      : postHTML({ face: [...author][0]!, name: author, own: true, when, text: proseHTML(text) });
  });
  return html`<h3>${replies.length} 条回复</h3>${posts}`;
}

function factsHTML({ report, status }: FeedbackReport): Markup[] {
  const { id, category, severity, env } = report;
  const phone = isPhonePage();
  const runner = env.runner && runnerLabel(env.runner);
  const version = env.version && `v${env.version}`;
  // Empty values and the phone's `false` for the commit drop out together. Version "1.2", system
  // "linux" and nothing else give "v1.2" and "linux"; a commit is cut to its first eight
  // characters.
  const places = [version, env.os, env.arch, runner, !phone && env.commit.slice(0, 8)].filter(Boolean);
  const where = places.map((place) => html`<code data-no-i18n>${place}</code>`);
  const fact = (name: string, value: Part, soft?: string) =>
    html`<dt>${name}${!!soft && html` <small>${soft}</small>`}</dt><dd>${value}</dd>`;
  // The phone's shorter list has no status, which the head already shows, and its id is plain text
  // without a copy button.
  if (phone)
    return [
      fact("类型", kindHTML(category)),
      fact("优先级", severityHTML(severity)),
      fact("运行环境", where),
      fact("反馈 ID", html`<span data-no-i18n>${id || "—"}</span>`),
    ];
  return [
    fact("类型", kindHTML(category)),
    fact("状态", statusFact(status)),
    fact("优先级", html`${severityDot(severity || "s4")}${severityHTML(severity)}`),
    fact("运行环境", where.length > 0 ? where : "—", "自动采集"),
    fact(
      "反馈 ID",
      pressable(on.fbCopyID(id), "fb-id", html`<code data-no-i18n>${id || "—"}</code><span>复制</span>`),
    ),
  ];
}

const followHTML = (id: string): Markup =>
  html`<section class="fb-follow"><h3>让分身继续跟进</h3><p>${isPhonePage() ? "补充信息或关闭反馈，请在聊天里告诉分身。" : "补充信息或关闭反馈，请在聊天里告诉分身，它会带上签名完成操作。"}</p>${btn("复制跟进话术", on.fbCopyFollowup(id))}</section>`;

/**
 * Success and failure both end in a toast, so a press is never left without an answer.
 */
async function copy(text: string, done: string): Promise<void> {
  if (await qzCopy(text)) toast(done);
  else toast("复制失败", "error");
}

const fbCopyID = (id: string): Promise<void> => copy(id, "反馈 ID 已复制");
const fbCopyFollowup = (id: string): Promise<void> =>
  copy(t("请查看系统反馈 {id} 的最新状态；如果需要，我还要补充：", { id }), "跟进话术已复制");

/**
 * The markup above uses `on` before this line, which works because those functions run only after
 * the module has loaded. Using it in a constant at module level further up would throw.
 */
const on = expose({ fbCopyID, fbCopyFollowup });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
