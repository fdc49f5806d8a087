import tests from "../playwright.config";

export default {
  ...tests,
  testDir: ".",
  testMatch: "*.bench.ts",
  reporter: "./table.ts",
  // One at a time, so that nothing else takes the processor from what is measured.
  workers: 1,
  timeout: 600_000,
};
