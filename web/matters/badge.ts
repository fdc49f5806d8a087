// How many matters wait for the owner, on the rail and on the phone's tab. There from the start.

import { type Exposed, expose } from "../core/by-name";
import { api } from "../core/daemon";
import { showCount } from "../core/phone-frame";
import { fit } from "../core/shape";
import { panel } from "../core/state";

const EVERY_MS = 5000;
let _mtpYouAt = 0;

async function refreshMattersBadge(force = false): Promise<void> {
  if (force || Date.now() - _mtpYouAt >= EVERY_MS) {
    _mtpYouAt = Date.now();
    const reply = await api("/api/matters/list").catch(() => null);
    if (!reply) return;
    panel._mtpYouN = fit({ you: [{}] }, reply).you.length;
  }
  for (const id of ["matters-badge", "m-matters-tab-badge"]) showCount(id, panel._mtpYouN);
}

const on = expose({ refreshMattersBadge });
declare module "../core/by-name" {
  interface Named extends Exposed<typeof on> {}
}
