// The observation page, in a browser tab of its own. It takes from the panel only what it needs to show a session's record.

import { leaveWhenSignedOut } from "./core/signed-out";
import { openObservation } from "./matters/observation/page";

leaveWhenSignedOut();
openObservation(document.querySelector<HTMLElement>(".observation")!);
