// "我的": who the owner's Vozud is, and below that every setting, in groups. On the desktop the groups stand beside the
// rows of the chosen one; on the phone each has a page.

import { face, SELF } from "../chat/people/avatars";
import { wxLoadRow } from "../connections/bot/row";
import { currentAddress } from "../core/address";
import { replaceAddress } from "../core/back-stack";
import { type Exposed, expose } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { draw, element, html, type Markup } from "../core/markup";
import { onReread, pageAfter, reread, viewGuard } from "../core/page";
import { btn, pressable } from "../core/page-parts/buttons";
import { openPage, section } from "../core/page-parts/pages";
import { mChip } from "../core/page-parts/phone-frame";
import { listRow, rowList } from "../core/page-parts/pieces";
import { mSpin } from "../core/page-parts/snapshots";
import { api } from "../core/requests/daemon";
import { on as actions } from "../core/requests/panel-actions";
import { isWritten } from "../core/requests/unsaved";
import { fit } from "../core/shape";
import { panel } from "../core/state";
import { messageOf } from "../core/toasts/toast";
import { on as agency } from "../matters/agency/settings";
import { mDebugEntryHTML, pcDebugEntryHTML } from "../matters/debug/entry";
import { organizationLoadPreferences } from "../organizations/early";
import { fill, headRing, loadBrainLine, loadCron, loadDistill, loadTasks, loadWallet, slot } from "./fills";
import { floatPrefLoad } from "./floating-window";
import { ME_SET_GROUPS, meSetGroup, type SettingsGroup } from "./groups";
import { on as home } from "./homepage";
import { updLocalAppVersion } from "./host-calls";
import { mLocPaint } from "./phone-device";
import { on as profile } from "./profile";
import { pushRead } from "./push";
import { _meSetRowsHTML, mMeSetRowsHTML } from "./rows";
import { _loadProfileEditor } from "./skill-card-editor";
import { type MeStatus, me, meName, NOBODY, readStatus } from "./status";
import { tunnelRead, tunnelRender } from "./tunnel";
import { updRowSub } from "./updates";

/**
 * How long, in milliseconds, the spinner may stand before the page is drawn for NOBODY. A real
 * status that comes later replaces that drawing.
 */
const SLOW_MS = 1500;

/** Draws a page once, and anew only when the status has changed. What its rows say is written into them. */
async function showStatus(host: HTMLElement, markup: (status: MeStatus) => Markup, fillRows: () => void) {
  // Taken before anything is awaited. refresh asks it after its read, so an answer that comes when
  // the owner has left the page draws nothing.
  const alive = viewGuard();
  // The JSON of the status the markup was made from. Empty means that the next paint has to draw:
  // nothing was drawn yet, or an error was put into the page since.
  let drawnFrom = "";
  const paint = (status: MeStatus, connectedAgain = false) => {
    const from = JSON.stringify(status);
    // The same status read twice changes nothing. On a reread the rows are filled again even so,
    // since what they say comes from requests of their own.
    if (from === drawnFrom && !connectedAgain) return;
    // Nobody loses a half-typed address to a new name.
    if (from !== drawnFrom && !isWritten(host)) {
      draw(host, markup(status));
      // Set only together with the drawing. While unsaved input holds that back, the old value
      // stays, and a later paint tries again.
      drawnFrom = from;
    }
    // Comes after draw, which replaces the places the fills write into. It also runs when the
    // redraw was held back.
    fillRows();
  };
  const refresh = async (connectedAgain: boolean) => {
    // Turns a failure into a value, so the lines below run either way; after a good read it is
    // undefined.
    const failure: unknown = await readStatus().then(
      () => undefined,
      (why) => why,
    );
    if (!alive()) return;
    // As long as `me` holds a status, a failed read isn't shown. Only without one is the page
    // drawn for NOBODY and given the error.
    paint(me.status ?? NOBODY, connectedAgain);
    if (me.status) return;
    // Everything can be set all the same.
    const place =
      host.querySelector(".me-who") ?? host.insertBefore(element(html`<div></div>`), host.firstChild);
    // The error takes the place of the name and the homepage link. A page without a head, such as
    // the phone's vozud group, gets a new first element for it.
    draw(place, unreadHTML(failure));
    // Without this, a next status equal to NOBODY would count as drawn already, and the error
    // would stay in the page.
    drawnFrom = "";
  };
  // A status that is already known is drawn before the first await; viewMe relies on that when it
  // sets the focus.
  if (me.status) paint(me.status);
  // Nor does anything wait while the network takes its time.
  pageAfter(SLOW_MS, () => !drawnFrom && host.querySelector(".spin") && paint(NOBODY));
  // Registered before the first read is awaited, so a reread in the meantime finds it. The retry
  // button in the error comes here too, through meReadAgain.
  onReread(() => refresh(true));
  await refresh(false);
}

