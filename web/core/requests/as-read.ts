// An answer goes only to what its owner has read. The daemon takes it for whatever it asks by then, and that may have changed, or
// been answered elsewhere, since it was drawn.

import { t } from "../words/labels";

/**
 * Comes before `send` in the deed that answers a question. `seen` is what its owner has read of it, `read` brings how it stands
 * now, or nothing when nobody asks any more. If that is something else, the page has to show it next, by `show` if it doesn't by
 * itself.
 *
 *   await deed("没送到", async (send) => {
 *     await asRead(questionOf(seen), async () => questionOf(await readRun(id)));
 *     return send("/api/…/confirm", "POST", { id, ok });
 *   });
 */
export async function asRead<T>(
  seen: T,
  read: () => Promise<T | undefined>,
  show?: () => Promise<unknown>,
): Promise<void> {
  const now = await read();
  if (JSON.stringify(now) === JSON.stringify(seen)) return;
  await show?.();
  throw new Error(t(now === undefined ? "已经在别处定了，或者过期了" : "这里刚有变化，看过再决定"));
}
