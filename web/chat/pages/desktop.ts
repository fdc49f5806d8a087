// The desktop's chat page: a card with the list column and the main pane. It loads what the list shows, keeps that and
// the open conversation current, and is the one way in which a conversation of any kind is opened.

import { addressQuery, currentAddress, safeDecode } from "../../core/address";
import { onceEach } from "../../core/asking";
import { mGo, renamePage } from "../../core/back-stack";
import { byName, type Exposed, expose } from "../../core/by-name";
import { isMobileMode, isPhonePage } from "../../core/layout";
import { draw, html } from "../../core/markup";
import { $view, onPageEnd, onReread, pageEvery } from "../../core/page";
import { pageFrame } from "../../core/page-parts/pages";
import { replacePage } from "../../core/surfaces/history";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";
import { chatDraftMove, chatDraftsFor } from "../composer/drafts";
import { currentWith, forgetReads } from "../conversation/as-it-was";
import { isOpen } from "../conversation/view";
import { a2aRenderList } from "../list/column";
import { chatLiveStop } from "../message/push";
import { avaCheckIn } from "../people/avatars";
import { refreshChatBadge, showPending } from "../people/badges";
import { agentOf, chatDraftKey, groupOf, isFriend } from "../people/conversations";
import { sessRenderList } from "../sidebar/sidebar";
import { landTypeAhead, takeWords } from "../sidebar/type-ahead";
import { chat, VOZUD } from "../state";
import { keepTo, keyExpected, readConversation } from "../vozud/read";
import { a2aRenderVozudConv } from "./desktop-vozud";
import { onLists, pollLists, readLists } from "./lists";

const POLL_MS = 5000;

let frame: Element | null = null;
/** The conversation in the main pane. */
let open = "";

/** What the column shows. */
const PARTS = ["network", "people", "groups", "agents"] as const;

/** Draws the page for the current view; actions that change much call it to load the page again. */
export async function viewFriends(): Promise<void> {
  const fresh = !frame?.isConnected;
  if (fresh) buildFrame();
  if (chat._a2aView === "agent") return showTerminals();
  a2aRenderList();
  if (chat._a2aView === "chat") {
    chat._a2aPeer ||= VOZUD;
    // Opened again, it would jump to its end.
    if (open === chat._a2aPeer) refreshOpen();
    else a2aOpenConv(chat._a2aPeer);
  } else if (chat._network?.enabled) byName.a2aRenderContactMain?.();
  if (fresh) {
    // Each waits for its own last answer only: a conversation needs nothing of what the lists show.
    const reads = [refreshOpen, () => chat._network?.enabled && refreshChatBadge()];
    for (const read of reads) {
      pageEvery(POLL_MS, read);
      onReread(read);
    }
    pageEvery(POLL_MS, () => pollLists(PARTS));
    onReread(() => readLists(PARTS));
  }
  await readLists(PARTS);
}

function drawLists(): void {
  if (!frame?.isConnected) return;
  const status = chat._network;
  const contacts = chat._a2aView === "contacts";
  if (status?.enabled) showPending(status);
  else if (status && contacts) return byName.a2aOnboard?.(status);
  a2aRenderList();
  if (!contacts) return;
  if (chat._a2aData) byName.a2aRenderContactMain?.();
  else if (chat._notRead.people !== undefined)
    draw(document.getElementById("wx-main")!, pageFrame({ title: "通讯录" }));
}
onLists(drawLists);

/** Within one route the frame stays, and with it what the owner is doing there. */
function buildFrame(): void {
  draw(
    $view(),
    html`<div class="page wx-page"><aside id="wx-list" aria-label="会话"></aside><section id="wx-main"><div class="spin">载入中…</div></section></div>`,
  );
  frame = $view().firstElementChild;
  open = "";
  onPageEnd(() => {
    frame = null;
    leaveOpen();
  });
}

/** Who waits for the open conversation to be drawn. */
const waiting = new Set<() => void>();

/** Nobody waits for a conversation that the owner has left: neither the poll nor the row that was pressed. */
function leaveOpen(): void {
  for (const end of waiting) end();
}

const untilLeft = (drawing: Promise<void>): Promise<void> =>
  new Promise((over) => {
    const end = () => {
      waiting.delete(end);
      over();
    };
    waiting.add(end);
    drawing.finally(end);
  });

function refreshOpen(): Promise<void> | undefined {
  const key = chat._a2aPeer;
  const reachable = chat._network?.enabled !== false || key === VOZUD || agentOf(key) !== "";
  return chat._a2aView === "chat" && reachable ? untilLeft(drawConversation(key, true)) : undefined;
}

