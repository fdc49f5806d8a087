// The desktop's chat page: a card with the list column and the main pane. It loads what the list shows, keeps that and
// the open conversation current, and is the one way in which a conversation of any kind is opened.

import { addressQuery, currentAddress, safeDecode } from "../core/address";
import { mGo } from "../core/back-stack";
import { byName, type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { errCard } from "../core/feedback";
import { isMobileMode } from "../core/layout";
import { draw, html } from "../core/markup";
import { $view, onPageEnd, onReread, pageEvery, viewGuard } from "../core/page";
import { fit } from "../core/shape";
import { soon } from "../core/soon";
import { myAgentsRefresh } from "./agent-fold";
import { avaCheckIn } from "./avatars";
import { refreshChatBadge, showPending } from "./badges";
import { a2aRenderList } from "./list";
import { a2aRenderVozudConv } from "./main-desktop";
import { keepTo } from "./main-read";
import { A2A_STATUS, type A2aData, type A2aStatus, FRIENDS, GROUPS } from "./records";
import { sessRenderList } from "./sidebar";
import { paneSoon } from "./soon";
import { chat, VOZUD } from "./state";

const POLL_MS = 5000;

let frame: Element | null = null;
/** The conversation in the main pane. */
let open = "";
/** What the daemon last said of the network. */
let network: A2aStatus | undefined;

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
  }
  if (fresh) {
    // Each waits for its own last answer only: a conversation needs nothing of what the lists show.
    const reads = [refreshOpen, refreshLists, () => network?.enabled && refreshChatBadge()];
    for (const read of reads) {
      pageEvery(POLL_MS, read);
      onReread(read);
    }
  }
  const alive = viewGuard();
  await refreshLists();
  if (alive() && chat._a2aView === "contacts" && network?.enabled) showContact();
}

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
  });
}

/** The poll waits no longer for a conversation that the owner has left. */
let leaveOpen = () => {};

function refreshOpen(): Promise<void> | undefined {
  const key = chat._a2aPeer;
  const reachable = network?.enabled !== false || key === VOZUD || key.startsWith("ag_");
  const drawing = chat._a2aView === "chat" && reachable && drawConversation(key, true);
  if (!drawing) return undefined;
  const left = new Promise<void>((leave) => {
    leaveOpen = leave;
  });
  return Promise.race([drawing, left]);
}

async function refreshLists(): Promise<void> {
  const alive = viewGuard();
  try {
    const status = fit(A2A_STATUS, await api("/api/a2a/status"));
    network = status;
    if (!alive()) return;
    if (status.enabled) showPending(status);
    else if (chat._a2aView === "contacts") return signUp(status);
    await readList(status);
  } catch (failure) {
    // What is known stays, and so does the conversation.
    const list = document.getElementById("wx-list");
    if (alive() && list && !chat._a2aData) draw(list, errCard(failure));
    return;
  }
  if (!alive()) return;
  a2aRenderList();
  // The reads before this one may have failed.
  if (chat._a2aView === "contacts" && document.querySelector("#wx-main > .spin")) showContact();
}

/** Reads what the conversation lists show. */
export async function readList(status: A2aStatus): Promise<void> {
  const askedAt = Date.now();
  const [data] = await Promise.all([
    status.enabled ? readNetwork() : readOwn(status.name),
    myAgentsRefresh(),
  ]);
  chat._a2aData = data;
  chat._a2aDataAt = askedAt;
}

async function readNetwork(): Promise<A2aData> {
  const [friends, groups] = await Promise.all([
    api("/api/a2a/friends"),
    api("/api/a2a/groups").catch(() => null),
  ]);
  return {
    ...fit(FRIENDS, friends),
    groups: groups ? fit(GROUPS, groups).groups : (chat._a2aData?.groups ?? []),
  };
}

/** Without the network there is only the owner's own conversation. */
async function readOwn(name: string): Promise<A2aData> {
  const unread = await refreshChatBadge();
  const vozud_unread = unread?.vozud ?? chat._a2aData?.vozud_unread;
  return { ...fit(FRIENDS, { name: name || "我", vozud_unread }), groups: [] };
}

/** Opens a conversation: the owner's own, a friend's, a group's or a named agent's. */
export async function a2aOpenConv(key: string): Promise<void> {
  if (isMobileMode()) return mGo(`#/chat/${encodeURIComponent(key)}`);
  byName.chClose?.();
  if (opensByAddress(key)) return;
  chat._a2aPeer = open = key;
  leaveOpen();
  if (key === VOZUD) keepTo();
  a2aRenderList();
  sessRenderList();
  const drawing = drawConversation(key, false);
  if (!drawing) return paneSoon(key);
  await drawing;
  // Lists draw people's pictures as they are known; this is when new ones are asked for.
  if (key !== VOZUD && !key.startsWith("ag_")) avaCheckIn(document.getElementById("wx-main"), key);
}

/**
 * From the contacts, a conversation's own window or any other page, the way to a conversation is its address. An
 * address that says more than whose conversation it is (a message, an organization) is replaced for another one.
 * Either way the router draws the page, and this returns true.
 */
function opensByAddress(key: string): boolean {
  const address = `#/chat/${encodeURIComponent(key)}`;
  if (chat._a2aView !== "chat" || !frame?.isConnected) {
    location.hash = address;
    return true;
  }
  const [, page, shown] = currentAddress().split("?")[0]!.split("/");
  const query = addressQuery();
  const deep = ["message", "conv", "decisions", "org_id"].some((name) => query.has(name));
  if (page !== "chat" || !deep || safeDecode(shown || VOZUD) === key) return false;
  location.replace(address);
  return true;
}

/** Nothing when the folder that draws this kind of conversation isn't there. */
function drawConversation(key: string, soft: boolean): Promise<void> | undefined {
  if (key === VOZUD) return a2aRenderVozudConv(soft);
  if (key.startsWith("g_")) return byName.groupRenderConv?.(key.slice(2), soft);
  if (key.startsWith("ag_")) return byName.myAgentRenderConv?.(key.slice(3), soft);
  return byName.a2aRenderConv?.(key, soft);
}

/** Selects a friend's fingerprint, or "new" for the requests. */
function a2aSelContact(contact: string): void {
  chat._a2aContactSel = contact;
  a2aRenderList();
  showContact();
}

function showContact(): void {
  if (byName.a2aRenderContactMain) byName.a2aRenderContactMain();
  else paneSoon(chat._a2aContactSel);
}

function signUp(status: A2aStatus): void {
  if (byName.a2aOnboard) byName.a2aOnboard(status);
  else soon("通讯录").desktop();
}

function showTerminals(): void {
  draw(document.getElementById("wx-main")!, html`<div class="empty">选择左侧会话，或点「+ 新建」开始</div>`);
  byName.agentRenderList?.();
  if (chat._agentOpenId) byName.agentOpenInMain?.(chat._agentOpenId);
}

export const on = expose({ viewFriends, a2aOpenConv, a2aSelContact });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
