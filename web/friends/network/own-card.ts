// The owner's card, by which others add them: as a text to copy, and on the phone as a code to scan.

import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { COPIED_MS, sayFor } from "../../core/input/button-words";
import { qzCopy } from "../../core/input/copy";
import { html, type Markup, nothing } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { show } from "../../core/page-parts/show";
import { api } from "../../core/requests/daemon";
import { fit } from "../../core/shape";
import { openDrawer } from "../../core/surfaces/drawer";
import { mSheet } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { type A2aCard, CARD } from "../records";

/**
 * Reads the owner's card from the daemon and shows it in a drawer or in a phone sheet, with ways
 * to copy its link. The copy handlers take the text from the read-only textarea on the page, not
 * from the answer of the daemon, so they depend on the ids that the markup gives. When copying
 * fails, both select the text for copying by hand and differ only in how they tell the owner.
 */
export const readCard = async (): Promise<A2aCard> => fit(CARD, await api("/api/a2a/card"));

const FIELD = "a2a-my-card";
/**
 * Differs from the drawer's id, since the handlers look fields up in the whole document.
 * phoneCardHTML uses this one id for each card it draws, so with two in the document at once,
 * copying would take the first.
 */
const PHONE_FIELD = "m-my-card";

/** The card in a drawer: what to do with it, and the text with its button. */
export function ownCardHTML(title: string, what: string, { uri, card }: A2aCard): Markup {
  const { name, proxy } = card;
  return section(
    title,
    html`<p>${what}</p>
      <label class="field"><span>名片链接</span><textarea class="inp code" id="${FIELD}" rows="4" readonly onclick="${on.a2aSelectCard(theElement)}">${uri}</textarea></label>
      ${btn("⧉ 一键复制名片", on.a2aCopyCard(FIELD))}
      <p><small>昵称 <span data-no-i18n>${name}</span> · 邮局 <span data-no-i18n>${proxy.join(", ")}</span></small></p>`,
  );
}

/**
 * The drawer opens at once with an empty body; show fills it from readCard, and the markup is
 * built only when the card is there.
 */
function a2aShowMyCard(): Promise<void> {
  const what = "把这张名片发给朋友（微信/当面），对方贴进「＋ 加好友」即可向你发申请";
  const drawer = openDrawer(html`${icon("card")} 我的名片`, "", nothing, undefined, "settings");
  return show(
    drawer,
    readCard,
    (own) => html`<div class="friend-form">${ownCardHTML("我的名片", what, own)}
      <p class="warns">记得备份 <code>~/.quazel/a2a/identity.json</code>（私钥即身份，丢了不可恢复）。</p></div>`,
  );
}

const cardField = (id: string) => document.getElementById(id) as HTMLTextAreaElement | null;

async function a2aCopyCard(id: string): Promise<void> {
  const field = cardField(id);
  // Covers a field that is gone as well as one without text; in both cases nothing is copied and
  // nothing is said.
  if (!field?.value) return;
  if (await qzCopy(field.value)) return toast("名片已复制，发给朋友吧", "success");
  // The text is selected before the message appears, because the message tells the owner to press
  // Ctrl+C.
  select(field);
  toast("自动复制失败，已帮你选中名片，请按 Ctrl+C 手动复制", "error");
}

const a2aSelectCard = (field: HTMLTextAreaElement): void => field.select();

/** For copying by hand, also a field that was hidden. */
function select(field: HTMLTextAreaElement): void {
  // This has to come first: a hidden element can't take the focus. The field stays visible
  // afterwards, so the owner can see and press on what is selected.
  field.hidden = false;
  field.focus();
  field.select();
}

/**
 * How long the button tells of a failure, in milliseconds.
 */
const FAILED_MS = 2500;

/** The card's text with its button, on the phone; `shown` is false where the code is what matters. */
export const phoneCardHTML = (uri: string, word: string, shown: boolean): Markup =>
  html`<textarea class="inp code" id="${PHONE_FIELD}" rows="3" readonly aria-label="名片链接" onclick="${on.a2aSelectCard(theElement)}" ${!shown && "hidden"}>${uri}</textarea>${btn(word, on.mCopyMyCard(theElement))}`;

/**
 * Answers on the pressed button itself instead of in a toast, so it needs that element. The text
 * still comes from the field, also while the field is hidden, as in the sheet with the code.
 */
async function mCopyMyCard(button: HTMLElement): Promise<void> {
  const field = cardField(PHONE_FIELD);
  if (!field?.value) return;
  if (await qzCopy(field.value)) return sayFor(COPIED_MS, button, "已复制");
  select(field);
  sayFor(FAILED_MS, button, "复制失败，请长按选中手动复制");
}

function mMyQRSheet(): Promise<void> {
  const sheet = mSheet(html`<h2>我的二维码名片</h2><div class="friend-form own-code"></div>`);
  // The time makes the address new at each opening, so the browser doesn't show an older code from
  // its cache. It is computed once and kept, because the image below must ask for the very address
  // that is loaded ahead here.
  const code = `/api/a2a/card/qr.svg?t=${Date.now()}`;
  // On its way together with the card.
  new Image().src = code;
  return show(
    sheet.querySelector<HTMLElement>(".friend-form")!,
    readCard,
    ({ uri, card: { name } }) =>
      html`<b>${name ? html`<span data-no-i18n>${name}</span>` : "我的分身"}</b><img src="${code}" alt="我的名片二维码">
        <p>让对方用澄枢「扫一扫」扫这个码</p><div>${phoneCardHTML(uri, "复制名片链接", false)}</div>`,
  );
}

export const on = expose({ a2aShowMyCard, a2aCopyCard, a2aSelectCard, mCopyMyCard, mMyQRSheet });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
