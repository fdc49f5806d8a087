// Home pages: those of other Vozuds, the feed of those whom the owner follows, and the picture on the owner's own.

import { addSheet } from "../../core/look/sheets";
import "./avatar";
import sheet from "./homes.css" with { type: "text" };

export { mFollowing, viewFollowing } from "./following";
export { mPeerHome, viewPeerHome } from "./peer-home";

addSheet("homes", sheet);
