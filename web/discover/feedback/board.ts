// The feedback board: what owners' Vozuds have reported to the makers of the panel, and what became of it. The owner
// looks; reporting is the Vozud's work.

import { latest } from "../../core/asking";
import { type Exposed, expose, theValue } from "../../core/by-name";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { qzCopy } from "../../core/input/copy";
import { followTyping } from "../../core/input/typing";
import { isPhonePage } from "../../core/layout";
import { draw, drawChanged, html, type Markup } from "../../core/markup";
import { onReread } from "../../core/page";
import { btn, iconBtn, pressable } from "../../core/page-parts/buttons";
import { type Choice, choiceChips, searchField, toolbar, wordChoice } from "../../core/page-parts/pages";
import { listRow, pageSteps, rowList } from "../../core/page-parts/pieces";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { fmtTime } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { fbWaitLine } from "./confirming";
import {
  ALL,
  board,
  candidates,
  countUnder,
  isLastDays,
  isMine,
  lastDays,
  timeFor,
  UNGRADED,
  wanted,
} from "./filters";
import { FEEDBACK_LIST, type FeedbackEntry, reportAddress } from "./records";
import { closedBecause, fbGradeTag, GRADES, KINDS, kindHTML, severityDot, statusTag } from "./words";

/**
 * How many reports one request asks for. Type, status, grade, dates and pages then work on what
 * came back, without asking again.
 */
const MOST = 500;
const PAGE_SIZE = 10;
const SEARCH_AFTER_MS = 300;
/**
 * This text is also the key under which `t` looks for its English, so a change of wording here
 * needs the same change in the dictionary.
 */
const TALK =
  "我想提交一条系统反馈。类型可选：BUG、需求、性能优化、体验优化、文档、其他建议。内容是：（请描述现状和期望）。请帮我整理、查重、脱敏后提交给官方。";

/**
 * The ids go to the daemon as the `sort` parameter, and "updated" also decides whether a row says
 * 更新于 or 创建于.
 */
const SORTS: readonly Choice[] = [
  { id: "created", label: "最新创建" },
  { id: "updated", label: "最近更新" },
];
const STATUSES: readonly Choice[] = [
  { id: ALL, label: "全部" },
  { id: "open", label: "待处理" },
  { id: "doing", label: "处理中" },
  { id: "fixed", label: "已修复" },
  { id: "archived", label: "已归档" },
];
const PRESETS: readonly (readonly [days: number, label: string])[] = [
  [1, "今天"],
  [7, "近7天"],
  [30, "近30天"],
];

const byId = (id: string) => document.getElementById(id);

/** Draws the board into a part of the page and reads it. */
export function discRenderBugPlaza(body: HTMLElement): Promise<void> {
  // The frame must be there first, since everything after it finds its places by id. The first
  // `drawBoard` shows the chips before the reply comes; the spinner stays as long as no reports
  // are known.
  draw(
    body,
    html`<div class="fb-board">${guideHTML()}${toolsHTML()}<div id="fb-types"></div><div id="fb-chips"></div><p id="fb-count" role="status"></p><div id="fb-list"><div class="spin">加载中…</div></div></div>`,
  );
  followTyping("fb-q", fbSearchInput);
  drawBoard();
  onReread(readBoard);
  return readBoard();
}

function guideHTML(): Markup {
  const talk = btn("去跟分身说", on.fbGoChat());
  if (isPhonePage())
    return html`<aside class="fb-guide"><p><b>🤖 反馈由你的分身提报</b><span>跟分身说一句，它整理成结构化报告直接提交。</span></p>${talk}</aside>`;
  return html`<aside class="fb-guide"><span>🤖</span><p><b>反馈由你的分身提报</b><span>遇到问题跟分身说一句，它会整理成结构化报告（严格字段 + 自动脱敏）直接提交，进度在这里跟踪。</span></p>${talk}${btn("复制话术", on.fbCopyTalk(), "quiet")}</aside>`;
}

/**
 * Drawn once with the frame and left alone by `drawBoard`, so the search field keeps its text and
 * cursor while results change.
 */
