// What shows how the Vozud works: drawers with its logs, with what a source has gathered and with what has changed in the
// wiki, and what the pages about one app and one collector share. It loads when the first drawer is opened.

import { addSheet } from "../look/sheets";
import sheet from "./inspect.css" with { type: "text" };

import "./detail-page";
import "./lake-drawer";
import "./log-drawer";
import "./wiki-changes";

addSheet("inspect", sheet);
