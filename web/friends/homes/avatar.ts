// "分身头像": the picture of the owner that friends and groups see. It is drawn by AI, uploaded, or the letter on its colour.

import { face, ownPictureChanged, SELF } from "../../chat/people/avatars";
import { type Exposed, expose, PATIENCE_MS } from "../../core/by-name";
import { choosePicture, pictureToSend } from "../../core/device/square-picture";
import { isMobileMode } from "../../core/layout";
import { draw, html, type Markup } from "../../core/markup";
import { btn } from "../../core/page-parts/buttons";
import { deed, hasBecome, type Send, whenOver } from "../../core/requests/deed";
import { openDrawer } from "../../core/surfaces/drawer";
import { mSheet } from "../../core/surfaces/phone-sheets";
import { toast } from "../../core/toasts/toast";
import { t } from "../../core/words/labels";

const PICTURE = "/api/homepage/avatar";

let _myAvaName = "";
/** What is being done to the picture. Drawing takes half a minute, and the editor may be closed and opened again. */
let doing = "";
const DRAWS = "AI 正在画，约半分钟";

function myAvatarOpen(name: string): void {
  _myAvaName = name || t("我");
  const phone = isMobileMode();
  const body = html`<div class="own-avatar ${!phone && "card card-b"}" id="own-avatar">${editorHTML()}</div>`;
  if (phone) mSheet(html`<h2>分身头像</h2>${body}`);
  else openDrawer("分身头像", "好友和群里显示的头像", body, undefined, "settings");
}

function editorHTML(): Markup {
  const off = doing !== "" && "disabled";
  return html`${face(SELF, _myAvaName, { size: "big" })}
    <p>好友和群友点开你的头像、看你的主页时看到的就是它${doing && html`<span role="status"> · <span>${doing}</span></span>`}</p>
    <div class="btns">${btn(doing === DRAWS ? "生成中…" : "✨ AI 生成", on.myAvatarGen(), "main", undefined, off)}${btn(
      "上传图片",
      on.myAvatarPick(),
      "plain",
      undefined,
      off,
    )}${btn("恢复默认", on.myAvatarReset(), "plain", undefined, html`data-for-good ${off}`)}</div>
    <p><small>别人要看到，你这台中心得开着远程访问</small></p>`;
}

const buttons = () => [...document.querySelectorAll<HTMLElement>("#own-avatar button")];

function redraw(): void {
  const editor = document.getElementById("own-avatar");
  if (editor) draw(editor, editorHTML());
}

/** What everybody sees; nothing for the letter. */
async function pictureNow(): Promise<string> {
  const answer = await fetch("/u/avatar", { cache: "no-store", signal: AbortSignal.timeout(PATIENCE_MS) });
  return answer.text();
}

/** Changes the picture, here and wherever else it stands on the page. */
async function change(
  does: string,
  said: string,
  failed: string,
  work: (send: Send) => Promise<unknown>,
): Promise<void> {
  const pressed = buttons().indexOf(document.activeElement as HTMLElement);
  doing = does;
  redraw();
  const before = pictureNow();
  const another = async () => {
    const now = await pictureNow();
    return now === (await before) ? undefined : now;
  };
  // Without an answer only the picture itself can tell.
  const look = hasBecome(
    before,
    does === DRAWS ? () => whenOver(another) : another,
    (now, was) => now !== was,
  );
  const changed = await deed(failed, work, { look });
  doing = "";
  if (changed) {
    ownPictureChanged();
    toast(said, "success");
  }
  redraw();
  if (document.activeElement === document.body) buttons()[pressed]?.focus({ preventScroll: true });
}

const myAvatarGen = (): Promise<void> =>
  change(DRAWS, "头像已生成，不满意可以再点一次", "生成失败: {message}", (send) =>
    send(`${PICTURE}/generate`, "POST", {}),
  );

const myAvatarPick = (): void =>
  choosePicture((file) =>
    change("正在上传…", "头像已更换", "上传失败: {message}", async (send) =>
      send(PICTURE, "POST", await pictureToSend(file)),
    ),
  );

const myAvatarReset = (): Promise<void> =>
  change("正在恢复…", "已恢复默认头像", "恢复失败: {message}", (send) => send(PICTURE, "DELETE"));

const on = expose({ myAvatarOpen, myAvatarGen, myAvatarPick, myAvatarReset });
declare module "../../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
