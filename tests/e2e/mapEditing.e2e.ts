import { expect, type Page, test } from "@playwright/test";
import { openStoredMap } from "../support/storedMap";
import { centerOf, fingersOn } from "../support/touch";
import { topicsAt } from "../support/viewScene";

test.use({ hasTouch: true });

const topic = (page: Page, id: string) => page.getByTestId(`jor-node-${id}`);

test.beforeEach(({ page }) => openStoredMap(page, topicsAt("a", "a1", "b")));

async function hold(page: Page, id: string) {
  // Waits for the screen and the camera to come to rest.
  await topic(page, id).tap({ trial: true });
  const fingers = await fingersOn(page);
  await fingers.press(await centerOf(topic(page, id)));
  return fingers;
}

for (const [id, sign] of [
  ["b", "jor-drag-status"],
  ["root", "jor-menu-edit"],
] as const) {
  test(`the menu of a held topic outlasts the lifting of the finger: ${id}`, async ({ page }) => {
    const fingers = await hold(page, id);
    await expect(page.getByTestId(sign)).toBeVisible();
    await fingers.lift();
    await page.getByTestId("jor-menu-add-child").tap();
    await expect(page.getByTestId("jor-node-input")).toBeFocused();
  });
}

test("a topic dropped on another becomes its child, with its own children", async ({ page }) => {
  const fingers = await hold(page, "a");
  await expect(page.getByTestId("jor-drag-status")).toBeVisible();
  await fingers.slide([await centerOf(topic(page, "b"))]);
  await fingers.lift();
  await expect(page.getByTestId("jor-undo")).toBeEnabled();
  await page.getByTestId("jor-view-outline").tap();
  await expect(topic(page, "a1")).toHaveAccessibleName("4级，a1");
});

test("a topic put down above the map stays there, and so does the map", async ({ page }) => {
  const fingers = await hold(page, "a");
  await expect(page.getByTestId("jor-drag-status")).toBeVisible();
  const [from, root] = [await centerOf(topic(page, "a")), await centerOf(topic(page, "root"))];
  await fingers.slide([{ x: from.x, y: from.y - 150 }]);
  await fingers.lift();
  await expect.poll(async () => (await centerOf(topic(page, "a"))).y).toBeCloseTo(from.y - 150, -1);
  expect((await centerOf(topic(page, "root"))).y).toBeCloseTo(root.y, 0);
});
