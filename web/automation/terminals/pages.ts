// The terminal sessions of an agent on the owner's machine, loaded with their list.

import "./desktop";
import { addSheet } from "../../core/look/sheets";
import sheet from "./terminals.css" with { type: "text" };

export { mAgents } from "./phone";

addSheet("terminals", sheet);
