// Telling a message that was refused from one whose connection broke: that one may have arrived, and counts as sent
// as soon as the history holds it.

import type { ApiError } from "./daemon";

/** How long a text may be missing from the history, while the Vozud is idle, before it counts as lost. */
export const CHAT_SEND_CONFIRM_MS = 45_000;

/** Whether the message certainly didn't arrive. */
export function chatSendErrorIsDefinite(failure: unknown): boolean {
  const { status, tunnelOffline } = (failure ?? {}) as Partial<ApiError>;
  return !!status || !!tunnelOffline;
}

interface HistoryMessage {
  readonly dir: string;
  readonly kind?: string;
  readonly body: string;
}

/** How often the owner has said exactly this. */
export function chatSentCount(messages: readonly HistoryMessage[], body: string): number {
  return messages.filter((m) => m.dir === "in" && !m.kind && m.body === body).length;
}

export function chatPendingTypingText(netBroken: boolean): string {
  return netBroken ? "连接中断，正在确认这句话是否送达…" : "分身正在处理…";
}

export function chatProcTypingText(
  state: { readonly processing: boolean; readonly processing_image: boolean },
  netBroken: boolean,
): string {
  if (state.processing && state.processing_image) return "正在看图，图片较大，需要一点时间…";
  return chatPendingTypingText(netBroken);
}
