// The first script of the head: chooses the panel's language before anything is drawn, and in English has the
// dictionary loaded next. It also marks an organization's office window, which has no phone layout.

import { ORGANIZATION_POPOUT_ID } from "./core/office-window";
import { startLanguage } from "./core/translate";

if (ORGANIZATION_POPOUT_ID) document.documentElement.classList.add("org-popout");
startLanguage(document.currentScript?.dataset.dictionary ?? "dictionary.js");
