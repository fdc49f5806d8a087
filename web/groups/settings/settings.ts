// The settings of a group, in four tabs: a drawer on the desktop, a sheet on the phone. They are built once; after every
// change the parts that show something else now are drawn again, so a text that the owner is writing stays as it is.

import { myAgentsRefresh } from "../../chat/agent-fold";
import { chat } from "../../chat/state";
import { attempt, latest } from "../../core/asking";
import { type Exposed, expose } from "../../core/by-name";
import { api } from "../../core/daemon";
import { openDrawer } from "../../core/drawer";
import type { IconName } from "../../core/icons";
import { drawRows, keepFocus } from "../../core/keyed";
import { drawChanged, html, type Markup } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { tabBar } from "../../core/pages";
import { mSheet } from "../../core/phone-sheets";
import { fit } from "../../core/shape";
import { addSheet } from "../../core/sheets";
import { perTab, stored } from "../../core/stored";
import { groupNamesMerge } from "../names";
import { GROUP_REPLY, type GroupView } from "../records";
import { boardDrawn, boardHTML } from "./board";
import { pathOf, settings } from "./changes";
import { applicationsDrawn, linkDrawn } from "./link";
import { membersDrawn, membersHTML } from "./members";
import { GROUP_APPLICATIONS, type JoinApplication } from "./records";
import { joiningHTML, rulesDrawn, rulesHTML } from "./rules";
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

function groupTabCurrent(gid: string): string {
  const [group, tab = ""] = lastTab.get().split("|");
  return group === gid && Object.hasOwn(GRP_TABS, tab) ? tab : GRP_TAB_DEFAULT;
}

interface Read {
  readonly view: GroupView;
  readonly applications: readonly JoinApplication[];
}

async function read(gid: string): Promise<Read> {
  const [reply] = await Promise.all([api(pathOf(gid)), chat._myAgents.length === 0 && myAgentsRefresh()]);
  const { group, names } = fit(GROUP_REPLY, reply);
  groupNamesMerge(gid, names);
  const view = { ...group, gid };
  if (view.my_role !== "owner") return { view, applications: [] };
  const waiting = await api(`${pathOf(gid)}/applications`).catch(() => null);
  return { view, applications: fit(GROUP_APPLICATIONS, waiting).applications };
}

const ask = latest();
let waiting = 0;

async function open(
  gid: string,
  build: (view: GroupView, body: Markup, tabs: Markup) => void,
): Promise<void> {
  const isHere = viewGuard();
  const peer = chat._a2aPeer;
  const isLatest = ask();
  const now = await attempt("{message}", () => read(gid));
  if (!now || !isHere() || !isLatest() || chat._a2aPeer !== peer) return;
  const tabs = html`<div id="grp-set-tabs"></div>`;
  build(now.view, html`<div id="grp-set" data-gid="${gid}"></div>`, tabs);
  show(now);
}

const subHTML = ({ members, version, my_role }: GroupView): Markup =>
  html`<span>${members}人</span> · <span>名单 v${version}</span>${my_role === "owner" && html` · <span>我是群主</span>`}`;

const groupSettingsDrawer = (gid: string): Promise<void> =>
  open(gid, ({ name }, body, tabs) => {
    const sub = html`<span data-no-i18n>${name || gid}</span> · <span id="grp-set-sub"></span>`;
    openDrawer("群设置", sub, body, tabs, "settings");
  });

const mGroupInfoSheet = (gid: string): Promise<void> =>
  open(gid, ({ name }, body, tabs) => {
    const head = html`<h2 data-no-i18n>${name || gid}</h2><small id="grp-set-sub"></small>`;
    mSheet(html`${head}${tabs}${body}`).classList.add("grp-settings");
  });

const isOpen = (gid: string): boolean => document.getElementById("grp-set")?.dataset.gid === gid;

/** After a change; settings that were closed meanwhile stay closed. */
async function groupSettingsReread(gid: string): Promise<void> {
  if (!isOpen(gid)) return;
  const isLatest = ask();
  const now = await attempt("{message}", () => read(gid));
  if (now && isLatest() && isOpen(gid)) show(now);
}

function show({ view, applications }: Read): void {
  settings.view = view;
  waiting = applications.length;
  drawChanged(document.getElementById("grp-set-sub")!, subHTML(view));
  const panes = Object.entries(GRP_TABS).map(
    ([key, { markup }]) => html`<div class="grp-pane" data-pane="${key}">${markup(view)}</div>`,
  );
  drawChanged(document.getElementById("grp-set")!, html`${panes}`);
  showTab(view.gid);
  linkDrawn(view);
  rulesDrawn(view);
  applicationsDrawn(view.gid, applications);
  boardDrawn(view);
  membersDrawn(view);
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
