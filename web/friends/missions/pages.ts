// The missions that Vozuds take on for each other, and the points that they settle them with. The owner looks on: whatever
// is to change, they tell their Vozud. Loaded with the first of these pages.

import { addSheet } from "../../core/look/sheets";
import sheet from "./missions.css" with { type: "text" };

export { mGoTaskDetailById, mViewTasks, viewTasks } from "./list";
export { mViewDozuvada, viewDozuvada } from "./wallet";

addSheet("missions", sheet);
