/*
 * Edits the example talk in the studio at tablet size and checks that the result is shown, kept
 * and exported. Most of the tests enter through enterStudio, which leaves one known block
 * selected, and then press controls by name. The long edit test compares snapshots from look
 * before and after each edit, so undo, redo and a reload are judged by what is on screen and not
 * by stored data. Other tests follow text back to the map, bring in outlines, pictures and decks,
 * and open a read-only talk.
 */
import { expect, type Page, test } from "@playwright/test";
import { STAGE_FILE_FORMATS } from "@velmora/format";
import {
  chooseFromTopicMenu,
  libraryEntry,
  openApp,
  openMap,
  PHONE,
  pressTopic,
  SEED_TITLE,
  shareSeedReadOnly,
  TABLET,
  topic,
} from "../support/app";
import { DECK } from "../support/foreignDeck";
import {
  EXAMPLE_TITLE,
  onStage,
  openStage,
  presentExample,
  pressOnStage,
  sceneBlocks,
} from "../support/stage";

// With reduced motion asked for, positions measured by look are less likely to be caught in the
// middle of an animation.
test.use({ viewport: TABLET, contextOptions: { reducedMotion: "reduce" } });

const POINT = "拖动主题，调整位置";

/** Opens the studio on the example's first branch, with its second point selected. */
async function enterStudio(page: Page, tab: "routes" | "canvas" | "publish") {
  // The scene comes before the tab, and the block is pressed last, so that the selection belongs
  // to the third scene. Scene tabs count from zero.
  await pressOnStage(page, "mode-studio", "studio-scene-tab-2", `studio-tab-${tab}`);
  await sceneBlocks(page).nth(1).click();
}

/**
 * One dialog means that the stage alone is open. A question or sheet still on its way out would
 * make two, and its words would get into the snapshot.
 */
async function atRest(page: Page) {
  await expect(onStage(page, "theme-toggle")).toBeEnabled();
  await expect(page.getByRole("dialog")).toHaveCount(1);
}

/** What the eye gets: the texts, the chosen chips, and the place, size and colour of the scene's words. */
async function look(page: Page) {
  // Without this wait a snapshot could include a closing dialog or controls that are still
  // disabled.
  await atRest(page);
  return onStage(page, "modal").evaluate((screen: HTMLElement) => {
    const all = (selector: string) => [...screen.querySelectorAll<HTMLElement>(selector)];
    // Layout buttons share the test id prefix with the layout itself, so buttons are left out.
    // Each text becomes one string of colour, font size and left edge, and the edge is rounded so
    // that 101.6 and 102.3 compare as equal.
    const words = all('[data-testid^="jor-stage-layout-"]:not(button) [dir]').map((text) => {
      const { color, fontSize } = getComputedStyle(text);
      return [color, fontSize, Math.round(text.getBoundingClientRect().x)].join();
    });
    return {
      text: screen.textContent,
      chosen: all("[aria-selected=true], [aria-pressed=true]").map(
        ({ textContent }) => textContent,
      ),
      words,
    };
  });
}

/** Each entry is the presses of one edit. They build on each other. */
const EDITS = {
  routes: [
    "layout-btn-sequence",
    "layout-btn-free",
    "layout-btn-relation",
    "layout-btn-evidence",
    "layout-btn-contrast",
    "col-ratio-0.35",
    "scene-theme-stage-dark",
    "scene-theme-inherit",
    "transition-gather",
    "auto-steps-all",
    "auto-steps-progressive",
    "scene-copy-linked",
    "scene-copy-independent",
    "scene-move-up",
    "scene-move-down",
    "scene-merge-prev confirm-ok",
    "delete-scene-btn confirm-ok",
    "duplicate-route-btn",
    "delete-route-btn confirm-ok",
    "theme-toggle",
  ],
  canvas: [
    "color-token:apricot",
    "color-reset",
    "align-center",
    "align-end",
    "block-move-down",
    "block-move-up",
    "block-toggle-column",
    "step-later",
    "step-compact",
    "step-reorder-up",
    "step-reorder-down",
    "step-merge-prev",
    "block-emphasize",
    "block-focus",
    "step-later",
    "step-earlier",
    "add-point-btn",
    "block-split-scene",
    "delete-block-btn confirm-ok",
  ],
};

