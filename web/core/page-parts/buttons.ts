// Whatever can be pressed. What pressing does is an address or a call, so that a link is a link and a button a button:
//
//   btn("去应用广场", "#/discover", "plain", "box")
//   btn("停止", on.stopRun(run.id), "stop")

import { type IconName, icon } from "../drawing/icons";
import { html, type Markup, type Part } from "../markup";

type Mark = "disabled" | "data-for-good" | "data-again" | "data-no-i18n";
/** More attributes of a tag. A text would get out of its quotes there, so one with a value comes through `html`. */
export type Attributes = Markup | Mark | "" | false | undefined | readonly Attributes[];

/** An address, or a call as `on.x(…)` writes it. */
export type Act = string | Markup;

/**
 * One filled button on a page (`main`), and only where one answer is the expected one; `plain` ones among equals are
 * outlined; what stands in every row is `quiet`. `gold` asks to be let in again, `danger` destroys, `stop` ends what
 * runs.
 */
export type Look = "main" | "plain" | "quiet" | "gold" | "danger" | "stop";

const LOOKS: Record<Look, string> = {
  main: "btn",
  plain: "btn ghost",
  quiet: "btn quiet",
  gold: "btn gold",
  danger: "btn danger",
  stop: "btn danger stop",
};

export function btn(word: Part, act: Act, look: Look = "plain", sign?: IconName, more?: Attributes): Markup {
  const drawing = sign ?? (look === "stop" && "stop");
  return pressable(act, LOOKS[look], html`${drawing && icon(drawing)}${word}`, more);
}

/** A button that is only an icon: its name shows above it and is read out. */
export function iconBtn(sign: IconName, name: string, act: Act, more?: Attributes): Markup {
  return pressable(act, "icon-btn", icon(sign), html`title="${name}" aria-label="${name}" ${more}`);
}

/**
 * The cross at the corner of a dialog, a sheet or a drawer. It may be pressed by a slip, so words that would be lost are
 * asked about first; a button that says "关闭" gets the same by `leaves`.
 */
export function cross(act?: Markup, look = "icon-btn"): Markup {
  return html`<button type="button" class="${look}" title="关闭" aria-label="关闭" ${leaves} ${act && html`onclick="${act}"`}>${icon("x")}</button>`;
}
export const leaves = html`data-leave`;

/** Something that acts, with a look of its own; without an act it is only shown. `more` are further attributes. */
export function pressable(act: Act | undefined, look: string, content: Part, more?: Attributes): Markup {
  if (act === undefined) return html`<span class="${look}" ${more}>${content}</span>`;
  if (typeof act === "string") return html`<a class="${look}" href="${act}" ${more}>${content}</a>`;
  return html`<button type="button" class="${look}" onclick="${act}" ${more}>${content}</button>`;
}