const addressOf = (key: string) => `#/chat/${encodeURIComponent(key)}`;

/** Whose conversation the address opens. */
function named(): string {
  const [, page, key] = currentAddress().split("?")[0]!.split("/");
  return (page === "chat" && key && safeDecode(key)) || VOZUD;
}

/**
 * Opens a conversation: the owner's own, a friend's, a group's or a named agent's. The address always names the one that is
 * open, so that a link to any other leads there.
 */
export async function a2aOpenConv(key: string): Promise<void> {
  if (isMobileMode()) return mGo(addressOf(key));
  byName.chClose?.();
  if (opensByAddress(key)) return;
  if (named() !== key) renamePage(addressOf(key));
  chat._a2aPeer = open = key;
  leaveOpen();
  if (key === VOZUD) keepTo();
  else chatLiveStop();
  a2aRenderList();
  sessRenderList();
  const drawn = untilLeft(drawConversation(key, false));
  takeWords(key === VOZUD ? keyExpected() : chatDraftKey(key, currentWith(key)));
  await drawn;
  if (open !== key || !frame) return;
  const rowOf = () => document.querySelector<HTMLElement>("#wx-rows > .on button");
  landTypeAhead(document.getElementById("wx-main")!, rowOf);
  // Lists draw people's pictures as they are known; this is when new ones are asked for.
  if (key !== VOZUD && !agentOf(key)) avaCheckIn(document.getElementById("wx-main"), key);
}

/**
 * The owner has ended a conversation for good, and nothing leads there any more, not even a step back. Whoever has gone to
 * another page or conversation meanwhile stays there.
 */
export function conversationEnded(key: string, isHere: boolean): void {
  const wasOpen = isOpen(key, isPhonePage());
  forgetReads();
  if (chat._a2aPeer === key) chat._a2aPeer = VOZUD;
  if (!isHere) return;
  if (wasOpen) replacePage("#/chat");
  else readLists(PARTS);
}

/** It was ended elsewhere. What was typed for it goes on in the owner's conversation with their Vozud. */
export const conversationGone = onceEach(async (key: string, name: string): Promise<void> => {
  forgetReads();
  const { conv_id } = await readConversation("", "", 1);
  const left = chatDraftsFor(key);
  for (const draft of left) chatDraftMove(draft, chatDraftKey(VOZUD, conv_id));
  const words = "「{name}」已经不在了。写到一半的话带到了你和分身的会话里";
  toast(t(left.length > 0 ? words : "「{name}」已经不在了", { name }), "error");
  const phone = isPhonePage();
  // Whoever has gone on to another page stays there.
  if (!isOpen(key, phone) || !(phone || document.getElementById("wx-main")))
    return conversationEnded(key, false);
  if (phone) replacePage(`#/chat/${VOZUD}`);
  else await a2aOpenConv(VOZUD);
});

/**
 * From the contacts, a conversation's own window or any other page, the way to a conversation is its address. An
 * address that says more than whose conversation it is (a message, an organization) is replaced for another one.
 * Either way the router draws the page, and this returns true.
 */
function opensByAddress(key: string): boolean {
  if (chat._a2aView !== "chat" || !frame?.isConnected) {
    location.hash = addressOf(key);
    return true;
  }
  const query = addressQuery();
  const deep = ["message", "conv", "decisions", "org_id"].some((name) => query.has(name));
  // Pressed again, the owner's own conversation leads out of an older one, or one about an organization.
  const isAgain = key === VOZUD && open === VOZUD;
  if (!deep || (named() === key && !isAgain)) return false;
  location.replace(addressOf(key));
  return true;
}

async function drawConversation(key: string, soft: boolean): Promise<void> {
  if (key === VOZUD) await a2aRenderVozudConv(soft);
  else if (isFriend(key)) await byName.a2aRenderConv?.(key, soft);
  else if (groupOf(key)) await byName.groupRenderConv?.(groupOf(key), soft);
  else await byName.myAgentRenderConv?.(agentOf(key), soft);
}

/** Selects a friend's fingerprint, or "new" for the requests. */
function a2aSelContact(contact: string): void {
  chat._a2aContactSel = contact;
  a2aRenderList();
  byName.a2aRenderContactMain?.();
}

function showTerminals(): void {
  draw(document.getElementById("wx-main")!, html`<div class="empty">选择左侧会话，或点「+ 新建」开始</div>`);
  byName.agentRenderList?.();
  if (chat._agentOpenId) byName.agentOpenInMain?.(chat._agentOpenId);
}

export const on = expose({ viewFriends, a2aOpenConv, a2aSelContact });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
