// The feedback board and its reports, loaded with the discover page.

import { addSheet } from "../../core/look/sheets";
import sheet from "./feedback.css" with { type: "text" };

export { discRenderBugPlaza } from "./board";
export { fbOpenDetail } from "./report";

addSheet("feedback", sheet);
