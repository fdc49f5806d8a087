// The first script of the head: chooses the panel's language before anything is drawn, and in English has the
// dictionary loaded next. It also marks an organization's office window, which has no phone layout.

import { organizationPopoutID } from "./core/layout";
import { startLanguage } from "./core/words/translate";

if (organizationPopoutID()) document.documentElement.classList.add("org-popout");
startLanguage(document.currentScript?.dataset.dictionary ?? "dictionary.js");
