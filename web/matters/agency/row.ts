// "办事方式" among the owner's settings: how much the Vozud may do alone. The settings below it unfold on the desktop and
// have a page of their own on the phone. An older daemon knows two ways only, and the row is then the choice between them.

import { lastWish } from "../../core/asking";
import { callUp, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup, replace } from "../../core/markup";
import { mChip } from "../../core/page-parts/phone-frame";
import { listRow } from "../../core/page-parts/pieces";
import { api } from "../../core/requests/daemon";
import { deed, holds } from "../../core/requests/deed";
import { fit } from "../../core/shape";

export type Side = "pc" | "m";

const TWO_WAYS = { full: "分身全权", ask: "重要的事问我" };

/** The way that holds, of the two that an older daemon has; unknown with any other. */
let way: string | undefined;

export function agencyRowHTML(side: Side): Markup {
  return html`<div id="ab-row-${side}">${way === undefined ? newRowHTML(side) : agencyOldRowHTML(side)}</div>`;
}

function newRowHTML(side: Side): Markup {
  const name = "办事方式";
  const sum = html`<span id="ab-sum-${side}"></span>`;
  if (side === "m") return listRow({ name, face: mChip("check", "teal"), soft: sum, act: "#/me/agency" });
  const arrow = html`<span id="ab-chev-pc" class="arrow">${icon("down")}</span>`;
  const act = callUp("abSetToggle", "pc");
  return html`${listRow({ name, icon: "check", value: sum, arrow, act })}<div id="ab-panel-pc" hidden></div>`;
}

function agencyOldRowHTML(side: Side): Markup {
  const name = "办事方式";
  const button = ([mode, label]: string[]) =>
    html`<button type="button" class="${mode === way && "on"}" data-mode="${mode}" ${mode === "full" && "data-for-good"} aria-pressed="${String(mode === way)}" onclick="${on.agencySet(mode!, side)}">${label}</button>`;
  const ways = html`<div class="view-switch" id="agency-seg-${side}" role="group" aria-label="${name}">${Object.entries(TWO_WAYS).map(button)}</div>`;
  if (side === "pc") return listRow({ name, icon: "check", controls: ways });
  return listRow({ name, face: mChip("check", "teal"), soft: ways });
}

/** Makes the row the choice between the two ways of an older daemon, or again the way to all settings when it knows more. */
export function drawWays(side: Side, mode: string | undefined): void {
  const isOther = (way === undefined) !== (mode === undefined);
  way = mode;
  const row = document.getElementById(`ab-row-${side}`);
  if (row && isOther) replace(row, agencyRowHTML(side));
  if (mode !== undefined) agencyPaint(side, mode);
}

/** Lights the way that holds. */
function agencyPaint(side: Side, mode: string): void {
  for (const button of document.querySelectorAll<HTMLElement>(`#agency-seg-${side} [data-mode]`)) {
    const chosen = button.dataset.mode === mode;
    button.classList.toggle("on", chosen);
    button.setAttribute("aria-pressed", String(chosen));
  }
}

const save = lastWish(async ({ mode, side }: { mode: string; side: Side }, isLast) => {
  const reply = await deed<unknown>("没改成：{message}", (send) => send("/api/agency", "POST", { mode }), {
    sets: "/api/agency",
    look: holds(
      async () => fit({ mode: "" }, await api("/api/agency")),
      (now) => now.mode === mode,
    ),
  });
  if (reply !== undefined) way = fit({ mode }, reply).mode;
  if (way !== undefined && isLast()) agencyPaint(side, way);
});

const agencySet = (mode: string, side: Side): Promise<void> => save({ mode, side });

export const on = expose({ agencySet });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
