/*
 * Drives the sheets, theme, group, relation, outline and move dialogs in a real browser, from a
 * seeded map that is opened afresh before a test at tablet size. A test presses controls by test
 * id through the shared helpers, then reads the result from the page: text, counts, colours or the
 * place of topics. Places are compared with sideOf, which turns two bounding boxes into a word,
 * and are polled because a layout change need not be finished when the press returns.
 */
import { expect, type Page, test } from "@playwright/test";
import {
  chooseFromDocumentMenu,
  chooseFromTopicMenu,
  leaveMap,
  openApp,
  openMap,
  press,
  pressTopic,
  reopenMap,
  SEED_TITLE,
  shareSeedReadOnly,
  TABLET,
  topic,
} from "../support/app";

test.use({ viewport: TABLET });

test.beforeEach(async ({ page }) => {
  await openApp(page);
  await openMap(page);
});

/** The side of the second topic on which the first lies, by the larger distance between edges. */
async function sideOf(page: Page, title: string, other: string) {
  const [a, b] = await Promise.all([title, other].map((each) => topic(page, each).boundingBox()));
  // A topic that is not rendered has no box. Returning undefined instead of throwing lets a poll
  // try again until both are there.
  if (!a || !b) return undefined;
  // The horizontal tests come first, so "above" and "below" are left for boxes that overlap
  // across. With b at x 100 and 150 wide, an a at x 300 is "right" because 300 >= 250, however
  // much lower it lies.
  if (a.x >= b.x + b.width) return "right";
  if (a.x + a.width <= b.x) return "left";
  return a.y > b.y ? "below" : "above";
}

test("a structure, its direction and a theme change the map, undo, and are kept", async ({
  page,
}) => {
  const growth = () => sideOf(page, "目标", SEED_TITLE);
  await press(page, "jor-header-sheets", "jor-direction-option-left", "jor-structure-option-brace");
  // The direction was picked before the structure, so this text also proves that choosing a
  // structure keeps the direction.
  await expect(page.getByTestId("jor-sheet-select-sheet-1")).toContainText("括号图 · 向左");
  await expect.poll(growth).toBe("left");
  await press(page, "jor-sheets-layout-modal-close");

  const expectDeepSea = () =>
    expect(topic(page, "计划")).toHaveCSS("background-color", "rgb(23, 39, 58)");
  // Two presets in a row give the undo something to distinguish: it must return to the first
  // preset, not to the theme the map began with.
  await press(page, "jor-header-theme", "jor-theme-preset-deep-sea", "jor-theme-preset-pencil");
  await press(page, "jor-theme-picker-modal-close", "jor-undo");
  await expectDeepSea();

  await reopenMap(page);
  await expectDeepSea();
  // The undo took back the theme alone, so the earlier change of direction must still be there
  // after reopening.
  await expect.poll(growth).toBe("left");
});

test("sheets are created, renamed, and deleted only after a confirmation", async ({ page }) => {
  const rows = page.getByTestId(/^jor-sheet-select-/);
  await press(page, "jor-header-sheets");
  await page.getByTestId("jor-new-sheet-title-input").fill(" 复盘 ");
  await press(page, "jor-create-sheet-btn");
  // The list form checks number and order too. The patterns are anchored and get the raw text, so
  // the blank typed before 复盘 has to be gone.
  await expect(rows).toHaveText([/^图页 114 个节点/, /^复盘 · 当前图页/]);

  await press(page, "jor-sheet-start-rename-sheet-1");
  await page.getByTestId("jor-sheet-rename-input").fill("总览");
  await press(page, "jor-sheet-rename-confirm");
  await page.getByRole("button", { name: "删除复盘" }).click();
  // Still two rows: the first press just asks, and the deletion waits for the second button.
  await expect(rows).toHaveCount(2);
  await page.getByRole("button", { name: "确认删除" }).click();
  // The deleted sheet was the current one, so the remaining sheet has to take over that role.
  await expect(rows).toHaveText([/^总览 · 当前图页/]);
});

test("the group sheet keeps a title being typed while colour and range change", async ({
  page,
}) => {
  const sheet = page.getByTestId("jor-group-detail-modal");
  const title = page.getByTestId("jor-group-detail-title");
  await pressTopic(page, "目标");
  await chooseFromTopicMenu(page, "jor-menu-add-summary");
  // Blanks alone count as an empty title and must be refused with a message.
  await title.fill("  ");
  await press(page, "jor-group-detail-save-title");
  await expect(sheet.getByRole("alert")).toHaveText("概要文字不能为空。");

  await title.fill("先想清楚");
  // The new title has not been saved at this point. Both presses change the group underneath the
  // open field, which must not be reset to the stored title.
  await press(page, "jor-group-color-琥珀", "jor-group-end-seed-4");
  await expect(sheet).toContainText("覆盖范围：目标 ～ 计划");
  await expect(title).toHaveValue("先想清楚");
  await press(page, "jor-group-detail-modal-close");
  // No save button was pressed for this title, so closing the sheet is what stored it.
  await expect(page.getByTestId(/^jor-summary-box-/)).toHaveText("先想清楚");
});

