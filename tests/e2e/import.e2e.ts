/*
 * Brings files into the app by the picker and by dropping them on the window, and follows them to
 * the open map, the library or an error message. pickFile needs the import sheet that
 * openImportSheet shows, while handOver works wherever the user happens to be. Files are built in
 * memory, some damaged on purpose. The later tests also check that a file arriving at an awkward
 * moment leaves typed text alone.
 */
import { expect, type Page, test } from "@playwright/test";
import {
  chooseForMap,
  chooseFromTopicMenu,
  leaveMap,
  libraryEntry,
  openApp,
  press,
  pressTopic,
  SEED_TITLE,
  topic,
  typeTitle,
} from "../support/app";
import { FREEMIND, ONE_PIXEL_PNG, OPML, XMIND_JSON, zipOf } from "../support/foreignFiles";

async function pickFile(page: Page, name: string, content: Uint8Array | string) {
  // Waiting for the chooser starts before the press that opens it. The MIME type is left empty, so
  // the app has just the name and the content to go by.
  const chooser = page.waitForEvent("filechooser");
  await press(page, "jor-import-pick-file");
  await (await chooser).setFiles({ name, mimeType: "", buffer: Buffer.from(content) });
}

async function openImportSheet(page: Page) {
  await press(page, "jor-start-more", "jor-quick-import");
}

/** Dropping a file on the window is the browser's way of handing one over. */
async function handOver(page: Page, name: string, text: string) {
  // A DataTransfer can be made only inside the browser, so the test keeps a handle to it and
  // passes that handle to the drop event.
  const dataTransfer = await page.evaluateHandle(
    (file) => {
      const transfer = new DataTransfer();
      transfer.items.add(new File([file.text], file.name));
      return transfer;
    },
    { name, text },
  );
  await page.dispatchEvent("body", "drop", { dataTransfer });
}

test("a damaged file is refused; a sound one shows its report, and opens with its image", async ({
  page,
}) => {
  await openApp(page);
  await openImportSheet(page);
  // Cutting the file after 200 characters keeps a plausible start but no valid end. The import
  // sheet stays open after the refusal, so the sound file is picked without opening it again.
  await pickFile(page, "坏.xmind", XMIND_JSON.slice(0, 200));
  await expect(page.getByTestId("jor-import-modal")).toContainText("文件已损坏或不完整");

  await pickFile(page, "计划.xmind", XMIND_JSON);
  await expect(page.getByTestId("jor-import-report-card")).toContainText("8 个节点（2 张图页）");
  await press(page, "jor-import-confirm-open");
  await expect(topic(page, "设计").locator("img")).toHaveAttribute("src", /^data:image\/png/);
});

test("a map of pictures is fitted once they have loaded", async ({ page }) => {
  const image = { src: "xap:resources/dot" };
  const attached = Array.from({ length: 10 }, (_, index) => ({ title: `图 ${index}`, image }));
  const structureClass = "org.xmind.ui.logic.right";
  const content = [{ rootTopic: { title: "相册", structureClass, children: { attached } } }];
  await openApp(page);
  await openImportSheet(page);
  // The entry name "resources/dot" must match the part after "xap:" in the topics, or the pictures
  // would not be found.
  const files = { "content.json": JSON.stringify(content), "resources/dot": ONE_PIXEL_PNG };
  await pickFile(page, "相册.xmind", zipOf(files));
  // The last picture has to be there before positions are checked, because the pictures change the
  // size of the topics and with it the fit.
  await expect(topic(page, "图 9").locator("img")).toBeAttached();
  for (const { title } of attached)
    await expect(topic(page, title)).toBeInViewport({ ratio: 0.99 });
});

test("a topic stays in view when its picture moves beside the title", async ({ page }) => {
  const attached = [{ title: "配图", image: { src: "xap:resources/dot" } }];
  const content = [{ rootTopic: { title: "相册", children: { attached } } }];
  await openApp(page);
  await openImportSheet(page);
  const files = { "content.json": JSON.stringify(content), "resources/dot": ONE_PIXEL_PNG };
  await pickFile(page, "相册.xmind", zipOf(files));
  await topic(page, "配图").getByText("配图").click();
  await chooseFromTopicMenu(page, "jor-properties");
  // Both choices change the topic's shape, one by enlarging the picture and one by moving it, so
  // the view has to follow the topic to keep it visible.
  for (const label of ["大图", "图在左侧"]) await page.getByText(label, { exact: true }).click();
  await press(page, "jor-sheet-done");
  await expect(topic(page, "配图")).toBeInViewport({ ratio: 0.99 });
});

