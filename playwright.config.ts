import { defineConfig } from "@playwright/test";

// The browser's time zone, so that a day begins for the tests and the daemon when it begins for the panel.
process.env.TZ = "Asia/Shanghai";

export default defineConfig({
  testDir: "tests",
  // The longest begin first, or they would run alone at the end.
  projects: [{ testMatch: "walks.test.ts" }, { testIgnore: "walks.test.ts" }],
  reporter: "./tests/reporter.ts",
  fullyParallel: true,
  workers: Number(process.env.QZ_WORKERS) || "100%",
  // The machine may be busy; whoever waits for something that doesn't come fails all the same.
  timeout: 180_000,
  expect: { timeout: 40_000, toPass: { intervals: [50] } },
  forbidOnly: !!process.env.CI,
  // Alone, and after all the others.
  retryStrategy: "isolated",
  use: {
    launchOptions: { executablePath: process.env.QZ_CHROMIUM },
    locale: "zh-CN",
    timezoneId: process.env.TZ,
    viewport: { width: 1280, height: 800 },
    screenshot: "only-on-failure",
    // It is there for push messages alone, and starting it takes a tenth of a short test.
    serviceWorkers: "block",
  },
});
