// A page, or a part of one, that shows what the daemon answers: it says that it is loading, then shows the answer, or
// why there is none. When the connection comes back it reads again without disturbing what is there.
//
//   show(openPage({ title: "今日一句", back: "#/discover" }), readThought, thoughtHTML);

import { latest } from "../asking";
import { keepFocus } from "../drawing/keyed";
import { draw, drawChanged, html, type Markup } from "../markup";
import { onReread, pageEvery, type Stop, viewGuard } from "../page";
import { isMissing } from "../requests/daemon";
import { isWritten } from "../requests/unsaved";
import { holdStill } from "../scrolling/hold-still";
import { errCard, LOADING } from "../toasts/toast";
import { t } from "../words/labels";
import { onSeenAgain } from "./seen-again";
import { mSpin, showsPicture } from "./snapshots";

interface ShowOptions<T> {
  /** Reads again so often; an answer that brings nothing new writes nothing. */
  readonly everyMs?: number;
  /** Fills in what is too long to be drawn at once (long-list.ts). */
  readonly fill?: (answer: T) => void;
  /** Says in words of its own why there is no answer. */
  readonly failed?: Unread;
  /** The phone shows the page's last picture meanwhile, and keeps one (snapshots.ts). */
  readonly picture?: boolean;
  /** It gives leave, and is read again when its owner looks at it again (seen-again.ts). */
  readonly givesLeave?: boolean;
}

/** An `errCard` and what else stands there; `again` is the button that asks once more. */
type Unread = (failure: unknown, again: Markup) => Markup;

const AGAIN = html`<button type="button" class="btn ghost again">重试</button>`;

/** Says why there is no answer, perhaps in words of the page's own, with a button that asks for it again. */
export function showFailure(
  host: Element,
  failure: unknown,
  read: () => unknown,
  unread: Unread = errCard,
): void {
  // In a tunnel the page's last picture says more, below a bar that says why. It is read again when the line is back.
  if (!navigator.onLine && failure instanceof TypeError && showsPicture(host)) return;
  // In place of a whole page there is a way out as well.
  const home = host.id === "page-body" && html` <a class="btn quiet" href="#/">${t("backHome")}</a>`;
  drawChanged(host, unread(failure, html`${AGAIN}${home}`));
  host.querySelector<HTMLElement>(".again")!.onclick = () => {
    draw(host, LOADING);
    read();
  };
}

/**
 * Reads once into a part of a drawer or a sheet, unless that is gone by the time of the answer. What it then shows is left
 * to the owner, who may be filling it in.
 */
export async function showOnce<T>(
  host: Element,
  read: () => Promise<T>,
  fill: (answer: T) => unknown,
): Promise<void> {
  draw(host, LOADING);
  let answer: T;
  try {
    answer = await read();
  } catch (failure) {
    return showFailure(host, failure, () => showOnce(host, read, fill));
  }
  if (host.isConnected) await fill(answer);
}

/** What was shown in `host` stays after a read that failed, unless the daemon says that it is gone. */
export const isOver = (host: Element, failure: unknown): boolean => isMissing(failure) && !isWritten(host);

/** Draws into `host` until another route begins. Resolves after the first answer. */
export async function show<T>(
  host: HTMLElement,
  read: () => Promise<T>,
  markup: (answer: T) => Markup,
  options: ShowOptions<T> = {},
): Promise<void> {
  const { everyMs, fill, failed, picture, givesLeave } = options;
  const alive = viewGuard();
  const ask = latest();
  let known = false;
  const readings: Stop[] = [];
  const stopReading = () => {
    for (const stop of readings) stop();
  };
  const refresh = async () => {
    // What stood in a drawer is gone with it.
    if (!host.isConnected) return stopReading();
    const isLatest = ask();
    let answer: T;
    try {
      answer = await read();
    } catch (failure) {
      if ((known && !isOver(host, failure)) || !alive() || !isLatest()) return;
      known = false;
      showFailure(host, failure, refresh, failed);
      return;
    }
    // The owner may have gone elsewhere in the meantime, or be filling in what was drawn.
    if (!alive() || !isLatest() || !host.isConnected || (known && isWritten(host))) return;
    const redraw = () => {
      keepFocus(host, host);
      drawChanged(host, markup(answer));
      fill?.(answer);
    };
    if (known && givesLeave) holdStill(redraw);
    else redraw();
    known = true;
  };
  if (picture && host.id === "m-screen") mSpin(host);
  else draw(host, LOADING);
  readings.push(onReread(refresh));
  if (givesLeave) readings.push(onSeenAgain(refresh));
  await refresh();
  if (everyMs && alive()) readings.push(pageEvery(everyMs, refresh));
}
