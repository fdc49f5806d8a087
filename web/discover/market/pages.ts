// The app market, loaded with the discover page.

import { addSheet } from "../../core/sheets";
import sheet from "./market.css" with { type: "text" };

export { discOpenApp } from "./app";
export { discRenderAppPlaza } from "./list";

addSheet("market", sheet);
