// One question for pages that serve both layouts: a dialog on the desktop, the phone's own on the phone, where the answer
// always reads 确定.
//
//   if (!(await confirmed("删除留言", "删除后该留言立即从公开页消失。确定删除？", { okText: "删除", danger: true }))) return;

import { type Exposed, expose } from "../by-name";
import { isPhonePage } from "../layout";
import { html, Markup } from "../markup";
import { uiConfirm } from "./dialogs";
import { type ConfirmOptions, mConfirm } from "./phone-sheets";

export const confirmed = (
  title: string,
  body: string | Markup,
  options: ConfirmOptions = {},
): Promise<boolean> => asked(title, body, isPhonePage() ? { danger: options.danger } : options);

/** Asks with answers that have words of their own on the phone, too. */
export function asked(
  title: string,
  body: string | Markup,
  answers: ConfirmOptions & { readonly unasked?: boolean },
): Promise<boolean> {
  if (isPhonePage()) return mConfirm(title, body, answers);
  return uiConfirm({ title, body: body instanceof Markup ? body : html`<p>${body}</p>`, ...answers });
}

/** Asked wherever a slip would throw away what the owner has typed (layers.ts). */
function losesWords(): Promise<boolean> {
  const title = "还没保存";
  const body = html`<p>现在关掉，刚写的就没了。</p>`;
  return asked(title, body, { okText: "不要了", cancelText: "接着写", danger: true, unasked: true });
}

const on = expose({ losesWords });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
