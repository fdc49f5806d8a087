// Walks through every address of the panel, in both layouts. They hold for pages that aren't written yet: each looks
// for a kind of fault that any page can have, and says at which address it is.

import type { Page } from "@playwright/test";
import type { Overrule } from "./daemon";
import { desktop, expect, phone, test } from "./panel";
import { openForWalk, PARTS, timersOf, visit, walk } from "./walk";
import type { Look } from "./walk-page";

test.setTimeout(1_200_000);
// What is still fading in has less contrast.
test.use({ contextOptions: { reducedMotion: "reduce" } });

/** Answers that no page expects. */
const WRONG_ANSWERS: Record<string, Omit<Overrule, "path">> = {
  "an error": { status: 500, body: { error: "出错了" } },
  "not found": { status: 404, text: "not found" },
  "a broken connection": { cut: true },
  "no JSON": { text: "<!doctype html><title>?</title>" },
  null: { text: "null" },
  "an empty list": { text: "[]" },
};

const FIT: Look[] = [
  "whatSticksOut",
  "whatIsWider",
  "whatScrollsAsAWhole",
  "cutTexts",
  "brokenLabels",
  "smallTargets",
  "smallFields",
];

/** English is longer than Chinese, and this is the narrowest phone. */
const narrowPhone = { ...phone, viewport: { width: 360, height: 740 } };

const LAYOUTS = Object.entries({ desktop, phone });

const nameOf = (layout: string, part?: number): string =>
  part && PARTS.length > 1 ? `${layout}, part ${part} of ${PARTS.length}` : layout;

/**
 * These press everything, and take longest. What two pages have alike is pressed once in a walk, so most of them go through all
 * pages in one.
 */
const PRESSING: readonly [title: string, look: Look, parts: readonly (number | undefined)[]][] = [
  ["nothing goes out twice, and no answer comes to the next page", "hurry", [undefined]],
  ["what fails behind its owner's back is told by its name", "behind", [undefined]],
  ["what never got there isn't called done, and what was typed stays", "unheard", [undefined]],
  ["what was done isn't called a failure because its answer got lost", "lost", PARTS],
];

for (const [title, look, parts] of PRESSING) {
  for (const [name, layout] of LAYOUTS) {
    for (const part of parts) {
      test.describe(nameOf(name, part), () => {
        test.use(layout);

        test(title, async ({ page, daemon, errors }) => {
          // The sample data leads to a few things that aren't there.
          daemon.troubled = true;
          expect(await walk(page, { part, looks: [look], heard: errors })).toEqual([]);
        });
      });
    }
  }
}