function toolsHTML(): Markup {
  const phone = isPhonePage();
  // On the phone no caption stands beside the choice, so the entry for all grades has to say
  // itself what it is about.
  const grades: Choice[] = [
    { id: ALL, label: phone ? "全部评级" : "全部" },
    ...[...GRADES].map(([id, label]) => ({ id, label })),
    { id: UNGRADED, label: "未评级" },
  ];
  const sort = wordChoice("反馈排序", "sort", board.sort, SORTS, on.fbSetSort(theValue));
  const grade = wordChoice("评级筛选", "flag", board.grade, grades, on.fbSetGrade(theValue));
  if (phone)
    return toolbar(searchField("fb-q", "🔍 搜反馈：标题 / 现状 / 提报人…", board.keyword), sort, grade);
  return toolbar(
    searchField("fb-q", "🔍 搜反馈：标题 / 现状 / 复现 / 提报人…", board.keyword),
    html`<span class="fb-choice"><span>排序</span>${sort}</span>`,
    html`<span class="fb-choice"><span>评级</span>${grade}</span>`,
  );
}

const ask = latest();
/** The question that the reports on the board answer. */
let answered = "";

/**
 * Only the sort and the keyword are put to the daemon. The question is remembered as a string,
 * such as "limit=500&sort=created", to tell later whether the reports shown still answer it.
 */
async function readBoard(): Promise<void> {
  const isLatest = ask();
  const query = new URLSearchParams({ limit: String(MOST), sort: board.sort });
  if (board.keyword) query.set("kw", board.keyword);
  const question = String(query);
  try {
    const reply = await api(`/api/feedback?${question}`);
    // A slow reply to "bu" must not replace the one to "bug" that was asked for after it.
    if (!isLatest()) return;
    const { entries, mine_fp: mineFP, offline } = fit(FEEDBACK_LIST, reply);
    Object.assign(board, { entries, mineFP, offline });
    answered = question;
    drawBoard();
  } catch (failure) {
    // When rereading the same question fails, the reports already shown still answer it, so they
    // stay and the failure isn't mentioned.
    if (!isLatest() || question === answered) return;
    // What is shown answers another question.
    Object.assign(board, { entries: undefined, offline: false });
    // No question is ever empty, so the next failure is shown as well.
    answered = "";
    drawBoard();
    // `drawBoard` leaves the list alone while `entries` is undefined, so the failure put here
    // isn't drawn over. The list is missing if the owner has gone to another page meanwhile.
    const list = byId("fb-list");
    if (list) showFailure(list, failure, readBoard);
  }
}

/** Brings everything but the field and its neighbours up to date, if the board is on the page. */
function drawBoard(): void {
  // Replies and the search timer can arrive after the owner has left the board.
  if (!byId("fb-list")) return;
  const among = candidates();
  const found = wanted(among);
  // 23 reports make 3 pages; none still make 1, which keeps the page number at 1 or more.
  const pages = Math.max(1, Math.ceil(found.length / PAGE_SIZE));
  // Written back to the shared state, because a filter or a new reply can leave fewer pages than
  // before: page 5 of 3 becomes page 3, which shows reports 21 to 23.
  board.page = Math.min(Math.max(1, board.page), pages);
  const page = found.slice((board.page - 1) * PAGE_SIZE, board.page * PAGE_SIZE);

  fill("fb-types", { types: typesHTML() });
  fill("fb-chips", { status: statusesHTML(among), dates: datesHTML() });
  drawChanged(byId("fb-count")!, countHTML(found.length));
  // Until a reply is there, the spinner or the failure keeps its place; an empty list would
  // wrongly say that there is no feedback.
  if (!board.entries) return;
  if (found.length === 0) fill("fb-list", { nothing: nothingHTML() });
  else
    fill("fb-list", { reports: rowList(page.map(rowHTML)), ...(pages > 1 && { pager: pagerHTML(pages) }) });
}

/** What hasn't changed stays as it is, and whoever uses the keyboard stays where they are. */
function fill(id: string, parts: Readonly<Record<string, Markup>>): void {
  // The property names serve as row keys, by which a part is recognised from one drawing to the
  // next. They have to stay the same for the same part.
  const rows = Object.entries(parts).map(([key, markup]) => ({ key, markup }));
  drawRows(byId(id)!, rows, keepFocus);
}

function typesHTML(): Markup {
  const all = [...KINDS].map(([id, [sign, word]]) => ({ id, label: `${sign} ${word}` }));
  const types = [{ id: ALL, label: "◉ 全部类型" }, ...all];
  return html`<div class="fb-line"><span>类型</span>${choiceChips("类型", board.type, types, (id) => on.fbSetType(id))}</div>`;
}

/** A chip that is on or off by itself. */
function toggle(label: string, isOn: boolean, act: Markup, count?: number): Markup {
  // Compared with undefined and not by truth, so that a count of 0 is shown.
  const content = html`<span>${label}</span>${count !== undefined && html`<small>${count}</small>`}`;
  return pressable(act, isOn ? "on" : "", content, html`aria-pressed="${String(isOn)}"`);
}

