// Scheduled tasks, loaded with the first of their pages.

import { addSheet } from "../../core/look/sheets";
import sheet from "./scheduled.css" with { type: "text" };

export { viewCron } from "./page";
export { mCron } from "./phone";

addSheet("scheduled", sheet);
