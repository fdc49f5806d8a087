// The settings row that changes the panel password warns while the default one is still in use. The row may be
// drawn before the daemon has answered, so it is rewritten in place. The password itself is never shown.

import { html, type Markup, replace } from "../markup";
import { api } from "../requests/daemon";
import { fit } from "../shape";

const AUTH_STATUS = { authed: false, default_password: false, remote_login_blocked: "", vozud_name: "" };
let status = AUTH_STATUS;

export const hasDefaultPwd = (): boolean => status.authed && status.default_password;
/** Whether the sign-in page tells it: not to whoever comes from outside. */
export const isDefaultPwdTold = (): boolean => hasDefaultPwd() && status.remote_login_blocked === "";
/** What the sign-in page shows above the password. */
export const signInName = (): string => status.vozud_name;

export async function refreshDefaultPwdMark(): Promise<void> {
  const reply = await api("/api/auth/status").catch(() => null);
  if (!reply) return;
  status = fit(AUTH_STATUS, reply);
  for (const row of document.querySelectorAll("[data-defpwd-sub]")) replace(row, defaultPwdSubHTML());
}

/** The subtitle of the password row. */
export function defaultPwdSubHTML(): Markup {
  return hasDefaultPwd()
    ? html`<span data-defpwd-sub class="err">还在用默认密码，建议改一个</span>`
    : html`<span data-defpwd-sub>公网可访问，务必设强密码</span>`;
}
