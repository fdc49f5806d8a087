// The settings of a group, in four tabs: a drawer on the desktop, a sheet on the phone. They are built once; after every
// change the parts that show something else now are drawn again, so a text that the owner is writing stays as it is.

import { myAgentsRefresh } from "../../chat/list/agent-fold";
import { chat } from "../../chat/state";
import { latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import type { IconName } from "../../core/drawing/icons";
import { drawRows, keepFocus } from "../../core/drawing/keyed";
import { isPhonePage } from "../../core/layout";
import { addSheet } from "../../core/look/sheets";
import { drawChanged, html, type Markup } from "../../core/markup";
import { pageEvery, type Stop } from "../../core/page";
import { tabBar } from "../../core/page-parts/pages";
import { onSeenAgain } from "../../core/page-parts/seen-again";
import { showFailure } from "../../core/page-parts/show";
import { holdStill } from "../../core/scrolling/hold-still";
import { perTab, stored } from "../../core/stored";
import { openDrawer } from "../../core/surfaces/drawer";
import { mSheet } from "../../core/surfaces/phone-sheets";
import { messageOf, toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { listedGroup } from "../names";
import type { GroupView } from "../records";
import { boardDrawn, boardHTML } from "./board";
import { readApplications, readGroup, settings } from "./changes";
import { applicationsDrawn, linkDrawn } from "./link";
import { membersDrawn, membersHTML } from "./members";
import { joiningHTML, rulesDrawn, rulesHTML } from "./rules";
import { seatsDrawn } from "./seats";
import sheet from "./settings.css" with { type: "text" };

addSheet("groups", sheet, "groups-settings-sheet");

interface Tab {
  readonly label: string;
  readonly icon: IconName;
  readonly markup: (view: GroupView) => Markup;
}

const GRP_TABS: Readonly<Record<string, Tab>> = {
  members: { label: "成员", icon: "group", markup: membersHTML },
  rules: { label: "群规矩", icon: "scroll", markup: rulesHTML },
  join: { label: "进群与链接", icon: "link", markup: joiningHTML },
  board: { label: "公告与座席", icon: "megaphone", markup: boardHTML },
};
const GRP_TAB_DEFAULT = "members";

/** The group and the tab that were open last in this tab of the browser. */
const lastTab = stored("quazel-grp-tab", "", perTab);
/** What they were opened for; the next time they open where the owner was. */
let openedFor: string | undefined;

function groupTabCurrent(gid: string): string {
  if (openedFor) return openedFor;
  const [group, tab = ""] = lastTab.get().split("|");
  return group === gid && Object.hasOwn(GRP_TABS, tab) ? tab : GRP_TAB_DEFAULT;
}

const ask = latest();
let waiting = 0;

const subHTML = ({ members, version, my_role }: GroupView): Markup =>
  html`<span>${members}人</span> · <span>名单 v${version}</span>${my_role === "owner" && html` · <span>我是群主</span>`}`;

const TABS = html`<div id="grp-set-tabs"></div>`;
const paneHost = (gid: string): Markup =>
  html`<div id="grp-set" data-about="${gid}"><div class="spin">载入中…</div></div>`;

/** They open on this tab, or on the one that was open last. */
function groupSettingsDrawer(gid: string, tab?: string): Promise<void> {
  const name = listedGroup(gid)?.name || t("群");
  const sub = html`<span id="grp-set-name" data-no-i18n>${name}</span><span id="grp-set-sub"></span>`;
  openDrawer("群设置", sub, paneHost(gid), TABS, "settings");
  return begin(gid, tab);
}

function mGroupInfoSheet(gid: string, tab?: string): Promise<void> {
  const name = listedGroup(gid)?.name || t("群");
  const head = html`<h2 id="grp-set-name" data-no-i18n>${name}</h2><small id="grp-set-sub"></small>`;
  mSheet(html`${head}${TABS}${paneHost(gid)}`).classList.add("grp-settings");
  return begin(gid, tab);
}

const POLL_MS = 5000;
let stopFollowing: Stop = () => {};

function begin(gid: string, tab?: string): Promise<void> {
  openedFor = tab;
  waiting = 0;
  stopFollowing();
  const read = () => follow(gid);
  const [stopPolling, stopLooking] = [pageEvery(POLL_MS, read), onSeenAgain(read)];
  stopFollowing = () => {
    stopPolling();
    stopLooking();
  };
  showTab(gid);
  return groupSettingsReread(gid);
}

/** The settings of this group, if they are open. */
function openPanes(gid: string): HTMLElement | null {
  const panes = document.getElementById("grp-set");
  return panes?.dataset.about === gid ? panes : null;
}

/** Also after each change; settings that were closed meanwhile stay closed. */
async function groupSettingsReread(gid: string): Promise<void> {
  if (!openPanes(gid)) return;
  const isLatest = ask();
  let view: GroupView;
  try {
    view = await readGroup(gid);
  } catch (failure) {
    const panes = openPanes(gid);
    if (!panes || !isLatest()) return;
    // What is shown stays.
    if (panes.querySelector(".grp-pane"))
      toast(t("群设置没读到：{message}", { message: messageOf(failure) }), "error");
    else showFailure(panes, failure, () => groupSettingsReread(gid));
    return;
  }
  if (!isLatest() || !openPanes(gid)) return;
  show(view);
  membersDrawn(view);
  await Promise.all([showSeats(view), showApplications(view)]);
}

/** The owner may change the group on another device, too. */
async function follow(gid: string): Promise<void> {
  if (!openPanes(gid)) return stopFollowing();
  const { view: shown, saves } = settings;
  if (shown?.gid !== gid) return;
  const view = await readGroup(gid).catch(() => shown);
  const isNewest = settings.view === shown && settings.saves === saves && openPanes(gid);
  // What was saved here may be as before again.
  const isNews = saves !== savesShown || JSON.stringify(view) !== JSON.stringify(shown);
  if (!isNewest || !isNews) return;
  holdStill(() => show(view));
  if (view.version !== shown.version) membersDrawn(view);
}

/** How much had been saved when the settings were drawn last. */
let savesShown = 0;

function show(view: GroupView): void {
  settings.view = view;
  savesShown = settings.saves;
  // The lists may not have been read when the settings were opened.
  document.getElementById("grp-set-name")!.textContent = view.name || t("群");
  drawChanged(document.getElementById("grp-set-sub")!, html`${!isPhonePage() && " · "}${subHTML(view)}`);
  const panes = Object.entries(GRP_TABS).map(
    ([key, { markup }]) => html`<div class="grp-pane" data-pane="${key}">${markup(view)}</div>`,
  );
  drawChanged(document.getElementById("grp-set")!, html`${panes}`);
  showTab(view.gid);
  linkDrawn(view);
  rulesDrawn(view);
  boardDrawn(view);
}

/** On a page that doesn't show them the owner's agents may not be known yet. */
async function showSeats(view: GroupView): Promise<void> {
  if (chat._myAgents.length > 0) return;
  await myAgentsRefresh();
  if (openPanes(view.gid)) seatsDrawn(view, chat._myAgents);
}

const askWho = latest();

async function showApplications({ gid, my_role }: GroupView): Promise<void> {
  if (my_role !== "owner") return;
  const isLatest = askWho();
  try {
    const applications = await readApplications(gid);
    if (!isLatest() || !openPanes(gid)) return;
    waiting = applications.length;
    applicationsDrawn(gid, applications);
    showTab(gid);
  } catch (failure) {
    const host = isLatest() && openPanes(gid)?.querySelector("#grp-applications");
    if (host && !host.querySelector(".list-row"))
      showFailure(host, failure, () => showApplications(settings.view!));
  }
}

function showTab(gid: string): void {
  const current = groupTabCurrent(gid);
  const tabs = Object.entries(GRP_TABS).map(([id, { label, icon }]) => ({
    id,
    label,
    icon,
    ...(id === "join" && waiting > 0 && { count: waiting }),
  }));
  const bar = tabBar("群设置", current, tabs, (key) => on.groupTabShow(gid, key));
  drawRows(document.getElementById("grp-set-tabs")!, [{ key: "", markup: bar }], keepFocus);
  for (const pane of document.querySelectorAll<HTMLElement>(".grp-pane"))
    pane.hidden = pane.dataset.pane !== current;
}

/** What was changed in the other tabs stays. */
function groupTabShow(gid: string, key: string): void {
  openedFor = undefined;
  lastTab.set(`${gid}|${key}`);
  showTab(gid);
  const panes = document.getElementById("grp-set")!;
  // The drawer scrolls around them, in the sheet they scroll themselves.
  panes.scrollTop = panes.parentElement!.scrollTop = 0;
}

const on = expose({ groupSettingsDrawer, mGroupInfoSheet, groupSettingsReread, groupTabShow });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