test("a relation is labelled and deleted from its own sheet", async ({ page }) => {
  const label = page.getByTestId(/^jor-rel-pill-/);
  await pressTopic(page, "目标");
  await press(page, "jor-header-inspector", "jor-inspector-tab-style");
  await press(page, "jor-node-relation-canvas-connect");
  // Waiting for the banner matters: before connecting has begun, a press on 风险 would be an
  // ordinary press on a topic.
  await expect(page.getByTestId("jor-connect-banner")).toBeVisible();
  await pressTopic(page, "风险");
  await label.click();
  await page.getByTestId("jor-rel-detail-label-input").fill(" 牵制 ");
  await press(page, "jor-rel-detail-save-label");
  await expect(label).toHaveText("牵制");
  await expect(page.getByTestId("jor-relation-detail-modal")).toHaveCount(0);
  await label.click();
  await page.getByTestId("jor-rel-detail-label-input").fill("拖累");
  // Closing is the second way to keep a label, next to the save button used above.
  await press(page, "jor-relation-detail-modal-close");
  await expect(label).toHaveText("拖累");
  await label.click();
  await press(page, "jor-rel-detail-delete");
  await expect(label).toHaveCount(0);
});

test("a pasted outline becomes a branch, which moves under another topic", async ({ page }) => {
  await pressTopic(page, "目标");
  await chooseFromTopicMenu(page, "jor-node-paste-outline");
  // The indent makes 人力 a child of 预算, which the layout shows by placing it to the right.
  await page.getByTestId("jor-outline-paste-input").fill("- 预算\n  - 人力");
  await press(page, "jor-outline-paste-submit");
  await expect.poll(() => sideOf(page, "人力", "预算")).toBe("right");

  await pressTopic(page, "预算");
  await chooseFromTopicMenu(page, "jor-node-move-parent");
  const targets = page.getByTestId(/^jor-move-target-/);
  await page.getByPlaceholder("搜索目标父节点…").fill("人");
  // 人力 contains the searched character as well, but it lies inside the branch being moved and so
  // must not be offered as its new parent.
  await expect(targets).toHaveText(["负责人"]);
  await targets.click();
  await expect.poll(() => sideOf(page, "预算", "负责人")).toBe("right");
});

test("a read-only map offers nothing that would change it", async ({ page }) => {
  // The setup has already opened the map, so it is left before it is shared and found again in the
  // shared list.
  await leaveMap(page);
  await shareSeedReadOnly(page);
  await page.reload();
  await page.getByRole("button", { name: "与我共享", exact: true }).click();
  await openMap(page);
  await pressTopic(page, "目标");
  await press(page, "jor-header-inspector");
  const inspector = page.getByTestId("jor-docked-inspector");
  // These are complete lists for the three tabs, so one extra button that edits something fails
  // the test.
  const buttonsOfTab = { content: ["关闭", "Markdown 阅读"], style: ["关闭"], stage: ["关闭"] };
  for (const [tab, buttons] of Object.entries(buttonsOfTab)) {
    await press(page, `jor-inspector-tab-${tab}`);
    await expect(inspector.getByRole("button")).toHaveText(buttons);
    // The selector counts fields that accept typing. A field shown as read-only may stay.
    await expect(inspector.locator(":is(input, textarea):read-write")).toHaveCount(0);
  }
  await press(page, "jor-sheet-cancel");

  await chooseFromDocumentMenu(page, "jor-doc-sheets");
  // The structure choices remain visible but disabled, while the controls for creating and
  // renaming sheets are absent altogether.
  await expect(page.getByTestId("jor-structure-option-tree")).toBeDisabled();
  await expect(page.getByTestId(/^jor-(create-sheet|sheet-start-rename)/)).toHaveCount(0);
});

test("picked topics move together, and one undo brings them back", async ({ page }) => {
  await pressTopic(page, "目标");
  await chooseFromTopicMenu(page, "jor-menu-multi-select");
  await pressTopic(page, "风险");
  await press(page, "jor-batch-move");
  await page
    .getByTestId(/^jor-move-target-/)
    .getByText("分工")
    .click();
  await expect(page.getByTestId("jor-batch-dock")).toHaveCount(0);
  const sides = () => Promise.all(["目标", "风险"].map((title) => sideOf(page, title, "分工")));
  await expect.poll(sides).toEqual(["right", "right"]);
  await press(page, "jor-undo");
  // A single undo has to restore both topics. They are back in a column that overlaps 分工, one on
  // either side of it, where sideOf had said "right" for both.
  await expect.poll(sides).toEqual(["above", "below"]);
});
