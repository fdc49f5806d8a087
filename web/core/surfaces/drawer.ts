// The desktop's drawer: one surface at the right edge for details, logs and forms, as wide as the owner likes it.

import { type Exposed, expose } from "../by-name";
import { element, html, type Markup, type Part } from "../markup";
import { every, type Stop } from "../page";
import { cross } from "../page-parts/buttons";
import { isUnsaved, outlive } from "../requests/unsaved";
import { stored } from "../stored";
import { type Layer, openLayer, slipOut } from "./layers";

const chosenWidth = stored("quazel-drawer-w", 0);
const MIN_WIDTH = 360;
const MAX_PART_OF_WINDOW = 0.92;

let _drawerPoll: Stop = () => {};
let layer: Layer | undefined;

/**
 * Opens the drawer in place of the one that is open: dark for logs and events, light for reading and forms, and for
 * `settings` so narrow that the page stays in sight, with its `tabBar` as tools.
 * Returns its body. Keep that for answers that come late: a drawer that was closed meanwhile takes them unseen.
 */
export function openDrawer(
  title: Part,
  sub: Part,
  body: Markup,
  tools?: Markup,
  light: boolean | "settings" = false,
): HTMLElement {
  // This one may come by itself, or late.
  const before = document.getElementById("drawer");
  if (before) outlive(before);
  closeDrawer();
  const scrim = element(html`<div id="scrim"></div>`);
  scrim.addEventListener("click", () => slipOut(drawer, closeDrawer));
  const drawer =
    element(html`<aside id="drawer" class="drawer ${light && "light"} ${light === "settings" && light}" aria-labelledby="drawer-title">
    <div id="drawer-resize" title="拖动调节宽度"></div>
    <div class="drawer-head">
      <div><h2 id="drawer-title">${title}</h2><div class="sub">${sub}</div></div>
      ${cross(on.closeDrawer())}
    </div>
    ${!!tools?.text && html`<div class="drawer-tools">${tools}</div>`}
    <div id="drawer-body" class="drawer-log">${body}</div>
  </aside>`);
  const width = chosenWidth.get();
  if (width >= MIN_WIDTH && light !== "settings") drawer.style.width = `${width}px`;
  document.body.append(scrim, drawer);
  document.body.classList.add("drawer-open");
  layer = openLayer({ element: drawer, close: closeDrawer, escape: false });
  letDrag(document.getElementById("drawer-resize")!, () => {
    const before = drawer.offsetWidth;
    return (by) => resize(drawer, before - by);
  });
  return document.getElementById("drawer-body")!;
}

export function closeDrawer(): void {
  _drawerPoll();
  document.getElementById("scrim")?.remove();
  document.getElementById("drawer")?.remove();
  document.body.classList.remove("drawer-open");
  layer?.close();
}

/** Another page begins. A drawer in which something is written stays: the owner is being asked about it (layers.ts). */
export function leaveDrawer(): void {
  const drawer = document.getElementById("drawer");
  if (drawer && !isUnsaved(drawer)) closeDrawer();
}

/** Repeats `tick` for as long as the open drawer stays; it has one such timer. */
export function drawerEvery(ms: number, tick: () => unknown): void {
  _drawerPoll();
  if (document.getElementById("drawer")) _drawerPoll = every(ms, tick);
}

/** Lets the owner drag a handle: `begin` gives what follows the pointer, and is told how far that has come. */
export function letDrag(handle: HTMLElement, begin: () => (by: number) => void): void {
  handle.onpointerdown = (start) => {
    if (start.button !== 0) return;
    start.preventDefault();
    const follow = begin();
    // The handle then gets every move, also above frames and outside the window.
    handle.setPointerCapture(start.pointerId);
    handle.classList.add("dragging");
    handle.onpointermove = ({ clientX }) => follow(clientX - start.clientX);
  };
  handle.onlostpointercapture = () => {
    handle.classList.remove("dragging");
    handle.onpointermove = null;
  };
}

function resize(drawer: HTMLElement, wanted: number): void {
  const width = Math.round(Math.max(MIN_WIDTH, Math.min(innerWidth * MAX_PART_OF_WINDOW, wanted)));
  drawer.style.width = `${width}px`;
  if (!drawer.classList.contains("settings")) chosenWidth.set(width);
}

const on = expose({ closeDrawer });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
