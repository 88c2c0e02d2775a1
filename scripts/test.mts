/*
 * Provides a browser, then runs the npm scripts in order until one fails.
 */
import { ensureChromium } from "./chromium.mts";
import { run } from "./run.mts";

ensureChromium();
for (const script of [
  "check",
  "check:unused",
  "test:unit",
  "build",
  "build:pages",
  "test:e2e",
  "test:android",
  "build:android",
]) {
  run(`npm run ${script}`);
}