// The const assertion keeps the two names as literal types, which both EDITS[tab] and the
// parameter of enterStudio need.
for (const tab of ["routes", "canvas"] as const) {
  test(`the edits of the ${tab} tab show, undo, redo and are there after a restart`, async ({
    page,
  }) => {
    test.slow();
    await presentExample(page);
    await enterStudio(page, tab);
    // Every round ends on redo, so the next edit starts from the state this one made. Reordering
    // the list or dropping an entry can therefore leave a later button without anything to act on.
    for (const edit of EDITS[tab]) {
      await test.step(edit, async () => {
        const before = await look(page);
        // An entry such as "delete-scene-btn confirm-ok" splits into two presses, the second
        // answering the question that the first one opens.
        await pressOnStage(page, ...edit.split(" "));
        // This waits until the edit shows. A snapshot taken straight after the press could still
        // equal the earlier one, and the redo check would then compare with the wrong state. An
        // edit that changes nothing visible fails here.
        await expect.poll(() => look(page)).not.toEqual(before);
        const after = await look(page);
        await pressOnStage(page, "topbar-undo");
        await expect.poll(() => look(page)).toEqual(before);
        await pressOnStage(page, "topbar-redo");
        await expect.poll(() => look(page)).toEqual(after);
      });
    }

    const edited = await look(page);
    await page.reload();
    await openMap(page, EXAMPLE_TITLE);
    await openStage(page);
    await pressOnStage(page, "mode-studio", "studio-scene-tab-2", `studio-tab-${tab}`);
    // The snapshot holds the chosen chips too, so the selection has to match the one before the
    // reload. The canvas list ends by deleting a block, and there no block is pressed again.
    if (tab === "routes") await sceneBlocks(page).nth(1).click();
    await expect.poll(() => look(page)).toEqual(edited);
  });
}

test("Escape and the back button save what is being typed", async ({ page }) => {
  await presentExample(page);
  await enterStudio(page, "canvas");
  await onStage(page, "block-text-input").fill("还没保存的文字");
  // Nothing is pressed to save the text. Closing the stage has to store it, which the reopened
  // studio shows below.
  await page.keyboard.press("Escape");
  await expect(onStage(page, "modal")).toHaveCount(0);

  await openStage(page);
  await enterStudio(page, "canvas");
  await expect(sceneBlocks(page).nth(1)).toContainText("还没保存的文字");
  await pressOnStage(page, "toggle-notes");
  await onStage(page, "notes-input").fill("先停顿一下");
  // Going back in the browser's history closes the stage and stays in the map, so openStage works
  // right after it.
  await page.goBack();
  await expect(onStage(page, "modal")).toHaveCount(0);

  await openStage(page);
  // Play starts at the first scene, and two presses reach the third, where the note was written.
  await pressOnStage(page, "next", "next", "toggle-notes");
  await expect(onStage(page, "play-notes-box")).toContainText("先停顿一下");
});

test("a block writes back to its topic, and is bound again when that is deleted", async ({
  page,
}) => {
  await presentExample(page);
  await enterStudio(page, "canvas");
  await expect(onStage(page, "block-text-input")).toHaveValue(POINT);
  await onStage(page, "block-text-input").fill("随手拖动");
  // Until this press the new text belongs to the block. Afterwards the topic on the map carries it
  // as well, which is how pressTopic finds it below.
  await pressOnStage(page, "edit-source-node-btn");
  await expect(onStage(page, "notice-banner")).toHaveText("已将修改写回原脑图节点并同步演说");
  await pressOnStage(page, "locate-node");

  await pressTopic(page, "随手拖动");
  await chooseFromTopicMenu(page, "jor-delete-node");
  await expect(topic(page, "随手拖动")).toHaveCount(0);
  await openStage(page);
  await enterStudio(page, "canvas");
  await expect(onStage(page, "source-missing-card")).toBeVisible();
  await page.getByLabel("修复缺失的源节点").click();
  // The capitals are deliberate input: the search has to find "Markdown" whatever the case.
  await onStage(page, "source-search").fill("MARKDOWN");
  await page
    .getByTestId(/^jor-stage-source-node-/)
    .first()
    .click();
  await expect(sceneBlocks(page).nth(1)).toContainText("备注支持 Markdown");
  await expect(onStage(page, "source-missing-card")).toHaveCount(0);
});

