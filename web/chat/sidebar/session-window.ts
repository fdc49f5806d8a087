// One conversation segment with the whole window to itself: a new one begins here (`sessNew`), others are opened or deleted. The
// one that opens becomes the current one of its agent, so what draws conversations on the chat page draws it here as well.

import { byName, type Exposed, expose } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { isMobileMode, isPhonePage } from "../../core/layout";
import { draw, html } from "../../core/markup";
import { $view, onPageEnd, onReread, pageEvery, viewGuard } from "../../core/page";
import { pressable } from "../../core/page-parts/buttons";
import { openPage } from "../../core/page-parts/pages";
import { redrawPage } from "../../core/redraw";
import type { ApiError } from "../../core/requests/daemon";
import { deed, hasBecome } from "../../core/requests/deed";
import { fit } from "../../core/shape";
import { uiConfirm } from "../../core/surfaces/dialogs";
import { replacePage } from "../../core/surfaces/history";
import { openMenu } from "../../core/surfaces/menu";
import { messageOf, toast } from "../../core/toasts/toast";
import { chatDraftMove, chatDraftsFor } from "../composer/drafts";
import { currentWith, forgetReads } from "../conversation/as-it-was";
import {
  isAskedFor,
  keepUntilOpened,
  newConversations,
  noteOpened,
  skipFirstRead,
  whileAskedFor,
} from "../conversation/new-conversations";
import { isByFinger } from "../conversation/next-letter";
import { leaveConversation, showUnread, untilOneOpens } from "../conversation/view";
import { myAgentsRefresh } from "../list/agent-fold";
import { refreshChatBadge } from "../people/badges";
import {
  agentKey,
  agentOf,
  chatDraftKey,
  draftKeyOf,
  sessAgentName,
  sessIdFor,
  sessParseId,
} from "../people/conversations";
import { chat, VOZUD } from "../state";
import { keepTo } from "../vozud/read";
import { sessRefresh, sessRenderList, sessShowGroup } from "./sidebar";
import {
  askForNewConversation,
  askForOneInPlaceOf,
  canBeUsed,
  currentOwn,
  openingHTML,
  switchTo,
  wish,
} from "./switching";
import { endTypeAhead, giveUpTypeAhead, nameTypeAhead, takeWords, typeAhead } from "./type-ahead";

const POLL_MS = 5000;

/** Holds until the owner opens another page or any conversation. */
function waitGuard(): () => boolean {
  const [alive, waits] = [viewGuard(), untilOneOpens()];
  const peer = chat._a2aPeer;
  return () => alive() && waits() && chat._a2aPeer === peer;
}

/** What lies over the page, a text that is being written on it, and a press that is about to lead somewhere. */
const BUSY = ":is([aria-modal=true], [role=menu]), :read-write:focus:not(#type-ahead), :active";
const LOOKS_EVERY_MS = 200;

/**
 * An answer that comes late opens nothing over what the owner has gone to meanwhile: it waits until they are back. False when
 * they don't wait for it any more.
 */
async function mayOpen(waits: () => boolean): Promise<boolean> {
  while (waits() && document.querySelector(BUSY))
    await new Promise((goOn) => setTimeout(goOn, LOOKS_EVERY_MS));
  return waits();
}

/**
 * Begins a conversation with the Vozud or a named agent and opens it, unless the owner has gone elsewhere meanwhile. What was
 * typed under the draft key `from` moves along. Says whether it is on screen, also if nobody had spoken in the one before and
 * the daemon gives that back; its composer may follow a moment later.
 *
 * This is where a new conversation begins. What comes after that, until the daemon lists it, is told at the head of
 * conversation/new-conversations.ts.
 */
