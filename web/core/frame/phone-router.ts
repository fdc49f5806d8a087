// The phone's router. Which layout the panel has follows from the window's width alone; the addresses are the
// desktop's own, each with its phone page.

import { currentAddress, findRoute, type Route } from "../address";
import { startBackStack } from "../back-stack";
import { byName, type Exposed, expose } from "../by-name";
import { isMobileMode, PHONE_QUERY } from "../layout";
import { viewRouteBegin } from "../page";
import { leaveOff } from "../scrolling/left-off";
import { notificationRouteBegin, notificationRouteNormalize } from "./deep-links";
import { refreshBvConnectBanner } from "./offline-bar";
import { refreshDefaultPwdMark } from "./password-mark";
import "./phone-keyboard";
import { leaveSnapshot, mSnapSave } from "../page-parts/snapshots";

let _routes: readonly Route[] = [];

/** Draws the current address on the phone. */
function mobileRender(): void {
  if (!isMobileMode()) return;
  leaveSnapshot();
  leaveOff();
  viewRouteBegin();
  document.documentElement.classList.add("m");
  byName.mFoldWire?.();
  byName.mMsgPressWire?.();
  refreshDefaultPwdMark();
  refreshBvConnectBanner();
  const found = findRoute(_routes, "phone", currentAddress());
  if (notificationRouteNormalize(found?.route) || !found) return;
  notificationRouteBegin(found.route);
  found.route.phone!(found.segments, found.route);
}

/** Starts what the phone layout needs, in both layouts, since a window may become narrow at any time. */
export function startPhone(routes: readonly Route[]): void {
  _routes = routes;
  startBackStack();
  document.addEventListener("visibilitychange", () => {
    if (document.visibilityState === "hidden") mSnapSave();
  });
  addEventListener("pagehide", mSnapSave);
  // A page keeps its picture and its inputs when the window crosses the line; the next address picks the layout.
  matchMedia(PHONE_QUERY).addEventListener("change", () => byName.organizationResizeShell?.());
  addEventListener("hashchange", mobileRender);
  mobileRender();
}

export const on = expose({ mobileRender });
declare module "../by-name" {
  interface Named extends Exposed<typeof on> {}
}
