// A page, or a part of one, that shows what the daemon answers: it says that it is loading, then shows the answer, or
// why there is none. When the connection comes back it reads again without disturbing what is there.
//
//   desktop: () => show($view(), readThought, thoughtHTML),
//   phone: () => show(mShell({ title: "今日一句", back: "#/discover" }), readThought, thoughtHTML),

import { errCard } from "./feedback";
import { draw, drawChanged, html, type Markup } from "./markup";
import { onReread, pageEvery, viewGuard } from "./page";
import { mErr } from "./phone-frame";
import { mSpin } from "./snapshots";

export interface ShowOptions {
  /** Reads again so often; an answer that brings nothing new writes nothing. */
  readonly everyMs?: number;
}

/** Draws into `host` until another route begins. Resolves after the first answer. */
export async function show<T>(
  host: HTMLElement,
  read: () => Promise<T>,
  markup: (answer: T) => Markup,
  { everyMs }: ShowOptions = {},
): Promise<void> {
  const alive = viewGuard();
  const phone = host.id === "m-screen";
  let known = false;
  const refresh = async () => {
    const page = await read().then(
      (answer) => {
        known = true;
        return markup(answer);
      },
      // What was shown stays after a read that failed.
      (failure) => (known ? null : phone ? mErr(failure) : errCard(failure)),
    );
    // The owner may have gone elsewhere in the meantime.
    if (page && alive()) drawChanged(host, page);
  };
  if (phone) mSpin(host);
  else draw(host, html`<div class="spin">载入中…</div>`);
  onReread(refresh);
  await refresh();
  if (everyMs && alive()) pageEvery(everyMs, refresh);
}
