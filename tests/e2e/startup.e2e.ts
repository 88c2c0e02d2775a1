/*
 * Starts the app and checks the library's rows: the seed map alone at first, then two after a map
 * is created, and again after a reload.
 */
import { expect, test } from "@playwright/test";
import { createMap, leaveMap, openApp, SEED_TITLE } from "../support/app";

test("a first start shows the seed map, and a new map is there after a reload", async ({
  page,
}) => {
  const rows = page.getByTestId(/^jor-document-/);
  await openApp(page);
  await expect(rows).toHaveText([new RegExp(SEED_TITLE)]);

  await createMap(page);
  await leaveMap(page);
  await expect(rows).toHaveCount(2);
  await page.reload();
  await expect(rows).toHaveCount(2);
});
