/*
 * Runs the complete app through longer stretches of work: building maps from the on-screen bar and
 * from hardware keys, linking and grouping topics, and losing or leaving a page in the middle of
 * an edit. Tests press and type as a user would, and several then reload or open the app anew, so
 * what they check at the end has come from storage. Steps are separated by waits for focus, for an
 * enabled back button or for stored text, because the next key or reload would otherwise overtake
 * the work before it.
 */
import { expect, type Page, test } from "@playwright/test";
import {
  chooseFromDocumentMenu,
  chooseFromTopicMenu,
  createMap,
  leaveMap,
  openApp,
  openMap,
  PHONE,
  press,
  pressTopic,
  stored,
  TABLET,
  topic,
  typeTitle,
} from "../support/app";

const input = (page: Page) => page.getByTestId("jor-node-input");
/**
 * The enabled back button serves as the sign that the previous step is finished.
 */
const atRest = (page: Page) => expect(page.getByTestId("jor-back")).toBeEnabled();

async function expectOutline(page: Page, titles: string[]) {
  const rows = page.getByTestId("jor-outline").getByTestId(/^jor-node-/);
  // A row may show more after its title, so just the beginning is compared, while the list fixes
  // number and order. Titles go into the pattern unescaped and must not contain characters special
  // to regular expressions.
  await expect(rows).toHaveText(titles.map((title) => new RegExp(`^${title}`)));
}

/**
 * After a reload the map has to be opened again. Without a title, openMap chooses by its own
 * default.
 */
async function reopen(page: Page, title?: string) {
  await page.reload();
  await openMap(page, title);
}

test("a map is built from the keyboard bar, renamed, and there after a reload", async ({
  page,
}) => {
  await openApp(page);
  await createMap(page);
  await press(page, "jor-add-child");
  // The second entry is the button that finishes this title and, except for the last, opens the
  // field for the next. So 订票 is created below 出发前, and 打包 beside 订票.
  for (const [title, next] of [
    ["出发前", "jor-keyboard-add-child"],
    ["订票", "jor-keyboard-add-sibling"],
    ["打包", "jor-node-done"],
  ] as const) {
    // Inserted text goes to whatever has the focus, so typing before the field has it would lose
    // the title.
    await expect(input(page)).toBeFocused();
    await page.keyboard.insertText(title);
    await press(page, next);
    await atRest(page);
  }
  await chooseFromDocumentMenu(page, "jor-rename");
  await page.getByTestId("jor-document-title-input").fill("旅行");
  await press(page, "jor-sheet-done");
  await expect(page.getByTestId("jor-editor-sheet")).toHaveCount(0);

  await reopen(page, "旅行");
  await press(page, "jor-view-outline");
  await expectOutline(page, ["", "出发前", "订票", "打包"]);
});

// With no delay, keys arrive while the app is still handling earlier ones; 40 milliseconds apart,
// they also fall between its updates.
for (const [pace, delay] of Object.entries({ "all at once": 0, "at a typist's pace": 40 })) {
  test(`hardware keys pressed ${pace} build a map without losing one`, async ({ page }) => {
    await page.setViewportSize(TABLET);
    await openApp(page);
    await createMap(page);
    // Tab adds a child and Enter a sibling, while Space edits the selected topic and replaces its
    // text, so "its sibling" ends as "renamed". Escape closes the field and keeps what was typed.
    for (const [shortcut, title] of [
      ["Tab", "first branch"],
      ["Tab", "a leaf"],
      ["Enter", "its sibling"],
      ["Space", "renamed"],
      ["Enter", "a mistake"],
    ] as const) {
      await page.keyboard.press(shortcut, { delay });
      await page.keyboard.type(title, { delay });
      await page.keyboard.press("Escape", { delay });
    }
    // The mistake is deleted, brought back and deleted again, and then the view changes to the
    // outline. A lost key would show in the rows compared at the end.
    for (const name of ["Delete", "Control+z", "Control+Shift+z", "Control+e"]) {
      await page.keyboard.press(name, { delay });
    }
    await expect(page.getByTestId("jor-outline")).toBeVisible();
    await pressTopic(page, "a leaf");
    await page.keyboard.press("Control+d");
    // The copy stands directly after its original, before the next sibling.
    await expectOutline(page, ["", "first branch", "a leaf", "a leaf", "renamed"]);
  });
}

