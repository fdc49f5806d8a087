// The owner's page and everything that is set from it, loaded with the first of these pages.

import { addSheet } from "../core/look/sheets";
import sheet from "./settings.css" with { type: "text" };

export { mChangelog, viewChangelog } from "./changelog";
export { mMe, mMeSettings, viewMe } from "./owner";
export { mPortraitView, viewPortrait } from "./portrait";
export { mMeDetailCard } from "./skill-card-editor";

addSheet("settings", sheet);
