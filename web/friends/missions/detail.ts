// One mission in full, the same in both layouts, and the messages that speak of it.

import { face, ME } from "../../chat/people/avatars";
import { icon } from "../../core/drawing/icons";
import { drawChanged, html, type Markup } from "../../core/markup";
import { pressable } from "../../core/page-parts/buttons";
import { pageFrame, section } from "../../core/page-parts/pages";
import { figures, listRow, rowList, statusPill } from "../../core/page-parts/pieces";
import { showFailure } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { collapseB64, fmtHM, fmtShortDay, timeOf } from "../../core/words/format";
import { MISSION_RELATED, type Mission, type MissionRelatedMessage } from "../records";
import { _missionStatusLabel, type Direction, missionTone } from "./status";
import { _missionTimeline } from "./timeline";

/**
 * Builds the markup of one mission and, in a second step, the list of messages tied to it.
 * missionHTML picks the head for the layout and hands the rest to bodyHTML, which leaves an empty
 * slot carrying the mission's id. Once that markup is on the page, showRelated finds the slot,
 * asks the daemon for the messages and draws them as rows that link into the conversation. The
 * order matters: without the slot, showRelated returns without asking for anything. The small
 * formatters for title, budget and time are exported, so that other pages word them the same way.
 */
export const DIRECTIONS: Readonly<Record<Direction, string>> = { sent: "我发的", received: "我接的" };

const UNTITLED = "(无标题)";

/**
 * The goal stands in when the title is empty. Only the mission's own words carry data-no-i18n; the
 * fixed fallback goes without it.
 */
export const missionTitle = ({ title, goal }: Mission): Markup =>
  title || goal ? html`<span data-no-i18n>${title || goal}</span>` : html`<span>${UNTITLED}</span>`;

/** What has been earned carries a sign. */
export const _missionBudgetStr = (budget: number, dir?: Direction): string =>
  budget ? `${dir === "received" ? "+" : ""}${budget} zu` : "议价";

/** "03/07 09:05"; nothing without a time. */
export function dayAndTime(wire: string | undefined): string {
  const date = timeOf(wire);
  // The replacement turns each dash of the short day into a slash. A missing time gives an empty
  // string, so callers can print the result without a check.
  return date ? `${fmtShortDay(date).replaceAll("-", "/")} ${fmtHM(date)}` : "";
}

/**
 * A status without a label reads "进行中" on the phone, while on the desktop the pill gets no words.
 */
export const missionPill = ({ status }: Mission, phone: boolean): Markup =>
  statusPill(missionTone(status), _missionStatusLabel(status) || (phone && "进行中"));

/** On the desktop with its head, which stays; the phone's frame has one of its own. */
export function missionHTML(m: Mission, dir: Direction, phone: boolean): Markup {
  const chip = (content: Markup | string) => html`<span class="chip plain">${content}</span>`;
  // A budget of 0 gives no chip here, though the facts further down still say "议价". No direction
  // is passed, so 50 reads "50 zu" even on a mission that was received.
  const budget = m.budget > 0 && chip(_missionBudgetStr(m.budget));
  if (phone)
    return html`<header class="mission-head"><h1>${missionTitle(m)}</h1><p>${missionPill(m, phone)} ${budget}</p></header>${bodyHTML(m, dir, phone)}`;
  const due = !!m.deadline && html`截止 <span data-no-i18n>${m.deadline}</span>`;
  const title = m.title || m.goal;
  const soft = html`${missionPill(m, phone)} ${chip(DIRECTIONS[dir])} ${budget} ${due}`;
  // `own` is true only when the title came from the mission itself, not from the fallback.
  return pageFrame({ title: title || UNTITLED, own: !!title, soft }, bodyHTML(m, dir, phone));
}