export async function sessNew(agent = VOZUD, from = ""): Promise<boolean> {
  const waits = waitGuard();
  const isLast = wish();
  const back = leaveConversation();
  const unnamed = chatDraftKey(agent);
  if (from) chatDraftMove(from, unnamed);
  typeAhead(unnamed);
  const id = await whileAskedFor(unnamed, askForNewConversation(agent, isLast));
  // What was said for this one belongs to the next with the same partner.
  if (!isLast() && isAskedFor(unnamed)) return false;
  if (!id) {
    giveUpTypeAhead(unnamed);
    if (from) chatDraftMove(unnamed, from);
    if (isLast() && waits()) await back();
    return false;
  }
  nameTypeAhead(unnamed, draftKeyOf(id));
  if (!isLast()) return false;
  sessShowGroup("personal");
  keepUntilOpened(id);
  sessRenderList();
  if (!(await mayOpen(() => isLast() && waits()))) {
    endTypeAhead(draftKeyOf(id));
    return false;
  }
  chat._sessDraft = id;
  if (agent === VOZUD && !isMobileMode()) skipFirstRead(sessParseId(id)!.conv);
  await open(addressOf(id));
  return chat._sessMode && chat._sessCur === id;
}

/** Opens a segment; with the anchor of a message it scrolls there. */
export function sessOpen(id: string, anchor = ""): void {
  chat._flashMsgId = anchor;
  open(addressOf(id), draftKeyOf(id));
}

/** Opens the current conversation with somebody. */
const sessOpenWith = (partner: string): Promise<void> =>
  open(`#/chat/${encodeURIComponent(partner)}`, chatDraftKey(partner, currentWith(partner)));

const addressOf = (id: string) => `#/s/${encodeURIComponent(id)}`;

async function open(address: string, draftKey = ""): Promise<void> {
  // An address that stays the same draws nothing by itself.
  if (location.hash === address) return redrawPage();
  // The router hears of another one a moment later, and what is typed by then isn't for the conversation that is still there.
  if (draftKey && !isPhonePage() && !isByFinger()) typeAhead(draftKey, false);
  const drawn = new Promise((goOn) => addEventListener("hashchange", goOn, { once: true }));
  location.hash = address;
  await drawn;
}

/** The page of a segment. */
export async function viewSession(id: string): Promise<void> {
  const session = sessParseId(id);
  if (!session) return leave("会话 id 不合法");
  const { partner: agent, conv } = session;
  const alive = viewGuard();
  noteOpened(id);
  if (chat._sessDraft !== id) chat._sessDraft = "";
  Object.assign(chat, { _sessMode: true, _sessCur: id, _a2aView: "chat", _a2aPeer: agent });
  if (agent === VOZUD) keepTo(conv);
  onPageEnd(() => {
    chat._sessMode = false;
  });
  byName.chClose?.();
  draw(
    $view(),
    html`<div class="page wx-page sess-page"><section id="wx-main">${openingHTML(agent)}</section></div>`,
  );
  sessRenderList();
  takeWords(draftKeyOf(id));
  const switched = makeCurrent(id, agent);
  try {
    await (agent === VOZUD ? openOwn(switched) : openAgents(agent, switched));
  } catch (failure) {
    if (!alive()) return;
    const { status = 500 } = failure as ApiError;
    if (status < 500) {
      // What was typed ahead isn't lost with it. Whoever only has to sign in again finds it where it was.
      if (status !== 401) chatDraftMove(draftKeyOf(id), chatDraftKey(agent));
      leave(`打不开这个会话：${messageOf(failure)}`);
    } else if (agent !== VOZUD)
      showUnread(document.getElementById("wx-main")!, agent, failure, () => viewSession(id));
    return;
  }
  // What was unread here has now been seen.
  if (alive()) sessRefresh();
}

/** The phone has one page for each partner, which shows their current conversation. */
export async function mSession(id: string): Promise<void> {
  const session = sessParseId(id);
  if (!session) return leave("会话 id 不合法");
  const { partner } = session;
  const alive = viewGuard();
  noteOpened(id);
  draw(openPage({ title: sessAgentName(partner), back: "#/chat" }), openingHTML(partner));
  await makeCurrent(id, partner).catch(() => {});
  if (alive()) replacePage(`#/chat/${encodeURIComponent(partner)}`);
}

/** The Vozud's conversations are read by their names, whichever is the current one. */
async function openOwn(switched: Promise<void>): Promise<void> {
  const alive = viewGuard();
  drawConversation(VOZUD, false);
  // The owner may choose one of them instead.
  myAgentsRefresh();
  keepReading(() => drawConversation(VOZUD, true));
  await switched;
  // Only what is new in the current one can be marked as read.
  if (alive()) await drawConversation(VOZUD, true);
}

