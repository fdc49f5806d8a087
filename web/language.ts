// The second script of the head: chooses the panel's language before anything is drawn.

import { startLanguage } from "./core/translate";

startLanguage();
