// The cards under those messages of the owner's conversation that ask for a decision and belong to no matter.

import { type Exposed, expose } from "../core/by-name";
import { drawRows, keepFocus } from "../core/drawing/keyed";
import { isMissing } from "../core/requests/daemon";
import { askRow, doneRow, missedRow } from "./ask-card";
import { _ab, askNewsRead, onAsks, readAsks } from "./asks";
import { isOpenQuestion } from "./chat-cards";
import { failedHTML } from "./failed";

const slots = () => [...document.querySelectorAll<HTMLElement>("[data-ask-slot]")];

/** Why they couldn't be read. */
let failure: unknown;

/** Reads those questions again and puts each under its message. Where messages were `drawn`, older answers are no news. */
async function matterChatAsksHydrate(drawn: boolean): Promise<void> {
  const ids = new Set(slots().map(({ dataset }) => dataset.askSlot!));
  if (ids.size === 0) return;
  const query = encodeURIComponent([...ids].join(","));
  try {
    await readAsks(`ids=${query}`, ({ id }) => ids.has(id));
    if (drawn) askNewsRead();
    failure = undefined;
  } catch (why) {
    // An older daemon has no cards, and the words above stand alone.
    failure = isMissing(why) ? undefined : why;
  }
  for (const slot of slots()) slot.dataset.read = "";
  paint();
}

/** What came of an answer shows until messages are drawn again, or until the owner has said what holds from now on. */
function paint(): void {
  for (const slot of slots()) {
    const id = slot.dataset.askSlot!;
    const ask = _ab.open.get(id);
    const missed = _ab.missed.get(id);
    const done = _ab.done.get(id);
    const isNews = done && (_ab.fresh.has(id) || (done.askLearn && !done.learnDone));
    const failed = failure !== undefined && !done && isOpenQuestion(id);
    const markup = () => failedHTML(failure, on.matterChatAsksHydrate(false));
    const instead = failed ? [{ key: "failed", markup }] : [];
    const place = { said: slot.dataset.said! };
    const open = ask ? [askRow(ask, place)] : missed && [missedRow(missed, place)];
    drawRows(slot, open ?? (isNews ? [doneRow(done)] : instead), keepFocus);
  }
}
onAsks(paint);

const on = expose({ matterChatAsksHydrate });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
