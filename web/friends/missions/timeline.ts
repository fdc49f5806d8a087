// How far a mission has come: five steps, unless it was declined or called off before.

import { html, type Markup } from "../../core/markup";
import { fmtTimeSec } from "../../core/words/format";
import type { Mission } from "../records";
import type { Direction } from "./status";

/**
 * Builds the list of steps from a mission's status, history and own time. The order of this table
 * matters: the place of the current status in it splits the steps into done, current and still to
 * come. Cancelled and rejected missions don't use it and get a short list of their own.
 */
const STEPS = [
  ["assigned", "任务发出"],
  ["in_progress", "对方接单 · 进行中"],
  ["delivered", "已交付，待验收"],
  ["accepted", "验收通过"],
  ["settled", "已结算到账"],
] as const;

/** In the words for those who do the work themselves. */
const OWN = new Map([
  ["对方接单 · 进行中", "你接单 · 进行中"],
  ["对方婉拒了任务", "你婉拒了任务"],
]);

type Look = "done" | "now" | "next" | "refused";

export function _missionTimeline({ status, history, ts }: Mission, dir: Direction): Markup {
  // Of several entries for one state the latest counts.
  const times = new Map(history.map((entry) => [entry.status, entry.ts]));
  // A history without a time for the first step borrows the mission's own.
  if (!times.get("assigned")) times.set("assigned", ts);

  const row = (look: Look, mark: string | number, label: string, state?: string) => {
    const time = state && times.get(state);
    return html`<li class="${look}" ${look === "now" && html`aria-current="step"`}><i>${mark}</i><time>${!!time && fmtTimeSec(time)}</time><span>${(dir === "received" && OWN.get(label)) || label}</span></li>`;
  };
  const rows = () => {
    if (status === "cancelled") return row("refused", "✕", "任务已取消", status);
    if (status === "rejected")
      return [row("done", "✓", "任务发出", "assigned"), row("refused", "✕", "对方婉拒了任务", status)];
    const state = status === "rework" ? "delivered" : status;
    // A status that is no step, such as "open", gives -1 and is raised to 0, the first step.
    const at = Math.max(
      0,
      STEPS.findIndex(([key]) => key === state),
    );
    return STEPS.map(([key, label], i) => {
      // For "delivered" `at` is 2: two steps are done, the third is current, the last show 4 and
      // 5. Once settled, the last step counts as done too.
      if (i < at || status === "settled") return row("done", "✓", label, key);
      if (i > at) return row("next", i + 1, label);
      // Rework stands in the place of "delivered" but takes its time from its own entry.
      return status === "rework"
        ? row("refused", "↻", "交付被打回，重做中", status)
        : row("now", "●", label, key);
    });
  };
  return html`<ol class="mission-steps">${rows()}</ol>`;
}
