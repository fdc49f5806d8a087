// Telling the owner how it went: a toast for what they did, a card in place of what couldn't be read.

import { icon } from "../drawing/icons";
import { element, html, type Markup, type Part } from "../markup";
import { t } from "../words/labels";
import { speak } from "./aloud";

const TOAST_MS = 3200;
const ERROR_TOAST_MS = 7000;

/** What one types in or presses at the foot of a page. */
const AT_THE_FOOT = "[data-foot]";

/** Where it begins; nothing when there is none. */
export function topOfFoot(): number | undefined {
  const tops = [...document.querySelectorAll(AT_THE_FOOT)].map((one) => one.getBoundingClientRect().top);
  const top = Math.min(...tops.filter((top) => top > 0));
  return Number.isFinite(top) ? top : undefined;
}

/** Where toasts stand, the newest at the bottom, above whatever is in use there. */
export function toasts(): Element {
  const place =
    document.getElementById("toasts") ?? document.body.appendChild(element(html`<div id="toasts"></div>`));
  const top = topOfFoot();
  place.style.bottom =
    top === undefined ? "" : `max(${Math.round(innerHeight - top + 12)}px, var(--hidden-below, 0px) + 12px)`;
  return place;
}

/** A short line at the foot of the window; errors stay longer. */
export function toast(message: string, kind?: "error" | "success"): void {
  // An alert speaks for itself. A status that comes with its words doesn't in every browser.
  const role = kind === "error" ? html`role="alert"` : html`role="status" aria-live="off"`;
  const line = element(
    html`<div class="${kind ? `toast toast-${kind}` : "toast"}" ${role} data-says="${message}">${message}</div>`,
  );
  // What is said again stands there once.
  toasts()
    .querySelector(`[data-says="${CSS.escape(message)}"]`)
    ?.remove();
  toasts().append(line);
  if (kind !== "error") speak(line);
  setTimeout(() => line.remove(), kind === "error" ? ERROR_TOAST_MS : TOAST_MS);
}

/** How browsers name a request that got no answer. */
const NO_ANSWER = /^(failed to fetch|load failed|networkerror)/i;

/** What to tell the owner about a failure. */
export function messageOf(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  const { name, message } = failure;
  if (name === "TypeError" && NO_ANSWER.test(message)) return t("连不上澄枢");
  // A page of HTML comes from a proxy, or from a network that wants its user to sign in.
  if (/^(Timeout|Abort|Syntax)Error$/.test(name)) return t("澄枢没有回答");
  return message;
}

/** Stands in the place of whatever is being read. */
export const LOADING = html`<div class="spin">载入中…</div>`;

const whyUnread = (failure: unknown): Markup =>
  html`<p>载入失败: <span data-no-i18n>${t(messageOf(failure))}</span></p>`;

/**
 * Stands in the place of whatever couldn't be read, be it a page or a list in a drawer: why, perhaps in words of its own, and
 * a button that reads it `again`. `showFailure` (show.ts) brings that one along.
 */
export const errCard = (failure: unknown, again: Part, says: Part = whyUnread(failure)): Markup =>
  html`<div class="empty" data-failed data-i18n>${icon("warn")}${says}${again}</div>`;
