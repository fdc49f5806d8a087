// A toast with a way to what it tells of, for what has ended or waits while its owner is elsewhere.

import { element, html, type Part } from "../markup";
import { speak } from "./aloud";
import { toasts } from "./toast";

/** Long enough to be read and pressed. */
const NOTICE_MS = 8000;

export function toastWithWay(text: Part, address: string): void {
  const notice = element(
    html`<div class="toast toast-act" role="status" aria-live="off"><span>${text}</span><button type="button" class="link-btn">去看看</button></div>`,
  );
  notice.querySelector("button")!.addEventListener("click", () => {
    notice.remove();
    location.assign(address);
  });
  toasts().append(notice);
  speak(notice);
  setTimeout(() => notice.remove(), NOTICE_MS);
}
