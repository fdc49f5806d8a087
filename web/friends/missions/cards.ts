// What a conversation with a friend shows of missions: the card that offers one, the line that says how it went on, and
// the chip on a message that speaks of one. They stand beside bubbles, never in them, so nobody can write one.

import { type IconName, icon } from "../../core/drawing/icons";
import { html, type Markup, type Part } from "../../core/markup";
import { statusPill, type Tone } from "../../core/page-parts/pieces";
import { fmtClock, trunc } from "../../core/words/format";
import type { FriendMessage } from "../records";
import { _missionStatusLabel, missionAddress, missionTone } from "./status";

/** What each step of a mission is called when somebody has taken it. */
// stays Chinese: the whole sentence has its English
const STEPS = new Map<string, readonly [sign: IconName, words: string, tone: Tone]>([
  ["in_progress", ["check", "接受了任务", "soon"]],
  ["delivered", ["box", "交付了成果", "fine"]],
  ["accepted", ["check", "验收通过", "fine"]],
  ["settled", ["gem", "已结算", "fine"]],
  ["rework", ["undo", "打回重做", "failed"]],
  ["rejected", ["x", "婉拒了任务", "failed"]],
]);

/** Whether a message is a line of its own about a mission, and not something that was said. */
export const isMissionStep = ({ type, task }: FriendMessage): boolean =>
  type === "mission_update" && STEPS.has(task?.status ?? "");

const TITLE_IN_STEP = 12;
const TITLE_IN_CHIP = 14;

/** `who` is the friend; the owner's side is "你". */
export function missionStep(m: FriendMessage, who: string, phone: boolean): Markup {
  const [sign, words, tone] = STEPS.get(m.task?.status ?? "")!;
  const id = m.quote_mission_id || m.task?.mission_id;
  const subject = m.dir === "out" ? "你" : who || "对方";
  const title =
    !!id && !!m.quote_title && html` <span data-no-i18n>${trunc(m.quote_title, TITLE_IN_STEP)}</span> ›`;
  const line = html`${icon(sign)}<b>${subject}${words}</b>${title} <time>${fmtClock(m.ts)}</time>`;
  return html`<div class="${phone ? "mb-row" : "wx-row"} sysrow" id="msg-${m.id}" data-message-ts="${m.ts}">${leadsTo(id, html`mission-step ${tone}`, line)}</div>`;
}

const leadsTo = (id: string | undefined, look: Markup, content: Part) =>
  id
    ? html`<a class="${look}" href="${missionAddress(id)}">${content}</a>`
    : html`<div class="${look}">${content}</div>`;

export function missionCard(m: FriendMessage, phone: boolean): Markup {
  const { task = {} } = m;
  const status = task.status || m.task_status || "";
  const criteria = task.acceptance ?? m.task_criteria ?? [];
  const budget = task.budget ? `${task.budget} zu` : m.task_budget;
  const deadline = task.deadline || m.task_deadline;
  const state = statusPill(missionTone(status), _missionStatusLabel(status) || "进行中");
  const own = m.dir === "out";
  const content = html`<header>${icon("task")}<span>任务卡 · ${own ? "发出" : "收到"}</span>${state}</header>
    <b data-no-i18n>${task.title || m.task_title}</b><p data-no-i18n>${task.goal || m.task_goal}</p>${
      !phone &&
      criteria.length > 0 &&
      html`<ul data-no-i18n>${criteria.map((one) => html`<li>${one}</li>`)}</ul>`
    }
    <footer>${!!budget && html`<span>预算 <b data-no-i18n>${budget}</b></span>`}${!!deadline && html`<span>截止 <b data-no-i18n>${deadline}</b></span>`}<small>分身处理 · 面板只读</small></footer>`;
  return leadsTo(task.mission_id || m.task_mission_id, html`mission-card ${own && "own"}`, content);
}

/** Leads from a message to the mission that it speaks of. */
export function missionChip({ quote_mission_id: id, quote_title: title }: FriendMessage): Markup | false {
  return (
    !!id &&
    html`<a class="mission-chip" href="${missionAddress(id)}">${icon("link")}${title ? html`<span data-no-i18n>${trunc(title, TITLE_IN_CHIP)}</span>` : html`<span>任务</span>`} ›</a>`
  );
}
