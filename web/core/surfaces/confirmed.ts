// One question for pages that serve both layouts: a dialog on the desktop, the phone's own on the phone, where the answer
// always reads 确定.
//
//   if (!(await confirmed("删除留言", "删除后该留言立即从公开页消失。确定删除？", { okText: "删除", danger: true }))) return;

import { type Exposed, expose } from "../by-name";
import { isMobileMode } from "../layout";
import { html, Markup } from "../markup";
import { uiConfirm } from "./dialogs";
import { type ConfirmOptions, mConfirm } from "./phone-sheets";

export function confirmed(
  title: string,
  body: string | Markup,
  options: ConfirmOptions = {},
): Promise<boolean> {
  if (isMobileMode()) return mConfirm(title, body, { danger: options.danger });
  return uiConfirm({ title, body: body instanceof Markup ? body : html`<p>${body}</p>`, ...options });
}

/** Asked wherever a slip would throw away what the owner has typed (layers.ts). */
function losesWords(): Promise<boolean> {
  const title = "还没保存";
  const body = html`<p>现在关掉，刚写的就没了。</p>`;
  const answers = { okText: "不要了", cancelText: "接着写", danger: true };
  return isMobileMode()
    ? mConfirm(title, body, answers)
    : uiConfirm({ title, body, ...answers, unasked: true });
}

const on = expose({ losesWords });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
