// The wiki: what the Vozud knows of its owner, loaded with the first of its pages.

import { addSheet } from "../core/look/sheets";
import "./node-card";
import sheet from "./wiki.css" with { type: "text" };

export { viewWiki, viewWikiDoc } from "./browser";
export { mWiki, mWikiDoc } from "./phone";

addSheet("wiki", sheet);
