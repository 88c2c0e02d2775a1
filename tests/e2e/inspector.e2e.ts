import { expect, type Page, test } from "@playwright/test";
import {
  chooseFromTopicMenu,
  leaveMap,
  openApp,
  openMap,
  press,
  pressTopic,
  reopenMap,
  TABLET,
  topic,
} from "../support/app";

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });
const speakerNote = (page: Page) => page.getByTestId("jor-stage-private-note-input");

async function inspect(page: Page, title: string, tab = "content") {
  await pressTopic(page, title);
  await chooseFromTopicMenu(page, "jor-properties");
  await press(page, `jor-inspector-tab-${tab}`);
}

test.beforeEach(async ({ page }) => {
  await openApp(page);
  await openMap(page);
});

test("a note written with the toolbar is previewed, ticked and kept", async ({ page }) => {
  await inspect(page, "目标");
  const input = page.getByTestId("jor-note-input");
  await input.pressSequentially("$x^2$");
  await input.press("Home");
  await button(page, "插入 待办").click();
  await page.keyboard.type("solve ");
  await expect(input).toHaveValue("- [ ] solve $x^2$");
  await expect(page.getByTestId("jor-note-live-preview").locator("svg path").first()).toBeVisible();

  await press(page, "jor-note-tab-preview");
  await page.getByTestId("jor-note-preview").getByRole("checkbox").click();
  await press(page, "jor-sheet-done");
  await reopenMap(page);
  await press(page, "jor-node-note-chip-seed-1", "jor-note-tab-edit");
  await expect(input).toHaveValue("- [x] solve $x^2$");
});

test("a note too long to be kept while it is typed says so, and can be saved at once", async ({
  page,
}) => {
  await inspect(page, "目标");
  const notice = page.getByTestId("jor-sheet-notice");
  await page.getByTestId("jor-note-input").fill(`${"长".repeat(100_000)}。`);
  await expect(notice).toContainText("未提交输入无法记录");
  await page.setViewportSize(TABLET);
  await expect(
    page.getByTestId("jor-docked-inspector").getByTestId("jor-sheet-notice"),
  ).toBeVisible();
  await press(page, "jor-save-retry");
  await expect(notice).toHaveCount(0);
});

test("links and images go onto the topic, and a refused link keeps its fields", async ({
  page,
}) => {
  await inspect(page, "目标");
  const address = page.getByTestId("jor-node-link-href");
  await address.fill("example.com/a b");
  await page.getByPlaceholder("链接显示标题（可选）").fill("主页");
  await press(page, "jor-node-link-add");
  await expect(page.getByRole("alert")).toContainText("链接");
  await expect(address).toHaveValue("example.com/a b");
  await address.fill("example.com/a");
  await press(page, "jor-node-link-add");
  await expect(page.getByText("https://example.com/a", { exact: true })).toBeVisible();
  await expect(page.getByRole("alert")).toHaveCount(0);

  page.once("filechooser", (chooser) => chooser.setFiles("assets/icon.png"));
  await press(page, "jor-node-image-attach");
  await button(page, "大图").click();
  await press(page, "jor-image-preview-open");
  await expect(page.getByTestId("jor-image-lightbox")).toBeVisible();
  await page.goBack();
  await expect(page.getByTestId("jor-image-lightbox")).toHaveCount(0);
  await press(page, "jor-sheet-done");

  await reopenMap(page);
  await expect(topic(page, "目标")).toContainText("主页");
  await expect(topic(page, "目标").locator("img")).toHaveCSS("width", "160px");
});

test("what was typed without pressing its own button is kept by leaving, and saved by 完成", async ({
  page,
}) => {
  await inspect(page, "目标");
  await page.getByTestId("jor-node-link-href").fill("example.com/a b");
  await page.goBack();
  await expect(page.getByText("修改尚未保存，请点击完成保存，或取消本次修改。")).toBeVisible();
  await press(page, "jor-sheet-done");
  await expect(page.getByRole("alert").filter({ hasText: "链接" })).toBeVisible();
  await page.getByTestId("jor-node-link-href").fill("example.com/a");
  await press(page, "jor-sheet-done");
  await expect(topic(page, "目标")).toContainText("example.com");

  await inspect(page, "目标", "style");
  await press(page, "jor-node-relation-toggle");
  await page.getByPlaceholder("搜索全图目标节点…").fill("风险");
  await page.getByTestId(/^jor-rel-target-/).click();
  await press(page, "jor-inspector-tab-content", "jor-sheet-done");
  await inspect(page, "目标", "style");
  await button(page, "标签").click();
  await page.getByPlaceholder("关系标签…").fill("牵制");
  await press(page, "jor-sheet-done");
  await expect(page.getByTestId(/^jor-rel-pill-/)).toHaveText("牵制");

  await inspect(page, "计划");
  await page.getByTestId("jor-node-link-href").fill("example.com/b");
  await press(page, "jor-sheet-cancel");
  await expect(page.getByTestId("jor-sheet-cancel")).toHaveCount(0);
  await expect(topic(page, "计划")).not.toContainText("example.com");
});

