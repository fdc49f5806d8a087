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

/** By then the daemon says that it collects. */
const BEGUN_MS = 800;

/** What was begun shows while it goes on, also in the list, where its owner may be back already. */
export async function showBegun(): Promise<void> {
  await new Promise((begun) => setTimeout(begun, BEGUN_MS));
  await reread();
}