/** Those of an agent are read only as its current one. */
async function openAgents(agent: string, switched: Promise<void>): Promise<void> {
  const alive = viewGuard();
  const agents = myAgentsRefresh();
  await switched;
  const isGone = (await agents) && !chat._myAgents.some(({ name }) => agentKey(name) === agent);
  if (!alive()) return;
  // Half an order may wait there.
  if (isGone && chatDraftsFor(agent).length > 0) return byName.myAgentGone?.(agentOf(agent));
  if (isGone) return leave("没有这个 Agent");
  await drawConversation(agent, false);
  if (alive()) keepReading(() => drawConversation(agent, true), myAgentsRefresh);
}

function keepReading(...reads: (() => Promise<unknown>)[]): void {
  for (const read of [...reads, refreshChatBadge]) {
    pageEvery(POLL_MS, read);
    onReread(read);
  }
}

function leave(why: string): void {
  toast(why, "error");
  location.replace("#/chat");
}

async function makeCurrent(id: string, agent: string): Promise<void> {
  const alive = viewGuard();
  const isNew = chat._sessDraft === id && !chat._sessList.some((row) => row.id === id);
  try {
    // Another device may have opened another one with the agent since.
    if (isNew && (agent === VOZUD || (await canBeUsed(id)))) return;
    await switchTo(id);
  } catch (failure) {
    if (((failure as ApiError).status ?? 500) >= 500) throw failure;
    // The daemon doesn't switch to a segment without messages, but it may be there.
    const isUsable = await canBeUsed(id);
    if (!alive()) return;
    if (isUsable) chat._sessDraft = id;
    else if (newConversations().includes(id)) await goOnAnew(id);
    else throw failure;
  }
}

/** What was typed in a segment that can't be used any more goes on in a new one. */
async function goOnAnew(id: string): Promise<void> {
  const alive = viewGuard();
  const next = await askForOneInPlaceOf(id, alive);
  if (alive()) location.replace(next ? addressOf(next) : "#/chat");
}

async function drawConversation(agent: string, soft: boolean): Promise<void> {
  if (agent === VOZUD) await byName.a2aRenderVozudConv?.(soft);
  else await byName.myAgentRenderConv?.(agentOf(agent), soft);
}

/** The menu of the button in the head of a conversation with the Vozud. */
function vozudSessMenu(event: Event, conv: string): void {
  const remove = pressable(on.vozudSessDelete(conv), "", html`${icon("x")}删除这个会话`);
  openMenu(event.currentTarget as HTMLElement, remove, { look: "danger" });
}

async function vozudSessDelete(conv: string): Promise<void> {
  const agreed = await uiConfirm({
    title: "删除这个会话？",
    body: html`只删这一个会话：它从会话列表里消失，不能再切回来。分身已经记下的东西不受影响，别的会话也不动。`,
    okText: "删除",
    danger: true,
  });
  if (!agreed) return;
  const waits = waitGuard();
  const back = leaveConversation();
  const id = sessIdFor(VOZUD, conv);
  const current_id = await deed(
    "删除失败：{message}",
    async (send) => {
      const reply = await send(`/api/chat/sessions/${encodeURIComponent(id)}/delete`, "POST");
      return fit({ current_id: "" }, reply).current_id;
    },
    {
      look: hasBecome<string | true, string>(
        true,
        async () => (await canBeUsed(id)) || currentOwn(),
        (now) => now !== true && now,
      ),
    },
  );
  if (current_id === undefined) return waits() ? back() : undefined;
  toast("已删除");
  forgetReads();
  sessRefresh();
  const next = sessParseId(current_id);
  // What was typed there goes on in the current one, also if that was another one before.
  const goesOn = next ? current_id : await currentOwn().catch(() => "");
  if (goesOn) chatDraftMove(chatDraftKey(VOZUD, conv), draftKeyOf(goesOn));
  if (!(await mayOpen(waits))) return;
  // Another device may have made another one the current one.
  if (next) sessOpen(current_id);
  else open("#/chat");
}

export const on = expose({ sessNew, sessOpen, sessOpenWith, vozudSessMenu, vozudSessDelete });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