const unreadHTML = (failure: unknown): Markup =>
  html`<p class="err"><span>载入失败：</span><span>${messageOf(failure)}</span></p>${pressable(on.meReadAgain(), "link-btn", html`${icon("refresh")}重试`)}`;

function headHTML(status: MeStatus, phone: boolean): Markup {
  const name = meName(status);
  const open = phone ? profile.mMeProfileSheet() : profile.meProfileOpen();
  const homepage = phone ? home.mMyHomepage() : home.myHomepage();
  const marks = html`id="${phone ? "m-vozud-name" : "me-vozud-name"}" data-no-i18n`;
  // Unless the status is enabled, the name has no action and the link to the homepage is left out.
  return html`<div class="me-head" data-me-block="head">${face(status.enabled ? SELF : "", name, { size: "big" })}
    <div class="me-who">${pressable(status.enabled ? open : undefined, "me-name", name, marks)}
      ${status.enabled && pressable(homepage, "link-btn", html`${icon("globe")}主页`)}</div>${headRing(phone)}</div>`;
}

/** What follows the rows of a group. */
function afterRows(group: string, phone: boolean): Markup | false {
  if (group === "account")
    return html`${section("远程访问", html`<div id="${phone ? "m-tunnel" : "tunnel-body"}"><div class="spin">载入中…</div></div>`)}
      ${btn("退出登录", actions.doLogout(), "danger", "logout")}`;
  if (group !== "about") return false;
  // Starts with the version stored in `panel`, if there is one; loadVersion later writes what it
  // read into the same slot.
  const version = slot("version", phone, panel._qzVersion ? versionLine(panel._qzVersion) : "澄枢 Quazel");
  return html`<p class="me-version">${phone ? html`<a href="#/changelog">${version}</a>` : version}</p>${phone ? mDebugEntryHTML() : pcDebugEntryHTML()}`;
}

const versionLine = (version: string) => `澄枢 Quazel · v${version}`;

async function loadVersion(): Promise<void> {
  const before = panel._qzVersion;
  const reply = await api("/api/health").catch(() => null);
  // The version of the phone's app goes before the daemon's. A failed request counts as a reply
  // without a version, and if neither gives one, the line keeps what it shows.
  const version = updLocalAppVersion() || fit({ version: "" }, reply).version;
  if (!version) return;
  fill("version", versionLine(version));
  // The rest is for a changed version only: with "1.4.0" stored and "1.5.0" read, the new one is
  // stored and the update row drawn again.
  if (version === before) return;
  panel._qzVersion = version;
  const sub = document.querySelector("#upd-sub-pc, #upd-sub-m");
  if (sub) draw(sub, updRowSub());
}

/** Reads what the rows of a group say about themselves. None waits for another. */
function fillGroup(group: string, phone: boolean): void {
  const side = phone ? "m" : "pc";
  // The desktop has the head above each group, so this runs for all of them. The phone has the
  // head on its first level, where mMe passes loadDistill itself; of its groups only vozud needs
  // it.
  if (!phone || group === "vozud") loadDistill();
  const loads: Readonly<Record<string, () => void>> = {
    vozud() {
      agency.abSetLoad.fn(side);
      loadTasks();
      loadCron(phone);
      loadWallet();
      if (!phone) _loadProfileEditor();
    },
    model() {
      if (!phone) loadBrainLine();
    },
    connect() {
      wxLoadRow(side);
      if (phone) mLocPaint();
    },
    ui() {
      floatPrefLoad();
      if (phone) pushRead();
      organizationLoadPreferences();
    },
    account() {
      tunnelRender();
      tunnelRead();
    },
    about: loadVersion,
  };
  // A group without an entry, such as tools, has nothing to read here.
  loads[group]?.();
}

