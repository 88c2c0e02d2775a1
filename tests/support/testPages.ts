import { readFileSync } from "node:fs";
import type { Page } from "@playwright/test";
import type { TestPageName } from "../pages";

/** Opens one of tests/pages in the application's own HTML. `npm run build:pages` comes first. */
export async function openTestPage(page: Page, name: TestPageName, fragment = ""): Promise<void> {
  const html = readFileSync("public/index.html", "utf8").replace(
    "</body>",
    '<script src="index.js"></script></body>',
  );
  await page.route("/pages/index.js", (route) => route.fulfill({ path: "dist/pages/index.js" }));
  await page.route(`/pages/${name}`, (route) =>
    route.fulfill({ contentType: "text/html", body: html }),
  );
  await page.goto(`/pages/${name}${fragment && `#${fragment}`}`);
}
