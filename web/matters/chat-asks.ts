// The cards under those messages of the owner's conversation that ask for a decision and belong to no matter.

import { type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { drawRows, keepFocus } from "../core/keyed";
import { fit } from "../core/shape";
import { askRow, doneRow } from "./ask-card";
import { _ab, known, onAsks } from "./asks";
import { ASKS } from "./records";

const slots = () => [...document.querySelectorAll<HTMLElement>("[data-ask-slot]")];

/** Reads those questions again and puts each under its message. */
async function matterChatAsksHydrate(): Promise<void> {
  const ids = new Set(slots().map(({ dataset }) => dataset.askSlot!));
  if (ids.size === 0) return;
  const query = encodeURIComponent([...ids].join(","));
  const reply = await api(`/api/asks?status=open&ids=${query}`).catch(() => null);
  if (!reply) return;
  const open = new Set(known(fit(ASKS, reply).items).map(({ id }) => id));
  for (const id of ids) if (!open.has(id)) _ab.open.delete(id);
  paint(true);
}

/** What came of an answer shows until the next read, or until the owner has said what holds from now on. */
function paint(read = false): void {
  for (const slot of slots()) {
    const id = slot.dataset.askSlot!;
    const ask = _ab.open.get(id);
    const done = _ab.done.get(id);
    const shown = done && (!read || (done.askLearn && !done.learnDone));
    drawRows(slot, ask ? [askRow(ask, { chat: true })] : shown ? [doneRow(done)] : [], keepFocus);
  }
}
onAsks(() => paint());

const on = expose({ matterChatAsksHydrate });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