for (const [name, viewport] of Object.entries({ phone: PHONE, tablet: TABLET })) {
  test(`relations, groups, batches, find and focus on a ${name}`, async ({ page }) => {
    await page.setViewportSize(viewport);
    await openApp(page);
    await openMap(page);
    // Waits until the sheet is gone, since it could still take the next press on the map.
    const closeGroupSheet = async () => {
      await press(page, "jor-group-detail-modal-close");
      await expect(page.getByTestId("jor-group-detail-modal")).toHaveCount(0);
    };

    await pressTopic(page, "目标");
    await chooseFromTopicMenu(page, "jor-node-connect-canvas");
    await pressTopic(page, "风险");
    // No topic is pressed in between, so the summary goes to whichever topic is selected once the
    // relation is drawn.
    await chooseFromTopicMenu(page, "jor-menu-add-summary");
    await closeGroupSheet();
    await pressTopic(page, "计划");
    await chooseFromTopicMenu(page, "jor-menu-multi-select");
    await pressTopic(page, "分工");
    await expect(page.getByTestId("jor-batch-dock")).toContainText("已选 2 个节点");
    await press(page, "jor-batch-boundary");
    await closeGroupSheet();

    await chooseFromDocumentMenu(page, "jor-doc-find");
    await page.keyboard.insertText("负责");
    await expect(page.getByTestId("jor-doc-find-count")).toHaveText("1/1");
    // Going back closes the search but keeps its hit selected, so the focus command that follows
    // applies to 负责人.
    await page.goBack();
    await chooseFromTopicMenu(page, "jor-focus-branch");
    await expect(topic(page, "目标")).toHaveCount(0);
    await expect(topic(page, "负责人")).toBeInViewport();
    await press(page, "jor-exit-focus");
    // Focus is ended and the map left before the reload, and the checks below then read what was
    // stored.
    await leaveMap(page);

    await reopen(page);
    await expect(page.getByTestId(/^jor-boundary-hit-/)).toHaveCount(1);
    await expect(page.getByTestId(/^jor-summary-box-/)).toHaveCount(1);
    await press(page, "jor-view-outline");
    await expect(page.getByTestId("jor-outline").getByText(/→.*风险/)).toHaveCount(1);
  });
}

test("text that was never confirmed is offered after the page is gone", async ({ page }) => {
  await openApp(page);
  await openMap(page);
  await pressTopic(page, "目标");
  await press(page, "jor-edit-node");
  await input(page).fill("还没写完");
  // The unconfirmed text must have reached storage before the reload, or there would be nothing to
  // offer.
  await stored(page, "还没写完");

  await reopen(page);
  await expect(page.getByTestId("jor-recovery-banner")).toContainText("还没写完");
  await press(page, "jor-restore-draft");
  await expect(input(page)).toBeFocused();
  // The caret has to stand at the end of the restored draft, so that both parts join into one
  // title.
  await page.keyboard.insertText("的目标");
  await press(page, "jor-node-done");
  await expect(topic(page, "还没写完的目标")).toBeVisible();
});

test("a failed save is shown and retried, and going back saves first", async ({ page }) => {
  // With this query the first save fails, which the banner below shows.
  await openApp(page, "?qaFailNextWrite=1");
  await openMap(page);
  await pressTopic(page, "目标");
  await press(page, "jor-edit-node");
  await input(page).fill("愿景");
  await press(page, "jor-node-done");
  await expect(page.getByTestId("jor-error-banner")).toBeVisible();
  // The failed save must leave the field open with its text, so that nothing has to be typed
  // again.
  await expect(input(page)).toHaveValue("愿景");
  await press(page, "jor-save-retry");
  await expect(input(page)).toHaveCount(0);

  await press(page, "jor-add-child");
  await typeTitle(page, "五年后");
  await press(page, "jor-add-child");
  // This title is not confirmed. Leaving the map has to save it first, and the fresh start below
  // looks for it.
  await input(page).fill("离开前");
  await leaveMap(page);

  await openApp(page);
  await openMap(page);
  await press(page, "jor-view-outline");
  for (const title of ["愿景", "五年后", "离开前"]) await expect(topic(page, title)).toBeVisible();
  // The browser's own back button must close the editor too.
  await page.goBack();
  await expect(page.getByTestId("jor-editor")).toHaveCount(0);
});
