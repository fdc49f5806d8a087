// Joins the English of every folder into the two tables that core/words/translate.ts reads. Only the panel in English loads
// this.

import * as account from "./account/en";
import * as firstRun from "./account/first-run/en";
import * as appDetail from "./apps/detail/en";
import * as apps from "./apps/en";
import * as appsHost from "./apps/host/en";
import * as appsSharing from "./apps/sharing/en";
import * as automation from "./automation/en";
import * as scenes from "./automation/scenes/en";
import * as scheduled from "./automation/scheduled/en";
import * as skills from "./automation/skills/en";
import * as terminals from "./automation/terminals/en";
import * as billing from "./billing/en";
import * as chat from "./chat/en";
import * as accounts from "./connections/accounts/en";
import * as bot from "./connections/bot/en";
import * as collectors from "./connections/collectors/en";
import * as connections from "./connections/en";
import * as localSources from "./connections/local/en";
import { byName } from "./core/by-name";
import type { Rule } from "./core/dictionary-types";
import * as core from "./core/en";
import * as discover from "./discover/en";
import * as feedback from "./discover/feedback/en";
import * as market from "./discover/market/en";
import * as plaza from "./discover/plaza/en";
import * as files from "./files/en";
import * as agents from "./friends/agents/en";
import * as friends from "./friends/en";
import * as history from "./friends/history/en";
import * as homes from "./friends/homes/en";
import * as missions from "./friends/missions/en";
import * as network from "./friends/network/en";
import * as reminders from "./friends/reminders/en";
import * as scanner from "./friends/scanner/en";
import * as groups from "./groups/en";
import * as groupSettings from "./groups/settings/en";
import * as inbox from "./inbox/en";
import * as debug from "./matters/debug/en";
import * as matters from "./matters/en";
import * as organizations from "./organizations/en";
import * as organizationFrame from "./organizations/frame/en";
import * as brain from "./settings/brain/en";
import * as settings from "./settings/en";
import * as wiki from "./wiki/en";

/**
 * The order matters twice, in opposite ways. When two folders hold the same Chinese text, the
 * later folder's English wins, because the tables are merged one over the other. When two rules
 * match the same text, the earlier folder's rule wins, because the lookup stops at its first
 * match.
 */
const folders: readonly { en: Readonly<Record<string, string>>; rules: readonly Rule[] }[] = [
  core,
  files,
  chat,
  matters,
  debug,
  wiki,
  account,
  firstRun,
  connections,
  localSources,
  accounts,
  bot,
  collectors,
  friends,
  agents,
  history,
  homes,
  missions,
  network,
  reminders,
  scanner,
  groups,
  groupSettings,
  organizations,
  organizationFrame,
  inbox,
  apps,
  appsHost,
  appsSharing,
  appDetail,
  automation,
  scheduled,
  skills,
  terminals,
  scenes,
  discover,
  feedback,
  market,
  plaza,
  settings,
  brain,
  billing,
];

globalThis.QZ_I18N_EN = Object.assign({}, ...folders.map(({ en }) => en));
/**
 * At least three letters must stand before the final s, which keeps short verbs such as "has" and
 * "was" from being taken for plurals.
 */
const MANY = /\$(\d) (more |earlier |own )?([a-z]{3,})s\b( are\b)?/g;

/** A template says "$1 runs"; one of them is a run. */
function withSingular([pattern, english]: Rule): Rule {
  // A rule with a function words its own English, singular included.
  if (typeof english !== "string") return [pattern, english];
  return [
    pattern,
    (...match) => {
      // A group that took no part arrives as undefined, so the defaults turn it into an empty
      // string. The `$1` is written back and not the number, since the outer replacement has yet
      // to fill it in.
      const one = (many: string, place: number, more = "", noun = "", are = "") =>
        match[place] === "1" ? `$${place} ${more}${noun.replace(/ie$/, "y")}${are && " is"}` : many;
      // For a count of 1, "$1 more entries are new" first becomes "$1 more entry is new", then "1
      // more entry is new". With 3 the template stays as it was. This can't be done ahead of time,
      // as the number is known only once a text has matched.
      return match[0]!.replace(pattern, english.replace(MANY, one));
    },
  ];
}

globalThis.QZ_I18N_EN_RULES = folders.flatMap(({ rules }) => rules.map(withSingular));
// This has to come last: it translates the page at once, and a text whose English isn't in the
// tables by then stays Chinese until something changes it.
byName.qzI18nStart?.();
