// Puts the panel together: every folder registers what others call by name, then the core starts.

import "./account/early";
import "./apps/home-entry";
import "./automation/scenes/early";
import "./billing/early";
import "./chat/message/desktop-menu";
import "./chat/composer/share-in";
import { loadFolders } from "./core/folders";
import { boot } from "./core/frame/boot";
import "./core/surfaces/phone-sheets";
import "./core/pieces";
import "./core/lost-clicks";
import "./core/presses";
import "./core/reading-keys";
import "./core/search/key";
import "./core/turned";
import "./core/under-way";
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
