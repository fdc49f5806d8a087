// Who the Vozud is to others: its name, its picture, and the way to the owner's homepage.

import { callUp, type Exposed, expose, theElement, theEvent } from "../core/by-name";
import { icon } from "../core/drawing/icons";
import { complainOn } from "../core/input/button-words";
import { chatEnterSends } from "../core/input/typing";
import { isMobileMode } from "../core/layout";
import { html, type Markup } from "../core/markup";
import { reread } from "../core/page";
import { btn } from "../core/page-parts/buttons";
import { listRow, rowList } from "../core/page-parts/pieces";
import { show } from "../core/page-parts/show";
import { type Fields, saveTouched, standingIn } from "../core/requests/saving";
import { fit } from "../core/shape";
import { toast } from "../core/toasts/toast";
import { t } from "../core/words/labels";
import { on as home } from "./homepage";
import { closeOver, openOver } from "./over-page";
import { type MeStatus, me, meName, readStatus } from "./status";

/**
 * Opens a panel with rows for the name, the avatar and the homepage, and from the first of them
 * the form that changes the name. The panel draws from the status kept in `me`, while the form
 * reads the status again before its field appears. The Enter key and the button both end in
 * saveVozudName, which checks the text, sends it, closes the form and has the page read again.
 */
function meProfileOpen(): void {
  const { name = "" } = me.status ?? {};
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
    title: html`${icon("user")} <span data-no-i18n>${meName(me.status)}</span>`,
    body: html`<div class="card">${rowList(rows)}</div>`,
  });
}

/**
 * Shared by the field and by the check before saving. Both count UTF-16 units, so most emoji use
 * up two or more of the 32.
 */
const LONGEST_NAME = 32;

/** The name may have been changed on another device since the page was drawn. */
function renameVozud(): void {
  const body = openOver({
    title: html`${icon("user")} <span>分身名字</span>`,
    sub: me.status?.name ? html`<span data-no-i18n>${me.status.name}</span>` : "未命名",
    tools: "分身名字",
    save: btn(
      "保存",
      on.saveVozudName(theElement),
      "main",
      undefined,
      html`id="vozud-name-save" data-busy="保存中…"`,
    ),
  });
  // The field exists only once the status has been read and drawn, so selecting its text has to
  // wait for that.
  show(body, readStatus, nameHTML).then(() => body.querySelector("input")?.select());
}

function nameHTML({ name, fingerprint, enabled }: MeStatus): Markup {
  const phone = isMobileMode();
  const hint = phone
    ? html`这是好友名片上看到的你。改名<b>不换指纹</b>，好友、群、余额都不受影响；好友那边在打开与你的会话或收到你下一条消息时更新，对方手改过的备注会保留。`
    : html`这是好友名片上看到的你。改名<b>不换指纹</b>（<span data-no-i18n>${fingerprint.slice(0, 14)}…</span>），好友、群、余额都不受影响。<br>好友那边不会立刻变：对方打开与你的会话、或收到你下一条消息时会拿到新名片并更新；对方自己手改过的备注会保留。${!enabled && html`<br><b>尚未启用互联</b>——名字在启用那一步设定。`}`;
  return html`<label class="field"><span>分身名字（1–32 字符）</span><input class="inp" id="vozud-name" value="${name}" maxlength="${LONGEST_NAME}" placeholder="${phone ? "1–32 字符，例如：小澄" : "例如：小澄"}" autocomplete="off" onkeydown="${on.vozudNameKey(theEvent)}"></label><p>${hint}</p>`;
}

function vozudNameKey(event: KeyboardEvent): void {
  if (!chatEnterSends(event)) return;
  event.preventDefault();
  // Pressing the button, rather than calling saveVozudName, hands that function the button it
  // needs for its messages and for closing the form. A disabled button ignores the click.
  document.getElementById("vozud-name-save")!.click();
}

/**
 * Trimmed here, so a name of nothing but spaces counts as empty and is refused below.
 */
const FIELDS: Fields<Pick<MeStatus, "name">> = { name: ({ text }) => text("vozud-name").trim() };

async function saveVozudName(button: HTMLButtonElement): Promise<void> {
  const phone = isMobileMode();
  let { name } = standingIn(FIELDS);
  // `maxlength` limits typing, not a value that was drawn into the field, so the length is checked
  // again: 32 passes, 33 doesn't.
  if (!name || name.length > LONGEST_NAME) {
    const why = !name ? "名字不能为空" : phone ? "最多 32 字符" : "名字最多 32 字符";
    return phone ? complainOn(button, why) : toast(why, "error");
  }
  const saved = await saveTouched("改名失败：{message}", FIELDS, {
    at: button,
    sets: "/api/a2a/profile/name",
    read: readStatus,
    async save(send, { name: wanted = "" }) {
      const reply = await send("/api/a2a/profile/name", "POST", { name: wanted });
      // Takes the name from the reply, so the toast can tell what the daemon answered rather than
      // what was typed.
      name = fit({ name: wanted }, reply).name;
    },
  });
  // The form stays open with its text, ready for another try.
  if (!saved) return;
  closeOver(button);
  toast(t("分身已改名为「{name}」，指纹不变", { name }), "success");
  // Whatever page is open may show the old name.
  await reread();
}

export const on = expose({
  meProfileOpen,
  mMeProfileSheet: meProfileOpen,
  renameVozud,
  vozudNameKey,
  saveVozudName,
});
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
