// The desktop's rail: brand, navigation, the conversations, and the owner's corner, with the marks that keep
// themselves current. A mark that can't be refreshed keeps what it showed.

import { byName, callUp, type Exposed, expose, theEvent } from "../by-name";
import { type IconName, icon } from "../drawing/icons";
import { draw, drawChanged, html, type Markup } from "../markup";
import { api } from "../requests/daemon";
import { fit } from "../shape";
import { panel } from "../state";
import { on as more, pcMoreWire } from "./more-popover";
import { on as folding, foldWire } from "./rail-fold";

/**
 * entryHTML turns the entries of main and more into links. For me and notices drawRail writes the
 * markup itself and takes only address, route and label, so an icon, badge or hidden set on those
 * two has no effect.
 */
interface RailEntry {
  /**
   * lightRail compares it with the lit route, and entryHTML builds the element's id from it, so
   * two entries of main and more must not share one.
   */
  readonly route: string;
  readonly address: string;
  readonly label: string;
  readonly icon: IconName;
  readonly badge?: string;
  readonly hidden?: boolean;
}

/** Where an entry of the rail stands. */
export interface RailEntries {
  readonly main: readonly RailEntry[];
  readonly more: readonly RailEntry[];
  readonly me: RailEntry;
  readonly notices: RailEntry;
}

/**
 * The count starts hidden at 0. pcMoreSyncDot looks for badges without the hidden class, so
 * whoever fills in a count inside the popover must also take that class off, or the dot on "更多"
 * stays away.
 */
function badge(id: string | undefined, quiet = false): Markup | false {
  return !!id && html`<span class="pending-badge hidden ${quiet && "quiet"}" id="${id}">0</span>`;
}

function entryHTML(entry: RailEntry): Markup {
  return html`<a href="${entry.address}" data-route="${entry.route}" id="nav-${entry.route}" class="rail-a ${entry.hidden && "hidden"}"
    title="${entry.label}">${icon(entry.icon)}<span class="rail-label">${entry.label}</span>${badge(entry.badge, entry.route === "matters")}</a>`;
}

export function drawRail(entries: RailEntries): void {
  const rail = document.querySelector(".wrap > header")!;
  draw(
    rail,
    html`
    <div class="brand">
      <a href="#/" class="brand-name" title="首页"><img src="/icon.svg" alt="" width="30" height="30"><b>Quazel</b></a>
      <a href="#/changelog" id="quazel-ver" class="brand-ver" title="查看更新日志"></a>
      <button type="button" id="pcrail-search" class="icon-btn" title="搜索（Ctrl+K）" onclick="${callUp("gsOpen")}">${icon("search")}</button>
      <button type="button" id="pcrail-fold" class="icon-btn" title="收起侧栏" onclick="${folding.sidebarToggle()}">${icon("list")}</button>
    </div>
    <a href="/" id="nav-homeapp" class="rail-a hidden">${icon("apps")}<span class="rail-label">首页应用 · <span id="nav-homeapp-name" data-no-i18n></span></span>${icon("enter", "rail-enter")}</a>
    <nav class="rail-nav" aria-label="导航">
      ${entries.main.map(entryHTML)}
      <div id="pcrail-more">
        <button type="button" id="pcrail-more-btn" class="rail-a" aria-expanded="false" aria-haspopup="true" title="更多"
          onclick="${more.pcMoreToggle(theEvent)}">${icon("more")}<span class="rail-label">更多</span><i id="pcrail-more-dot" class="hidden"></i></button>
        <div id="pcrail-more-pop">${entries.more.map(entryHTML)}</div>
      </div>
    </nav>
    <hr>
    <section id="pcrail-sess" aria-label="聊天">
      <button type="button" id="sess-new" title="新聊天" onclick="${on.newChat()}">${icon("plus")}<span class="rail-label">新聊天</span></button>
      <div id="sess-tabs" class="hidden"></div>
      <div id="sess-list"></div>
    </section>
    <div class="rail-foot">
      <a href="${entries.me.address}" id="nav-me" data-route="${entries.me.route}" class="rail-a" title="${entries.me.label}">
        <span id="me-distill-av">主</span>
        <span class="rail-label rail-who"><b>${entries.me.label}</b><small>主人 · 分身</small></span>
      </a>
      <a href="${entries.notices.address}" id="nav-proposals" data-route="${entries.notices.route}" class="icon-btn" title="${entries.notices.label}">
        ${icon("bell")}<span class="pending-badge hidden" id="pending-badge">0</span></a>
    </div>`,
  );
  // Both look up what draw has just put in place, pcMoreWire without any check for null, so they
  // have to come after it.
  pcMoreWire();
  foldWire();
}

