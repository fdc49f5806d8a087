// Sending a sentence to the Vozud. It shows at once; the history then decides whether it arrived. Whatever
// happens on the way, the words end up in the history or back with the owner, and nothing the owner has typed
// meanwhile is overwritten.

import { byName } from "../core/by-name";
import { type ApiError, api } from "../core/daemon";
import { chatDraftSending, chatDraftSent } from "../core/drafts";
import { messageOf, toast } from "../core/feedback";
import { t } from "../core/labels";
import { html } from "../core/markup";
import { chatSendErrorIsDefinite } from "../core/sent";
import { chatAutoGrow } from "../core/typing";
import { type Face, idOf, inputOf, type Sentence, sending, settle } from "./main-face";
import { brainLink } from "./main-rows";
import { countLike, giveBack, takeBack } from "./main-settle";
import { renderMainChat, repaint } from "./main-view";
import { vozudOrganizationID } from "./paging";
import { chatReplyOf, pcQuoteTake, type ReplyRef } from "./quote-chip";
import { chatFailHTML, chatFailKind } from "./send-failures";
import { chat } from "./state";
import { chatImgClear, chatImgSnapshot, chatOwnerAttPayload, type TrayItem } from "./tray";

/** Sends what the composer holds. Everything before the request happens at once, which other folders rely on. */
export async function sendFrom(face: Face): Promise<void> {
  const input = inputOf(face);
  const tray = idOf(face, "vozud");
  const typed = input?.value.trim() ?? "";
  const items = chatImgSnapshot(tray);
  if (!input || (!typed && items.length === 0)) return;
  const organization = vozudOrganizationID();
  if (organization && items.length > 0) {
    toast("组织会话暂不支持发图片或文件", "error");
    return;
  }
  const quoted: ReplyRef = {};
  const quote = pcQuoteTake(input, quoted);
  const matterReply = organization || face.phone ? null : (byName.matterReplyTake?.() ?? null);
  const reply = organization ? null : chatReplyOf(matterReply, quoted);
  const body = quote + (reply?.prefix ?? "") + typed;
  // The phone gives a quote back with the words, the desktop only the words.
  const own = face.phone ? body : typed;
  const draftKey = input.dataset.draftKey ?? "";
  const joined =
    document.getElementById(idOf(face, "vozud-loading")) ??
    document.getElementById(idOf(face, "vozud-stream"));

  chatDraftSending(draftKey, own);
  const onTheWay = sending.sentences.filter(({ failure }) => !failure);
  const same = onTheWay.filter((other) => other.draftKey === draftKey && other.body === body);
  const sentence: Sentence = {
    since: Date.now(),
    body,
    items,
    seen: countLike(chat._vozudLastMsgs, body) + same.length,
    draftKey,
    organization,
    conv: chat._vozudConvId,
    net: false,
    failure: null,
  };
  sending.at = sentence.since;
  sending.sentences = [...onTheWay, sentence];
  input.value = "";
  chatAutoGrow(input);
  chatImgClear(tray);
  takeBack(face);
  repaint(face, true);

  const shown = () =>
    input.isConnected &&
    input.dataset.draftKey === draftKey &&
    face.onScreen() &&
    vozudOrganizationID() === organization;
  try {
    await api("/api/autonomy/chat", "POST", payload(body, items, reply, organization));
    chatDraftSent(draftKey, own, true);
    if (shown()) await renderMainChat(face, true);
    else settle(sentence);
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
    giveBack(face, draftKey, own, items);
    if (!shown()) return;
    if (matterReply) byName.matterReplySet?.(matterReply.raw);
    sayWhy(face, sentence, failure as ApiError, joined !== null);
    repaint(face);
    await renderMainChat(face, true);
  }
}

function payload(body: string, items: TrayItem[], reply: ReplyRef | null, organization: string) {
  if (organization) return { body, org_id: organization };
  return {
    body,
    ...(chat._vozudConvId && { conv_id: chat._vozudConvId }),
    ...chatOwnerAttPayload(items),
    ...(reply?.qid && { question_id: reply.qid, matter_id: reply.mid ?? "" }),
  };
}

const ABOUT_THE_BRAIN = /大脑|api ?key/i;

function sayWhy(face: Face, sentence: Sentence, failure: ApiError, joined: boolean): void {
  const { status, data, message } = failure;
  if (status === 409 || (status === 400 && data?.code === "chat_no_image")) return toast(message, "error");
  if (joined) return toast(t("发送失败：{message}", { message: messageOf(failure) }), "error");
  // Its bubble stays, with the reason under it.
  sentence.failure =
    !face.phone && ABOUT_THE_BRAIN.test(message)
      ? brainHint(message)
      : chatFailHTML(chatFailKind(failure), null, message);
  sending.sentences = [...sending.sentences, sentence];
}

const brainHint = (message: string) => html`<div class="brain-hint">${message}${brainLink()}</div>`;
