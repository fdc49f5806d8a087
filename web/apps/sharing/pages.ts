// Who else can see the owner's apps, how an app gets onto the market, and what friends share of theirs. Loaded when the
// first of it is needed.

import "../../core/inspect/drawers";
import { addSheet } from "../../core/look/sheets";
import "./dialog";
import "./incoming";
import sheet from "./sharing.css" with { type: "text" };

export { viewFriendApp } from "./friend-app";

addSheet("apps-sharing", sheet);
