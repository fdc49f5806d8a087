// The page of one app, which shows whatever was changed about the app while it is open.

import { currentAddress } from "../../core/address";
import { refreshPage } from "../../core/redraw";

/** Reads the page of this app again, unless the owner has gone elsewhere. */
export function refreshAppPage(name: string): void {
  if (currentAddress().split("?")[0] === `#/app/${encodeURIComponent(name)}`) refreshPage();
}
