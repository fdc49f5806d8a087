// Puts the panel together: every folder registers what others call by name, then the core starts.

import "./account/early";
import "./apps/home-entry";
import "./automation/scenes/early";
import "./billing/early";
import "./chat/message/desktop-menu";
import "./chat/composer/share-in";
import { boot } from "./core/frame/boot";
import { loadFolders } from "./core/page-parts/folders";
import "./core/surfaces/phone-sheets";
import "./core/page-parts/pieces";
import "./core/input/lost-clicks";
import "./core/input/presses";
import "./core/input/reading-keys";
import "./core/search/key";
import "./core/scrolling/turned";
import "./core/input/under-way";
import "./files/links";
import "./friends/reminders/card";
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
