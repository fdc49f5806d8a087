// The app market: its listings as this machine sees them, and installing from it.

import type { MarketEntry, MarketInstall } from "../../web/discover/market/records";
import { published } from "../apps/publishing";
import { addApp, type InstalledApp, installed } from "../apps/store";
import { apps, owner, sources } from "../cast";
import { ago, pause } from "../clock";
import { onBlank } from "../controls";
import { bytes, get, post, refuse } from "../http";
import { known } from "../lists";
import { coverSVG } from "./covers";
import { type Listing, listings } from "./listings";

/**
 * Shows the app market as seen from one Linux machine and plays the installation of its apps.
 * Listings and the owner's published apps are merged anew for each request, then compared with
 * what is installed, what is connected and which older versions are remembered. Installing runs
 * through its checks first and answers with a question or a refusal where one applies. Past them
 * it waits, may break off once, and then changes the installed apps and forgets the older version.
 */
const SYSTEM = "linux";
/**
 * An app that needs any other skill, such as "认图", is reported as lacking it.
 */
const SKILLS = ["提醒", "画图"];
const CONNECTED = Object.values(sources).map(({ name }) => name);
/**
 * Looked up by a listing's look, so a new kind of look needs an entry here.
 */
const TABLES = { list: ["条目", "提醒"], bars: ["记录", "分类"], week: ["人", "轮次", "改动"] };
const INSTALL_MS = 1500;

/** What was installed from the market in an older version, and which of its files were changed here since. */
const older = new Map<string, { version: string; modified: readonly string[] }>([
  [apps.promises.name, { version: "1.2", modified: ["页面.html", "提醒.md", "样式.css", "口气.md"] }],
  ["birthdays", { version: "1.1", modified: [] }],
]);

/**
 * Once blanked, the market stays empty: nothing here opens it again, and the owner's published
 * apps vanish with the rest.
 */
let isOpen = true;
onBlank(() => {
  isOpen = false;
});

/** What the owner's Vozud has published from this machine. */
const ownListing = ({ name, display_name, description }: InstalledApp): Listing => ({
  ...{ id: name, title: display_name, about: description, author: owner.name, emoji: "✨", installs: 26 },
  ...{ version: "1.0", look: "list", rows: ["今天", "明天", "这一周", "以后"], own: true },
});

const all = (): readonly Listing[] =>
  isOpen ? [...listings, ...[...published.values()].map(ownListing)] : [];
/**
 * The market's own listings come before the published apps, so on equal ids the market's one is
 * found.
 */
const listing = (id: string): Listing =>
  known(
    all().find((one) => one.id === id),
    "广场上没有这个应用",
  );

const missingFor = ({ collectors = [], skills = [] }: Listing) => ({
  collectors: collectors.filter((name) => !CONNECTED.includes(name)),
  skills: skills.filter((name) => !SKILLS.includes(name)),
});

/**
 * A listing without platforms yields undefined and so true, while ["windows"] yields false. With
 * `||` in place of `??` that false would turn into true.
 */
const runsHere = ({ platforms }: Listing): boolean => platforms?.includes(SYSTEM) ?? true;
const whyNot = ({ platforms = [] }: Listing): string =>
  `它只支持 ${platforms.join("、")}，这台机器是 ${SYSTEM}。`;

/** As the list shows it. */
function summary(one: Listing): Partial<MarketEntry> {
  // The creation date below is derived from the installs, so it stays put between runs: 518 gives
  // 3626 % 300 = 26, plus 10 makes 36 days ago.
  const { id, title, about, author, emoji, installs, version, tags = [], look, own = false } = one;
  const isHere = installed.some(({ name }) => name === id);
  // An app without an entry in `older` counts as up to date. The promises app, if installed, has
  // 1.2 here against 1.4 on the market and so can be updated.
  const version_here = older.get(id)?.version ?? version;
  return {
    ...{
      id,
      name: id,
      display_name: title,
      description: about,
      author_name: author,
      emoji,
      installs,
      version,
    },
    ...{ tags: [...tags], has_cover: look !== undefined, own, local_has: own && isHere, installed: isHere },
    ...{ installed_version: isHere ? version_here : "", updatable: isHere && version_here !== version },
    created_at: ago({ days: 10 + ((installs * 7) % 300) }),
    unsupported_os: !runsHere(one),
  };
}

