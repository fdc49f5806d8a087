// What the owner asks of one app among many. When it fails on another page, the title of the list doesn't say which app it
// was.

import { attempt } from "../core/asking";
import { t } from "../core/labels";
import { viewGuard } from "../core/page";
import { titleKnownOf } from "./state";

/** `attempt`, whose toast names the app once its owner has gone on. */
export async function attemptFor<T>(
  name: string,
  failed: string,
  work: () => Promise<T>,
): Promise<T | undefined> {
  const alive = viewGuard();
  const done = work();
  await done.catch(() => {});
  return attempt(alive() ? failed : `${titleKnownOf(name)} · ${t(failed)}`, () => done);
}