function bodyHTML(m: Mission, dir: Direction, phone: boolean): Markup {
  const { id, goal, deliverable, acceptance, status, budget, deadline, to } = m;
  const notice = phone
    ? "👁 只读——想变更状态请在聊天里跟你的分身说"
    : "👁 面板只读——这是分身协作合约的观察视图。想改变状态请在聊天里跟你的分身说。";
  const text = (words: string) => html`<p class="mission-text" data-no-i18n>${words}</p>`;
  const release = html`${phone ? html`<i>💰</i>` : icon("coin")}<span>验收已通过，结算放款待你在「待确认」里点头 ›</span>`;
  // `to` decides the last fact: with an addressee the mission is a directed one, with an empty
  // `to` an open one. The deadline is spread in as a list of one or none, so an empty deadline
  // leaves no blank figure.
  const facts = [
    { label: "预算", value: _missionBudgetStr(budget) },
    ...(deadline ? [{ label: "截止", value: html`<span data-no-i18n>${deadline}</span>` }] : []),
    { label: "状态", value: _missionStatusLabel(status) || (phone && "进行中") },
    { label: "形态", value: to ? "定向任务" : "开放任务" },
  ];
  // Empty deliverables and criteria drop their whole section, heading included. The release link
  // needs both an accepted status and a mission that the owner's side sent. The closing div stays
  // empty until showRelated fills it, and its data-mission is where that function gets the id.
  return html`<p class="mission-notice">${notice}</p>
    ${section("任务目标", text(goal))}
    ${!!deliverable && section("交付物", text(deliverable))}
    ${
      acceptance.length > 0 &&
      section(
        "验收标准",
        html`<ul class="mission-text" data-no-i18n>${acceptance.map((one) => html`<li>${one}</li>`)}</ul>`,
      )
    }
    ${section("进度", _missionTimeline(m, dir))}
    ${status === "accepted" && dir === "sent" && pressable("#/proposals", "mission-release", release)}
    ${section("任务信息", html`<div class="mission-facts">${figures(facts)}</div>`)}
    <div id="mission-related" data-mission="${id}"></div>`;
}

/** Fills in the messages below the mission on screen. */
export async function showRelated(phone: boolean): Promise<void> {
  const slot = document.getElementById("mission-related");
  if (!slot) return;
  // The id is read from the slot, not passed in, so the request always matches the mission that
  // was drawn there. It is encoded because it becomes one segment of the path.
  const path = `/api/a2a/missions/${encodeURIComponent(slot.dataset.mission!)}/related`;
  let related: readonly MissionRelatedMessage[];
  try {
    ({ related } = fit(MISSION_RELATED, await api(path)));
  } catch (failure) {
    // What was there stays.
    if (!slot.querySelector(".section")) showFailure(slot, failure, () => showRelated(phone));
    return;
  }
  // When the owner has gone on, this place has left the page.
  const rows = related.map((message) => relatedRow(message, phone ? "" : related[0]!.peer, phone));
  // With no messages the slot is drawn empty, so no heading with a count of 0 appears.
  // `related[0]!` above can't fail either, since the mapping doesn't run on an empty list.
  drawChanged(slot, related.length > 0 ? section(`相关消息 · ${related.length}`, rowList(rows)) : html``);
}

/** Leads to the message itself, however long ago it was written. */
function relatedRow(message: MissionRelatedMessage, otherwise: string, phone: boolean): Markup {
  const { id, dir, peer_name, ts, body } = message;
  // On the desktop a message without a peer borrows the peer of the first related message; on the
  // phone the fallback is empty. If there is still no peer, the row leads to the list of friends
  // instead of a conversation.
  const peer = message.peer || otherwise;
  const mine = dir === "out";
  const says = phone ? collapseB64(body) : body;
  return listRow({
    face: mine ? face(ME, "") : face(message.peer, peer_name),
    name: mine ? "我的分身" : peer_name || "—",
    own: !mine,
    soft: html`<span class="mission-says" data-no-i18n title="${says}">${says}</span>`,
    value: dayAndTime(ts),
    act: peer ? `#/chat/${encodeURIComponent(peer)}?message=${encodeURIComponent(id)}` : "#/friends",
  });
}
