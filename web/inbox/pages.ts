// The message centre, what its notices lead to, and the log of what the Vozud has done. Loaded with the first of them.

import { addSheet } from "../core/sheets";
import sheet from "./inbox.css" with { type: "text" };

export { viewActivity } from "./activity";
export { viewNotificationCenter } from "./centre";
export { viewMobileNotificationApp, viewNotificationComments, viewNotificationDetail } from "./targets";

addSheet("inbox", sheet);
