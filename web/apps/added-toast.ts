// Says that an app was added, and leads to it: after an install from the apps page or from the market.

import { toasts } from "../core/feedback";
import { element, html } from "../core/markup";

const NOTICE_MS = 8000;

export function appAddedToast(message: string, name: string): void {
  const text = message ? html`<span data-no-i18n>${message}</span>` : html`<span>已添加到「我的应用」</span>`;
  const look = html`<button type="button" class="link-btn">去看看</button>`;
  const notice = element(html`<div class="toast toast-act" role="status">${text}${!!name && look}</div>`);
  notice.querySelector("button")?.addEventListener("click", () => {
    notice.remove();
    location.hash = `#/apps?highlight=${encodeURIComponent(name)}`;
  });
  toasts().append(notice);
  setTimeout(() => notice.remove(), NOTICE_MS);
}
