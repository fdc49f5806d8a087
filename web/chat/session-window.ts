// One conversation segment with the whole window to itself. Opening it makes it the current one of its agent, so what
// draws conversations on the chat page draws it here as well. Also here: beginning a new one, and the menu that
// deletes one.

import { byName, type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { uiConfirm } from "../core/dialogs";
import { chatDraftKey, chatDraftMove } from "../core/drafts";
import { messageOf, toast } from "../core/feedback";
import { icon } from "../core/icons";
import { draw, element, html } from "../core/markup";
import { $view, onPageEnd, onReread, pageEvery, viewGuard } from "../core/page";
import { render } from "../core/router";
import { fit } from "../core/shape";
import { myAgentsRefresh } from "./agent-fold";
import { refreshChatBadge } from "./badges";
import { keepTo } from "./main-read";
import { openPopover, type Popover } from "./popover";
import { sessIdFor, sessParseId } from "./session-ids";
import { sessRefresh, sessShowGroup } from "./sidebar";
import { paneSoon } from "./soon";
import { chat, VOZUD } from "./state";

export { sessTitleFor } from "./session-ids";

const POLL_MS = 5000;

/** Begins a conversation with the Vozud or a named agent and opens it. */
export async function sessNew(agent = VOZUD): Promise<void> {
  let reply: unknown;
  try {
    reply = await api("/api/chat/sessions/new", "POST", { agent });
  } catch (failure) {
    toast(`新会话失败：${messageOf(failure)}`, "error");
    return;
  }
  chat._sessDraft = fit({ id: "", agent }, reply);
  sessShowGroup("personal");
  sessOpen(chat._sessDraft.id);
}

/** Opens a segment; with the anchor of a message it scrolls there. */
export function sessOpen(id: string, anchor = ""): void {
  if (anchor) chat._flashMsgId = anchor;
  const address = `#/s/${encodeURIComponent(id)}`;
  // An address that stays the same draws nothing by itself.
  if (location.hash === address) render();
  else location.hash = address;
}

/** The page of a segment. */
export async function viewSession(id: string): Promise<void> {
  const session = sessParseId(id);
  if (!session) return leave("会话 id 不合法");
  const { agent, conv } = session;
  const alive = viewGuard();
  if (chat._sessDraft?.id !== id) chat._sessDraft = null;
  Object.assign(chat, { _sessMode: true, _sessCur: id, _a2aView: "chat", _a2aPeer: agent });
  if (agent === VOZUD) keepTo(conv);
  onPageEnd(() => {
    chat._sessMode = false;
  });
  byName.chClose?.();
  draw(
    $view(),
    html`<div class="page wx-page sess-page"><section id="wx-main"><div class="spin">载入中…</div></section></div>`,
  );
  sessRefresh();

  const agents = myAgentsRefresh();
  try {
    await makeCurrent(id, agent, conv);
  } catch (failure) {
    if (alive()) leave(`打不开这个会话：${messageOf(failure)}`);
    return;
  }
  if (agent !== VOZUD) await agents;
  if (!alive()) return;
  if (agent !== VOZUD && !chat._myAgents.some(({ name }) => `ag_${name}` === agent)) {
    return leave("没有这个 Agent");
  }
  await drawConversation(agent, false);
  if (!alive()) return;
  // What was unread here has now been seen.
  sessRefresh();
  const reads = [() => drawConversation(agent, true), refreshChatBadge];
  if (agent !== VOZUD) reads.push(myAgentsRefresh);
  for (const read of reads) {
    pageEvery(POLL_MS, read);
    onReread(read);
  }
}

function leave(why: string): void {
  toast(why, "error");
  location.replace("#/chat");
}

async function makeCurrent(id: string, agent: string, conv: string): Promise<void> {
  const alive = viewGuard();
  const listed = chat._sessList.some((row) => row.id === id);
  if (chat._sessDraft?.id === id && !listed) return;
  try {
    await api(`/api/chat/sessions/${encodeURIComponent(id)}/switch`, "POST");
  } catch (failure) {
    // The daemon doesn't switch to a segment without messages, but a new one is current already.
    if ((await currentConv(agent)) !== conv) throw failure;
    if (alive()) chat._sessDraft = { id, agent };
  }
}

async function currentConv(agent: string): Promise<string> {
  const path =
    agent === VOZUD ? "/api/autonomy/chat" : `/api/a2a/agents/${encodeURIComponent(agent.slice(3))}/messages`;
  const reply = await api(`${path}?limit=1`).catch(() => null);
  return fit({ conv_id: "" }, reply).conv_id;
}

async function drawConversation(agent: string, soft: boolean): Promise<void> {
  if (agent === VOZUD) await byName.a2aRenderVozudConv?.(soft);
  else if (byName.myAgentRenderConv) await byName.myAgentRenderConv(agent.slice(3), soft);
  else if (!soft) paneSoon(agent);
}

let menu: Popover | undefined;

/** The menu of the button in the head of a conversation with the Vozud. */
function vozudSessMenu(event: Event, conv: string): void {
  if (menu && !menu.signal.aborted) return menu.close();
  const button = event.currentTarget as HTMLElement;
  const surface = element(
    html`<div class="pc-ctxmenu danger"><button type="button" onclick="${on.vozudSessDelete(conv)}">${icon("x")}删除这个会话</button></div>`,
  );
  const { right, bottom } = button.getBoundingClientRect();
  surface.style.top = `${bottom + 6}px`;
  surface.style.right = `${Math.max(8, innerWidth - right)}px`;
  menu = openPopover(surface, undefined, button);
  surface.querySelector("button")!.focus();
}

async function vozudSessDelete(conv: string): Promise<void> {
  menu?.close();
  const alive = viewGuard();
  const agreed = await uiConfirm({
    title: "删除这个会话？",
    body: html`只删这一个会话：它从会话列表里消失，不能再切回来。分身已经记下的东西不受影响，别的会话也不动。`,
    okText: "删除",
    danger: true,
  });
  if (!agreed) return;
  let reply: unknown;
  try {
    reply = await api(`/api/chat/sessions/${encodeURIComponent(sessIdFor(VOZUD, conv))}/delete`, "POST");
  } catch (failure) {
    toast(`删除失败：${messageOf(failure)}`, "error");
    return;
  }
  toast("已删除");
  await sessRefresh();
  const { current_id } = fit({ current_id: "" }, reply);
  const next = sessParseId(current_id);
  if (!next || !alive()) return;
  chatDraftMove(chatDraftKey("vozud", "", conv), chatDraftKey("vozud", "", next.conv));
  sessOpen(current_id);
}

export const on = expose({ sessNew, sessOpen, viewSession, vozudSessMenu, vozudSessDelete });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