test.describe("docked beside the map", () => {
  test.use({ viewport: TABLET });

  test("what was typed in a form goes to the topic it was typed for", async ({ page }) => {
    const address = page.getByTestId("jor-node-link-href");
    await inspect(page, "目标");
    await address.fill("example.com/a");
    await pressTopic(page, "计划");
    await expect(topic(page, "目标")).toContainText("example.com");
    await expect(address).toHaveValue("");
    await address.fill("example.com/b");
    await press(page, "jor-node-more", "jor-sheet-cancel");
    await expect(topic(page, "计划")).toContainText("example.com");

    await inspect(page, "目标", "style");
    await press(page, "jor-node-relation-toggle");
    const description = page.getByPlaceholder("关系说明（如：前置依赖）");
    await description.fill("牵制");
    await pressTopic(page, "风险");
    await expect(page.getByTestId("jor-note-node-title")).toHaveValue("风险");
    await expect(description).toHaveCount(0);
    await pressTopic(page, "目标");
    await expect(description).toHaveValue("牵制");
  });

  test("a half-typed link is still there once the tablet has been turned", async ({ page }) => {
    await inspect(page, "目标");
    await page.getByTestId("jor-node-link-href").fill("example.com/a");
    for (const turned of [{ width: 800, height: 1280 }, TABLET]) {
      await page.setViewportSize(turned);
      await expect(page.getByTestId("jor-node-link-href")).toHaveValue("example.com/a");
      await expect(page.getByTestId("jor-recovery-banner")).toHaveCount(0);
    }
  });

  test("style, relations and groups show on the map at once", async ({ page }) => {
    await inspect(page, "目标", "style");
    await button(page, "节点底色浅蓝底").click();
    await expect(topic(page, "目标")).toHaveCSS("background-color", "rgb(234, 242, 250)");
    await press(page, "jor-undo");
    await expect(button(page, "节点底色默认")).toHaveAttribute("aria-pressed", "true");

    await press(page, "jor-node-relation-toggle");
    await page.getByPlaceholder("搜索全图目标节点…").fill("风险");
    await page.getByPlaceholder("关系说明（如：前置依赖）").fill("牵制");
    await page.getByTestId(/^jor-rel-target-/).click();
    await press(page, "jor-rel-confirm-create");
    await expect(page.getByTestId(/^jor-rel-pill-/)).toHaveText("牵制");
    await button(page, "反转关系方向").click();
    await expect(page.getByText("← 风险 · 牵制")).toBeVisible();

    await press(page, "jor-create-summary-btn");
    await expect(page.getByTestId(/^jor-summary-box-/)).toHaveText("概要");
    await press(page, "jor-create-summary-btn");
    await expect(page.getByRole("alert")).toHaveText("该范围已有概要");
  });

  test("a speaker note being typed outlasts other changes, and stays with its topic", async ({
    page,
  }) => {
    await inspect(page, "目标", "stage");
    await speakerNote(page).fill("慢一点讲");
    await press(page, "jor-inspector-tab-style", "jor-create-summary-btn");
    await expect(page.getByTestId(/^jor-summary-box-/)).toHaveCount(1);
    await press(page, "jor-inspector-tab-stage");
    await expect(speakerNote(page)).toHaveValue("慢一点讲");

    await pressTopic(page, "计划");
    await expect(page.getByTestId("jor-note-node-title")).toHaveValue("计划");
    await expect(speakerNote(page)).toHaveValue("");
    await speakerNote(page).fill("先给结论");
    await leaveMap(page);

    await reopenMap(page);
    await inspect(page, "目标", "stage");
    await expect(speakerNote(page)).toHaveValue("慢一点讲");
    await pressTopic(page, "计划");
    await expect(speakerNote(page)).toHaveValue("先给结论");
  });

  test("a speaker note is saved before another sheet is shown", async ({ page }) => {
    await press(page, "jor-header-sheets", "jor-create-sheet-btn");
    await press(page, "jor-sheet-select-sheet-1", "jor-sheets-layout-modal-close");
    await inspect(page, "目标", "stage");
    await speakerNote(page).fill("慢一点讲");
    await page
      .getByTestId(/^jor-sheet-pill-/)
      .last()
      .click();
    await expect(topic(page, "目标")).toHaveCount(0);
    await press(page, "jor-sheet-pill-sheet-1");
    await inspect(page, "目标", "stage");
    await expect(speakerNote(page)).toHaveValue("慢一点讲");
  });

  test("a group's title field follows an undo, and writes nothing back", async ({ page }) => {
    await inspect(page, "目标", "style");
    await press(page, "jor-create-boundary-btn");
    const field = page.getByPlaceholder("外框标题（选填）");
    await field.fill("第一期");
    await field.blur();
    await expect(page.getByTestId(/^jor-boundary-title-/)).toHaveText("第一期");

    await press(page, "jor-undo");
    await expect(field).toHaveValue("");
    await field.focus();
    await field.blur();
    // A write would have emptied the redo history.
    await press(page, "jor-redo");
    await expect(field).toHaveValue("第一期");
  });
});
