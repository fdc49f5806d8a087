// Installing an app, from the offers on the apps page or from the market: it isn't begun a second time while it goes on.

import { onceEach } from "../core/asking";
import { deed, Look, whenOver } from "../core/requests/deed";

/** So long after the connection broke the owner may press again. */
const SOON_MS = 10_000;

/** By what the app goes by here, how often it was begun. */
const begun = new Map<string, number>();

/**
 * Gives the daemon's answer, or what `find` stands in for it with. The first argument is what the app goes by here. What
 * takes longer to be found goes to `late`, unless the owner has pressed again by then.
 */
export const installApp = onceEach(
  async (
    name: string,
    failed: string,
    address: string,
    find: () => Promise<unknown>,
    late: (answer: unknown) => void,
  ): Promise<unknown> => {
    const turn = (begun.get(name) ?? 0) + 1;
    begun.set(name, turn);
    let isLost = false;
    const answer = await deed(failed, (send) => send(address, "POST"), {
      look: new Look(() => {
        isLost = true;
        return whenOver(find, SOON_MS);
      }),
    });
    if (isLost && answer === undefined) {
      const look = () => (begun.get(name) === turn ? find() : Promise.resolve(false));
      whenOver(look).then((found) => found && late(found));
    }
    return answer;
  },
);