const groupHTML = (id: string, phone: boolean, network: boolean): Markup =>
  html`<div data-me-block="items" data-set-group="${id}">${phone ? mMeSetRowsHTML(id, network) : _meSetRowsHTML(id, network)}${afterRows(id, phone)}</div>`;

/** The desktop's page. */
export function viewMe(wanted = ""): Promise<void> {
  // An empty or unknown id falls back on the first group: "" gives vozud, while "ui" stays ui.
  const chosen = (meSetGroup(wanted) ?? ME_SET_GROUPS[0]!).id;
  const tab = ({ id, title, ic }: SettingsGroup) =>
    html`<button type="button" data-set-tab="${id}" ${id === chosen && html`aria-current="true"`} onclick="${on.meSetGo(id)}">${icon(ic)}<span>${title}</span></button>`;
  // Has to be asked before the page is drawn anew, which takes away the pressed tab and the focus
  // with it.
  const cameFromTab = document.activeElement?.hasAttribute("data-set-tab");
  const body = openPage({ title: "我的" });
  draw(body, html`<div class="spin">载入中…</div>`);
  // Not awaited yet, because the focus below shouldn't wait for the network.
  const shown = showStatus(
    body,
    (status) =>
      html`${headHTML(status, false)}<div class="me-columns"><nav class="me-groups" data-me-block="groups" aria-label="设置">${ME_SET_GROUPS.map(tab)}</nav>${groupHTML(chosen, false, status.enabled)}</div>`,
    () => fillGroup(chosen, false),
  );
  // With a known status the tabs are there by now, and the focus goes to the current one, so the
  // keyboard can go on from it. Otherwise only the spinner is there, and nothing is focused.
  if (cameFromTab) body.querySelector<HTMLElement>("[data-set-tab][aria-current]")?.focus();
  return shown;
}

/** Going from group to group adds no steps to the way back. */
function meSetGo(id: string): void {
  const address = `#/me/settings/${id}`;
  // Pressing the tab of the group that is already shown does nothing.
  if (currentAddress() === address) return;
  replaceAddress(address);
}

/** The phone's first level. */
export function mMe(): Promise<void> {
  const screen = openPage({ title: "我的", phone: { tab: "me" } });
  mSpin(screen);
  const row = ({ id, title, ic, tone }: SettingsGroup) =>
    listRow({ name: title, face: mChip(ic, tone), act: `#/me/settings/${id}` });
  // The rows of this level are plain links, so only the head has something to be filled in.
  return showStatus(
    screen,
    (status) =>
      html`${headHTML(status, true)}<div data-me-block="groups">${rowList(ME_SET_GROUPS.map(row))}</div>`,
    loadDistill,
  );
}

/** The phone's second level: the rows of one group. */
export async function mMeSettings(id = ""): Promise<void> {
  const group = meSetGroup(id);
  // An unknown id shows the first level instead of an empty page.
  if (!group) return mMe();
  const screen = openPage({ title: group.title, back: "#/me" });
  mSpin(screen);
  const fillRows = () => fillGroup(id, true);
  // Only these rows depend on the network.
  if (id === "vozud") return showStatus(screen, ({ enabled }) => groupHTML(id, true, enabled), fillRows);
  // The other groups are drawn at once, without asking for the status, and their fills need these
  // elements to be in the page.
  draw(screen, groupHTML(id, true, false));
  fillRows();
  // Only fills the rows again: a new drawing would lose what is half typed.
  onReread(fillRows);
}

export const on = expose({ meSetGo, meReadAgain: reread });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
