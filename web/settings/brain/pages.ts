// The brain page, loaded when it opens.

import { addSheet } from "../../core/look/sheets";
import sheet from "./brain.css" with { type: "text" };

export { viewBrain } from "./page";

addSheet("brain", sheet);
