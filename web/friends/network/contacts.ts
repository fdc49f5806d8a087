// What the contacts view shows beside its list: who wants to be the owner's friend, or one friend.

import { on as page } from "../../chat/pages/desktop";
import { face } from "../../chat/people/avatars";
import { on as contacts } from "../../chat/people/contact-actions";
import type { A2aData, Friend } from "../../chat/records";
import { chat } from "../../chat/state";
import { type Exposed, expose } from "../../core/by-name";
import { drawChanged, html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { pageFrame } from "../../core/page-parts/pages";
import { listRow, rowList } from "../../core/page-parts/pieces";
import { fmtTime } from "../../core/words/format";
import { on as settings } from "./friend-settings";

/**
 * Draws the pane beside the contact list from the shared chat state: the open friend requests when
 * "new" is selected, otherwise the friend whose fingerprint is selected. `a2aRenderContactMain` is
 * the way in and reads the state anew at each call, so a change of selection or data shows only
 * after it is called again. The functions below it just build markup; what the buttons do is left
 * to the actions of other modules.
 */
type FriendRequest = A2aData["requests_in"][number];

function a2aRenderContactMain(): void {
  const pane = document.getElementById("wx-main");
  const data = chat._a2aData;
  // Without the pane, without data or in another view the call changes nothing, so callers needn't
  // check first.
  if (!pane || !data || chat._a2aView !== "contacts") return;
  const selected = chat._a2aContactSel;
  // Undefined when nothing is selected or the selected friend is no longer in the data;
  // `contactHTML` then asks to choose somebody.
  const friend = data.friends.find(({ fingerprint }) => fingerprint === selected);
  drawChanged(pane, selected === "new" ? requestsHTML(data.requests_in) : contactHTML(friend));
}

/** Long enough to compare with what the other side reads out. */
const fingerprintHTML = (fingerprint: string): Markup =>
  html`<span>指纹 <code data-no-i18n>${fingerprint.slice(0, 16)}…</code></span>`;

function requestsHTML(requests: readonly FriendRequest[]): Markup {
  const rows = requests.length > 0 ? rowList(requests.map(requestRow)) : NOBODY;
  return pageFrame({ title: "新的朋友" }, html`${rows}${BEWARE}`);
}

/**
 * These two stand below the function that uses them, which works because it reads them only when
 * it is called, after the module has loaded.
 */
const NOBODY = html`<div class="empty">暂无新的好友申请</div>`;
const BEWARE = html`<p class="friend-remark">⚠️ 通过前请通过其他渠道（当面/微信）确认对方身份——名片可转发，指纹是唯一防伪。默认「回复需确认」，安全兜底。</p>`;

/**
 * Without a name the row shows the first 12 characters of the sender's fingerprint. The remark
 * below it shows 16, whether there is a name or not.
 */
function requestRow({ id, name, from, note, at }: FriendRequest): Markup {
  return listRow({
    name: name || from.slice(0, 12),
    own: true,
    face: face("", name || from),
    soft: html`<span>验证消息：</span>${note ? html`<span data-no-i18n>${note}</span>` : html`<span>（无）</span>`} · <time>${fmtTime(at)}</time><br>${fingerprintHTML(from)}`,
    controls: html`${btn("通过验证", contacts.a2aAccept(id), "plain", undefined, "data-for-good")}${btn("忽略", contacts.a2aRejectFriendReq(id), "quiet", undefined, "data-for-good")}`,
  });
}

function contactHTML(friend: Friend | undefined): Markup {
  // From here on there is a friend. One without a name is headed by the whole fingerprint and gets
  // no button for the wiki page, since that is opened by name.
  if (!friend) return html`<div class="empty">选择一个联系人</div>`;
  const { fingerprint, note, msg_count, has_doc } = friend;
  return html`<div class="contact" tabindex="0">${face(fingerprint, note, { size: "big" })}
    <h1 data-no-i18n>${note || fingerprint}</h1>
    <p><span>往来 ${msg_count} 条</span> · ${fingerprintHTML(fingerprint)}</p>
    <div class="btns">${btn("查看会话", page.a2aOpenConv(fingerprint), "main", "chat")}${btn(
      "好友设置",
      settings.a2aFriendSettings(fingerprint),
    )}${!!note && btn("TA 的档案", contacts.a2aViewPeopleDoc(note, has_doc))}</div>
    <p class="friend-remark">分身对 TA 的分寸来自「外交准则 + TA 的 wiki 人物档案」。往来越多，档案越厚，分身越懂 TA。</p></div>`;
}

const on = expose({ a2aRenderContactMain });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
