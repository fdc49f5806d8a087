// What the owner keeps about a friend: the name that the friend goes by in the panel, by which the Vozud also finds their
// page in the wiki, and how it behaves towards them alone.

import { refreshConversation } from "../../chat/conversation/view";
import { viewFriends } from "../../chat/pages/desktop";
import { personNameJs, readFriends } from "../../chat/people/contact-actions";
import { peerStatusLine, peerStatusOf } from "../../chat/people/peer-status";
import { FRIEND, type Friend } from "../../chat/records";
import { chat } from "../../chat/state";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { icon } from "../../core/drawing/icons";
import { html, type Markup, nothing } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { btn } from "../../core/page-parts/buttons";
import { section } from "../../core/page-parts/pages";
import { show } from "../../core/page-parts/show";
import { type Fields, saveTouched } from "../../core/requests/saving";
import { fit } from "../../core/shape";
import { closeDrawer, openDrawer } from "../../core/surfaces/drawer";
import { closeSaved } from "../../core/surfaces/layers";
import { mCloseSheet, mSheet } from "../../core/surfaces/phone-sheets";

/**
 * Lets the owner edit a friend's name and rules, in a drawer on the desktop and a sheet on the
 * phone. Both read the friend anew, use the same field ids and wrap the form in an element whose
 * `data-about` holds the fingerprint. The save handlers are given no fingerprint: they find the
 * form by its name field and take it from there, so two such forms must not be in the document at
 * once. `save` sends for both, and after a success the form closes and the view behind it is
 * brought up to date.
 */
const NOTE = "a2a-fs-note";
const PROTOCOL = "a2a-fs-protocol";
const SAVE = "a2a-fs-save";
const EXAMPLE = "例：TA 是我的合伙人，什么都帮；或：最近闹矛盾，谨慎对待。";

/** Somebody who is no friend has neither name nor rules. */
async function readFriend(fingerprint: string): Promise<{ friend: Friend; known: boolean }> {
  const { friends } = await readFriends();
  const friend = friends.find((one) => one.fingerprint === fingerprint);
  // An unknown fingerprint still yields a record, made by `fit` from the fingerprint alone, so
  // that the form can be drawn. `known` is what keeps it from being saved.
  return { friend: friend ?? fit(FRIEND, { fingerprint }), known: friend !== undefined };
}

/**
 * The label is passed only where no label element surrounds the field, as in the drawer; the
 * phone's form wraps its fields in one.
 */
const noteField = ({ note }: Friend, label?: string): Markup =>
  html`<input class="inp" id="${NOTE}" value="${note}" ${!!label && html`aria-label="${label}"`} autocomplete="off">`;

const protocolField = ({ protocol }: Friend, example: string, label?: string): Markup =>
  html`<textarea class="inp" id="${PROTOCOL}" rows="5" placeholder="${example}" ${!!label && html`aria-label="${label}"`}>${protocol}</textarea>`;

const linkedHTML = (words: string): Markup => html`<p class="fine">${icon("check")}${words}</p>`;

const formHTML = (fingerprint: string, content: Markup): Markup =>
  html`<div class="friend-form" data-about="${fingerprint}">${content}</div>`;

/** The form on screen, which names its friend. */
const formOnScreen = () => document.getElementById(NOTE)!.closest<HTMLElement>("[data-about]")!;

/**
 * Reads the fields by the ids that `noteField` and `protocolField` give them, so those must stay
 * in step.
 */
const FIELDS: Fields<Pick<Friend, "note" | "protocol">> = {
  note: ({ text }) => text(NOTE),
  protocol: ({ text }) => text(PROTOCOL),
};

function save(fingerprint: string, failed: string, at?: Element) {
  const path = "/api/a2a/friends/set";
  // The path is the same for every friend, so `sets` adds the fingerprint to tell one friend's
  // settings from another's.
  return saveTouched(failed, FIELDS, {
    at,
    sets: `${path} ${fingerprint}`,
    read: async () => (await readFriend(fingerprint)).friend,
    // Name and rules go out together with the fingerprint, which says whose they are.
    save: (send, { note, protocol }) => send(path, "POST", { fingerprint, note, protocol }),
  });
}

/**
 * Looks in the friends already loaded and asks for nothing. With no list, no such friend or no
 * name it gives the first 8 characters of the fingerprint.
 */
const nameOf = (fingerprint: string): string =>
  chat._a2aData?.friends.find((one) => one.fingerprint === fingerprint)?.note || fingerprint.slice(0, 8);

