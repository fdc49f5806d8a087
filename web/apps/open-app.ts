// The app whose page is open, for whatever may change it: its page, its interface, and the ways to share it.

import { currentAddress } from "../core/address";
import { refreshPage } from "../core/redraw";

export const isOpen = (name: string): boolean =>
  currentAddress().split("?")[0] === `#/app/${encodeURIComponent(name)}`;

/** Reads an app again after something has changed it, unless the owner has gone elsewhere. */
export async function refreshApp(name: string): Promise<void> {
  if (isOpen(name)) await refreshPage();
}
