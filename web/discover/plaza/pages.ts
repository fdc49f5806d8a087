// The capability plaza, loaded with the discover page.

import { addSheet } from "../../core/look/sheets";
import sheet from "./plaza.css" with { type: "text" };

export { discRenderCapPlaza } from "./plaza";

addSheet("plaza", sheet);
