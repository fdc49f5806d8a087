// The desktop's router. It listens in both layouts: on the phone it only cleans up after the page that is left,
// and the phone's own router draws.

import { currentAddress, findRoute, type Route } from "./address";
import { byName, type Exposed, expose } from "./by-name";
import { notificationRouteBegin, notificationRouteNormalize } from "./deep-links";
import { closeDrawer } from "./drawer";
import { whenIdle } from "./idle";
import { organizationPopoutID, PHONE_QUERY } from "./layout";
import { viewRouteBegin } from "./page";
import { refreshDefaultPwdMark } from "./password-mark";
import { lightRail, refreshBvConnectBanner, refreshPendingBadge, refreshRailDistill } from "./rail";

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
  closeDrawer();
  viewRouteBegin();
  if (phone) return;

  byName.sessStartPoll?.();
  if (notificationRouteNormalize()) return;
  notificationRouteBegin();

  const found = findRoute(_routes, "desktop", currentAddress());
  if (!found) return;
  const { route, segments } = found;
  route.enter?.(segments);
  lightRail(typeof route.lights === "function" ? route.lights() : route.lights);
  document.body.classList.toggle("view-wiki", route.at.startsWith("wiki"));
  route.desktop!(segments, route);
  whenIdle(refreshRail);
}

/** Brings everything around the page up to date. */
function refreshRail(): void {
  refreshPendingBadge();
  byName.refreshChatBadge?.();
  refreshRailDistill();
  refreshDefaultPwdMark();
  refreshBvConnectBanner();
  byName.sessRefresh?.();
}

export const on = expose({ render });
declare module "./by-name" {
  interface Named extends Exposed<typeof on> {}
}
