// What every measurement starts from: the daemon and the page that tests have, and a table to write figures into.
//
//   bench("Opening the wiki", async ({ page, figure }) => {
//     await page.goto("/#/wiki");
//     figure("elements", await page.locator("*").count());
//   });

import type { Page } from "@playwright/test";
import { test } from "../tests/panel";

interface Table {
  /** Writes a line into the table, below the title of the measurement. */
  figure: (name: string, value: number, unit?: string) => void;
}

export const bench = test.extend<Table>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads from it that the fixture needs no other
  figure: async ({}, use, { annotations }) => {
    await use((type, value, unit = "") => {
      const rounded = value.toLocaleString("en", { maximumFractionDigits: value < 10 ? 1 : 0 });
      annotations.push({ type, description: `${rounded} ${unit}` });
    });
  },
});

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}

/** Tells how many milliseconds the page has worked since now, drawing included. */
export async function clockWork(page: Page): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send("Performance.enable");
  const total = async () => {
    const { metrics } = await devtools.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "TaskDuration")!.value * 1000;
  };
  const before = await total();
  return async () => (await total()) - before;
}
