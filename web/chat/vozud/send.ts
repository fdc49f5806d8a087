// Sending a sentence to the Vozud. It shows at once; the history then decides whether it arrived. Whatever
// happens on the way, the words end up in the history or back with the owner, and nothing the owner has typed
// meanwhile is overwritten.

import { byName } from "../../core/by-name";
import { type ApiError, chatSendErrorIsDefinite, say } from "../../core/daemon";
import { messageOf, toast } from "../../core/feedback";
import { t } from "../../core/labels";
import { html } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { chatReplyOf, pcQuoteTake, type ReplyRef } from "../composer/quote-chip";
import { chatFailHTML, chatFailKind } from "../composer/send-failures";
import { chatImgCount, chatOwnerAttPayload } from "../composer/tray";
import { vozudOrganizationID } from "../conversation/paging";
import {
  arrived,
  aside,
  depart,
  giveBack,
  inTurn,
  isLeft,
  type Sentence,
  settle,
  showRefused,
  tellElsewhere,
} from "../message/sentences";
import { chat } from "../state";
import { type Face, idOf, inputOf } from "./face";
import { brainLink } from "./rows";
import { lookAfter } from "./settle";
import { renderMainChat, repaint } from "./view";

/**
 * Sends what the composer holds. Given words of their own, it sends those alone and leaves the composer as it is, with its
 * text, its files and its quote. Everything before the request happens at once, which other folders rely on.
 */
export async function sendFrom(face: Face, words?: string): Promise<void> {
  const composer = inputOf(face);
  const input = words && composer ? aside(composer.dataset.draftKey!, words) : composer;
  const tray = words ? "" : idOf(face, "vozud");
  if (!composer || !input || (!input.value.trim() && chatImgCount(tray) === 0)) return;
  const organization = vozudOrganizationID();
  if (organization && chatImgCount(tray) > 0) {
    toast("组织会话暂不支持发图片或文件", "error");
    return;
  }
  const quoted: ReplyRef = {};
  const quote = pcQuoteTake(input, quoted);
  const matterReply = words || organization || face.phone ? null : (byName.matterReplyTake?.() ?? null);
  const reply = words || organization ? null : chatReplyOf(matterReply, quoted);
  const joined =
    document.getElementById(idOf(face, "vozud-loading")) ??
    document.getElementById(idOf(face, "vozud-stream"));

  // The phone gives a quote back with the words, the desktop only the words.
  const before = quote + (reply?.prefix ?? "");
  const sentence = depart(input, tray, { before, wordsOnly: !face.phone })!;
  lookAfter(sentence);
  const { draftKey } = sentence;
  const conv = chat._vozudConvId;
  repaint(face, true);

  const stillHere = viewGuard();
  const shown = () =>
    composer.isConnected &&
    composer.dataset.draftKey === sentence.draftKey &&
    face.onScreen() &&
    vozudOrganizationID() === organization;
  try {
    const to = organization ? { org_id: organization } : conv && { conv_id: conv };
    await inTurn(sentence, (stop) => say("/api/autonomy/chat", payload(sentence, to, reply), stop));
    arrived(sentence);
    if (shown()) await renderMainChat(face, true);
  } catch (failure) {
    if (!chatSendErrorIsDefinite(failure)) {
      // It may well have arrived. The draft stays until a read has found the sentence or given it back.
      sentence.net = true;
      if (shown()) {
        repaint(face);
        await renderMainChat(face, true);
      }
      return;
    }
    // A read may have found out before.
    if (!settle(sentence)) return;
    // Its conversation was deleted: a read has said so, and has taken the words along to the next one.
    const isGone = (failure as ApiError).status === 404 && sentence.draftKey !== draftKey;
    const isBack = giveBack(sentence, isGone ? undefined : failure);
    if (isGone) return repaint(face);
    if (!shown() || !stillHere()) return tellElsewhere(sentence, failure, isBack);
    if (matterReply) byName.matterReplySet?.(matterReply.raw);
    sayWhy(face, sentence, failure as ApiError, joined !== null);
    repaint(face);
    await renderMainChat(face, true);
  }
}

/** Says something in a conversation that its owner has left before it was open. */
export async function sayUnseen(draftKey: string, words: string): Promise<boolean> {
  const [, conv = ""] = /^vozud:(?!org:)(.+)$/.exec(draftKey) ?? [];
  if (!conv || !isLeft(draftKey)) return false;
  const sentence = depart(aside(draftKey, words), "")!;
  lookAfter(sentence);
  try {
    await inTurn(sentence, (stop) =>
      say("/api/autonomy/chat", payload(sentence, { conv_id: conv }, null), stop),
    );
    arrived(sentence);
  } catch (failure) {
    if (chatSendErrorIsDefinite(failure) && settle(sentence))
      tellElsewhere(sentence, failure, giveBack(sentence, failure));
  }
  return true;
}

const payload = (
  { body, items }: Sentence,
  to: { org_id: string } | { conv_id: string } | "",
  reply: ReplyRef | null,
) => ({
  body,
  ...to,
  ...chatOwnerAttPayload(items),
  ...(reply?.qid && { question_id: reply.qid, matter_id: reply.mid ?? "" }),
});

const ABOUT_THE_BRAIN = /大脑|api ?key/i;

function sayWhy(face: Face, sentence: Sentence, failure: ApiError, joined: boolean): void {
  const { status, data, message } = failure;
  if (status === 409 || (status === 400 && data?.code === "chat_no_image")) return toast(message, "error");
  if (joined) return toast(t("发送失败：{message}", { message: messageOf(failure) }), "error");
  const hint = !face.phone && ABOUT_THE_BRAIN.test(message);
  showRefused(sentence, hint ? brainHint(message) : chatFailHTML(chatFailKind(failure), null, message));
}

const brainHint = (message: string) => html`<div class="brain-hint">${message}${brainLink()}</div>`;
