// One question for pages that serve both layouts: a dialog on the desktop, the phone's own on the phone, where the answer
// always reads 确定.
//
//   if (!(await confirmed("删除留言", "删除后该留言立即从公开页消失。确定删除？", { okText: "删除", danger: true }))) return;

import { uiConfirm } from "./dialogs";
import { isMobileMode } from "./layout";
import { html, Markup } from "./markup";
import { type ConfirmOptions, mConfirm } from "./phone-sheets";

export function confirmed(
  title: string,
  body: string | Markup,
  options: ConfirmOptions = {},
): Promise<boolean> {
  if (isMobileMode()) return mConfirm(title, body, { danger: options.danger });
  return uiConfirm({ title, body: body instanceof Markup ? body : html`<p>${body}</p>`, ...options });
}
