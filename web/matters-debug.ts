// The observation page, in a browser tab of its own. It takes from the panel only what it needs to show a session's record.

import { leaveWhenSignedOut } from "./core/requests/signed-out";
import { openObservation } from "./matters/debug/desktop";

leaveWhenSignedOut();
openObservation(document.querySelector<HTMLElement>(".observation")!);
