// The drawers that show how the Vozud works: its logs, what a source has gathered, what has changed in the wiki. They
// load when the first of them is opened.

import { addSheet } from "../sheets";
import sheet from "./inspect.css" with { type: "text" };

import "./lake-drawer";
import "./log-drawer";
import "./wiki-changes";

addSheet("inspect", sheet);
