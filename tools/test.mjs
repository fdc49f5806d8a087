// `npm test`: the checks, then every test in a real browser. With arguments it goes straight to the tests that they
// name; they are Playwright's (`npm test tests/core-rail.test.ts`, `npm test -- --grep keyboard`).

import "./setup.mjs";
import { check } from "./check.mjs";
import { playwright } from "./playwright.mjs";

// What fails among so many may have met a busy machine, and gets a second chance; after ten that fail again no more do.
const EVERYTHING = ["--retries=1", "--max-failures=10"];

const wanted = process.argv.slice(2);
const { passed, failed } = wanted.length === 0 ? await check() : { passed: 0, failed: 0 };
if (failed) console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed ? 1 : playwright(...(wanted.length === 0 ? EVERYTHING : wanted));