test("an imported title is edited without escapes, and stays as it was written", async ({
  page,
}) => {
  await openApp(page);
  await openImportSheet(page);
  // The tab makes __init__ a child of 代码. Its underscores would mean bold in Markdown, so the
  // title has to be stored as literal text yet shown without escape signs in both the input and
  // the properties field.
  await pickFile(page, "代码.txt", "代码\n\t__init__");
  await pressTopic(page, "__init__");
  await page.keyboard.press("F2");
  await expect(page.getByTestId("jor-node-input")).toHaveValue("__init__");
  await typeTitle(page, "__new__");
  await chooseFromTopicMenu(page, "jor-properties");
  await expect(page.getByTestId("jor-note-node-title")).toHaveValue("__new__");
  await page.getByTestId("jor-note-node-title").fill("def __new__");
  await press(page, "jor-sheet-done");
  await expect(topic(page, "def __new__")).toBeVisible();
});

test("a dismissed report leaves the map in the library", async ({ page }) => {
  await openApp(page);
  await openImportSheet(page);
  await pickFile(page, "计划.xmind", XMIND_JSON);
  await expect(page.getByTestId("jor-import-report-card")).toBeVisible();
  // Going back closes the report without confirming. The import has already been made by then, so
  // the map must be found in the library.
  await page.goBack();
  await expect(libraryEntry(page, "发布")).toBeVisible();
});

test("a handed file opens as a map, is restored as a backup, or is explained", async ({ page }) => {
  await openApp(page);
  await expect(libraryEntry(page, SEED_TITLE)).toBeVisible();
  await handOver(page, "订阅.opml", OPML);
  await expect(topic(page, "博客")).toBeVisible();
  await leaveMap(page);

  // Messages appear in two places: this notice while the library is showing, and the error banner
  // while a map is open. The same unreadable file is handed over in both situations.
  const notice = page.getByTestId("jor-library-notice");
  await handOver(page, "研发.mm", FREEMIND);
  const banner = page.getByTestId("jor-error-banner");
  await expect(banner).toContainText("“研发.mm”已导入，部分细节有调整：");
  await press(page, "jor-notice-dismiss");
  await handOver(page, "图.xmind", "Not found");
  await expect(banner).toContainText("无法识别这个文件");
  await leaveMap(page);

  await handOver(page, "图.xmind", "Not found");
  await expect(notice).toContainText("无法识别这个文件");
  // The name ends in .txt and the text starts with a byte order mark, so the backup has to be
  // recognised by its content. An empty record list is valid and is reported as 0 maps.
  await handOver(
    page,
    "备份.txt",
    '\ufeff{"schema":"tessun.mobile.device-backup.v1","records":[]}',
  );
  await expect(notice).toContainText("已从备份恢复 0 份本机脑图");
  // An encrypted backup cannot be restored at once, so the app must open the settings and ask for
  // the passphrase.
  await handOver(page, "备份.velmora-backup", '{"format":"velmora-encrypted-backup"}');
  await expect(page.getByTestId("jor-settings-modal")).toContainText("口令");
});

test("a map handed over opens above the library's sheets, which keep what was typed", async ({
  page,
}) => {
  await openApp(page);
  const thought = page.getByTestId("jor-capture-title-input");
  await press(page, "jor-quick-capture");
  await thought.fill("想到一半");
  await handOver(page, "购物.md", "# 购物\n- 牛奶\n");
  await pressTopic(page, "牛奶");
  await leaveMap(page);
  // The capture sheet is opened again here and must still hold the draft. The rename field further
  // down is expected without being reopened, since it waits beneath the map that was handed over.
  await press(page, "jor-quick-capture");
  await expect(thought).toHaveValue("想到一半");
  await press(page, "jor-quick-capture-modal-close");

  const name = page.getByTestId("jor-library-rename-input");
  await chooseForMap(page, SEED_TITLE, "rename");
  await name.fill("改到一半");
  await handOver(page, "旅行.md", "# 旅行\n- 订票\n");
  await pressTopic(page, "订票");
  await leaveMap(page);
  await expect(name).toHaveValue("改到一半");
});
