// How the first run asks the daemon: nobody waits for ever on the first evening.

import { ask, isTimeout, Refused } from "../request";

const LIMIT_MS = 8000;

export const read = (path: string): Promise<unknown> => ask(path, { ms: LIMIT_MS });

/** All that the first run says can be said twice, so a connection that broke doesn't leave open whether it has arrived. */
export async function tell(path: string, body: object, ms = LIMIT_MS): Promise<unknown> {
  const say = () => ask(path, { method: "POST", body, ms });
  return say().catch((failure) => {
    if (failure instanceof Refused || isTimeout(failure)) throw failure;
    return say();
  });
}

/** A step of the first run: a name, a verdict, its end. */
export const tellStep = (action: string, more: object = {}): Promise<unknown> =>
  tell("/api/onboarding", { action, ...more });
