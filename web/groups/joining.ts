// Coming into a group by its link: the daemon finds its card, which says what is asked of whoever wants in. On the phone
// a scanned code brings the link along.

import { a2aOpenConv } from "../chat/pages/desktop";
import { groupKey } from "../chat/people/conversations";
import { linkIn } from "../core/address";
import { type Exposed, expose, theElement } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { drawRows } from "../core/drawing/keyed";
import { copyAndSay } from "../core/input/copy";
import { isPhonePage } from "../core/layout";
import { draw, html, type Markup, nothing } from "../core/markup";
import { reread } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { formLine } from "../core/page-parts/forms";
import { query } from "../core/requests/daemon";
import { deed, hasBecome } from "../core/requests/deed";
import { keepTyped } from "../core/requests/fields";
import { setAside } from "../core/requests/unsaved";
import { fit, type Shaped } from "../core/shape";
import { closeDrawer, openDrawer } from "../core/surfaces/drawer";
import { closeSaved } from "../core/surfaces/layers";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";
import { messageOf, toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { fieldId, JOIN_NAMES, nameIn } from "./names";

/**
 * Takes a pasted or scanned group link, has the daemon look it up, draws the card with the way in
 * that its `join` value calls for, and sends the application. The desktop drawer and the phone
 * sheet share one form, whose element ids go through fieldId. groupJoinResolve keeps the link and
 * the answer together in _grpJoinRes, and groupJoinApply works from that pair, so a lookup has to
 * come first. Opening either form clears the pair. Both requests can outlast the form, which is
 * why the code asks whether the pressed button is still connected before it touches the page
 * again.
 */
const RESOLVED = {
  resolve: {
    member: false,
    gid: "",
    /** The owner has applied, and nobody has decided yet. */
    applied: false,
    card: {
      name: "",
      members: 0,
      join: "",
      tags: [""],
      rules_head: "",
      join_price: "",
      join_addr: "",
      join_note: "",
    },
  },
};
/**
 * Derived from the object above, so a field added there is in the type as well.
 */
type Resolved = Shaped<typeof RESOLVED>["resolve"];

/**
 * A field that isn't drawn reads as empty text. The card of an open group has neither a note nor a
 * hash field, and its application carries "" for both.
 */
const typedIn = (id: string): string =>
  (document.getElementById(fieldId(id)) as HTMLInputElement | HTMLTextAreaElement | null)?.value ?? "";
/**
 * The form must be on the page: after a request, check the button's isConnected before calling
 * this.
 */
const box = (): HTMLElement => document.getElementById(fieldId("grp-join-card"))!;

/**
 * Takes the Chinese text and translates it here. Callers pass an empty message before a request to
 * take the last error away; that one scrolls nothing.
 */
function say(message: string): void {
  const hint = document.getElementById(fieldId("grp-join-hint"));
  if (!hint) return;
  hint.textContent = t(message);
  // The button that was pressed can stand far below it.
  if (message) hint.scrollIntoView({ block: "nearest" });
}

/** What was found last, with the link that it was found by. */
let _grpJoinRes: { readonly uri: string; readonly res: Resolved } | null = null;

/**
 * The last div stays empty until groupJoinResolve draws the card into it. The button has an id
 * because mGroupJoinSheet presses it from code.
 */
function formHTML(lead: string, prefill: string): Markup {
  const id = fieldId("grp-join-uri");
  return html`<div class="grp-form"><p>${lead}</p>${formLine("群链接", { id, kind: "code", value: prefill, placeholder: "quazel://group?..." })}
    <p class="err" id="${fieldId("grp-join-hint")}" role="alert"></p>${btn("解析群卡", on.groupJoinResolve(theElement), "main", undefined, html`id="${fieldId("grp-join-go")}"`)}
    <div id="${fieldId("grp-join-card")}"></div></div>`;
}

function groupJoinDrawer(): void {
  _grpJoinRes = null;
  const lead = "贴上别人分享的群链接（quazel://group?…）；只有群主设为公开的群才能被解析";
  const title = html`${icon("enter")} <span>加入群</span>`;
  openDrawer(title, "贴群链接申请/加入", formHTML(lead, ""), undefined, "settings").classList.add(
    "form-mode",
  );
  // Relies on openDrawer having put the form into the document by the time it returns.
  document.getElementById("grp-join-uri")!.focus();
}

/**
 * With a link given, the lookup starts at once; without one the sheet waits for the button.
 */
function mGroupJoinSheet(prefill = ""): void {
  _grpJoinRes = null;
  const lead = "贴上别人分享的群链接（quazel://group?…）";
  mSheet(html`<h2>${icon("enter")} 加入群</h2>${formHTML(lead, prefill)}`);
  // Must come after mSheet: the lookup reads the link from the field, not from an argument.
  if (prefill) groupJoinResolve(document.getElementById("m-grp-join-go") as HTMLButtonElement);
}

/**
 * Serves the lookup and also the check after an application, so both read the reply in the same
 * shape.
 */
const resolve = async (uri: string): Promise<Resolved> =>
  fit(RESOLVED, await query("/api/a2a/groups/resolve", { uri })).resolve;

/**
 * The button is disabled while the request runs, so a second press can't start another lookup. The
 * link is read before the wait and stored with its answer, whatever is typed meanwhile.
 */
async function groupJoinResolve(button: HTMLButtonElement): Promise<void> {
  const field = document.getElementById(fieldId("grp-join-uri")) as HTMLInputElement;
  const uri = linkIn(field.value);
  // The words around it go nowhere, and would keep the form open as half typed.
  field.value = uri;
  // Returns before the button is changed, so there is nothing to put back.
  if (!uri) return say("先贴群链接");
  say("");
  const word = button.textContent;
  button.disabled = true;
  button.textContent = t("解析中…");
  try {
    const res = await resolve(uri);
    // The form was closed during the wait. A newer one may have cleared _grpJoinRes, and this late
    // answer must not fill it.
    if (!button.isConnected) return;
    // Has to compare before the next line overwrites the old result. On a first lookup there is
    // none, which counts as another group too. The same gid keeps its row key, so looking a link
    // up twice redraws the card in place.
    if (_grpJoinRes?.res.gid !== res.gid) setAside(box());
    _grpJoinRes = { uri, res };
    drawRows(box(), [{ key: res.gid, markup: cardHTML(res) }], keepTyped);
  } catch (failure) {
    if (!button.isConnected) return;
    // On the desktop, if link A gave a card and link B fails, A's card goes, as it no longer
    // belongs to the field. If A itself fails on a second try, its card stays. On the phone the
    // card stays in both cases.
    if (!isPhonePage() && _grpJoinRes?.uri !== uri) {
      setAside(box());
      draw(box(), nothing);
    }
    say(messageOf(failure));
  }
  button.disabled = false;
  button.textContent = word;
}

/**
 * Membership is decided first: a member gets only the button to the conversation, whatever the
 * card asks of others. An earlier application doesn't hide the way in, so one can apply again.
 */
function cardHTML({ member, gid, applied, card }: Resolved): Markup {
  if (member)
    return html`<div class="grp-card"><p>${icon("check")}你已经在这个群里了</p>${btn("打开群会话", on.groupJoinOpen(groupKey(gid)), "main")}</div>`;
  const { name, members, join, tags, rules_head } = card;
  return html`<div class="grp-card" data-about="${gid}"><h3 data-no-i18n>${name || gid}</h3><p><span>${members} 人</span> · <span>${nameIn(JOIN_NAMES, join)}</span></p>
    ${tags.length > 0 && html`<p data-no-i18n>${icon("tag")}${tags.join("、")}</p>`}
    ${!!rules_head && html`<p data-no-i18n>${icon("scroll")}${rules_head}</p>`}
    ${applied && html`<p>${icon("clock")}你已申请过，等群主处理中；可再次提交</p>`}${waysInHTML(card)}</div>`;
}

const noteLine = (label: string, placeholder = ""): Markup =>
  formLine(
    label,
    html`<textarea class="inp" id="${fieldId("grp-join-note")}" rows="2" placeholder="${placeholder}" aria-label="${label}"></textarea>`,
  );

/**
 * One handler serves all ways in. It gets the pressed button itself, to disable it, change its
 * word and find the form around it.
 */
const applyBtn = (word: string): Markup =>
  btn(word, on.groupJoinApply(theElement), "main", undefined, "data-for-good");

function waysInHTML(card: Resolved["card"]): Markup {
  if (card.join === "open") return applyBtn("加入（该群自动通过）");
  if (card.join === "apply")
    return html`${noteLine("申请留言（给群主看）", "介绍下自己/为什么想加入")}${applyBtn("发送入群申请")}`;
  // Any value other than "open", "apply" and "paid", an empty one included, ends here without a
  // button to apply.
  if (card.join !== "paid") return html`<p>${icon("lock")}本群仅限受邀加入——请让群里的好友把你拉进去</p>`;
  const { join_addr, join_note } = card;
  const price = card.join_price || "?";
  // The phone has the price inside one sentence, the desktop in a span of its own. Each text fits
  // a whole pattern in en.ts, so a change of wording here needs one there.
  const [lead, copy, hash] = isPhonePage()
    ? [
        html`<p>${icon("coin")}<span>付费入群：${price} USDC（Base 链）。澄枢不代付——用任意钱包转到下方地址后，贴交易哈希提交。</span></p>`,
        "复制",
        "付款交易哈希（0x…）",
      ]
    : [
        html`<h3>付费入群（澄枢不代付，请用任意钱包自行转账后贴交易哈希）</h3><p><span>价格</span> <span>${price} USDC（Base 链）</span></p>`,
        "复制地址",
        "付款交易哈希（0x…，付款完成后从钱包/区块浏览器复制）",
      ];
  return html`${lead}<div class="grp-link"><code data-no-i18n>${join_addr}</code>${btn(copy, on.groupJoinCopy(join_addr), "quiet")}</div>
    ${!!join_note && html`<p data-no-i18n>${join_note}</p>`}${formLine(hash, { id: fieldId("grp-join-tx"), kind: "code", placeholder: "0x…" })}
    ${noteLine("申请留言（可选）")}${applyBtn("已付款，提交凭证申请")}`;
}

const groupJoinCopy = (address: string): Promise<void> => copyAndSay(address, "收款地址已复制");

/**
 * Closes whichever drawer or sheet is open at the time of the call, not one particular form.
 */
function close(): void {
  if (isPhonePage()) mCloseSheet();
  else closeDrawer();
}

function groupJoinOpen(key: string): void {
  close();
  a2aOpenConv(key);
}

/** For the link that the card was found by, whatever stands in the field by now. */
async function groupJoinApply(button: HTMLButtonElement): Promise<void> {
  if (!_grpJoinRes) return;
  // Taken out before the wait: a lookup made meanwhile replaces _grpJoinRes, but the check and the
  // toast below still concern this group.
  const { uri, res } = _grpJoinRes;
  const tx_hash = typedIn("grp-join-tx").trim();
  // Blanks alone count as no hash, because the text was trimmed.
  if (res.card.join === "paid" && !tx_hash) return say("付费群需要先付款并贴交易哈希");
  say("");
  const word = button.textContent;
  button.disabled = true;
  button.textContent = t("提交中…");
  const application = { uri, note: typedIn("grp-join-note"), tx_hash };
  // `look` fetches the card again to learn whether the application arrived: `member` or `applied`
  // being true says so, and with both false the result is undefined.
  const done = await deed<unknown>(
    "入群申请没发出",
    (send) => send("/api/a2a/groups/apply", "POST", application),
    {
      // The return value tells whether the form was still there to show the reason.
      at(why) {
        if (button.isConnected) say(why);
        return button.isConnected;
      },
      look: hasBecome(
        res,
        () => resolve(uri),
        ({ member, applied }) => member || applied || undefined,
      ),
    },
  );
  button.textContent = done ? word : t("重试");
  button.disabled = false;
  if (!done) return;
  // If the form has gone by now, `close` would hit whatever has been opened since.
  if (button.isConnected) closeSaved(button.closest(".grp-form")!, close);
  const joined = isPhonePage()
    ? "已申请加入（自动通过），稍后群会出现在列表"
    : "已申请加入（该群自动通过），等群主节点处理后群会出现在列表";
  toast(res.card.join === "open" ? joined : "入群申请已发出，等群主审批", "success");
  await reread();
}

/**
 * May stand below the functions that use it, since they read `on` only when a form or card is
 * drawn, after the module has loaded.
 */
const on = expose({
  groupJoinDrawer,
  groupJoinResolve,
  groupJoinApply,
  groupJoinCopy,
  groupJoinOpen,
  mGroupJoinSheet,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
