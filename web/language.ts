// The first script of the head: chooses the panel's language before anything is drawn, and in English has the
// dictionary loaded next.

import { startLanguage } from "./core/translate";

startLanguage(document.currentScript?.dataset.dictionary ?? "dictionary.js");
