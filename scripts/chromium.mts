/*
 * Finds a Chromium for the browser tests, installs one where none is found, and supplies the
 * launch options. The disk is searched again before each step, so Playwright's download runs only
 * if apt brought no browser.
 */
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";
import { chromium } from "@playwright/test";

const NAMES = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable"];

/** The browser named by CHROMIUM_PATH, else one on PATH, else Playwright's own. */
function findChromium(): string | undefined {
  // With PATH=/a:/b, all the names are tried in /a before any in /b.
  const onPath = (process.env.PATH ?? "")
    .split(delimiter)
    .flatMap((folder: string) => NAMES.map((name) => join(folder, name)));
  return [process.env.CHROMIUM_PATH, ...onPath, chromium.executablePath()].find(
    (path) => path && existsSync(path),
  );
}

export function ensureChromium(): void {
  const attempt = (command: string) => spawnSync(command, { shell: true, stdio: "inherit" });
  // Windows has no process.getuid, so the optional call gives undefined there and apt is skipped.
  if (!findChromium() && process.getuid?.() === 0 && existsSync("/usr/bin/apt-get")) {
    attempt(
      "apt-get update -qq && DEBIAN_FRONTEND=noninteractive apt-get install -y -qq chromium fonts-noto-cjk fonts-noto-color-emoji",
    );
  }
  if (!findChromium()) attempt("playwright install chromium");
  if (!findChromium()) {
    console.error("The browser tests need Chromium. Install it, or name it in CHROMIUM_PATH.");
    process.exit(1);
  }
}

export function chromiumLaunchOptions() {
  return { executablePath: findChromium(), args: ["--disable-quic"] };
}
