// An installation or a drawn picture is answered when it is there. If the connection doesn't last that long, the work goes on
// all the same.

import { whenOver } from "../core/deed";
import { t } from "../core/labels";

const PATIENCE_MS = 180_000;

/** For the `look` of such a deed: asks until `find` has found what came of it, or it has taken too long. */
export function whenThere<T>(find: () => Promise<T | undefined>): Promise<T | Error> {
  const until = Date.now() + PATIENCE_MS;
  const late = () => (Date.now() > until ? new Error(t("等了很久，还没有好")) : undefined);
  return whenOver(async () => (await find().catch(() => undefined)) ?? late());
}
