// How the pages of this folder come up: the daemon has to ask other people's computers first, so they say what they wait
// for. What is there stays when the connection comes back, since the owner may be reading it or writing a reply.

import { messageOf } from "../../core/feedback";
import { draw, html, type Markup } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { trouble } from "../../core/pieces";

/** Shows an answer, or why there is none; the answer is returned while its page is on screen. */
export async function load<T>(
  host: HTMLElement,
  waits: string,
  read: () => Promise<T>,
  markup: (answer: T) => Markup,
): Promise<T | undefined> {
  const alive = viewGuard();
  draw(host, html`<div class="spin">${waits}</div>`);
  try {
    const answer = await read();
    if (!alive()) return undefined;
    draw(host, markup(answer));
    return answer;
  } catch (failure) {
    if (alive()) draw(host, html`<div data-failed>${trouble(messageOf(failure) || "打不开", "")}</div>`);
    return undefined;
  }
}

/** Draws a page, and once more if it had failed when the connection comes back. */
export function loadPage(host: HTMLElement, render: () => Promise<void>): Promise<void> {
  onReread(() => host.querySelector("[data-failed]") && render());
  return render();
}
