// Owners talk with everybody at once, each by another seed (walk-chance.ts), and every word and file ends where it was meant to
// be, once. A few seeds run each time.
//
//   QZ_SEEDS=100 npm test chance    a hundred others
//   QZ_SEED=123 npm test chance     one of them again: the same steps, at nearly the same moments

import { desktop, expect, test as panelTest, phone } from "./panel";
import { chance, Owner } from "./walk-chance";

const STEPS = 30;

const { QZ_SEED, QZ_SEEDS } = process.env;
const seeds = QZ_SEED ? [Number(QZ_SEED)] : Array.from({ length: Number(QZ_SEEDS ?? 2) }, (_, i) => i + 1);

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

    for (const seed of seeds) {
      test(`whatever an owner writes ends where it was meant to be: QZ_SEED=${seed}`, async ({
        page,
        daemon,
        steps,
      }) => {
        test.slow();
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
