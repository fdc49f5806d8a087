// What the owner hears when a message was refused. In its own conversation its row says why. Whoever has gone on to another page
// sees neither the words nor the reason, nor whom they were for.

import { messageOf } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { isOnScreen } from "../composer/free";
import { chatFailKind, reasonOf } from "../composer/send-failures";
import { inConversation, partnerName, partnerOf } from "../people/conversations";
import type { Channel, Message } from "./outbox";

/** Nobody may write there. An error that is made as the panel starts has the browser read all of its script once more. */
export class Shut extends Error {}

/** Nothing where its row says enough. `says` stands in place of that, and `isAgain` if its owner has just pressed 重试. */
export function refusalWords(
  { to, state, stays, mayArrive, why }: Message,
  { lost, isAside }: Partial<Channel>,
  failure: unknown,
  says?: string,
  isAgain?: boolean,
): string | undefined {
  const isHere = isOnScreen(to);
  const where = isHere ? "" : inConversation(to);
  const name = partnerName(partnerOf(to));
  const message = reasonOf(chatFailKind(failure)) || messageOf(failure);
  if (why?.kind === "unread") return where + t("会话一直读不到，不知道给「{name}」的这句送到没有", { name });
  if (failure instanceof Shut || (isAside && !isHere))
    return where + t("给「{name}」的这句还没发出去，留在那边的草稿里了", { name });
  if (lost && mayArrive) return where + t(lost(state === "back"));
  if (isHere) return says ?? (isAgain ? t("重发失败：{message}", { message }) : undefined);
  const words = stays
    ? "给「{name}」的消息发送失败：{message}，这句留在会话里了，好了点「重试」"
    : state === "back"
      ? "给「{name}」的这句没发出去，放回输入框了：{message}"
      : "给「{name}」的这句没发出去，留在会话里了：{message}";
  return where + t(words, { name, message });
}
