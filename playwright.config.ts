import { defineConfig } from "@playwright/test";

export default defineConfig({
  testDir: "tests",
  reporter: "./tests/reporter.ts",
  fullyParallel: true,
  workers: Number(process.env.QZ_WORKERS) || "75%",
  forbidOnly: !!process.env.CI,
  use: {
    launchOptions: { executablePath: process.env.QZ_CHROMIUM },
    locale: "zh-CN",
    timezoneId: "Asia/Shanghai",
    viewport: { width: 1280, height: 800 },
    screenshot: "only-on-failure",
  },
});
