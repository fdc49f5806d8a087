// Owners talk with everybody at once, each by another seed (walk-chance.ts), and every word and file ends where it was meant to
// be, once. A few seeds run each time.
//
//   QZ_SEEDS=100 npm test chance     the first hundred, QZ_SEEDS=101-200 the next
//   QZ_SEED=123 npm test chance      one of them again: the same steps, at nearly the same moments
//
// One that fails only now and then does so with `--repeat-each=20`.

import { desktop, expect, test as panelTest, phone } from "./panel";
import { chance, Owner } from "./walk-chance";

const STEPS = 30;
const EACH_TIME = [1, 2];

function seeds(): number[] {
  const { QZ_SEED, QZ_SEEDS } = process.env;
  if (QZ_SEED) return [Number(QZ_SEED)];
  if (!QZ_SEEDS) return EACH_TIME;
  const [last = 0, first = 1] = QZ_SEEDS.split("-").map(Number).reverse();
  return Array.from({ length: last - first + 1 }, (_, i) => first + i);
}

/** They come first among the fixtures, and so can be printed when an error in the console is what has failed. */
const test = panelTest.extend<{ steps: string[] }>({
  steps: async ({ viewport: _ }, use, test) => {
    const steps: string[] = [];
    await use(steps);
    if (test.status !== test.expectedStatus) console.log(`${test.title}:\n  ${steps.join("\n  ")}`);
  },
});

for (const [layout, options] of Object.entries({ desktop, phone })) {
  test.describe(`on the ${layout}`, () => {
    test.use(options);

    for (const seed of seeds()) {
      test(`whatever an owner writes ends where it was meant to be: QZ_SEED=${seed}`, async ({
        steps,
        page,
        daemon,
      }) => {
        const owner = new Owner(page, daemon, chance(seed), steps);
        await owner.begin();
        for (let step = 0; step < STEPS; step++) await owner.act();
        await owner.letGo();
        expect(await owner.faults(false)).toEqual([]);
        expect(await owner.faults(true)).toEqual([]);
      });
    }
  });
}
