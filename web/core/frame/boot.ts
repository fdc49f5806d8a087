// Starting the panel: the rail, the routers, and the few timers that live as long as the page.

import type { Route } from "../address";
import { byName } from "../by-name";
import "../surfaces/confirmed";
import { whenIdle } from "../idle";
import { organizationPopoutID } from "../layout";
import { readWhenBack } from "../line";
import { every } from "../page";
import { refreshBells } from "../page-parts/counts";
import { loadFoldersWhenIdle } from "../page-parts/folders";
import { loadSchema } from "../requests/schema";
import { qzExtLinkClick } from "./outside-links";
import { startPhone } from "./phone-router";
import { drawRail, type RailEntries, refreshVersion } from "./rail";
import { render, useRoutes } from "./router";

const BADGES_MS = 15_000;
const HEARTBEAT_MS = 5000;

export function boot(routes: readonly Route[], rail: RailEntries): void {
  document.addEventListener("click", qzExtLinkClick, true);
  drawRail(rail);
  useRoutes(routes);
  render();
  if (organizationPopoutID()) {
    byName.organizationPopoutBoot?.();
    return;
  }
  // The phone's router listens after the desktop's, which cleans up first.
  startPhone(routes);
  whenIdle(loadTheRest);
  every(BADGES_MS, () => Promise.all([byName.refreshChatBadge?.(), refreshBells()]));
  every(HEARTBEAT_MS, () => byName.acctPollStatus?.());
  loadFoldersWhenIdle();
}

/** What no first screen needs. */
function loadTheRest(): void {
  byName.acctPollStatus?.();
  byName.abBoot?.();
  readWhenBack(() => {
    loadSchema();
    byName.refreshA2ABadge?.();
    refreshVersion();
    byName.organizationLoadPreferences?.();
    byName.refreshHomeAppEntry?.();
  });
}
