// The missions that the owner's Vozud has given to others and taken on: on the desktop beside the one that is open, on the
// phone each on a page of its own.

import { currentAddress } from "../../core/address";
import { latest } from "../../core/asking";
import { mGo } from "../../core/back-stack";
import { type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { isMobileMode, isPhonePage } from "../../core/layout";
import { drawChanged, html, type Markup } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { openColumns, openPage, section, tabBar } from "../../core/page-parts/pages";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { show, showFailure } from "../../core/page-parts/show";
import { redrawPage } from "../../core/redraw";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { fmtTime } from "../../core/words/format";
import { MISSION, MISSIONS, type Mission, type MissionLists } from "../records";
import { _missionBudgetStr, DIRECTIONS, missionHTML, missionPill, missionTitle, showRelated } from "./detail";
import { type Direction, missionAddress, missionGroup } from "./status";

const tasks = { _taskTab: "sent" as Direction, _taskDetailID: "" };

const readMissions = async (): Promise<MissionLists> => fit(MISSIONS, await api("/api/a2a/missions"));

function find(
  { sent, received }: MissionLists,
  id: string,
): { mission: Mission; dir: Direction } | undefined {
  const is = (mission: Mission) => mission.id === id;
  const mission = sent.find(is);
  if (mission) return { mission, dir: "sent" };
  const other = received.find(is);
  return other && { mission: other, dir: "received" };
}

const tabs = (shown = tasks._taskTab): Markup => {
  const choices = (["sent", "received"] as const).map((id) => ({ id, label: DIRECTIONS[id] }));
  return tabBar("任务汇总", shown, choices, (id) => on.showTasksTab(id as Direction));
};

/** The address stays as it is, though nothing is open any more. */
function showTasksTab(tab: Direction): void {
  Object.assign(tasks, { _taskTab: tab, _taskDetailID: "" });
  if (!isPhonePage()) refresh();
  else if (isMobileMode()) mViewTasks();
  else redrawPage();
}

const GROUPS = ["进行中", "待验收", "已结算"] as const;

function groupRows(missions: readonly Mission[], dir: Direction, row: (mission: Mission) => Markup) {
  if (missions.length === 0) return [{ key: "none", markup: html`<div class="empty">暂无任务</div>` }];
  return GROUPS.flatMap((group) => {
    const some = missions.filter(({ status }) => missionGroup(status) === group);
    const markup = section(group, rowList(some.map(row)), { soft: some.length });
    return some.length > 0 ? [{ key: `${dir} ${group}`, markup }] : [];
  });
}

type Columns = ReturnType<typeof openColumns> & { missions?: MissionLists };

/** They stay while the owner goes from mission to mission, and the list with them where it was scrolled to. */
let columns: Columns | undefined;

function newColumns(): Columns {
  const { list, reading } = openColumns("rows");
  list.setAttribute("aria-label", "任务列表");
  reading.setAttribute("aria-label", "任务详情");
  return { list, reading };
}

const newest = latest();
let refresh = async (): Promise<void> => {};

/** `#/tasks`, and `#/tasks/detail/<id>` with that one open; without an id it is the one that was open last. */
export async function viewTasks(sub = "", id = ""): Promise<void> {
  tasks._taskDetailID = sub === "detail" ? id || tasks._taskDetailID : "";
  if (!columns?.list.isConnected) columns = newColumns();
  const here = columns;
  const alive = viewGuard();
  refresh = async () => {
    const isNewest = newest();
    paint(here);
    try {
      const missions = await readMissions();
      if (!alive() || !isNewest()) return;
      here.missions = missions;
    } catch (failure) {
      const unread = document.getElementById("missions-unread");
      if (unread && alive() && isNewest()) showFailure(unread, failure, refresh);
      return;
    }
    paint(here);
    await showRelated(false);
  };
  onReread(refresh);
  await refresh();
}

const UNREAD = {
  key: "unread",
  markup: html`<div id="missions-unread"><div class="spin">载入中…</div></div>`,
};

function paint({ list, reading, missions }: Columns): void {
  const { _taskTab, _taskDetailID: open } = tasks;
  const found = missions && open && find(missions, open);
  // Wherever it was opened from, a mission stands beside the list that has it.
  const tab = found ? found.dir : _taskTab;
  const head = html`<header class="missions-head"><h1>任务汇总</h1><p>来自各会话任务卡 · 只读</p>${tabs(tab)}</header>`;
  const row = (mission: Mission) => desktopRow(mission, tab, mission.id === open);
  const rows = missions ? groupRows(missions[tab], tab, row) : [UNREAD];
  drawRows(list, [{ key: "head", markup: head }, ...rows], keepFocus);
  if (!missions) return;
  drawChanged(reading, found ? missionHTML(found.mission, found.dir, false) : NONE_OPEN);
}

const NONE_OPEN = html`<div class="empty">${icon("task")}<p>点左侧任务查看详情</p></div>`;

const PEER_CHARS = 8;

function desktopRow(m: Mission, dir: Direction, open: boolean): Markup {
  const peer = (dir === "sent" ? m.to : m.from).slice(0, PEER_CHARS);
  const who = peer
    ? html`<span data-no-i18n>${peer}</span>`
    : html`<span>${dir === "sent" ? "开放" : "我发"}</span>`;
  return listRow({
    name: missionTitle(m),
    soft: html`${who} · ${missionPill(m, false)}`,
    value: html`<time>${!!m.ts && fmtTime(m.ts)}</time><b>${_missionBudgetStr(m.budget, dir)}</b>`,
    act: on.openTaskDetail(m.id),
    on: open,
  });
}

/** After the other tab was looked at, the address may still name this mission. */
function openTaskDetail(id: string): void {
  const address = missionAddress(id);
  if (currentAddress() !== address) location.hash = address;
  else {
    tasks._taskDetailID = id;
    refresh();
  }
}

const NOTICE = html`<p class="mission-notice">👁 汇总自各会话任务卡，由分身处理——想发任务或变更，跟分身说</p>`;

/** The phone's list. */
export function mViewTasks(): Promise<void> {
  const row = (m: Mission) =>
    listRow({
      name: missionTitle(m),
      soft: html`${missionPill(m, true)} · <span>${_missionBudgetStr(m.budget)}</span>`,
      act: missionAddress(m.id),
    });
  return show(openPage({ title: "任务汇总", back: "#/me", tabs: tabs() }), readMissions, (missions) => {
    const groups = groupRows(missions[tasks._taskTab], tasks._taskTab, row);
    return html`${NOTICE}${groups.map(({ markup }) => markup)}`;
  });
}

/** The phone's page of one mission, from wherever it is opened. One that nobody knows shows as far as it is known. */
export async function mGoTaskDetailById(id: string): Promise<void> {
  if (!id) return;
  const address = missionAddress(id);
  if (currentAddress().split("?")[0] !== address) return mGo(address);
  const read = async () => {
    const unknown = { mission: { ...fit(MISSION, {}), id }, dir: "received" as const };
    return find(await readMissions(), id) ?? unknown;
  };
  const markup = ({ mission, dir }: Awaited<ReturnType<typeof read>>) => missionHTML(mission, dir, true);
  const body = openPage({ title: "任务详情", back: "#/tasks" });
  await show(body, read, markup, { fill: () => showRelated(true) });
}

/** Opens the conversation with a friend. */
const a2aGoChat = (peer: string): void => {
  location.hash = peer ? `#/chat/${encodeURIComponent(peer)}` : "#/friends";
};

const on = expose({ showTasksTab, openTaskDetail, mGoTaskDetailById, a2aGoChat });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
