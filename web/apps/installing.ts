// Installing an app, from the offers on the apps page or from the market: it isn't begun a second time while it goes on.

import { onceEach } from "../core/asking";
import { deed, Look, type Send, whenOver } from "../core/deed";

/** Gives the daemon's answer, or what `find` stands in for it with. The first argument is what the app goes by here. */
export const installApp = onceEach(
  (
    _name: string,
    failed: string,
    address: string,
    find: (send: Send) => Promise<unknown>,
  ): Promise<unknown> =>
    deed(failed, (send) => send(address, "POST"), {
      look: new Look((send) => whenOver(() => find(send))),
    }),
);
