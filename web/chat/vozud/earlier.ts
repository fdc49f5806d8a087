// A notice can lead to an earlier conversation of the owner with their Vozud. There they can read; to write, they go back
// to the current one.

import { addressQuery } from "../../core/address";
import { element, html } from "../../core/markup";
import { vozudOrganizationID } from "../conversation/paging";
import type { MainChatState } from "../records";
import { VOZUD } from "../state";

export function notificationOwnerIsHistorical({ current_conv_id }: MainChatState): boolean {
  const conv = addressQuery().get("conv") ?? "";
  return conv !== "" && conv !== current_conv_id;
}

/** Locks the composer of an earlier conversation; the way back stands above it. */
export function notificationOwnerContext(d: MainChatState): void {
  if (vozudOrganizationID() || !notificationOwnerIsHistorical(d)) return;
  const input = document.querySelector<HTMLTextAreaElement>("#vozud-input, #m-vozud-input");
  const bar = input?.closest(".ma-inputbar, .mc");
  if (!input || !bar) return;
  for (const control of [input, ...bar.querySelectorAll("button")]) control.disabled = true;
  if (bar.querySelector(".notification-history-link")) return;
  const back = html`<a class="notification-history-link" href="#/chat/${VOZUD}">正在查看通知所在会话 · 返回当前对话继续聊天 ›</a>`;
  bar.prepend(element(back));
}
