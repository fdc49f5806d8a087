// How the first run asks the daemon: nobody waits for ever on the first evening.

import { ask } from "../request";

const LIMIT_MS = 8000;

export const read = (path: string): Promise<unknown> => ask(path, { ms: LIMIT_MS });

export const tell = (path: string, body: object, ms = LIMIT_MS): Promise<unknown> =>
  ask(path, { method: "POST", body, ms });

/** A step of the first run: a name, a verdict, its end. */
export const tellStep = (action: string, more: object = {}): Promise<unknown> =>
  tell("/api/onboarding", { action, ...more });