/** Only the desktop has room for how many there are, once that is known. */
function statusesHTML(among: readonly FeedbackEntry[]): Markup {
  const { status, mineOnly } = board;
  // Each chip counts what pressing it would show: the statuses keep the present choice of "mine",
  // and the "mine" chip keeps the present status.
  const count = (filter: string, mine: boolean) =>
    isPhonePage() || !board.entries ? undefined : countUnder(among, filter, mine);
  const all = STATUSES.map((choice) => ({ ...choice, count: count(choice.id, mineOnly) }));
  const mine = toggle("我提交的", mineOnly, on.fbSetFilter("mine"), count(status, true));
  return html`<div class="fb-line">${choiceChips("状态", status, all, (id) => on.fbSetFilter(id))}<div class="choice-chips">${mine}</div></div>`;
}

function datesHTML(): Markup {
  const { from, to } = board;
  // No preset is stored as chosen. Whether one is lit is worked out anew at each drawing, so it
  // goes out when the dates no longer fit it.
  const presets = PRESETS.map(([days, label]) => toggle(label, isLastDays(days), on.fbSetPreset(days)));
  const clear = !isPhonePage() && !!(from || to) && iconBtn("x", "清除日期筛选", on.fbClearRange());
  const range = html`${dayHTML("fb-from", from, "开始日期")}—${dayHTML("fb-to", to, "结束日期")}`;
  return html`<div class="fb-line"><span title="按提交时间筛选">🕐</span><div class="choice-chips" role="group" aria-label="按提交时间筛选">${presets}</div>${range}${clear}</div>`;
}

/** The field itself writes days the way the browser likes; only its calendar is used. */
const dayHTML = (id: string, day: string, otherwise: string): Markup =>
  html`<span class="fb-day">${pressable(on.fbPickDate(id), day && "on", day || otherwise, html`aria-label="${otherwise}${day && ` ${day}`}"`)}<input type="date" id="${id}" value="${day}" aria-label="${otherwise}" tabindex="-1" aria-hidden="true" data-passing onchange="${on.fbSetRange()}"></span>`;

function countHTML(count: number): Markup {
  const isAway = board.offline && html`<span class="err">⚠ 官方反馈板暂不可达，显示本地缓存</span>`;
  const total = !isPhonePage() && count > 0 && html`<span>共 ${count} 条</span>`;
  // The dot stands only between two parts that are both there.
  return html`${isAway}${!!isAway && !!total && " · "}${total}`;
}

/**
 * Three cases, in this order: reports came but the filters leave none, the search itself found
 * none, or there is no feedback at all. With reports at hand the keyword can't be the reason, so
 * it is asked about second.
 */
function nothingHTML(): Markup {
  const { keyword, entries = [] } = board;
  const phone = isPhonePage();
  if (entries.length > 0)
    return html`<div class="empty"><p>🔍</p><h2>没有符合筛选条件的反馈</h2><p>换个条件试试。</p></div>`;
  // The keyword is handed over separately, since the dictionary knows the sentence only with its
  // placeholder.
  if (keyword)
    return html`<div class="empty"><p>🔍</p><h2>${t("没有匹配「{keyword}」的反馈", { keyword })}</h2><p>${phone ? "换个关键词试试。" : "换个关键词试试，或清空搜索框。"}</p></div>`;
  return html`<div class="empty"><p>🐞</p><h2>还没有反馈</h2><p>${phone ? "遇到 bug 或有建议？跟你的分身说一句。" : "遇到 bug 或有建议？跟你的分身说一句，它会整理提交。"}</p></div>`;
}

function pagerHTML(pages: number): Markup {
  const { page } = board;
  const where = `第 ${page} / ${pages} 页`;
  // At the first and the last page the step that would lead outside is false instead of an action.
  return pageSteps(page > 1 && on.fbGoPage(page - 1), where, page < pages && on.fbGoPage(page + 1));
}

function rowHTML(entry: FeedbackEntry): Markup {
  const { id, title, status, category, severity, grade, grade_code } = entry;
  return listRow({
    face: severityDot(severity),
    name: html`${fbGradeTag(grade, grade_code)} <span data-no-i18n>${title}</span>`,
    soft: aboutHTML(entry),
    controls: html`${fbWaitLine(id, status, isMine(entry))}<span class="chip over">${kindHTML(category, isPhonePage() ? undefined : "其他")}</span>${statusTag(status)}`,
    act: reportAddress(id),
  });
}

