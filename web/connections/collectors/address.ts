// Where a collector is shown, and how what has changed it draws that page again.

import { currentAddress, safeDecode } from "../../core/address";
import { byName } from "../../core/by-name";
import { isMobileMode } from "../../core/layout";

export const collectorAddress = (id: string): string => `#/collector/${encodeURIComponent(id)}`;

/** The path of its endpoints. */
export const collectorPath = (id: string): string => `/api/collectors/${encodeURIComponent(id)}`;

export function isOpen(id: string): boolean {
  const [, page, open = ""] = currentAddress().split("?")[0]!.split("/");
  return page === "collector" && safeDecode(open) === id;
}

/** Unless the owner has gone on meanwhile. */
export async function redrawCollector(id: string): Promise<void> {
  if (isOpen(id)) await (isMobileMode() ? byName.mCollectorDetail : byName.viewCollector)?.(id);
}
