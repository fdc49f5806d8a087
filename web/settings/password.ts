// Changing the panel's password. The panel can be reached from outside and its terminal may do anything, so both forms
// ask for a strong one. What is typed is sent and forgotten.

import { btn } from "../core/buttons";
import { type Exposed, expose, theElement } from "../core/by-name";
import { api } from "../core/daemon";
import { messageOf, toast } from "../core/feedback";
import { refreshDefaultPwdMark } from "../core/frame/password-mark";
import { t } from "../core/labels";
import { html, type Markup } from "../core/markup";
import { chatSendErrorIsDefinite } from "../core/sent";
import { openBox } from "../core/surfaces/dialogs";
import { mCloseSheet, mSheet } from "../core/surfaces/phone-sheets";

const SHORTEST = 6;

const field = (id: string, label: string, autocomplete: string): Markup =>
  html`<label class="field"><span>${label}</span><input class="inp" type="password" id="${id}" autocomplete="${autocomplete}"></label>`;

let closeChangePwd = () => {};

function openChangePwd(): void {
  closeChangePwd();
  const title = "🔒 修改面板密码";
  const form = html`<form class="password-form" onsubmit="return false"><div class="ui-modal-head">${title}</div>
    <div class="ui-modal-body"><p>面板可从公网访问，且 Agent 终端是全权的，<b>请设一个强密码</b>。</p>
      ${field("pwd-old", "当前密码", "current-password")}${field("pwd-new", "新密码（至少 6 位）", "new-password")}
      <p class="err" id="pwd-msg" role="alert"></p></div>
    <div class="ui-modal-foot">${btn("取消", on.leaveChangePwd())}<button class="btn" onclick="${on.doChangePwd(theElement)}">保存</button></div></form>`;
  closeChangePwd = openBox(title, form).close;
  document.getElementById("pwd-old")!.focus();
}

function mChangePwd(): void {
  mSheet(html`<form class="password-form" onsubmit="return false"><h2>修改面板密码</h2>
    <p>面板已可从公网访问，且 Agent 终端是全权的，<b>请设一个强密码</b>。</p>
    ${field("pwd-old", "当前密码", "current-password")}${field("pwd-new", "新密码", "new-password")}
    <button class="btn" onclick="${on.mDoChangePwd(theElement)}">保存</button></form>`);
}

/** Sends what the form holds. `show` tells the owner what is wrong; everything is as before then. */
async function change(button: HTMLButtonElement, close: () => void, show: (problem: string) => void) {
  const say = (problem: string) => {
    show(problem);
    // It was wrong with what stood there, and no longer is once the owner changes that.
    button.form!.addEventListener("input", () => button.disabled || show(""), { once: true });
  };
  const [old, wanted] = ["pwd-old", "pwd-new"].map(
    (id) => (document.getElementById(id) as HTMLInputElement).value,
  );
  if (wanted!.length < SHORTEST) return say("新密码至少 6 位");
  show("");
  button.textContent = "保存中…";
  button.disabled = true;
  try {
    await api("/api/auth/password", "POST", { old, new: wanted });
  } catch (failure) {
    button.textContent = "保存";
    button.disabled = false;
    const problem = chatSendErrorIsDefinite(failure)
      ? t("失败：{message}", { message: messageOf(failure) })
      : t("没等到回应，新密码可能已经生效：登录时两个都试试");
    // The owner may have closed the form since.
    return button.isConnected ? say(problem) : toast(`${t("修改面板密码")} · ${problem}`, "error");
  }
  if (button.isConnected) close();
  toast("密码已修改，下次登录用新密码", "success");
  refreshDefaultPwdMark();
}

const leaveChangePwd = (): void => closeChangePwd();

const doChangePwd = (button: HTMLButtonElement): Promise<void> =>
  change(button, closeChangePwd, (problem) => {
    document.getElementById("pwd-msg")!.textContent = problem;
  });

/** The phone's button says itself what is wrong. */
const mDoChangePwd = (button: HTMLButtonElement): Promise<void> =>
  change(button, mCloseSheet, (problem) => {
    button.textContent = problem || "保存";
  });

export const on = expose({ openChangePwd, leaveChangePwd, doChangePwd, mChangePwd, mDoChangePwd });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
