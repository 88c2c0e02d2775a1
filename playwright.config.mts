/*
 * Runs the end-to-end tests in parallel at phone size against a local server that the test run
 * starts itself.
 */
import { defineConfig } from "@playwright/test";
import { chromiumLaunchOptions } from "./scripts/chromium.mts";

/**
 * Server and base URL must share this port.
 */
const port = process.env.E2E_PORT ?? "8391";

export default defineConfig({
  testDir: "tests/e2e",
  testMatch: "**/*.e2e.ts",
  fullyParallel: true,
  forbidOnly: true,
  workers: 4,
  timeout: 90_000,
  expect: { timeout: 15_000 },
  reporter: "list",
  use: {
    baseURL: `http://localhost:${port}`,
    locale: "zh-CN",
    viewport: { width: 390, height: 844 },
    launchOptions: chromiumLaunchOptions(),
  },
  webServer: { command: "node scripts/serve.mts", env: { PORT: port }, port: Number(port) },
});
