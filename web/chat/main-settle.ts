// What becomes of a sentence: a read finds it in the history, or the owner gets it back.

import { chatDraftGet, chatDraftPut, chatDraftSent } from "../core/drafts";
import { toast } from "../core/feedback";
import { CHAT_SEND_CONFIRM_MS, chatSentCount } from "../core/sent";
import { type Face, idOf, inputOf, saidIn, settle } from "./main-face";
import type { MainChatState, OwnerMsg } from "./records";
import { chatImgCount, chatImgRestore, type TrayItem } from "./tray";

/** What came back and waits until its composer is free. */
interface Returned {
  readonly draftKey: string;
  text: string;
  items: readonly TrayItem[];
}

let returned: Returned[] = [];

/** Puts words and attachments back, each as soon as the owner has nothing of their own there. */
export function giveBack(face: Face, draftKey: string, text: string, items: readonly TrayItem[]): void {
  chatDraftSent(draftKey, text, false);
  returned.push({ draftKey, text, items });
  takeBack(face);
}

/** Called whenever the composer may have become free. */
export function takeBack(face: Face): void {
  const input = inputOf(face);
  const tray = idOf(face, "vozud");
  if (!input) return;
  for (const back of returned.filter(({ draftKey }) => draftKey === input.dataset.draftKey)) {
    const { text, items } = back;
    if (items.length > 0 && chatImgCount(tray) === 0) {
      back.items = [];
      chatImgRestore(tray, items);
    }
    // Its draft may have brought a text back already.
    if (!input.value.trim() || input.value.trim() === text.trim()) back.text = "";
    if (text && !input.value.trim()) {
      input.value = text;
      input.dispatchEvent(new Event("input", { bubbles: true }));
    }
  }
  returned = returned.filter(({ text, items }) => text || items.length > 0);
}

let suggested = { value: "", own: "" };

/** Puts a suggestion into the composer, unsent: behind the owner's words, and in place of the suggestion before. */
export function suggest(face: Face, text: string): void {
  const input = inputOf(face);
  if (!input) return;
  const own = input.value === suggested.value ? suggested.own : input.value.trim();
  input.value = [own, text].filter(Boolean).join("\n");
  suggested = { value: input.value, own };
  input.dispatchEvent(new Event("input", { bubbles: true }));
  input.focus();
}

// A page that closes while words wait keeps them in the draft, behind what the owner was typing.
addEventListener("pagehide", () => {
  for (const { draftKey, text } of returned) {
    const draft = chatDraftGet(draftKey);
    if (draft !== text) chatDraftPut(draftKey, [draft, text].filter(Boolean).join("\n\n"));
  }
});

const hasAttachment = (m: OwnerMsg) => m.dir === "in" && !m.kind && !!(m.images?.length || m.files?.length);

/** How many messages of the owner could be this one. */
export function countLike(messages: readonly OwnerMsg[], body: string): number {
  return body ? chatSentCount(messages, body) : messages.filter(hasAttachment).length;
}

/** Settles what was said against a read of its conversation. */
export function reconcile(face: Face, d: MainChatState): void {
  for (const sentence of saidIn(d)) {
    const { body, items, seen, since, draftKey, failure } = sentence;
    if (failure) continue;
    if (countLike(d.messages, body) > seen) {
      settle(sentence);
      chatDraftSent(draftKey, body, true);
    } else if (!d.processing && Date.now() - since > CHAT_SEND_CONFIRM_MS) {
      settle(sentence);
      toast("这句话没送到分身，已放回输入框，请重发", "error");
      giveBack(face, draftKey, body, items);
    }
  }
}
