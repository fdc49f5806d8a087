// Every feature that answers something, by the names of the folders of web/. A feature is one file that registers its
// endpoints when it is loaded; what gets too long for it lies beside it, in a folder of the same name.

import "./core";
import "./files";
import "./chat";
import "./wiki";
import "./matters";
import "./friends";
import "./friends/missions";
import "./groups";
import "./organizations";
import "./connections";
import "./apps";
import "./automation";
import "./billing";
import "./account";
import "./inbox";
import "./discover";
import "./settings";
