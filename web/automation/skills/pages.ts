// The skills manager, loaded with its page.

import { addSheet } from "../../core/look/sheets";
import sheet from "./skills.css" with { type: "text" };

export { viewSkills } from "./page";

addSheet("skills", sheet);
