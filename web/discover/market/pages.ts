// The app market, loaded with the discover page.

import { addSheet } from "../../core/look/sheets";
import sheet from "./market.css" with { type: "text" };

export { discRenderApp } from "./app";
export { discOpenApp, discRenderAppPlaza } from "./list";

addSheet("market", sheet);
