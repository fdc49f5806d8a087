// Adding a friend by their card: the owner pastes it, or has scanned it, and sends a request that the friend accepts.

import { readFriends } from "../../chat/people/contact-actions";
import { linkIn } from "../../core/address";
import { callUp, type Exposed, expose, theElement } from "../../core/by-name";
import { mIcon } from "../../core/drawing/icons";
import { html } from "../../core/markup";
import { reread } from "../../core/page";
import { btn, leaves } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { show } from "../../core/page-parts/show";
import { deed, hasBecome } from "../../core/requests/deed";
import { closeDrawer, openDrawer } from "../../core/surfaces/drawer";
import { closeSaved } from "../../core/surfaces/layers";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { on as own, ownCardHTML, phoneCardHTML, readCard } from "./own-card";

/**
 * Offers two forms for a friend request, a drawer and a sheet, each with the owner's own card
 * below it. Both use the same two field ids, so `typed` and `request` serve either one. The
 * content of the fields goes out through `request`; only when that succeeds is the form closed,
 * the notice shown and the page read again. A scanned card can be handed to the sheet to fill its
 * field.
 */
const CARD = "a2a-add-card";
const NOTE = "a2a-add-note";

/** Whatever stands in the form; only the daemon can tell whether it is a card. */
function typed(): { card_uri: string; note: string } {
  const card = document.getElementById(CARD) as HTMLTextAreaElement;
  const note = document.getElementById(NOTE) as HTMLInputElement;
  // Written back first, so that the field shows exactly what is sent, with whatever `linkIn` took
  // out of the pasted text.
  card.value = linkIn(card.value);
  return { card_uri: card.value, note: note.value };
}

/** Who is asked stands among the friends from then on. */
const request = (form: ReturnType<typeof typed>, at: Element) =>
  deed<unknown>("好友申请没发出", (send) => send("/api/a2a/friends/add", "POST", form), {
    at,
    look: hasBecome(readFriends(), readFriends, ({ friends }, before) =>
      friends.some(
        (one) =>
          one.pending_confirm && !before.friends.some(({ fingerprint }) => fingerprint === one.fingerprint),
      ),
    ),
  });

/**
 * The form is up and usable first. The own card is filled in below it when `readCard` has
 * answered, so a slow read doesn't hold up a request.
 */
function a2aAddFriendDrawer(): Promise<void> {
  const form = section(
    "贴入对方名片，发好友申请",
    html`<p>对方在 TA 的澄枢「新的朋友」里通过验证后，你们即成为好友</p>
      <label class="field"><span>对方的名片链接（quazel://card?...）</span><textarea class="inp code" id="${CARD}" rows="4" autocapitalize="none" spellcheck="false" placeholder="quazel://card?v=2&pk=..."></textarea></label>
      <label class="field"><span>验证消息</span><input class="inp" id="${NOTE}" placeholder="我是分会活动上认识你的…" autocomplete="off"></label>
      <p class="err" id="a2a-add-error" role="alert"></p>${btn("发申请", on.a2aSendRequest(), "main", undefined, html`data-for-good data-busy="发送中…"`)}`,
  );
  const body = openDrawer(
    "加好友",
    "贴入对方名片",
    html`<div class="friend-form">${form}<div id="a2a-add-own"></div></div>`,
    undefined,
    "settings",
  );
  // Has to follow `openDrawer`: the field is looked up in the document by its id.
  document.getElementById(CARD)!.focus();
  const what = "对方贴进 TA 的「＋ 加好友」即可向你发申请";
  return show(body.querySelector<HTMLElement>("#a2a-add-own")!, readCard, (card) =>
    ownCardHTML("我的名片（发给朋友）", what, card),
  );
}

/**
 * The hint serves twice: `request` gets it as the place it belongs to, and afterwards it leads to
 * the form that is to be closed. If the request fails, the form stays open with what was typed.
 */
async function a2aSendRequest(): Promise<void> {
  const hint = document.getElementById("a2a-add-error")!;
  if (!(await request(typed(), hint))) return;
  closeSaved(hint.closest(".friend-form")!, closeDrawer);
  await requested();
}

/**
 * Reading the page again brings in the friend who now waits for confirmation.
 */
async function requested(): Promise<void> {
  toast("申请已发出，等对方通过验证。", "success");
  await reread();
}

/** `scanned` is the card that a code held. */
function mAddFriendSheet(scanned = ""): Promise<void> {
  // With a scanned card the field starts out filled and its label asks for confirmation; without
  // one the field is empty and `data-about` is left out.
  const sheet =
    mSheet(html`<h2>加好友</h2><div class="friend-form" ${!!scanned && html`data-about="${scanned}"`}>
    ${btn(html`${mIcon("qr")}我的二维码`, own.mMyQRSheet(), "plain", undefined, leaves)}${btn("发起群聊（拉好友建群）", callUp("mCreateGroupSheet"), "plain", "group", leaves)}
    <label class="field"><span>${scanned ? "扫到的名片（确认后发送申请）" : "或输入对方的名片"}</span><textarea class="inp code" id="${CARD}" rows="3" autocapitalize="none" spellcheck="false" placeholder="quazel://card?...">${scanned}</textarea></label>
    <input class="inp" id="${NOTE}" placeholder="给对方的验证留言（可选）" aria-label="给对方的验证留言（可选）" autocomplete="off">
    ${btn("发送好友申请", on.mDoAddFriend(theElement), "main", undefined, html`data-for-good data-busy="发送中…"`)}
    <h3>我的名片（发给朋友）</h3><div class="friend-form"></div></div>`);
  // Found by its heading, because the outer form has the class `friend-form` too and a search by
  // class would meet that one first.
  return show(sheet.querySelector<HTMLElement>("h3 + div")!, readCard, ({ uri }) =>
    phoneCardHTML(uri, "一键复制我的名片", true),
  );
}

async function mDoAddFriend(button: HTMLButtonElement): Promise<void> {
  const { card_uri, note } = typed();
  // With an empty field nothing is sent, and the cursor goes back to it.
  if (!card_uri) return document.getElementById(CARD)!.focus();
  // The message is trimmed, so one of spaces alone goes out as empty.
  if (!(await request({ card_uri, note: note.trim() }, button))) return;
  closeSaved(button.closest(".friend-form")!, mCloseSheet);
  await requested();
}

export const on = expose({ a2aAddFriendDrawer, a2aSendRequest, mAddFriendSheet, mDoAddFriend });
/**
 * This merges the types of the exposed functions into `Named`; it has no effect at run time.
 */
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
