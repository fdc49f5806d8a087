// Taking messages back, from everybody (recall) or only from the owner's own side (delete), in conversations with
// friends and groups. Bubbles carry what can be done with them, so that menus find it there.

import { byName, type Exposed, expose, theElement } from "../../core/by-name";
import { qzCopy } from "../../core/input/copy";
import { html, type Markup, nothing } from "../../core/markup";
import { api } from "../../core/requests/daemon";
import { deed, hasEnded } from "../../core/requests/deed";
import { fit, optional } from "../../core/shape";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { toast } from "../../core/toasts/toast";
import { timeOf } from "../../core/words/format";
import { inputOnScreen } from "../composer/composer";
import { rewrite } from "../composer/part";
import { pcQuoteBack } from "../composer/quote-chip";
import { forgetReads } from "../conversation/as-it-was";
import { refreshConversation } from "../conversation/view";
import type { GroupSummary } from "../records";
import { chatAttLabel } from "./attachments";
import { callOff } from "./outbox";

/** The messages that one bubble shows. */
interface RecallTarget {
  readonly kind: "friend" | "group";
  /** The friend's fingerprint or the group's id. */
  readonly key: string;
  readonly ids: readonly string[];
  /** Joins them with what was sent in the same go, and may still wait. */
  readonly batch?: string | undefined;
}

/** What the daemon says of a message of a friend or a group, as far as taking it back depends on it. */
interface RecallableMessage {
  readonly id: string;
  /** "out" is the owner's side, also when the Vozud wrote for them. */
  readonly dir: string;
  readonly ts: string;
  readonly body?: string;
  readonly type?: string;
  readonly status?: string;
  readonly recalled?: boolean;
  readonly auto?: boolean;
  readonly by?: string;
  readonly batch?: string;
  /** Later messages that are drawn in the same bubble. */
  readonly _batch?: readonly { readonly id: string }[];
}

/** For how many seconds a message can be recalled. The daemon has the last word. */
let _chatRecallWin = 120;

export function chatRecallWinSet(reply: { readonly recall_window_sec?: number }): void {
  if (reply.recall_window_sec && reply.recall_window_sec > 0) _chatRecallWin = reply.recall_window_sec;
}

function isRecent(ts: string | undefined): boolean {
  const sent = timeOf(ts);
  return !!sent && Date.now() - sent.getTime() < _chatRecallWin * 1000;
}

export function chatCanRecall(m: RecallableMessage): boolean {
  const plain = !m.type || m.type === "text";
  const arrived = !["error", "stopped", "retried"].includes(m.status ?? "");
  return m.dir === "out" && !m.recalled && plain && arrived && isRecent(m.ts);
}

/** The attributes of a message's bubble. */
export function chatRecallAttr(kind: RecallTarget["kind"], key: string, m: RecallableMessage): Markup {
  if (!m.id) return nothing;
  const target = markerOf({ kind, key, ids: [m, ...(m._batch ?? [])].map(({ id }) => id), batch: m.batch });
  return html`data-del="${target}"${chatCanRecall(m) && html` data-recall="${target}" data-recall-ts="${m.ts}"`}`;
}

const markerOf = ({ kind, key, ids, batch = "" }: RecallTarget): string =>
  [kind, key, ids.join(), batch].join("|");
const bubbleOf = (target: RecallTarget) =>
  document.querySelector<HTMLElement>(`[data-del="${CSS.escape(markerOf(target))}"]`);

function targetIn(marker: string | undefined): RecallTarget | null {
  const [kind, key, list = "", batch] = (marker ?? "").split("|");
  const ids = list.split(",").filter(Boolean);
  return key && ids.length > 0 && (kind === "friend" || kind === "group") ? { kind, key, ids, batch } : null;
}

/** What can be recalled by this bubble now, however long ago it was drawn. */
export function chatRecallOf(bubble: Element): RecallTarget | null {
  const marked = bubble.closest<HTMLElement>("[data-recall]");
  return isRecent(marked?.dataset.recallTs) ? targetIn(marked!.dataset.recall) : null;
}

export function chatDelOf(bubble: Element): RecallTarget | null {
  return targetIn(bubble.closest<HTMLElement>("[data-del]")?.dataset.del);
}

