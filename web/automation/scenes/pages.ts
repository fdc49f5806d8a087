// Scenes, loaded with their page or when the owner's conversation shows one.

import "./dialog";
import "./runs";
import { addSheet } from "../../core/look/sheets";
import sheet from "./scenes.css" with { type: "text" };

export { viewScenes } from "./catalogue";

addSheet("scenes", sheet);
