// How the pages of this folder come up: the daemon has to ask other people's computers first, so they say what they wait
// for. What is there stays when the connection comes back, since the owner may be reading it or writing a reply.

import { draw, html, type Markup } from "../../core/markup";
import { onReread, viewGuard } from "../../core/page";
import { showFailure } from "../../core/page-parts/show";

/** Shows the answer, or why there is none, with another try. */
export function loadPage<T>(
  host: HTMLElement,
  waits: string,
  read: () => Promise<T>,
  markup: (answer: T) => Markup,
  drawn: (answer: T) => void = () => {},
): Promise<void> {
  const alive = viewGuard();
  let failed = false;
  const load = async () => {
    failed = false;
    draw(host, html`<div class="spin">${waits}</div>`);
    try {
      const answer = await read();
      if (!alive()) return;
      draw(host, markup(answer));
      drawn(answer);
    } catch (failure) {
      failed = true;
      if (alive()) showFailure(host, failure, load);
    }
  };
  onReread(() => failed && load());
  return load();
}
