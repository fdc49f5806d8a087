// Who the Vozud is to others: its name, its picture, and the way to the owner's homepage.

import { once } from "../core/asking";
import { btn } from "../core/buttons";
import { callUp, type Exposed, expose, theElement, theEvent } from "../core/by-name";
import { api } from "../core/daemon";
import { messageOf, toast } from "../core/feedback";
import { icon } from "../core/icons";
import { t } from "../core/labels";
import { isMobileMode } from "../core/layout";
import { html, type Markup } from "../core/markup";
import { reread, viewGuard } from "../core/page";
import { listRow, rowList } from "../core/pieces";
import { fit } from "../core/shape";
import { chatEnterSends } from "../core/typing";
import { ME_STATUS, meName } from "./groups";
import { on as home } from "./homepage";
import { closeOver, openOver } from "./over-page";

const readStatus = async () =>
  fit({ ...ME_STATUS, fingerprint: "" }, await api("/api/a2a/status").catch(() => null));

async function openProfile(): Promise<void> {
  const alive = viewGuard();
  const status = await readStatus();
  if (!alive()) return;
  const { name = "" } = status;
  const row = (title: string, sign: "edit" | "image" | "globe", soft: Markup | string, act: Markup) =>
    listRow({ name: title, icon: sign, soft, act });
  const rows = [
    row("分身名字", "edit", html`<b data-no-i18n>${name}</b>`, on.renameVozud()),
    row("分身头像", "image", "AI 生成或上传一张", callUp("myAvatarOpen", name)),
    row(
      "我的主页",
      "globe",
      "谁能看 · 公开链接 · 预览",
      isMobileMode() ? home.mMyHomepage() : home.myHomepage(),
    ),
  ];
  openOver({
    title: html`${icon("user")} <span data-no-i18n>${meName(status)}</span>`,
    body: html`<div class="card">${rowList(rows)}</div>`,
  });
}
const meProfileOpen = openProfile;
const mMeProfileSheet = openProfile;

const LONGEST_NAME = 32;

async function renameVozud(): Promise<void> {
  const alive = viewGuard();
  const { name = "", fingerprint, enabled } = await readStatus();
  if (!alive()) return;
  const phone = isMobileMode();
  const hint = phone
    ? html`这是好友名片上看到的你。改名<b>不换指纹</b>，好友、群、余额都不受影响；好友那边在打开与你的会话或收到你下一条消息时更新，对方手改过的备注会保留。`
    : html`这是好友名片上看到的你。改名<b>不换指纹</b>（<span data-no-i18n>${fingerprint.slice(0, 14)}…</span>），好友、群、余额都不受影响。<br>好友那边不会立刻变：对方打开与你的会话、或收到你下一条消息时会拿到新名片并更新；对方自己手改过的备注会保留。${!enabled && html`<br><b>尚未启用互联</b>——名字在启用那一步设定。`}`;
  const field = html`<label class="field"><span>分身名字（1–32 字符）</span><input class="inp" id="vozud-name" value="${name}" maxlength="${LONGEST_NAME}" placeholder="${phone ? "1–32 字符，例如：小澄" : "例如：小澄"}" autocomplete="off" onkeydown="${on.vozudNameKey(theEvent)}"></label>`;
  openOver({
    title: html`${icon("user")} <span>分身名字</span>`,
    sub: name || "未命名",
    tools: "分身名字",
    save: btn("保存", on.saveVozudName(theElement), "main", undefined, html`id="vozud-name-save"`),
    body: html`${field}<p>${hint}</p>`,
  });
  const input = document.getElementById("vozud-name") as HTMLInputElement;
  input.focus();
  input.select();
}

function vozudNameKey(event: KeyboardEvent): void {
  if (!chatEnterSends(event)) return;
  event.preventDefault();
  saveVozudName(document.getElementById("vozud-name-save") as HTMLButtonElement);
}

/** The phone says it on the button, above which a toast would lie. */
function sayOn(button: HTMLElement, text: string): void {
  if (isMobileMode()) button.textContent = text;
  else toast(text, "error");
}

const saveVozudName = once(async (button: HTMLButtonElement): Promise<void> => {
  const name = (document.getElementById("vozud-name") as HTMLInputElement).value.trim();
  if (!name) return sayOn(button, "名字不能为空");
  if (name.length > LONGEST_NAME) return sayOn(button, isMobileMode() ? "最多 32 字符" : "名字最多 32 字符");
  button.disabled = true;
  if (isMobileMode()) button.textContent = "保存中…";
  try {
    const reply = await api("/api/a2a/profile/name", "POST", { name });
    if (button.isConnected) closeOver();
    toast(t("分身已改名为「{name}」，指纹不变", { name: fit({ name: "" }, reply).name || name }), "success");
    // Whatever page is open may show the old name.
    reread();
  } catch (failure) {
    const failed = isMobileMode() ? "保存失败：{message}" : "改名失败：{message}";
    sayOn(button, t(failed, { message: messageOf(failure) }));
    button.disabled = false;
  }
});

export const on = expose({ meProfileOpen, mMeProfileSheet, renameVozud, vozudNameKey, saveVozudName });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
