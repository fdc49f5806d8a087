// Every feature that answers something. A feature is one file that registers its endpoints when it is loaded.

import "./chat";
import "./core";
import "./inspect";
import "./session";
