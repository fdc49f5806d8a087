// Walking through the panel: every address that web/routes.ts names, one after the other in one page, as an owner
// clicks through it. Pages that are added later are walked through without a line here.

import { readFileSync } from "node:fs";
import { createRequire } from "node:module";
import type { Page } from "@playwright/test";
import { build } from "esbuild";
import type { Finding, Look, Walk } from "./walk-page";

const source = readFileSync(`${import.meta.dirname}/../web/routes.ts`, "utf8");
const codeOfRoutes = source.split(/^ {2}route\(/m).slice(1);

/** The patterns of the routes whose pages a folder draws: those that name something from it. */
function routesOf(folder: string): string[] {
  const imports = source.matchAll(new RegExp(`^import \\{([^}]*)\\} from "\\./${folder}/`, "gm"));
  const names = [...imports].flatMap(([, list]) => list!.match(/\w+/g) ?? []);
  const isFrom = (code: string) =>
    code.includes(`import("./${folder}/`) ||
    (code.replace(/"[^"]*"/g, "").match(/\w+/g) ?? []).some((word) => names.includes(word));
  for (const [, name, value] of source.matchAll(/^const (\w+) = (.*?);$/gms)) {
    if (isFrom(value!)) names.push(name!);
  }
  return codeOfRoutes.filter(isFrom).map((code) => /"(.*?)"/.exec(code)![1]!);
}

/** `QZ_WALK=wiki` walks only through the pages that web/wiki draws. */
const folder = process.env.QZ_WALK;
const chosen = folder ? routesOf(folder) : undefined;
if (chosen?.length === 0) throw new Error(`QZ_WALK: web/routes.ts has no page from web/${folder}.`);

const ROUTES_IN_A_PART = 40;
const parts = Math.ceil((chosen ?? codeOfRoutes).length / ROUTES_IN_A_PART);
/** A walk is dealt out to several tests, which the workers share. */
export const PARTS = Array.from({ length: parts }, (_, i) => i + 1);

const inside = build({ entryPoints: [`${import.meta.dirname}/walk-page.ts`], bundle: true, write: false });
declare const __walk: Walk;
const AXE = createRequire(import.meta.url).resolve("axe-core/axe.min.js");

/** Gives the page what a walk needs inside it, before any of its own scripts. */
export async function prepareWalk(page: Page): Promise<void> {
  await page.addInitScript({ content: (await inside).outputFiles[0]!.text });
  await page.addInitScript({ path: AXE });
}

/** Opens the panel for a walk or a part of it, and returns its addresses in this layout. */
export async function openForWalk(page: Page, part?: number, start = "/"): Promise<string[]> {
  await prepareWalk(page);
  await page.goto(start);
  return page.evaluate(
    async ([chosen, part, parts]) => {
      // Leads to the very script that the page has loaded.
      const panel = (await import(`${location.origin}/panel.js`)) as typeof import("../web/panel");
      await panel.loadFolders();
      const layout = document.documentElement.classList.contains("m") ? "phone" : "desktop";
      const addresses = panel.routes
        .filter((route) => route[layout] && (!chosen || chosen.includes(route.at)))
        .flatMap((route) => route.visit);
      return [...new Set(addresses)].filter((_address, i) => !part || i % parts === part - 1);
    },
    [chosen, part, parts] as const,
  );
}

/** Goes to an address, waits until its page has settled, and looks at it. */
export async function visit(page: Page, address: string, looks: readonly Look[] = []): Promise<Finding[]> {
  return page.evaluate(([to, looks]) => __walk.visit(to, looks), [address, looks] as const);
}

/** How many timers of the page are still to run. */
export async function timersOf(page: Page): Promise<number> {
  return page.evaluate(() => __walk.timers.size);
}

/** Visits an address in a document of its own, which knows nothing yet. */
async function openAnew(page: Page, address: string, looks: readonly Look[]): Promise<Finding[]> {
  await page.goto("about:blank");
  await page.goto(`/${address}`);
  return page.evaluate((looks) => __walk.look(looks), looks);
}

interface Walking {
  /** All of them when missing. */
  readonly part?: number;
  readonly start?: string;
  readonly looks: readonly Look[];
  /** The daemon refuses to be read, from the first word on. */
  readonly refused?: boolean;
  /** Fills by itself as the walk goes on, such as the errors of the console. */
  readonly heard?: string[];
}

/** Goes to every address and looks at it. Returns each fault once, with the addresses where it is. */
export async function walk(
  page: Page,
  { part, start, looks, refused, heard = [] }: Walking,
): Promise<string[]> {
  const found = new Map<string, { example: string; places: Set<string> }>();
  const addresses = await openForWalk(page, part, start);
  if (refused) await page.addInitScript(() => __walk.refuseReads());
  for (const address of addresses) {
    const seen = await (refused ? openAnew : visit)(page, address, looks);
    for (const { fault, example } of [...seen, ...heard.splice(0).map((fault) => ({ fault, example: "" }))]) {
      const known = found.get(fault) ?? { example, places: new Set() };
      found.set(fault, known);
      known.places.add(address);
    }
  }
  return [...found].map(([fault, { example, places }]) => {
    const [first, ...others] = places;
    const more = others.length ? ` and ${others.length} more` : "";
    return `${first}${more}: ${fault}${example && ` (“${example}”)`}`;
  });
}