export const chatRecallDo = (target: RecallTarget): Promise<void> => takeBack(target, "recall");

export async function chatDelDo(target: RecallTarget): Promise<void> {
  const sure = await uiConfirm({
    title: "删除这条消息",
    body: html`只从你这边删掉，对方那边还看得到。要让对方也看不到，发出 2 分钟内用「撤回」。`,
    okText: "删除",
    danger: true,
  });
  if (sure) await takeBack(target, "delete");
}

const LATEST = { messages: [{ id: "", recalled: optional(false) }] };

/** One message after the other, up to the first that is refused; then the conversation shows what came of it. */
async function takeBack(target: RecallTarget, action: "recall" | "delete"): Promise<void> {
  const { kind, key, ids, batch } = target;
  const conversation = `/api/a2a/${kind === "group" ? "groups" : "conversations"}/${encodeURIComponent(key)}`;
  const history = kind === "group" ? `${conversation}/messages` : conversation;
  const bubble = bubbleOf(target);
  bubble?.setAttribute("aria-busy", "true");
  if (batch && action === "recall") callOff(batch);
  for (const id of ids) {
    const path = `${conversation}/messages/${encodeURIComponent(id)}/${action}`;
    const isThere = async () => {
      const { messages } = fit(LATEST, await api(`${history}?limit=15&message=${encodeURIComponent(id)}`));
      const message = messages.find((one) => one.id === id);
      return action === "delete" ? message !== undefined : !message?.recalled;
    };
    if (
      !(await deed(action === "recall" ? "消息没撤回" : "删除失败：{message}", (send) => send(path, "POST"), {
        look: hasEnded(isThere),
      }))
    )
      break;
  }
  forgetReads();
  // Conversations wait with drawing while text in them is selected, and the menu was opened on some.
  getSelection()?.removeAllRanges();
  // The lists quote the last message.
  byName.chatListsRead?.(kind === "group" ? "groups" : "people");
  await refreshConversation();
  bubble?.removeAttribute("aria-busy");
}

/** Stands in place of a recalled message. Only its owner still has the text, and can write it anew. */
export function chatRecalledHTML(m: RecallableMessage, name: string, phone: boolean): Markup {
  const mine = m.dir === "out";
  const typed = mine && m.body && !m.auto && m.by !== "vozud";
  const edit =
    typed &&
    html` <button type="button" class="link-btn chat-act chat-recall-edit" data-text="${m.body}" onclick="${on.chatRecallEdit(theElement)}">重新编辑</button>`;
  return html`<div class="${phone ? "mb-row" : "wx-row sysrow"} chat-recalled" id="msg-${m.id}"><span class="chat-recalled-pill">${recalledBy(
    mine ? "" : name || "对方",
  )}${edit}</span></div>`;
}

/** What stands in place of a recalled message; no name is the owner's own. */
// stays Chinese: the whole sentence has its English
export const recalledBy = (name: string) => (name ? `${name} 撤回了一条消息` : "你撤回了一条消息");

/** Puts a recalled text back into the composer, behind what stands there, and its quote above, unless there is another. */
async function chatRecallEdit(button: HTMLElement): Promise<void> {
  const text = button.dataset.text ?? "";
  const input = inputOnScreen();
  if (!input) {
    if (await qzCopy(text)) toast("输入框现在不能打字，原文已复制");
    else toast("复制失败", "error");
    return;
  }
  const words = pcQuoteBack(input.dataset.draftKey ?? "", text);
  rewrite(input, input.value.trim() ? `${input.value.trimEnd()}\n${words}` : words);
  input.focus();
  input.setSelectionRange(input.value.length, input.value.length);
}

/** The last thing said in a group, for lists. */
// stays Chinese: it is part of that sentence
export function groupLastPreview(group: GroupSummary): string {
  if (group.last_recalled)
    return recalledBy(group.last_recalled_mine ? "" : group.last_recalled_name || "有人");
  return group.last_body || (group.last_artifact ? chatAttLabel(group.last_artifact) : "（还没发言）");
}

export const on = expose({ chatRecallEdit });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
