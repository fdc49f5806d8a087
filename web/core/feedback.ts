// Telling the owner how it went: a toast for what they did, a card in place of a page that couldn't load.

import { t } from "./labels";
import { element, html, type Markup } from "./markup";

const TOAST_MS = 3200;
const ERROR_TOAST_MS = 7000;

/** What one types in or presses at the foot of a page. */
const AT_THE_FOOT = "[data-foot]";

/** Where toasts stand, the newest at the bottom, above whatever is in use there. */
export function toasts(): Element {
  const place =
    document.getElementById("toasts") ?? document.body.appendChild(element(html`<div id="toasts"></div>`));
  const tops = [...document.querySelectorAll(AT_THE_FOOT)].map((one) => one.getBoundingClientRect().top);
  const top = Math.min(...tops.filter((top) => top > 0));
  place.style.bottom = Number.isFinite(top) ? `${Math.round(innerHeight - top + 12)}px` : "";
  return place;
}

/** A short line at the foot of the window; errors stay longer. */
export function toast(message: string, kind?: "error" | "success" | (string & {})): void {
  const line = document.createElement("div");
  line.className = kind ? `toast toast-${kind}` : "toast";
  line.setAttribute("role", kind === "error" ? "alert" : "status");
  line.textContent = message;
  toasts().append(line);
  setTimeout(() => line.remove(), kind === "error" ? ERROR_TOAST_MS : TOAST_MS);
}

/** How browsers name a request that got no answer. */
const NO_ANSWER = /^(failed to fetch|load failed|networkerror)/i;

/** What to tell the owner about a failure. */
export function messageOf(failure: unknown): string {
  if (failure instanceof TypeError && NO_ANSWER.test(failure.message)) return t("连不上澄枢");
  return failure instanceof Error ? failure.message : String(failure);
}

/** Stands in place of a part of a drawer, a sheet or a page that couldn't be read. */
export const noAnswer = (failure: unknown): Markup =>
  html`<p class="none" data-i18n>载入失败: <span>${messageOf(failure)}</span></p>`;

/** Stands in a page's place when its first load failed. */
export function errCard(failure: unknown): Markup {
  return html`<div class="card" data-i18n><div class="card-b">载入失败: <span>${messageOf(failure)}</span><br><a href="#/">${t("backHome")}</a></div></div>`;
}
