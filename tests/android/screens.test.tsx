// Every screen and sheet, opened once through the real root with the real engine.
import { expect, test } from "@jest/globals";
import { screen, waitFor } from "@testing-library/react-native";
import { phone } from "./support/phone";
import {
  fileOnPhone,
  fill,
  find,
  layOutMap,
  ofSeed,
  openSeed,
  PHONE,
  PNG,
  press,
  startApp,
  TABLET,
  visit,
  willChoosePhoto,
} from "./support/user";

/**
 * The entries are joined by blank lines, so each begins a block of its own. The picture is inline
 * data and needs no network.
 */
const NOTE = [
  "# 标题\n**粗** `码` $\\frac{a}{中}$ [链接](https://example.com)",
  "- [ ] 待办\n> 引用",
  "| a | b |\n|---|---|\n| 1 | 2 |",
  "$$\n\\color{red}\\left\\{\\begin{array}{c|c}\\sqrt{x}&\\overbrace{y+z}\\\\\\hline 1&\\boxed{2}\\end{array}\\right.\n$$",
  `![图](data:image/png;base64,${PNG})`,
].join("\n\n");

/**
 * For example, each("cloud-tab-", "register reset") gives cloud-tab-register and cloud-tab-reset.
 */
const each = (prefix: string, names: string) => names.split(" ").map((name) => prefix + name);

/**
 * The map gets its size last, because it draws no topic before that and the caller goes on to
 * press things on it.
 */
async function openExample() {
  await press("library-settings-btn", "settings-tab-about", "settings-open-example");
  await layOutMap();
}

// Each visit ends with the back button and waits until the sheet is gone, so the next press meets
// the screen beneath. A sheet that back does not close fails at its own step.
test("the library's sheets", async () => {
  await startApp();
  await press("start-more", "quick-methods");
  await visit("methods-modal", "methods-tab-personal");
  await press("start-more", "quick-stage-join");
  await visit("stage-join-modal");
  await press("quick-capture");
  await visit("quick-capture-modal");
  await press("collection-manage");
  await fill({ "collections-new-input": "工作" });
  await visit("collections-manage-modal", "collections-create-btn", /collection-rename-start/);
  await press("library-settings-btn");
  await visit("settings-modal", ...each("settings-tab-", "account storage about"));
  await press("library-account-btn");
  await visit("cloud-account-modal", ...each("cloud-tab-", "register reset server"));

  await fill({ "library-search": "风险" });
  // Waits for a hit, so that the search has really run before it is cleared.
  await find(/search-hit/);
  await press("library-clear-search", ofSeed("library-more"), "library-sheet-rename");
  await visit("library-rename-input");
  await press(ofSeed("library-more"), "library-sheet-collection");
  await visit("collection-picker-sheet");
  await press(ofSeed("library-more"), "library-sheet-delete", "filter-trash");
  await press(/trash-restore/);
  await press("start-more", "quick-import", ...each("import-tab-", "text url share file"));
  // The file and its entry must be there before the button is pressed, since the picker fake takes
  // what is queued at that moment and reports a cancel when there is nothing.
  const uri = await fileOnPhone("picked", "# 来自文件\n- 甲");
  phone.documents.push({ uri, name: "计划.md" });
  await press("import-pick-file");
  // This is the heading inside the file, not the name it was picked under, so it shows that the
  // content was read.
  await screen.findAllByText("来自文件");
});

test("the editor's menus and dialogs", async () => {
  await startApp();
  await openSeed();
  // Each key is a row of the menu behind "more", and each value is what must then appear. The
  // value of rename is a text field, and back has to close that too.
  for (const [row, sheet] of Object.entries({
    "doc-sheets": "sheets-layout-modal",
    "doc-theme": "theme-picker-modal",
    "doc-harvest": "harvest-method-modal",
    "doc-cloud": "cloud-account-modal",
    rename: "document-title-input",
  })) {
    await press("more", row);
    await visit(sheet);
  }
  await press("add-child");
  await fill({ "node-input": "新主题" });
  // node-done ends the editing of the new topic before its menu is opened.
  await press("node-done", "node-more", "node-move-parent");
  await visit("move-node-modal");
  await press("node-more", "node-paste-outline");
  await visit("outline-paste-modal");
  // These two start a mode with a bar rather than a modal, and back must end the mode in the same
  // way.
  for (const [row, bar] of Object.entries({
    "menu-multi-select": "batch-dock",
    "node-connect-canvas": "connect-banner",
  })) {
    await press("node-more", row);
    await visit(bar);
  }
  await press("more", "doc-export", "export-mode-export", "export-format-opml");
  await press("export-share-system");
  // Sharing goes on after the press has returned, so the list is polled. The fake records only
  // addresses that java.net.URI would take, so an entry also shows that the file name was encoded.
  await waitFor(() => expect(phone.sharedOut).toHaveLength(1));
  await visit("export-share-modal", "export-mode-share");
});

test.each([
  ["phone", PHONE],
  ["tablet", TABLET],
])("the inspector on a %s", async (_, size) => {
  await startApp(size);
  await openSeed();
  await press("add-child", "node-done", "node-more", "properties");
  await fill({ "note-input": NOTE });
  await press("note-tab-preview");
  // Queued before the attach button is pressed, for the same reason as the document above.
  await willChoosePhoto();
  await press("node-image-attach", "image-preview-open");
  await visit("image-lightbox");
  await press("inspector-tab-stage", "inspector-tab-style", "node-relation-toggle");
  // A pattern takes the first match that is enabled, so the test does not depend on which topic is
  // offered as the target.
  await press(/rel-target/, "rel-confirm-create", "create-boundary-btn", /inspector-group-detail/);
  await visit("group-detail-modal");
});

test.each([
  ["phone", PHONE],
  ["tablet", TABLET],
])("the example and its stage on a %s", async (_, size) => {
  await startApp(size);
  await openExample();
  await press(/rel-pill/);
  await visit("relation-detail-modal");
  await press("view-outline", "more", "doc-stage", "stage-next", "stage-toggle-notes");
  await press("stage-outline-toggle");
  await visit("stage-outline-drawer");
  await press("stage-overview-toggle");
  await visit("stage-overview-sheet");
  await press("stage-mode-studio", "stage-studio-tab-routes");
  await press("stage-studio-tab-canvas", "stage-insert-from-map-btn");
  await visit("stage-source-picker-sheet");
  await press("stage-studio-tab-publish");
  // No control inside these sheets is pressed, so the recreation is asked for but not confirmed.
  for (const [button, sheet] of Object.entries({
    "open-import-btn": "import-sheet",
    "open-export-btn": "export-sheet",
    "recreate-btn": "confirm-sheet",
  })) {
    await press(`stage-${button}`);
    await visit(`stage-${sheet}`);
  }
  // Comes last because this back press closes the stage itself. That the stage is still found here
  // shows that the earlier ones closed only the sheet on top.
  await visit("stage-modal");
});
