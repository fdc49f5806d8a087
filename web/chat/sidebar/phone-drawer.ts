// The owner's conversations with their Vozud on the phone: the title of the open one in the top bar, and behind it a
// drawer with all of them, where the owner changes over or begins a new one.

import { addressQuery } from "../../core/address";
import { byName, type Exposed, expose } from "../../core/by-name";
import { mIcon } from "../../core/drawing/icons";
import { isPhonePage } from "../../core/layout";
import { draw, element, html, type Markup } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { countText } from "../../core/page-parts/counts";
import { show } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { replacePage } from "../../core/surfaces/history";
import { closeByMask, type Layer, openLayer } from "../../core/surfaces/layers";
import { fmtRowTime } from "../../core/words/format";
import { t } from "../../core/words/labels";
import { chatDraftPreview } from "../composer/drafts";
import { newConversations, skipFirstRead } from "../conversation/new-conversations";
import { leaveConversation } from "../conversation/view";
import { lastWords } from "../list/preview";
import { refreshChatBadge } from "../people/badges";
import { chatDraftKey, isCalled, sessIdFor, sessParseId } from "../people/conversations";
import { CONVERSATIONS, type MainChatState, type VozudConversation } from "../records";
import { chat, VOZUD } from "../state";
import { keepTo } from "../vozud/read";
import {
  askForNewConversation,
  askForOneInPlaceOf,
  canBeUsed,
  conversationWanted,
  switchSoon,
  wish,
} from "./switching";

const M_CONV_PAGE = 20;

let _mConvList: readonly VozudConversation[] = [];
let _mConvShown = M_CONV_PAGE;

async function readConversations(): Promise<void> {
  _mConvList = fit(CONVERSATIONS, await api("/api/autonomy/chat/conversations")).conversations;
  for (const { id, title } of _mConvList) isCalled(sessIdFor(VOZUD, id), title);
}

/** What the title was found for: the conversation, and whether anybody and whether the owner has spoken in it. */
let _mConvTitleKey = "";

/** The title of a page that was just opened, until its conversation has been read. */
export function mConvTitleHTML(): Markup {
  _mConvTitleKey = "";
  return html`<button type="button" class="m-conv-title" title="${t("会话")}" onclick="${on.mConvOpen()}"><span id="m-conv-title-t" class="cut" data-no-i18n>${t("我的分身")}</span>${mIcon("down")}</button>`;
}

function mConvTitleSet(text: string): void {
  const title = document.getElementById("m-conv-title-t");
  if (title && title.textContent !== text) title.textContent = text;
}

/** Brings the title in line with a read. The list that titles come from is only asked when the title can have changed. */
export async function mConvTitleSync({
  conv_id,
  messages,
}: Pick<MainChatState, "conv_id" | "messages">): Promise<void> {
  if (!document.getElementById("m-conv-title-t")) return;
  const spoken = messages.some(({ dir, kind }) => dir === "in" && kind !== "system");
  const key = `${conv_id}|${messages.length === 0 ? 0 : spoken ? 2 : 1}`;
  if (key === _mConvTitleKey) return;
  const another = !_mConvTitleKey.startsWith(`${conv_id}|`);
  _mConvTitleKey = key;
  if (messages.length === 0) return mConvTitleSet(t("新会话"));
  const title = () => _mConvList.find(({ id }) => id === conv_id)?.title;
  // What the owner sends now goes there, so the name of the one before mustn't stay.
  if (another) mConvTitleSet(title() || t("我的分身"));
  const known = await readConversations().then(
    () => true,
    () => false,
  );
  if (key !== _mConvTitleKey) return;
  if (known) mConvTitleSet(title() || t("新会话"));
  // The next read asks again.
  else _mConvTitleKey = `${conv_id}|`;
}

let drawer: { readonly mask: HTMLElement; readonly layer: Layer } | null = null;

export function mConvOpen(): void {
  if (drawer) return;
  const mask =
    element(html`<div id="m-conv-mask" class="m-sheet-mask"><div class="m-sheet m-conv-sheet" aria-label="${t("会话")}">
    <button type="button" class="m-cell m-conv-new" onclick="${on.mConvNew()}">${mIcon("plus")}新会话</button>
    <div id="m-conv-list"></div></div></div>`);
  closeByMask(mask, mConvClose);
  document.body.append(mask);
  const sheet = mask.querySelector<HTMLElement>(".m-sheet")!;
  const layer = openLayer({ element: sheet, close: mConvClose, history: true });
  drawer = { mask, layer };
  _mConvShown = M_CONV_PAGE;
  show(mask.querySelector<HTMLElement>("#m-conv-list")!, readConversations, listHTML);
}

function mConvClose(): void {
  drawer?.mask.remove();
  drawer?.layer.close();
  drawer = null;
}

/** The conversation on this page, whichever another device has made the current one. */
const isShown = ({ id }: VozudConversation): boolean => id === chat._vozudConvId;

