// One app in depth: what it did and does, what it reads, and everything the owner can change about it. Loaded with the first
// such page.

import "../../core/inspect/drawers";
import { addSheet } from "../../core/look/sheets";
import sheet from "./detail.css" with { type: "text" };

export { viewApp } from "./desktop";
export { mAppDetail } from "./phone";

addSheet("app-detail", sheet);
