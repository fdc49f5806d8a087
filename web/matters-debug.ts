// The observation page, in a browser tab of its own. It takes from the panel only what it needs to show a session's record.

import { openObservation } from "./matters/observation/page";

openObservation(document.querySelector<HTMLElement>(".observation")!);
