// Opening files in the viewer: those of the sample data, and those that a test makes up.

import type { Page } from "@playwright/test";
import type { Named } from "../web/core/by-name";
import type {} from "../web/files/viewer/viewer";

const IN_WORKSPACE = "/api/files/dl?root=workspace&path=";
export const addressOf = (path: string): string => IN_WORKSPACE + encodeURIComponent(path);

/** Opens a file the way pages do; `path` leads from the agent's workspace, or is an address. */
export async function openFile(page: Page, path: string, name?: string): Promise<void> {
  const address = path.startsWith("/") ? path : addressOf(path);
  await page.evaluate(
    ([address, name]) => (window as unknown as Named).openFile(address!, name),
    [address, name],
  );
}

/** Opens a file of this name that holds this, whatever the daemon has. */
export async function openMadeUp(page: Page, name: string, body: string | Buffer): Promise<void> {
  const address = `/api/autonomy/chat/files/${encodeURIComponent(name)}`;
  await page.route(
    (url) => url.pathname === address,
    (route) => route.fulfill({ body, contentType: "application/octet-stream" }),
  );
  await openFile(page, address, name);
}