function listHTML(): Markup {
  const left = _mConvList.length - _mConvShown;
  // A conversation in which nobody has spoken isn't in the list, but the owner may be in it, or have left a draft there.
  const here = !_mConvList.some(isShown) && html`<div class="m-cell on" aria-current="true">新会话</div>`;
  const unlisted = unlistedConversations().map(
    (conv) => html`<button type="button" class="m-cell" onclick="${on.mConvPick(conv)}">
      <span class="m-cell-t"><b>新会话</b><small class="cut"><span class="list-draft">[草稿] <span data-no-i18n>${chatDraftPreview(chatDraftKey(VOZUD, conv))}</span></span></small></span></button>`,
  );
  const more = html`<button type="button" class="m-cell m-conv-more" onclick="${on.mConvMore()}">加载更多（还有 ${left} 条）</button>`;
  return html`${here}${unlisted}${_mConvList.slice(0, _mConvShown).map(mConvRowHTML)}${left > 0 && more}`;
}

/** The new ones, but for that on this page. */
function unlistedConversations(): string[] {
  const shown = [chat._vozudConvId, ..._mConvList.map(({ id }) => id)];
  const all = newConversations().map((id) => sessParseId(id)!);
  return all.flatMap(({ partner, conv }) => (partner === VOZUD && !shown.includes(conv) ? conv : []));
}

function mConvRowHTML(conversation: VozudConversation): Markup {
  const { id, title, unread, updated_at, last } = conversation;
  const shown = isShown(conversation);
  const mark = shown
    ? mIcon("check")
    : unread > 0 && html`<span class="pending-badge">${countText(unread)}</span>`;
  return html`<button type="button" class="m-cell ${shown && "on"}" ${shown && html`aria-current="true"`} onclick="${on.mConvPick(id)}">
    <span class="m-cell-t"><span class="m-conv-h">${title ? html`<b class="cut" data-no-i18n>${title}</b>` : html`<b>新会话</b>`}${
      updated_at && html`<time>${fmtRowTime(updated_at)}</time>`
    }</span>${last && html`<small class="cut" data-no-i18n>${lastWords(last)}</small>`}</span>${mark}</button>`;
}

function mConvMore(): void {
  _mConvShown += M_CONV_PAGE;
  drawList();
}

function drawList(): void {
  const list = document.getElementById("m-conv-list");
  if (list) draw(list, listHTML());
}

async function mConvPick(conv: string): Promise<void> {
  await leave();
  const listed = _mConvList.find(({ id }) => id === conv);
  if (listed?.current && isShown(listed)) {
    // The owner may have asked for another one meanwhile.
    wish();
    return comeBack?.();
  }
  await changeOver(async (isWanted) => {
    const id = sessIdFor(VOZUD, conv);
    if (!listed && !(await canBeUsed(id))) return askForOneInPlaceOf(id, isWanted);
    if (listed) await switchSoon(id);
    return id;
  });
}

/**
 * Begins a new conversation with the Vozud (conversation/new-conversations.ts). Says whether it is on screen, also if nobody had
 * spoken in the one before and the daemon gives that back.
 */
export async function mConvNew(): Promise<boolean> {
  await leave();
  const isThere = await changeOver(async (isWanted) => {
    const id = await askForNewConversation(VOZUD, isWanted);
    if (id && isWanted()) skipFirstRead(sessParseId(id)!.conv);
    return id;
  });
  if (isThere && !drawer) document.getElementById("m-vozud-input")?.focus();
  return isThere;
}

/** The way back to the conversation that the owner has left, while the next one is on its way. */
let comeBack: (() => Promise<void>) | undefined;

/** Shows the conversation that `request` finds, unless the owner wants something else by then. */
async function changeOver(
  request: (isWanted: () => boolean) => Promise<string | undefined>,
): Promise<boolean> {
  const [isLast, isHere] = [wish(), viewGuard()];
  const isWanted = () => isLast() && isHere();
  const back = leaveConversation();
  comeBack = async () => {
    comeBack = undefined;
    mConvTitleSync({ conv_id: chat._vozudConvId, messages: chat._vozudLastMsgs });
    await back();
  };
  // Nor does its title stay.
  _mConvTitleKey = "";
  mConvTitleSet(t("我的分身"));
  const id = await conversationWanted("切换失败：{message}", isWanted, () => request(isWanted));
  if (!isWanted()) return false;
  if (!id) {
    await comeBack();
    return false;
  }
  comeBack = undefined;
  const { conv } = sessParseId(id)!;
  keepTo(conv);
  refreshChatBadge();
  // An address that has changed may have brought the desktop's page.
  await (isPhonePage() ? byName.mRenderVozudConv : byName.a2aRenderVozudConv)?.(false);
  drawList();
  return isWanted() && chat._vozudConvId === conv;
}

/** Closes the drawer for another conversation, which an address that names one would keep away. */
async function leave(): Promise<void> {
  mConvClose();
  if (!addressQuery().has("conv")) return;
  const opened = new Promise((goOn) => addEventListener("hashchange", goOn, { once: true }));
  replacePage(`#/chat/${VOZUD}`);
  await opened;
}

export const on = expose({ mConvOpen, mConvMore, mConvPick, mConvNew });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
