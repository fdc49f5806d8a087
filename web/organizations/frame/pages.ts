// An organization's own page in the panel, with all that belongs to it.

import { addSheet } from "../../core/look/sheets";
import sheet from "./frame.css" with { type: "text" };
import "./mount";
import "./office";
import "./side-chat";

addSheet("organization-frame", sheet);
