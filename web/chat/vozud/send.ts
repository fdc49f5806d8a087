// What the owner writes to their Vozud: a message, which may answer a question of a matter, or a suggestion to begin with.

import { byName } from "../../core/by-name";
import { html } from "../../core/markup";
import { type ApiError, say, whenMissing } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { messageOf, toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { rewrite } from "../composer/part";
import { chatReplyOf, pcQuoteTake, type ReplyRef } from "../composer/quote-chip";
import { chatImgSnapshot, chatOwnerAttPayload, trayOf } from "../composer/tray";
import { vozudOrganizationID } from "../conversation/paging";
import { aside, channel, send, take } from "../message/outbox";
import { conversationOf } from "../people/conversations";
import { MAIN_CHAT } from "../records";
import { idOf, type Layout } from "./layout";
import { ownWordsIn, readConversation } from "./read";
import { brainLink } from "./rows";
import { isWorking } from "./stop";

const inputOf = (layout: Layout) =>
  document.getElementById(idOf(layout, "vozud-input")) as HTMLTextAreaElement | null;

/**
 * Sends what the composer holds. Given words of their own, it sends those alone and leaves the composer as it is, with its
 * text, its files and its quote. Everything before the request happens at once, which other folders rely on. Returns nothing when
 * it wasn't sent.
 */
export async function sendFrom(layout: Layout, words?: string): Promise<unknown> {
  const composer = inputOf(layout);
  if (!composer || composer.disabled) return;
  const input = words ? aside(composer.dataset.draftKey!, words) : composer;
  const hasFiles = chatImgSnapshot(trayOf(input)).length > 0;
  if (!input.value.trim() && !hasFiles) return;
  const organization = vozudOrganizationID();
  if (organization && hasFiles) return toast("组织会话暂不支持发图片或文件", "error");
  const quoted: ReplyRef = {};
  const quote = pcQuoteTake(input, quoted);
  const matterReply = words || organization || layout.phone ? null : (byName.matterReplyTake?.() ?? null);
  const reply = words || organization ? null : chatReplyOf(matterReply, quoted);
  const about = reply?.qid ? { question_id: reply.qid, matter_id: reply.mid ?? "" } : undefined;
  const message = take(input, { before: quote + (reply?.prefix ?? ""), back: quote, about })!;
  const isSent = await send(message);
  if (!isSent && matterReply && composer.isConnected) byName.matterReplySet?.(matterReply.raw);
  return isSent;
}

let suggested = { value: "", own: "" };

/** Puts a suggestion into the composer, unsent: behind the owner's words, and in place of the suggestion before. */
export function suggest(layout: Layout, text: string): void {
  const input = inputOf(layout);
  if (!input) return;
  const own = input.value === suggested.value ? suggested.own : input.value.trim();
  rewrite(input, [own, text].filter(Boolean).join("\n"));
  suggested = { value: input.value, own };
  input.focus();
}

/** How the daemon calls a conversation, or that in an organization. */
function placeOf(to: string): { readonly org_id?: string; readonly conv_id?: string } {
  const { conv } = conversationOf(to);
  const [, org_id] = /^org:(.+)/.exec(conv) ?? [];
  return org_id ? { org_id } : conv ? { conv_id: conv } : {};
}

/** How long a message may be missing from the history while the Vozud is idle. */
const SHOWS_WITHIN_MS = 45_000;

const ABOUT_THE_BRAIN = /大脑|api ?key/i;

channel("vozud", {
  post: ({ to, body, files, about }, stop) =>
    say("/api/autonomy/chat", { body, ...placeOf(to), ...chatOwnerAttPayload(files), ...about }, stop),
  async history(to, limit = 50) {
    const { org_id = "", conv_id = "" } = placeOf(to);
    // One that was deleted holds nothing.
    const gone = fit(MAIN_CHAT, {});
    const d = await readConversation(org_id, conv_id, limit).catch(whenMissing(gone));
    return { ...ownWordsIn(d), isBusy: d.processing };
  },
  showsWithin: SHOWS_WITHIN_MS,
  lost: (isBack) =>
    isBack ? "这句话没送到分身，已放回输入框，请重发" : "这句话没送到分身，留在会话里了，请重发",
  says(failure) {
    const { status, data } = (failure ?? {}) as Partial<ApiError>;
    if (status === 409 || (status === 400 && data?.code === "chat_no_image")) return messageOf(failure);
    return isWorking() ? t("发送失败：{message}", { message: messageOf(failure) }) : undefined;
  },
  hint: (why) =>
    ABOUT_THE_BRAIN.test(why) ? html`<div class="brain-hint">${why}${brainLink()}</div>` : undefined,
});
