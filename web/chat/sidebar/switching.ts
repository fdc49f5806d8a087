// Which of the owner's conversations is the current one everywhere: the one that they have opened or begun last. The daemon is told
// of it here, and asked for new ones.

import { latest } from "../../core/asking";
import { beginAnother } from "../../core/by-name";
import { html, type Markup } from "../../core/markup";
import { api, isDefinite, say, whenMissing } from "../../core/requests/daemon";
import { deed, Look } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { chatDraftMove } from "../composer/drafts";
import { inOrder } from "../composer/in-order";
import { noteCurrent } from "../conversation/as-it-was";
import { noteNewConversation } from "../conversation/new-conversations";
import { takesFiles } from "../message/outbox";
import { agentOf, draftKeyOf, partnerName, sessIdFor, sessParseId } from "../people/conversations";
import { VOZUD } from "../state";

/** Of several conversations that the owner asks for one after another, only the last may open. */
export const wish = latest();

/** The daemon is quick at this. Without an answer by then the owner may ask once more. */
const QUICK_MS = 4000;

let underWay: { readonly deed: string; readonly answer: Promise<unknown> } | undefined;

/**
 * Asked for once more after something else, the same has to be told again. An agent hears its owner only in its current
 * conversation: what is on its way there arrives first.
 */
function tell(agent: string, path: string, body?: object, isSlow = () => {}): Promise<unknown> {
  const deed = JSON.stringify([path, body]);
  if (underWay?.deed === deed) return underWay.answer;
  const mine = { deed, answer: inOrder(agent, async () => {}, 0).then(() => say(path, body)) };
  underWay = mine;
  const end = () => {
    clearTimeout(timer);
    if (underWay === mine) underWay = undefined;
  };
  const timer = setTimeout(() => {
    end();
    isSlow();
  }, QUICK_MS);
  mine.answer.then(end, end);
  return mine.answer;
}

/** Makes a conversation the current one. What is on its way to its agent arrives before, unless this is a part of it. */
export async function switchTo(id: string, isInTurn = false): Promise<void> {
  const path = `/api/chat/sessions/${encodeURIComponent(id)}/switch`;
  try {
    await (isInTurn ? say(path, undefined) : tell(sessParseId(id)!.partner, path));
  } catch (failure) {
    // Without an answer it may be the current one all the same.
    if (isDefinite(failure) || !(await canBeUsed(id))) throw failure;
  }
  noteCurrent(id);
}

/** Waits only briefly: a conversation of the Vozud can be read whether or not the daemon answers. */
export const switchSoon = (id: string, isInTurn = false): Promise<void> =>
  Promise.race([switchTo(id, isInTurn), new Promise<void>((goOn) => setTimeout(goOn, QUICK_MS))]);

const whyItWaits = (partner: string): string | undefined =>
  takesFiles(partner) ? t("还有文件在发给「{name}」，发完就打开", { name: partnerName(partner) }) : undefined;

/** Stands in place of a conversation that opens. */
export const openingHTML = (partner: string): Markup =>
  html`<div class="spin">${whyItWaits(partner) ?? "载入中…"}</div>`;

/** Finds the conversation that the owner has asked for. Nobody hears that it failed once they want something else. */
export async function conversationWanted(
  failed: string,
  isWanted: () => boolean,
  find: () => Promise<string | undefined>,
  look?: Look<string>,
): Promise<string | undefined> {
  const findWanted = async () => {
    try {
      return (await find()) ?? "";
    } catch (failure) {
      if (isWanted()) throw failure;
      return "";
    }
  };
  return (await deed(failed, findWanted, { look })) || undefined;
}

/** Returns the id of a new conversation; none if that has failed, which was said then, or isn't wanted any more. */
export async function askForNewConversation(
  agent: string,
  isWanted: () => boolean,
): Promise<string | undefined> {
  const isSlow = () => {
    if (!isWanted()) return;
    beginAnother();
    toast(whyItWaits(agent) ?? t("新会话还没开好，还在等澄枢回答。也可以再点一次"));
  };
  const id = await conversationWanted(
    "新会话失败：{message}",
    isWanted,
    async () => fit({ id: "" }, await tell(agent, "/api/chat/sessions/new", { agent }, isSlow)).id,
    new Look(async () => {
      // Nothing was said in the current one, which is all that the owner has asked for.
      const { conv_id, messages } = await readLatest(agent);
      return conv_id && messages.length === 0 ? sessIdFor(agent, conv_id) : undefined;
    }),
  );
  if (!id) return undefined;
  noteNewConversation(id);
  noteCurrent(id);
  return id;
}

/** What was said last in one of the Vozud's conversations, or else in the current one of whoever it is. */
async function readLatest(agent: string, conv = "") {
  const path =
    agent === VOZUD
      ? `/api/autonomy/chat?${conv && `conv=${encodeURIComponent(conv)}&`}limit=1`
      : `/api/a2a/agents/${encodeURIComponent(agentOf(agent))}/messages?limit=1`;
  return fit({ conv_id: "", messages: [{ ts: "" }] }, await api(path).catch(whenMissing(null)));
}

/** The Vozud's conversation that is the current one. */
export const currentOwn = async (): Promise<string> => sessIdFor(VOZUD, (await readLatest(VOZUD)).conv_id);

/** Whether the owner can write in a conversation that the daemon doesn't list, because nothing was said there. */
export async function canBeUsed(id: string): Promise<boolean> {
  const { partner = VOZUD, conv = "" } = sessParseId(id) ?? {};
  // The Vozud hears in which conversation something is said. An agent knows only its current one.
  return (await readLatest(partner, conv)).conv_id === conv;
}

/** Another one with the same partner, for what was typed in one that is gone. */
export async function askForOneInPlaceOf(id: string, isWanted: () => boolean): Promise<string | undefined> {
  const next = await askForNewConversation(sessParseId(id)!.partner, isWanted);
  if (next) chatDraftMove(draftKeyOf(id), draftKeyOf(next));
  return next;
}
