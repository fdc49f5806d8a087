// The way to the views for those who look into the engine, at the foot of the owner's settings. Whether it shows is this
// browser's choice; it changes nothing in the daemon.

import { type Exposed, expose } from "../../core/by-name";
import { html, type Markup, replace } from "../../core/markup";
import { theTick } from "../../core/page-parts/forms";
import { section } from "../../core/page-parts/pages";
import { mChip } from "../../core/page-parts/phone-frame";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { stored } from "../../core/stored";

/**
 * Draws a settings section with a switch, and below it, once that is on, a row leading to the
 * debug views. The choice is kept under one stored key, "1" for on and cleared for off, and each
 * drawing reads it afresh. Phone and desktop share the code and differ in id, icon and where the
 * row leads.
 */
const shown = stored("qz.debug.entry", "");

const entryHTML = (phone: boolean): Markup => {
  const name = "显示内部调试入口";
  const isOn = shown.get() === "1";
  const face = phone ? { face: mChip("gear", "teal") } : { icon: "gear" as const };
  const toggle = html`<input type="checkbox" role="switch" class="sw" aria-label="${name}" ${isOn && "checked"} onchange="${on.debugEntryToggle(theTick, phone)}">`;
  const rows = [
    listRow({ ...face, name, controls: toggle }),
    isOn &&
      listRow({
        ...face,
        name: "内部调试",
        soft: "后台任务的运行状态 · 只读",
        act: phone ? "#/internal-debug" : on.openObservationPage(),
        opens: true,
      }),
  ];
  return html`<div id="${phone ? "m" : "pc"}-debug-entry">${section("开发与调试", rowList(rows))}</div>`;
};

export const mDebugEntryHTML = (): Markup => entryHTML(true);
export const pcDebugEntryHTML = (): Markup => entryHTML(false);

/**
 * The choice is stored before the redraw, because entryHTML reads it back. The id must match the
 * one entryHTML writes, or the section isn't found.
 */
function debugEntryToggle(show: boolean, phone: boolean): void {
  if (show) shown.set("1");
  else shown.clear();
  replace(document.getElementById(`${phone ? "m" : "pc"}-debug-entry`)!, entryHTML(phone));
}

/**
 * With "noopener" the new page gets no handle on this one.
 */
const openObservationPage = (): void => void window.open("/matters-debug.html", "_blank", "noopener");

const on = expose({ debugEntryToggle, openObservationPage });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
