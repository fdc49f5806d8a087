// What flows into the Vozud from outside: its collectors, and the accounts and devices that they read. Loaded with the
// first of these pages.

import "../core/inspect/drawers";
import { addSheet } from "../core/look/sheets";
import sheet from "./connections.css" with { type: "text" };

export { viewCollector } from "./collectors/detail";
export { mCollectorsList, viewCollectors } from "./collectors/list";
export { mCollectorDetail } from "./collectors/phone-detail";

addSheet("connections", sheet);
