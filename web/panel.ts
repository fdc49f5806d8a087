// Puts the panel together: every folder registers what others call by name, then the core starts.

import "./account/early";
import "./apps/home-entry";
import "./automation/scenes/early";
import "./billing/early";
import "./chat/bubble-menu";
import "./chat/offline-bar";
import "./chat/share-in";
import { boot } from "./core/boot";
import { loadFolders } from "./core/folders";
import "./core/phone-sheets";
import "./core/pieces";
import "./core/search-key";
import "./files/links";
import "./friends/early";
import "./matters/badge";
import "./matters/chat-cards";
import "./matters/reply-chip";
import "./matters/screen-bar";
import "./organizations/early";
import { rail, routes } from "./routes";
import "./settings/host-calls";

boot(routes, rail);

// For tests that walk through every address.
export { loadFolders, routes };
