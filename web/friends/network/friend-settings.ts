// What the owner keeps about a friend: the name that the friend goes by in the panel, by which the Vozud also finds their
// page in the wiki, and how it behaves towards them alone.

import { personNameJs } from "../../chat/contact-actions";
import { refreshConversation } from "../../chat/conversation";
import { viewFriends } from "../../chat/page";
import { peerStatusLine, peerStatusOf } from "../../chat/peer-status";
import { FRIEND, FRIENDS, type Friend } from "../../chat/records";
import { chat } from "../../chat/state";
import { attempt, attemptOn, onceIn } from "../../core/asking";
import { btn } from "../../core/buttons";
import { type Exposed, expose, theElement } from "../../core/by-name";
import { api } from "../../core/daemon";
import { closeDrawer, openDrawer } from "../../core/drawer";
import { icon } from "../../core/icons";
import { html, type Markup } from "../../core/markup";
import { viewGuard } from "../../core/page";
import { section } from "../../core/pages";
import { mCloseSheet, mSheet } from "../../core/phone-sheets";
import { fit } from "../../core/shape";

const NOTE = "a2a-fs-note";
const PROTOCOL = "a2a-fs-protocol";
const EXAMPLE = "例：TA 是我的合伙人，什么都帮；或：最近闹矛盾，谨慎对待。";

/** The form is built anew for each friend, whom its first field names. */
const noteField = ({ note, fingerprint }: Friend, label?: string): Markup =>
  html`<input class="inp" id="${NOTE}" data-peer="${fingerprint}" value="${note}" ${!!label && html`aria-label="${label}"`} autocomplete="off">`;

const protocolField = ({ protocol }: Friend, example: string, label?: string): Markup =>
  html`<textarea class="inp" id="${PROTOCOL}" rows="5" placeholder="${example}" ${!!label && html`aria-label="${label}"`}>${protocol}</textarea>`;

const linkedHTML = (words: string): Markup => html`<p class="fine">${icon("check")}${words}</p>`;

function typed(): { fingerprint: string; note: string; protocol: string } {
  const note = document.getElementById(NOTE) as HTMLInputElement;
  const protocol = document.getElementById(PROTOCOL) as HTMLTextAreaElement;
  return { fingerprint: note.dataset.peer!, note: note.value, protocol: protocol.value };
}

const save = () => api("/api/a2a/friends/set", "POST", typed());

/** The desktop's drawer. */
function a2aFriendSettings(fingerprint: string): void {
  const friend = chat._a2aData?.friends.find((one) => one.fingerprint === fingerprint);
  if (!friend) return;
  const { note, has_doc } = friend;
  const linked = has_doc
    ? linkedHTML("已关联到 wiki 人物档案（external/network 下匹配到该人的档案）—— 分身对话时会读它了解 TA")
    : html`<p>○ 未关联人物档案（external/network 下没找到名字含「<span data-no-i18n>${personNameJs(note)}</span>」的档案）。备注名写上真实姓名、并在 wiki 里建该人档案后即自动关联。</p>`;
  const form = html`<div class="friend-form">${section(
    "备注名",
    html`<p>用真实姓名——分身据此自动关联 wiki 人物档案</p>${noteField(friend, "备注名")}${linked}`,
  )}${section(
    "专属交流准则",
    html`<p>只对 TA 生效；与总外交准则<b>冲突时以这条为准</b>。留空 = 用总准则。</p>${protocolField(friend, EXAMPLE, "专属交流准则")}`,
  )}</div>`;
  const bar = html`<span>备注名 / 专属准则 · 保存即生效</span>${btn("保存", on.a2aFsSave(), "main")}`;
  const title = html`${icon("more")} 好友设置 · <span data-no-i18n>${note}</span>`;
  openDrawer(title, note, form, bar, "settings");
}

async function a2aFsSave(): Promise<void> {
  const alive = viewGuard();
  const form = document.getElementById(NOTE)!;
  await onceIn(form, async () => {
    const saved = await attempt("{message}", save);
    if (saved === undefined) return;
    if (form.isConnected) closeDrawer();
    if (alive()) await viewFriends();
  });
}

/** The phone's sheet. */
async function mShowFriendInfo(fingerprint: string): Promise<void> {
  const alive = viewGuard();
  const reply = await attempt("{message}", () => api("/api/a2a/friends"));
  if (reply === undefined || !alive()) return;
  const known = fit(FRIENDS, reply).friends.find((one) => one.fingerprint === fingerprint);
  const friend = known ?? fit(FRIEND, { fingerprint });
  const { note, online, peer_human, pending_confirm, msg_count, has_doc } = friend;
  const status = peerStatusLine(peerStatusOf(online, peer_human, pending_confirm));
  const linked = has_doc
    ? linkedHTML("已关联到 wiki 人物档案 —— 分身对话时会读它了解 TA")
    : html`<p>○ 未关联人物档案。把备注名写成真实姓名、并在 wiki 建该人档案后会自动关联。</p>`;
  mSheet(html`<h2>${note ? html`<span data-no-i18n>${note}</span>` : "好友"} <small>${status}<i>·</i><span>往来 ${msg_count} 条</span></small></h2>
    <div class="friend-form">
      <label class="field"><span>备注名（用真实姓名，自动关联档案）</span>${noteField(friend)}</label>${linked}
      <label class="field"><span>专属交流准则（只对 TA 生效）</span>${protocolField(friend, `${EXAMPLE}\n留空 = 用总外交准则。`)}</label>
      <p>与总外交准则冲突时，<b>以这条为准</b>。其余按总准则 + TA 的档案 + 关系来。</p>
      ${btn("保存", on.mFsSave(theElement), "main", undefined, !known && "disabled")}</div>`);
}

async function mFsSave(button: HTMLButtonElement): Promise<void> {
  if (!(await attemptOn(button, "保存中…", "保存失败：{message}", save))) return;
  if (button.isConnected) mCloseSheet();
  await refreshConversation();
}

export const on = expose({ a2aFriendSettings, a2aFsSave, mShowFriendInfo, mFsSave });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
