import { expect, type Page, test } from "@playwright/test";
import { chooseFromDocumentMenu, chooseFromTopicMenu, leaveMap, press } from "../support/app";
import { openStoredMap } from "../support/storedMap";
import { boxOf, centerOf, fingersOn } from "../support/touch";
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
  // Each level stands to the right of the one above it.
  const leftOf = async (id: string) => (await boxOf(topic(page, id))).x;
  await expect.poll(async () => Math.sign((await leftOf("a")) - (await leftOf("b")))).toBe(1);
  expect(await leftOf("a1")).toBeGreaterThan(await leftOf("a"));
  await expect(page.getByTestId("jor-undo")).toBeEnabled();
});

test("a topic dropped at the edge of another goes after it, or before it", async ({ page }) => {
  const topOf = async (id: string) => (await boxOf(topic(page, id))).y;
  for (const [share, order] of [
    [0.9, 1],
    [0.1, -1],
  ] as const) {
    const fingers = await hold(page, "a");
    await expect(page.getByTestId("jor-drag-status")).toBeVisible();
    const { x, y, width, height } = await boxOf(topic(page, "b"));
    await fingers.slide([{ x: x + width / 2, y: y + share * height }]);
    await fingers.lift();
    await expect.poll(async () => Math.sign((await topOf("a")) - (await topOf("b")))).toBe(order);
  }
});

test("a branch is folded from its menu, and unfolded by its count", async ({ page }) => {
  const fingers = await hold(page, "a");
  await expect(page.getByTestId("jor-drag-status")).toBeVisible();
  await fingers.lift();
  await page.getByTestId("jor-toggle-collapse").tap();
  await expect(topic(page, "a1")).not.toBeAttached();
  await page.getByRole("button", { name: "展开 1 个子节点" }).tap();
  await expect(topic(page, "a1")).toBeAttached();
});

test("a pinch zooms in, the minimap leads to a far topic, and fitting shows all", async ({
  page,
}) => {
  await topic(page, "root").tap({ trial: true });
  const fingers = await fingersOn(page);
  const { y } = await centerOf(topic(page, "root"));
  const apart = (reach: number) => [-reach, reach].map((dx) => ({ x: 150 + dx, y }));
  await fingers.press(...apart(15));
  await fingers.slide(apart(120), 20);
  await fingers.lift();
  await expect(topic(page, "a1")).not.toBeInViewport();

  await page.getByTestId("jor-more").tap();
  await page.getByRole("button", { name: "图页与布局方向" }).tap();
  await page.getByTestId("jor-phone-minimap-toggle").tap();
  const stage = page.getByTestId("jor-minimap-stage");
  const { width, height } = await boxOf(stage);
  await stage.tap({ position: { x: 0.85 * width, y: 0.4 * height } });
  await expect(topic(page, "a1")).toBeInViewport();
  await expect(topic(page, "root")).not.toBeInViewport();

  // The camera may still be on its way, and the central topic is the selected one.
  await leaveMap(page);
  await press(page, "jor-document-stored-map");
  await expect(topic(page, "a1")).toBeInViewport();

  await page.getByTestId("jor-fit-map").tap();
  for (const id of ["root", "a1"]) await expect(topic(page, id)).toBeInViewport({ ratio: 0.99 });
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

async function chooseStructure(page: Page, structure: string) {
  await chooseFromDocumentMenu(page, "jor-doc-sheets");
  await press(page, `jor-structure-option-${structure}`, "jor-sheets-layout-modal-close");
}

test("the selected topic stays in view when another structure keeps the direction", async ({
  page,
}) => {
  await chooseStructure(page, "logic");
  // Editing brings the camera to the topic, at its full size.
  await press(page, "jor-node-a1", "jor-edit-node", "jor-node-done");
  await chooseStructure(page, "tree");
  await expect(topic(page, "a1")).toBeInViewport({ ratio: 0.99 });
});

test("the field of a cell that is wider than the screen is in view", async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 640 });
  await press(page, "jor-node-a1", "jor-add-child", "jor-keyboard-add-child", "jor-node-done");
  await chooseStructure(page, "treetable");
  await press(page, "jor-node-root", "jor-edit-node");
  await expect(page.getByTestId("jor-node-input")).toBeInViewport({ ratio: 0.99 });
});

test("the selected topic stays in view through a paste, a move and an undo", async ({ page }) => {
  const isInView = () => expect(topic(page, "a")).toBeInViewport({ ratio: 0.99 });
  const lines = Array.from({ length: 60 }, (_, index) => `- 第 ${index} 项`);
  await press(page, "jor-node-a");
  await chooseFromTopicMenu(page, "jor-node-paste-outline");
  await page.getByTestId("jor-outline-paste-input").fill(lines.join("\n"));
  await press(page, "jor-outline-paste-submit");
  await expect(page.getByTestId("jor-outline-paste-input")).toHaveCount(0);
  await isInView();
  await chooseFromTopicMenu(page, "jor-node-move-down");
  await expect(page.getByTestId("jor-undo")).toBeEnabled();
  await isInView();
  await press(page, "jor-undo", "jor-undo");
  await expect(page.getByTestId("jor-undo")).toBeDisabled();
  await isInView();
});

test("the centre comes to the middle once its branches are gone", async ({ page }) => {
  const middle = (page.viewportSize()?.width ?? 0) / 2;
  for (const id of ["a", "b"]) {
    await press(page, `jor-node-${id}`);
    await page.keyboard.press("Delete");
    await expect(topic(page, id)).toHaveCount(0);
  }
  await expect.poll(async () => (await centerOf(topic(page, "root"))).x).toBeCloseTo(middle, 0);
});
