// The first script of the head: joins the English of every folder into the two tables that core/translate.ts reads.
//
// Every page load runs this, and most of them in Chinese. So the folders' files are required at the first look-up,
// not imported: until then they are no more than text that the browser skips over.

import type { Rule } from "./core/dictionary-types";

interface English {
  readonly en: Readonly<Record<string, string>>;
  readonly rules: readonly Rule[];
}

function join(): English {
  const folders: English[] = [
    require("./core/en"),
    require("./chat/en"),
    require("./matters/en"),
    require("./wiki/en"),
    require("./account/en"),
    require("./connections/en"),
    require("./friends/en"),
    require("./groups/en"),
    require("./inbox/en"),
    require("./apps/en"),
    require("./automation/en"),
    require("./discover/en"),
    require("./settings/en"),
    require("./billing/en"),
  ];
  return {
    en: Object.assign({}, ...folders.map(({ en }) => en)),
    rules: folders.flatMap(({ rules }) => rules),
  };
}

let joined: English | undefined;
const english = () => (joined ??= join());

Object.defineProperties(globalThis, {
  QZ_I18N_EN: { get: () => english().en, configurable: true },
  QZ_I18N_EN_RULES: { get: () => english().rules, configurable: true },
});