for (const [name, layout] of LAYOUTS) {
  for (const part of PARTS) {
    const where = nameOf(name, part);

    test.describe(`${where}, every text an attack`, () => {
      test.use({ ...layout, daemonOptions: ["--hostile"] });

      test("no text from outside runs as script", async ({ page }) => {
        const heard: string[] = [];
        page.on("dialog", (dialog) => {
          heard.push(`a dialog says “${dialog.message()}”`);
          return dialog.dismiss();
        });
        expect(await walk(page, { part, looks: ["scriptThatRuns"], heard })).toEqual([]);
      });
    });

    test.describe(`${where}, in English`, () => {
      test.use({ ...(layout === phone ? narrowPhone : layout), daemonOptions: ["--latin"] });

      test("nothing Chinese is left, and everything fits", async ({ page }) => {
        expect(await walk(page, { part, start: "/?lang=en", looks: ["chineseTexts", ...FIT] })).toEqual([]);
      });
    });

    test.describe(where, () => {
      test.use(layout);

      test("going round ten times leaves no more than going round once", async ({ page }) => {
        expect(await growth(page, await openForWalk(page, part))).toEqual([]);
      });

      test("everything fits and can be reached, and the console stays empty", async ({ page, errors }) => {
        expect(
          await walk(page, { part, looks: [...FIT, "silentControls", "deadControls"], heard: errors }),
        ).toEqual([]);
      });

      test("nothing shuts anybody out", async ({ page }) => {
        expect(await walk(page, { part, looks: ["barriers"] })).toEqual([]);
      });

      test("what can't be read says why, and another try brings it", async ({ page, errors }) => {
        expect(await walk(page, { part, looks: ["failing"], refused: true, heard: errors })).toEqual([]);
      });

      for (const [answer, overrule] of Object.entries(WRONG_ANSWERS)) {
        test(`a daemon that answers with ${answer} leaves no page blank`, async ({
          page,
          daemon,
          errors,
        }) => {
          await daemon.overrule({ path: "/api/*", ...overrule });
          expect(await walk(page, { part, looks: ["blankPage"], heard: errors })).toEqual([]);
        });
      }

      test("fields of other types leave no page blank", async ({ page, errors }) => {
        await page.route("/api/**", async (route) => {
          if (route.request().resourceType() !== "fetch") return route.continue();
          const response = await route.fetch();
          const json = await response.json().catch(() => undefined);
          return route.fulfill({ response, ...(json !== undefined && { json: ofOtherTypes(json) }) });
        });
        expect(await walk(page, { part, looks: ["blankPage"], heard: errors })).toEqual([]);
      });
    });
  }
}

/** A record with every value of another type. */
function ofOtherTypes(value: unknown): unknown {
  if (typeof value === "string") return { text: value };
  if (typeof value !== "object" || value === null) return String(value);
  if (Array.isArray(value)) return value.length % 2 ? value.map(ofOtherTypes) : { ...value };
  return Object.fromEntries(Object.entries(value).map(([key, field]) => [key, ofOtherTypes(field)]));
}

type Counts = Record<"timers" | "listeners" | "nodes", number>;

/** On this page nothing happens by itself. */
const RESTING_PLACE = "#/changelog";

/** Goes round and counts what is there afterwards, once everything that nobody holds any more is gone. */
async function leftAfter(page: Page, rounds: number, addresses: readonly string[]): Promise<Counts> {
  for (let round = 0; round < rounds; round++) for (const address of addresses) await visit(page, address);
  await visit(page, RESTING_PLACE);
  const devtools = await page.context().newCDPSession(page);
  // What one collection sets free may hold more.
  for (let i = 0; i < 3; i++) await devtools.send("HeapProfiler.collectGarbage");
  const { nodes, jsEventListeners: listeners } = await devtools.send("Memory.getDOMCounters");
  await devtools.detach();
  return { timers: await timersOf(page), listeners, nodes };
}

/** What has become more with every round; a few more or less are only a matter of the moment. */
function grown(before: Counts, after: Counts, rounds: number): string[] {
  return (["timers", "listeners", "nodes"] as const)
    .filter((kind) => after[kind] - before[kind] >= rounds)
    .map((kind) => `${after[kind] - before[kind]} more ${kind}`);
}

/** How often it goes round after the first time: more often only when something seems to grow. */
const ROUNDS = [3, 9];

/** Goes round ten times. If something grew, each address is looked at alone, to name the one that lets it grow. */
async function growth(page: Page, addresses: readonly string[]): Promise<string[]> {
  const first = await leftAfter(page, 1, addresses);
  let gone = 0;
  let all: string[] = [];
  for (const rounds of ROUNDS) {
    all = grown(first, await leftAfter(page, rounds - gone, addresses), rounds);
    gone = rounds;
    if (all.length === 0) return [];
  }
  const found = all.map((more) => `nine more rounds: ${more}`);
  for (const address of addresses) {
    const there = [address, RESTING_PLACE];
    const alone = grown(await leftAfter(page, 1, there), await leftAfter(page, 5, there), 5);
    found.push(...alone.map((more) => `${address}, five more visits: ${more}`));
  }
  return found;
}
