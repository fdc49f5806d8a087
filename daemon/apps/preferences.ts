// How the owner has arranged their apps: the view, pins with their order, and tags. It is kept apart from the apps, so it
// never travels with one that is shared.

import type { AppsUiState, AppsView, AppUsage } from "../../web/apps/records";
import { START, sessionsSince, tokensOf, usedByApp } from "../billing/sessions";
import { apps } from "../cast";
import { onBlank } from "../controls";
import { fields, get, post } from "../http";
import { installed, installedApp } from "./store";

/**
 * The cut comes last in clean, so blanks and repeats don't use up a place.
 */
const TAGS_OF_ONE_APP = 8;

/**
 * This object is the view itself at the start and after a blank, and it also gives the defaults
 * for a new one. Handlers therefore replace view as a whole; writing into it would change the
 * defaults too.
 */
const DEFAULT_VIEW: AppsView = { sort: "recent_run", layout: "grid", status: "", source: "", tags: [] };
let view = DEFAULT_VIEW;

/** The names of the pinned apps, in their order. */
let pins: string[] = [apps.brief.name, apps.ledger.name, apps.agenda.name];

/**
 * An app without tags has no entry here, not an empty list. The handlers below delete the entry
 * when nothing is left.
 */
const tags = new Map<string, string[]>([
  [apps.brief.name, ["每日"]],
  [apps.ledger.name, ["家里", "每月"]],
  [apps.agenda.name, ["每日"]],
  [apps.invoices.name, ["每月"]],
  [apps.trails.name, ["周末"]],
  [apps.pills.name, ["家里", "每日"]],
  [apps.utilities.name, ["家里", "每月"]],
]);

onBlank(() => {
  view = DEFAULT_VIEW;
  pins = [];
  tags.clear();
});

/**
 * An app that isn't pinned gets order 0, the same as the first pinned one, so order means
 * something only when pinned is true.
 */
export const pinOf = (name: string) => {
  const place = pins.indexOf(name);
  return { pinned: place >= 0, order: Math.max(0, place) };
};

const allTags = () => [...new Set([...tags.values()].flat())];
/**
 * Tags are trimmed before the Set sees them, so " 家里 " and "家里" become one.
 */
const clean = (list: readonly string[]) =>
  [...new Set(list.map((tag) => tag.trim()).filter(Boolean))].slice(0, TAGS_OF_ONE_APP);

get("/api/apps-ui", (): AppsUiState => {
  const entries = [...tags].map(([name, list]) => [name, { tags: list }]);
  return { view, apps: Object.fromEntries(entries), tags: allTags() };
});

post("/api/apps-ui/view", ({ body }) => {
  const { sort, layout, status, source, tags } = fields(body, DEFAULT_VIEW);
  view = { sort, layout, status, source, tags };
});

post("/api/apps-ui/pin", ({ body }) => {
  const { app, pinned } = fields(body, { app: "", pinned: false });
  // The app is taken out in either case, so pinning it twice leaves one entry. With pins [a, b,
  // c], pinning c gives [c, a, b].
  const others = pins.filter((name) => name !== installedApp(app).name);
  pins = pinned ? [app, ...others] : others;
});

/** Pinned apps that the page didn't show when it was moved keep to the end. */
post("/api/apps-ui/order", ({ body }) => {
  const { apps: names } = fields(body, { apps: [] as string[] });
  // With pins [a, b, c] and names [c, x], known is [c] and the pins become [c, a, b]. Moving can't
  // pin x.
  const known = names.filter((name) => pins.includes(name));
  pins = [...known, ...pins.filter((name) => !known.includes(name))];
});

post("/api/apps-ui/tags", ({ body }) => {
  const { app, tags: wanted } = fields(body, { app: "", tags: [] as string[] });
  const kept = clean(wanted);
  if (kept.length > 0) tags.set(installedApp(app).name, kept);
  else tags.delete(app);
  return { tags: kept, all_tags: allTags() };
});

post("/api/apps-ui/tag-rename", ({ body }) => {
  const { from, to } = fields(body, { from: "", to: "" });
  // Going through clean merges the tag with one that is there already: 每月 renamed to 家里 turns
  // ["家里", "每月"] into ["家里"].
  const renamed = (list: readonly string[]) => clean(list.map((tag) => (tag === from ? to : tag)));
  const changed = [...tags].filter(([, list]) => list.includes(from));
  for (const [name, list] of changed) {
    const left = renamed(list);
    if (left.length > 0) tags.set(name, left);
    else tags.delete(name);
  }
  // The view filters by tag name, so it has to follow the rename or it would go on asking for the
  // old tag.
  view = { ...view, tags: renamed(view.tags) };
  return { affected: changed.length };
});

get("/api/apps-ui/usage", (): { apps: Record<string, AppUsage> } => {
  const lately = sessionsSince(START["7d"]());
  // Sessions are matched by display name, but the answer is keyed by name. An app without sessions
  // in that time is listed with zeros.
  const used = installed.map(({ name, display_name }) => {
    const its = lately.filter(usedByApp(display_name));
    const tokens = its.reduce((sum, one) => sum + tokensOf(one), 0);
    return [name, { tokens, cost_cny: its.reduce((sum, one) => sum + one.est_cost_cny, 0) }];
  });
  return { apps: Object.fromEntries(used) };
});
