// The desktop's router. It listens in both layouts: on the phone it only cleans up after the page that is left,
// and the phone's own router draws.

import { currentAddress, findRoute, type Route } from "../address";
import { atMost, once } from "../asking";
import { byName, type Exposed, expose } from "../by-name";
import { whenIdle } from "../idle";
import { organizationPopoutID, PHONE_QUERY } from "../layout";
import { viewRouteBegin } from "../page";
import { refreshBells } from "../page-parts/counts";
import { leaveOff } from "../scrolling/left-off";
import { leaveDrawer } from "../surfaces/drawer";
import { notificationRouteBegin, notificationRouteNormalize } from "./deep-links";
import { refreshBvConnectBanner } from "./offline-bar";
import { refreshDefaultPwdMark } from "./password-mark";
import { lightRail, refreshRailDistill } from "./rail";

let _routes: readonly Route[] = [];

/** Hands the router the panel's addresses; it draws from then on. */
export function useRoutes(routes: readonly Route[]): void {
  _routes = routes;
  addEventListener("hashchange", () => render());
}

/** Draws the current address on the desktop. */
export function render(): void {
  if (organizationPopoutID()) return;
  const phone = matchMedia(PHONE_QUERY).matches;
  document.documentElement.classList.toggle("m", phone);
  leaveDrawer();
  leaveOff();
  viewRouteBegin();
  if (phone) return;

  byName.sessStartPoll?.();
  const found = findRoute(_routes, "desktop", currentAddress());
  if (notificationRouteNormalize(found?.route) || !found) return;
  const { route, segments } = found;
  notificationRouteBegin(route);
  route.enter?.(segments);
  lightRail(typeof route.lights === "function" ? route.lights() : route.lights);
  document.body.classList.toggle("view-wiki", route.at.startsWith("wiki"));
  route.desktop!(segments, route);
  whenIdle(refreshRail);
}

const LONG_ENOUGH_MS = 10_000;

/**
 * Brings everything around the page up to date. Quick steps through the panel ask once, or what is around the pages would
 * take all connections from them while the daemon is slow.
 */
const refreshRail = once(() => {
  const all = [
    refreshBells(),
    byName.refreshChatBadge?.(),
    refreshRailDistill(),
    refreshDefaultPwdMark(),
    refreshBvConnectBanner(),
    byName.sessRefresh?.(),
  ];
  return atMost(LONG_ENOUGH_MS, Promise.all(all));
});

export const on = expose({ render });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