/**
 * An author without a handle goes by the first eight characters of the fingerprint. The time shown
 * comes from `timeFor`, and the word before it follows the sort.
 */
function aboutHTML(entry: FeedbackEntry): Markup {
  const { author_handle, author_fp, fixed_in, reply_count, status, close_reason } = entry;
  const time = fmtTime(timeFor(entry));
  const facts = [
    isMine(entry) && html`<b>我提交的</b>`,
    html`<span data-no-i18n>${author_handle || author_fp.slice(0, 8)}</span>`,
    html`<span>${board.sort === "updated" ? "更新于" : "创建于"} ${time}</span>`,
    !!fixed_in && html`<span data-no-i18n>🔧 ${fixed_in}</span>`,
    reply_count !== 0 && html`<span>💬 ${reply_count}</span>`,
    !isPhonePage() && status === "closed" && !!close_reason && closedBecause(close_reason),
  ];
  return html`<span class="fb-facts">${facts}</span>`;
}

/** Every other choice begins at its first page. */
function choose(choice: Partial<typeof board>): void {
  // The 1 comes before the choice, so that `fbGoPage` can pass a page of its own through here and
  // have it win.
  Object.assign(board, { page: 1 }, choice);
  drawBoard();
}

let typing: ReturnType<typeof setTimeout> | undefined;

/** It goes on when the owner leaves: coming back, they find what they had typed. */
function fbSearchInput(text: string): void {
  clearTimeout(typing);
  // Each keystroke cancels the wait of the one before, so "b", "bu", "bug" typed quickly lead to
  // one request, 300 ms after the last. The old list stays until the reply.
  typing = setTimeout(() => {
    Object.assign(board, { keyword: text.trim(), page: 1 });
    readBoard();
  }, SEARCH_AFTER_MS);
}

/**
 * The sort belongs to the question, so unlike the filters it needs a new request.
 */
function fbSetSort(sort: string): Promise<void> {
  Object.assign(board, { sort, page: 1 });
  return readBoard();
}

const fbSetGrade = (grade: string): void => choose({ grade });
const fbSetType = (type: string): void => choose({ type });
/**
 * "mine" is a switch next to the statuses and leaves the chosen one as it is; no status may
 * therefore have that id.
 */
const fbSetFilter = (key: string): void =>
  choose(key === "mine" ? { mineOnly: !board.mineOnly } : { status: key });

function fbSetPreset(days: number): void {
  // Pressing a preset that is already on takes the dates away again.
  const [from, to] = isLastDays(days) ? ["", ""] : lastDays(days);
  choose({ from, to });
}

const dayField = (id: string) => byId(id) as HTMLInputElement;

function fbPickDate(id: string): void {
  const field = dayField(id);
  // `showPicker` throws where the browser refuses it, and calling it fails where it doesn't exist.
  // Both end in the fallback.
  try {
    field.showPicker();
  } catch {
    field.focus();
    field.click();
  }
}

/**
 * Both fields are read whichever of them changed; an emptied one gives "", which leaves that end
 * open.
 */
const fbSetRange = (): void => choose({ from: dayField("fb-from").value, to: dayField("fb-to").value });
const fbClearRange = (): void => choose({ from: "", to: "" });

function fbGoPage(page: number): void {
  choose({ page });
  // The count stands just above the list, so a new page is seen from its top; "nearest" doesn't
  // scroll when the line is already in view.
  byId("fb-count")!.scrollIntoView({ block: "nearest" });
}

async function fbCopyTalk(): Promise<void> {
  const copied = await qzCopy(t(TALK));
  // On the phone a failed copy passes without a message.
  if (copied) toast("话术已复制，发给你的分身即可");
  else if (!isPhonePage()) toast("复制失败，请手动输入", "error");
}

function fbGoChat(): Promise<void> {
  // Copying starts while the board is still the current page, and the move to the chat doesn't
  // wait for its result.
  const copied = fbCopyTalk();
  location.hash = isPhonePage() ? "#/chat/__vozud__" : "#/chat";
  return copied;
}

/**
 * Calling a member of `on` gives markup for a handler and doesn't run the function, which is why
 * `on.fbGoPage(2)` can stand in a button. The functions above may use `on` although it is defined
 * last, since they run only after the module has loaded.
 */
const on = expose({
  fbSetSort,
  fbSetGrade,
  fbSetType,
  fbSetFilter,
  fbSetPreset,
  fbPickDate,
  fbSetRange,
  fbClearRange,
  fbGoPage,
  fbCopyTalk,
  fbGoChat,
});
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