/**
 * sessNew is looked up at the click and not when the rail is drawn, so it may be registered later;
 * until then a click does nothing.
 */
const newChat = () => byName.sessNew?.("__vozud__");

/** Marks the entry of the page on screen, and "更多" when that entry stands in its popover. */
export function lightRail(route: string | undefined): void {
  // This covers the links inside the popover, the owner's corner and the bell too. An undefined
  // route equals none of them and so puts out every light.
  for (const link of document.querySelectorAll<HTMLElement>(".wrap > header [data-route]")) {
    const lit = link.dataset.route === route;
    link.classList.toggle("active", lit);
    if (lit) link.setAttribute("aria-current", "page");
    else link.removeAttribute("aria-current");
  }
  // Reads the active class that the loop has just set, so it must follow the loop.
  const inMore = document.querySelector("#pcrail-more-pop .active") !== null;
  document.getElementById("pcrail-more-btn")?.classList.toggle("active", inMore);
}

const RING_EVERY_MS = 60_000;
let _railDistillAt = 0;

/** The ring around the owner's mark: how much of them the Vozud has understood. */
export async function refreshRailDistill(): Promise<void> {
  const mark = document.getElementById("me-distill-av");
  // Every desktop render gets here by way of refreshRail, so a ring already drawn is asked for
  // again after a minute at the earliest. A newly drawn rail has no ring yet and asks at once, as
  // does one whose first request failed.
  if (!mark || (mark.classList.contains("ring") && Date.now() - _railDistillAt < RING_EVERY_MS)) return;
  // Noted before the request, so a failed one also counts: a ring that is there keeps its old
  // score for another minute.
  _railDistillAt = Date.now();
  const reply = await api("/api/scores").catch(() => null);
  if (reply) showRailDistill(fit({ total: 0 }, reply).total);
}

/** Whoever has just read the score shows it here as well: two of them would stand side by side. */
export function showRailDistill(total: number): void {
  const mark = document.getElementById("me-distill-av");
  if (!mark) return;
  mark.classList.add("ring");
  drawChanged(mark, distillRing(total));
}

/** How well a Vozud knows its owner, 0 to 100, as a ring of this many pixels. */
export function distillRing(score: number, size = 34, unit = ""): Markup {
  // A score of 120 is drawn as 100, and -5 as 0; beyond them the offset below would be negative or
  // longer than the circle.
  const total = Math.min(100, Math.max(0, score));
  const middle = size / 2;
  const width = size > 40 ? 4 : 3;
  // The line is drawn half inside and half outside the radius. At size 34 the radius is 17 - 3 =
  // 14 and the outer edge 15.5, which stays within the picture.
  const radius = middle - width;
  // One dash as long as the whole circle is pushed back by the share that is missing. At size 34 a
  // score of 75 gives a dash of 88.0 and an offset of 22.0, so three quarters are filled, from the
  // top because of the rotation.
  const around = 2 * Math.PI * radius;
  const circle = html`cx="${middle}" cy="${middle}" r="${radius}" fill="none" stroke-width="${width}"`;
  return html`<svg class="distill-ring" viewBox="0 0 ${size} ${size}" width="${size}" height="${size}" role="img" aria-label="蒸馏度 ${total}%">
    <circle class="track" ${circle}/>
    <circle class="filled" ${circle} stroke-linecap="round" transform="rotate(-90 ${middle} ${middle})"
      stroke-dasharray="${around.toFixed(1)}" stroke-dashoffset="${(around * (1 - total / 100)).toFixed(1)}"/>
    <text x="50%" y="50%" dy=".36em" text-anchor="middle">${total}${unit}</text></svg>`;
}

/** The version beside the brand, and the runner that thinks for the Vozud. */
export async function refreshVersion(): Promise<void> {
  const label = document.getElementById("quazel-ver");
  if (!label) return;
  const reply = await api("/api/health").catch(() => null);
  const health = fit({ version: "", runner: "" }, reply);
  // A version that updLocalAppVersion names goes before the daemon's; an empty one falls back to
  // it. If both are empty, the label and the panel's state stay as they were.
  const version = byName.updLocalAppVersion?.() || health.version;
  if (version) {
    label.textContent = `v${version}`;
    panel._qzVersion = version;
  }
  if (health.runner) panel._agentRunner = health.runner;
}

/**
 * drawRail above uses this for its button, which works because it reads it only when called, after
 * the whole module has run.
 */
const on = expose({ newChat });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
