// The installed apps: the desktop's page and the phone's tab. Both show one list, which is read, arranged and changed the same
// way. Loaded with the first of them.

import { addressQuery } from "../../core/address";
import { byName } from "../../core/by-name";
import { isPhonePage } from "../../core/layout";
import { addSheet } from "../../core/look/sheets";
import { element, html, type Markup } from "../../core/markup";
import { pageAfter } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { openPage } from "../../core/page-parts/pages";
import { mShell } from "../../core/page-parts/phone-frame";
import { show } from "../../core/page-parts/show";
import { on as sheets } from "../../core/surfaces/phone-sheets";
import sheet from "../apps.css" with { type: "text" };
import type { AppListItem, OverviewData } from "../records";
import { apps, readOverview } from "../state";
import { appsLookAnew } from "./arrange";
import { appsFlashCard, appsRepaint, openList } from "./body";
import { followRuns } from "./item";
import { loadAppsUI, loadAppsUsage } from "./preferences";
import { readOffers } from "./recommended";
import { paintRunAll, RUN_ALL, on as runAll } from "./run-all";
import { openToolbar } from "./toolbar";

addSheet("apps", sheet);

/** By then the cards have their places. */
const HIGHLIGHT_AFTER_MS = 80;

export function viewApps(): Promise<void> {
  const body = openPage({
    title: "应用",
    icon: "apps",
    beside: html`<span id="apps-count"></span>`,
    soft: "应用把你的数据蒸馏成可用的界面与行动，分身替你日常运转它们。",
    actions: html`${btn("去应用广场", "#/discover/app", "plain", "box", html`id="app-market-btn" title="去应用广场逛推荐与别人分享的应用"`)}${btn("一键蒸馏全部", runAll.doRunAll(), "main", "gem", html`id="run-all-btn" data-busy="触发中…" title="依次触发所有应用的完整管线(采集→蒸馏→组织→行动)"`)}`,
    below: html`${RUN_ALL}<div id="apps-tools-wrap"></div>`,
    wide: true,
  });
  paintRunAll();
  return showList(
    body,
    html`<div id="apps-body"></div><div id="apps-offers"></div><div id="fs-incoming-wrap"></div>`,
  );
}

/** The head with the search box stays while the list scrolls. */
export function mHome(): Promise<void> {
  const screen = mShell({ tab: "apps", noTop: true });
  const lead =
    element(html`<header class="mapp-lead"><div><h1>应用</h1><p><span id="apps-count"></span><button type="button" class="link-btn" onclick="${sheets.mHomePerf()}">加载诊断</button></p></div>
    ${btn("发现", "#/discover", "plain", "discover")}<div id="mapp-tools"></div></header>`);
  screen.before(lead);
  openToolbar(lead.lastElementChild!);
  screen.classList.add("page-body");
  return showList(screen, html`<div id="mapp-body"></div><div id="mh-fs-incoming"></div>`);
}

/** So long the list waits to be arranged as the owner wants it; then it comes as it is. */
const ARRANGED_MS = 1000;

async function readList(): Promise<OverviewData> {
  const arranged = loadAppsUI().then(() => appsRepaint());
  const patience = new Promise<void>((done) => pageAfter(ARRANGED_MS, done));
  const [overview] = await Promise.all([readOverview(), Promise.race([arranged, patience])]);
  return overview;
}

/** The page itself is written once; the list in it follows what is read, also when the connection comes back. */
function showList(host: HTMLElement, body: Markup): Promise<void> {
  appsLookAnew();
  let wanted = addressQuery().get("highlight");
  const fill = ({ version, apps: list }: OverviewData) => {
    apps._appsList = list;
    say("apps-count", countsOf(list));
    if (version) say("quazel-ver", `v${version}`);
    const tools = document.getElementById("apps-tools-wrap");
    if (list.length > 0 && tools?.childElementCount === 0) openToolbar(tools);
    openList(host.querySelector("#apps-body, #mapp-body")!);
    appsRepaint(wanted !== null);
    followRuns();
    // These come when they come; the list doesn't wait for them.
    loadAppsUsage(appsRepaint);
    readOffers();
    byName.fillFriendShareIncoming?.();
    if (wanted) pageAfter(HIGHLIGHT_AFTER_MS, appsFlashCard.bind(null, wanted));
    wanted = null;
  };
  return show(host, readList, () => body, { fill, picture: true });
}

function say(id: string, words: string): void {
  const place = document.getElementById(id);
  if (place && place.textContent !== words) place.textContent = words;
}

function countsOf(list: readonly AppListItem[]): string {
  const count = `${list.length} 个应用 · `;
  if (isPhonePage()) return count;
  return `${count}累计 ${list.reduce((sum, { runs }) => sum + runs, 0)} 次运行`;
}
