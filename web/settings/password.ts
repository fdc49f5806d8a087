// Changing the panel's password. The panel can be reached from outside and its terminal may do anything, so both forms
// ask for a strong one.

import { type Exposed, expose, theElement } from "../core/by-name";
import { isDefaultPwdTold, refreshDefaultPwdMark, signInName } from "../core/frame/password-mark";
import { complainOn } from "../core/input/button-words";
import { html, type Markup } from "../core/markup";
import { btn } from "../core/page-parts/buttons";
import { type ApiError, query } from "../core/requests/daemon";
import { deed, Look } from "../core/requests/deed";
import { openBox } from "../core/surfaces/dialogs";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";
import { toast } from "../core/toasts/toast";
import { tunnelRender } from "./tunnel";

const PATH = "/api/auth/password";
const SHORTEST = 6;

const field = (id: string, label: string, autocomplete: string): Markup =>
  html`<label class="field"><span>${label}</span><input class="inp" type="password" id="${id}" autocomplete="${autocomplete}"></label>`;

/** A new owner was signed in by the first run and has never seen it. Browsers keep it by the name on the sign-in page. */
const oldField = (): Markup =>
  html`<input autocomplete="username" value="${signInName()}" readonly hidden>${field("pwd-old", "当前密码", "current-password")}${isDefaultPwdTold() && html`<small>默认密码写在登录页上，退出登录就能看到。</small>`}`;

let closeChangePwd = () => {};

function openChangePwd(): void {
  closeChangePwd();
  const title = "🔒 修改面板密码";
  const form = html`<form class="password-form" onsubmit="return false" oninput="${on.pwdTyped()}"><div class="ui-modal-head">${title}</div>
    <div class="ui-modal-body"><p>面板可从公网访问，且 Agent 终端是全权的，<b>请设一个强密码</b>。</p>
      ${oldField()}${field("pwd-new", "新密码（至少 6 位）", "new-password")}
      <p class="err" id="pwd-msg" role="alert"></p></div>
    <div class="ui-modal-foot">${btn("取消", on.leaveChangePwd())}<button class="btn" data-busy="保存中…" onclick="${on.doChangePwd(theElement)};return false">保存</button></div></form>`;
  closeChangePwd = openBox(title, form).close;
  document.getElementById("pwd-old")!.focus();
}

function mChangePwd(): void {
  mSheet(html`<form class="password-form" onsubmit="return false"><h2>修改面板密码</h2>
    <p>面板已可从公网访问，且 Agent 终端是全权的，<b>请设一个强密码</b>。</p>
    ${oldField()}${field("pwd-new", "新密码", "new-password")}
    <button class="btn" data-busy="保存中…" onclick="${on.mDoChangePwd(theElement)};return false">保存</button></form>`);
}

/** Sends what the form holds and closes it. What is wrong stands in the line of the desktop's form, and on the phone's button. */
async function change(button: HTMLButtonElement, close: () => void): Promise<void> {
  const [old, wanted] = ["pwd-old", "pwd-new"].map(
    (id) => (document.getElementById(id) as HTMLInputElement).value,
  );
  const line = document.getElementById("pwd-msg");
  if (wanted!.length < SHORTEST) {
    const why = "新密码至少 6 位";
    if (line) line.textContent = why;
    else complainOn(button, why);
    return;
  }
  // What is corrected now wouldn't count.
  const fields = button.form!.querySelectorAll("input");
  const hold = (on: boolean) => {
    for (const input of fields) input.readOnly = on;
  };
  hold(true);
  const done = await deed("失败：{message}", (send) => send(PATH, "POST", { old, new: wanted }), {
    at: line ?? button,
    // If the new one holds already, it can be changed into itself; if not, the old one holds.
    look: new Look(() =>
      query(PATH, { old: wanted, new: wanted }).catch((failure: ApiError) => {
        if (failure.status !== 403) throw failure;
        return false;
      }),
    ),
  });
  hold(false);
  if (!done) return;
  // The owner may have closed the form since.
  if (button.isConnected) {
    // Only now, and not by the press: a browser offers to keep what is submitted, Firefox nothing else.
    button.form!.requestSubmit();
    close();
  }
  toast("密码已修改，下次登录用新密码", "success");
  await refreshDefaultPwdMark();
  tunnelRender();
}

/** It was wrong with what stood there. */
function pwdTyped(): void {
  document.getElementById("pwd-msg")!.textContent = "";
}

const leaveChangePwd = (): void => closeChangePwd();
const doChangePwd = (button: HTMLButtonElement): Promise<void> => change(button, closeChangePwd);
const mDoChangePwd = (button: HTMLButtonElement): Promise<void> => change(button, mCloseSheet);

export const on = expose({ openChangePwd, pwdTyped, leaveChangePwd, doChangePwd, mChangePwd, mDoChangePwd });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