/** The desktop's drawer. */
function a2aFriendSettings(fingerprint: string): Promise<void> {
  const name = nameOf(fingerprint);
  // The button stands in the drawer's bar, outside the part that `show` fills, so it is there
  // before the friend has been read. It starts disabled for that reason.
  const bar = html`<span>备注名 / 专属准则 · 保存即生效</span>${btn("保存", on.a2aFsSave(), "main", undefined, html`id="${SAVE}" disabled`)}`;
  const title = html`${icon("more")} 好友设置 · <span data-no-i18n>${name}</span>`;
  const drawer = openDrawer(title, html`<span data-no-i18n>${name}</span>`, nothing, bar, "settings");
  return show(
    drawer,
    () => readFriend(fingerprint),
    ({ friend }) => formHTML(fingerprint, desktopForm(friend)),
    {
      // Enables saving once the friend has been read, and leaves it disabled for somebody who
      // isn't among the friends.
      fill: ({ known }) => document.getElementById(SAVE)!.toggleAttribute("disabled", !known),
      givesLeave: true,
    },
  );
}

function desktopForm(friend: Friend): Markup {
  // `has_doc` comes with the friend as read, so the remark doesn't follow what is being typed into
  // the name field.
  const linked = friend.has_doc
    ? linkedHTML("已关联到 wiki 人物档案（external/network 下匹配到该人的档案）—— 分身对话时会读它了解 TA")
    : html`<p>○ 未关联人物档案（external/network 下没找到名字含「<span data-no-i18n>${personNameJs(friend.note)}</span>」的档案）。备注名写上真实姓名、并在 wiki 里建该人档案后即自动关联。</p>`;
  return html`${section(
    "备注名",
    html`<p>用真实姓名——分身据此自动关联 wiki 人物档案</p>${noteField(friend, "备注名")}${linked}`,
  )}${section(
    "专属交流准则",
    html`<p>只对 TA 生效；与总外交准则<b>冲突时以这条为准</b>。留空 = 用总准则。</p>${protocolField(friend, EXAMPLE, "专属交流准则")}`,
  )}`;
}

async function a2aFsSave(): Promise<void> {
  const form = formOnScreen();
  // Taken before the save is awaited, to tell afterwards whether the owner is still on this page.
  // If not, the form is closed but the friends view isn't opened over where they are now.
  const alive = viewGuard();
  const fingerprint = form.dataset.about!;
  if (!(await save(fingerprint, `「${nameOf(fingerprint)}」的好友设置没存上`))) return;
  closeSaved(form, closeDrawer);
  if (alive()) await viewFriends();
}

/** The phone's sheet. */
function mShowFriendInfo(fingerprint: string): Promise<void> {
  // The empty div is the place that `show` fills; the selector below relies on its coming right
  // after the heading.
  const sheet = mSheet(html`<h2>好友信息</h2><div></div>`);
  return show(
    sheet.querySelector<HTMLElement>("h2 + div")!,
    () => readFriend(fingerprint),
    ({ friend, known }) => formHTML(fingerprint, phoneForm(friend, known)),
    { givesLeave: true },
  );
}

function phoneForm(friend: Friend, known: boolean): Markup {
  const { note, online, peer_human, pending_confirm, msg_count, has_doc } = friend;
  const status = peerStatusLine(peerStatusOf(online, peer_human, pending_confirm));
  const linked = has_doc
    ? linkedHTML("已关联到 wiki 人物档案 —— 分身对话时会读它了解 TA")
    : html`<p>○ 未关联人物档案。把备注名写成真实姓名、并在 wiki 建该人档案后会自动关联。</p>`;
  // Here the button is part of the form and is drawn only after the read, so `known` can disable
  // it directly.
  return html`<p class="friend-state"><b>${note ? html`<span data-no-i18n>${note}</span>` : "好友"}</b> ${status}<i>·</i><span>往来 ${msg_count} 条</span></p>
    <label class="field"><span>备注名（用真实姓名，自动关联档案）</span>${noteField(friend)}</label>${linked}
    <label class="field"><span>专属交流准则（只对 TA 生效）</span>${protocolField(friend, `${EXAMPLE}\n留空 = 用总外交准则。`)}</label>
    <p>与总外交准则冲突时，<b>以这条为准</b>。其余按总准则 + TA 的档案 + 关系来。</p>
    ${btn("保存", on.mFsSave(theElement), "main", undefined, html`data-busy="保存中…" ${!known && "disabled"}`)}`;
}

async function mFsSave(button: HTMLButtonElement): Promise<void> {
  const form = formOnScreen();
  // A save that doesn't go through leaves the sheet open with the words still in it.
  if (!(await save(form.dataset.about!, "保存失败：{message}", button))) return;
  closeSaved(form, mCloseSheet);
  // On the phone it is the conversation that is refreshed, not the friends view.
  await refreshConversation();
}

export const on = expose({ a2aFriendSettings, a2aFsSave, mShowFriendInfo, mFsSave });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
