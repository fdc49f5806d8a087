// Telling the owner how it went: a toast for what they did, a card in place of a page that couldn't load.

import { t } from "./labels";
import { element, html, type Markup } from "./markup";

const TOAST_MS = 3200;
const ERROR_TOAST_MS = 7000;

/** Where toasts stand, the newest at the bottom. */
function toasts(): Element {
  return (
    document.getElementById("toasts") ?? document.body.appendChild(element(html`<div id="toasts"></div>`))
  );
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

/** What to tell the owner about a failure. */
export function messageOf(failure: unknown): string {
  return failure instanceof Error ? failure.message : String(failure);
}

/** Stands in a page's place when its first load failed. */
export function errCard(failure: unknown): Markup {
  return html`<div class="card"><div class="card-b">载入失败: <span>${messageOf(failure)}</span><br><a href="#/">${t("backHome")}</a></div></div>`;
}
