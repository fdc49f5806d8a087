// The first run: a new owner gives their Vozud something to go by and a name, and sees it recognise them. A page of its own
// that loads nothing of the panel but its languages; the Android app shows it before anything else.

import { startSources } from "./account/first-run/cards";
import { startFeed } from "./account/first-run/feed";
import { startNaming } from "./account/first-run/naming";
import { takePermissions } from "./account/first-run/phone";
import { goWhereTheAddressSays } from "./account/first-run/screens";
import { callOffLeftJoin } from "./account/join/left";
import { expose } from "./core/by-name";
import { host } from "./core/device/host";

/** The page's own ground begins behind the phone's status bar. */
const GROUND = "#D2E6DF";

// The app answers there.
expose({ __qzPermResult: takePermissions });

try {
  host.QuazelLocal?.statusBar?.(GROUND, true);
} catch {
  // The bar keeps its colour.
}
callOffLeftJoin().catch(() => {});
startFeed();
startNaming();
startSources();
goWhereTheAddressSays();
