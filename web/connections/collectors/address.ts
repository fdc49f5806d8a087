// Where a collector is shown, and how what has changed it draws that page again.

import { currentAddress, safeDecode } from "../../core/address";
import { reread } from "../../core/page";

export const collectorAddress = (id: string): string => `#/collector/${encodeURIComponent(id)}`;

/** The path of its endpoints. */
export const collectorPath = (id: string): string => `/api/collectors/${encodeURIComponent(id)}`;

export function isOpen(id: string): boolean {
  const [, page, open = ""] = currentAddress().split("?")[0]!.split("/");
  return page === "collector" && safeDecode(open) === id;
}

/** Unless the owner has gone on meanwhile. */
export async function redrawCollector(id: string): Promise<void> {
  if (isOpen(id)) await reread();
}

/** By then the daemon says that it collects. */
const BEGUN_MS = 800;

/** What was begun shows on the page while it goes on. */
export async function redrawWhenBegun(id: string): Promise<void> {
  await new Promise((begun) => setTimeout(begun, BEGUN_MS));
  await redrawCollector(id);
}