const cover = ({ look, title, rows, installs }: Listing): string =>
  look ? coverSVG(look, title, rows, installs) : "";

get("/api/app-market", () => ({ entries: all().map(summary) }));

get("/api/app-market/:id", ({ params }): Partial<MarketEntry> => {
  const one = listing(params.id);
  // The listing's `trouble` isn't passed on, so the panel learns of it on installing.
  const { collectors = [], skills = [], platforms = [], look } = one;
  return {
    ...summary(one),
    cover_svg: cover(one),
    deps: { collectors: [...collectors], skills: [...skills], platforms: [...platforms] },
    local_missing: missingFor(one),
    data_schema: { entities: look ? TABLES[look] : [] },
    local_modified: [...(older.get(one.id)?.modified ?? [])],
    unsupported_note: runsHere(one) ? "" : whyNot(one),
  };
});

get("/api/app-market/:id/cover", ({ params }) => {
  const svg = cover(listing(params.id));
  if (!svg) throw refuse(404, "没有封面");
  return bytes(svg, { name: "cover.svg" });
});

/** Whose first install has broken off already. */
const brokenOff = new Set<string>();

/** Checks first, asks what there is to ask, and only then touches what is installed. */
post("/api/app-market/:id/install", async ({ params, query }): Promise<object> => {
  const one = listing(params.id);
  const { id, version, trouble } = one;
  if (!runsHere(one)) return { ok: false, unsupported_os: true, unsupported_note: whyNot(one) };
  if (trouble === "unsigned") return { ok: false, error: "安装包的签名对不上，没有安装。" };
  const missing = missingFor(one);
  // Just "1" counts as consent. It covers missing parts and doesn't lift the system and signature
  // refusals above.
  if (query.get("confirm") !== "1" && missing.collectors.length + missing.skills.length > 0)
    return { ok: false, missing };
  const isHere = installed.some(({ name }) => name === id);
  // A remembered older version counts only if the app is still installed; otherwise the market's
  // version and no changed files stand in.
  const { version: from_version = version, modified = [] } = (isHere && older.get(id)) || {};
  const policy = query.get("policy");
  // Any policy given gets past this question, but the receipt knows just "backup" and "keep".
  if (modified.length > 0 && !policy) {
    const upgrade = { name: one.title, from_version, to_version: version, local_modified: [...modified] };
    return { ok: false, needs_confirm: "local_modified", upgrade };
  }
  await pause(INSTALL_MS);
  if (trouble === "halfway" && !brokenOff.has(id)) {
    // Noted before the throw, so the next try gets through. Nothing installed has been touched
    // yet, which is what the message promises.
    brokenOff.add(id);
    const state = isHere ? `v${from_version} 还在，照常能用` : "没有留下半个应用";
    throw refuse(502, `下载到一半断了线，${state}。`);
  }
  if (!isHere)
    addApp(id, { display_name: one.title, description: one.about, has_ui: true, from_market: true });
  // From now on the summary falls back to the market's version, so the update offer disappears and
  // another install counts as "reinstalled".
  older.delete(id);
  // Absence is tested first, because an app that isn't here has from_version equal to version and
  // would pass for reinstalled.
  const action = !isHere ? "installed" : from_version === version ? "reinstalled" : "upgraded";
  const receipt: MarketInstall["receipt"] = {
    ...{ action, from_version: isHere ? from_version : "", to_version: version },
    backed_up: policy === "backup" ? [...modified] : [],
    kept: policy === "keep" ? [...modified] : [],
    collectors_installed: missing.collectors,
  };
  return { ok: true, name: id, receipt, missing: { collectors: [], skills: missing.skills } };
});
