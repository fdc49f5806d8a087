// How many matters wait for the owner, on the rail and on the phone's tab. There from the start.

import { byName, type Exposed, expose } from "../core/by-name";
import { showCount } from "../core/page-parts/counts";
import { api } from "../core/requests/daemon";
import { fit } from "../core/shape";
import { panel } from "../core/state";

const EVERY_MS = 5000;
let _mtpYouAt = 0;
let last = "";

async function refreshMattersBadge(force = false): Promise<void> {
  if (force || Date.now() - _mtpYouAt >= EVERY_MS) {
    _mtpYouAt = Date.now();
    const reply = await api("/api/matters/list").catch(() => null);
    if (!reply) return;
    const { you } = fit({ you: [{}] }, reply);
    panel._mtpYouN = you.length;
    // A question in a conversation may have been answered elsewhere, also one for which its matter doesn't wait. What has no matter
    // isn't in the list.
    const before = last;
    last = JSON.stringify(reply);
    if (last !== before || document.querySelector(".question-card.in-chat")) byName.matterCardsHydrate?.();
  }
  for (const id of ["matters-badge", "m-matters-tab-badge"]) showCount(id, panel._mtpYouN);
}

const on = expose({ refreshMattersBadge });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