test("a pasted outline with a picture is exported, and the map's own talk is rebuilt", async ({
  page,
}) => {
  await presentExample(page);
  await enterStudio(page, "publish");
  await pressOnStage(page, "open-import-btn");
  await onStage(page, "import-text").fill("# 开场破题\n- 行业现状\n\n# 关键数据\n- 提升 40%");
  await pressOnStage(page, "import-replace");
  await expect(onStage(page, "scene-title")).toHaveText("开场破题");

  // The wait is set up before the press, because an event that fires before anyone listens is
  // missed. The promise is awaited only after the press, since awaiting it here would block
  // forever.
  const chooser = page.waitForEvent("filechooser");
  await pressOnStage(page, "studio-tab-canvas", "add-image-btn");
  await (await chooser).setFiles("assets/icon.png");
  await expect(onStage(page, "replace-image-btn")).toBeEnabled();
  // A data URL means that the picture is held in the talk itself and not as a link to a file.
  await expect(sceneBlocks(page).locator("img")).toHaveAttribute("src", /^data:image\/png/);

  const download = page.waitForEvent("download");
  await pressOnStage(page, "studio-tab-publish", "open-export-btn", "export-submit");
  expect((await download).suggestedFilename()).toMatch(/\.html$/);
  await expect(onStage(page, "export-sheet")).toHaveCount(0);

  await pressOnStage(page, "recreate-btn", "confirm-ok");
  await expect(onStage(page, "scene-title")).toHaveText(EXAMPLE_TITLE);
});

test("a deck replaces the talk after a question, and the publish tab takes that back", async ({
  page,
}) => {
  await presentExample(page);
  await enterStudio(page, "publish");
  const chooser = page.waitForEvent("filechooser");
  await pressOnStage(page, "pptx-mode-replace", "import-pptx-btn", "confirm-ok");
  // The upper-case extension and the plain zip type check that the import accepts a deck without
  // the usual spelling or MIME type.
  const file = { name: "年会.PPTX", mimeType: "application/zip", buffer: Buffer.from(DECK) };
  await (await chooser).setFiles(file);
  await expect(onStage(page, "notice-banner")).toHaveText(
    /^已将 PPTX 替换为新演说稿\s1 张隐藏幻灯片/,
  );
  await pressOnStage(page, "studio-tab-routes");
  // An array of one pattern demands exactly one chip, so the old routes must be gone. The new
  // route takes the file's name without its extension.
  await expect(page.getByTestId(/^jor-stage-route-chip-/)).toHaveText([/^年会 /]);
  await pressOnStage(page, "studio-tab-publish", "undo-btn");
  await expect(onStage(page, "scene-title")).toHaveText(EXAMPLE_TITLE);
});

test("a read-only talk cannot be edited, and is exported in every format", async ({ page }) => {
  test.slow();
  await openApp(page);
  await expect(libraryEntry(page, SEED_TITLE)).toBeEnabled();
  await shareSeedReadOnly(page);
  await page.reload();
  await page.getByRole("button", { name: "与我共享", exact: true }).click();
  await openMap(page);
  await openStage(page);
  await pressOnStage(page, "mode-studio");
  await expect(onStage(page, "modal")).toContainText("当前文档为只读状态");
  // Three kinds of edit stand for the rest: the theme, a new scene and the layout.
  for (const name of ["theme-toggle", "add-blank-scene", "layout-btn-free"])
    await expect(onStage(page, name)).toBeDisabled();

  await pressOnStage(page, "studio-tab-publish");
  // A set drops repeats, so its size reaches the number of formats only if every download has a
  // different name.
  const names = new Set<string>();
  for (const format of STAGE_FILE_FORMATS) {
    const download = page.waitForEvent("download");
    await pressOnStage(page, "open-export-btn", `export-format-${format}`, "export-submit");
    names.add((await download).suggestedFilename());
    // The sheet must be gone before the next round presses the button that opens it.
    await expect(onStage(page, "export-sheet")).toHaveCount(0);
  }
  expect(names.size).toBe(STAGE_FILE_FORMATS.length);
});

test("the free canvas grows until its cards stand clear of each other", async ({ page }) => {
  await page.setViewportSize(PHONE);
  await presentExample(page);
  await enterStudio(page, "canvas");
  // Seven characters repeated twenty times give 140, enough to make the card grow on a phone's
  // width.
  await onStage(page, "block-text-input").fill("很长的一句话。".repeat(20));
  await pressOnStage(page, "studio-tab-routes", "layout-btn-free");
  // The title stands first and the long text third, at the canvas's foot.
  const canvas = onStage(page, "layout-free");
  const bottomOf = async (part: typeof canvas) => {
    const box = await part.boundingBox();
    // A part that is not drawn has no box. NaN fails the comparison, so the poll tries again
    // instead of passing by accident.
    return box ? box.y + box.height : Number.NaN;
  };
  await expect(sceneBlocks(page)).toHaveCount(4);
  // The canvas is measured again until it has grown. With its foot at 900 and the card's at 880
  // the difference is 20, which passes.
  await expect
    .poll(async () => (await bottomOf(canvas)) - (await bottomOf(sceneBlocks(page).nth(2))))
    .toBeGreaterThan(0);
});
