/*
 * Tests the web versions of the file bridge and the inbound links in a real browser. Before each
 * test both modules are bundled in memory and added to an empty page, where they appear as the
 * global platform. The tests then call them through page.evaluate and supply the file chooser, the
 * download or the drop from outside.
 */
import { readFile } from "node:fs/promises";
import { expect, type Page, test } from "@playwright/test";
import { build } from "esbuild";
import type { FileBridge } from "../../platform/fileBridgeContract";
import type * as InboundLinks from "../../platform/inboundLinks";

/**
 * This describes a global of the browser page, so it can be used only inside callbacks given to
 * evaluate.
 */
declare const platform: { VelmoraFileBridge: Required<FileBridge> } & typeof InboundLinks;

test.beforeEach(async ({ page }) => {
  const { outputFiles } = await build({
    stdin: {
      contents: 'export * from "./fileBridge.web"; export * from "./inboundLinks.web";',
      resolveDir: "platform",
    },
    bundle: true,
    write: false,
    globalName: "platform",
    define: { "process.env": "{}" },
  });
  await page.route("**/blank", (route) => route.fulfill({ contentType: "text/html", body: "<p>" }));
  // The page is opened with the share link already in its address, and the script is added
  // afterwards, because a navigation would discard it.
  await page.goto("/blank#share=0123456789abcdef");
  await page.addScriptTag({ content: outputFiles[0]?.text });
});

function willChoose(page: Page, name: string, buffer: Buffer) {
  // The listener must be in place before the pick starts, so callers run this first. It answers
  // one chooser only, and it declares image/png even when the bytes are no image.
  page.once("filechooser", (chooser) => chooser.setFiles({ name, mimeType: "image/png", buffer }));
}

test("a picked file arrives whole, a photo is reduced, and a false photo is an error", async ({
  page,
}) => {
  const png = await page.screenshot();
  willChoose(page, "白板.png", png);
  expect(await page.evaluate(() => platform.VelmoraFileBridge.pickDocument())).toEqual({
    status: "picked",
    fileName: "白板.png",
    bytesBase64: png.toString("base64"),
  });

  const pickImages = () => page.evaluate(() => platform.VelmoraFileBridge.pickImages(5, 422));
  willChoose(page, "白板.png", png);
  // The picture comes back as a JPEG with a matching extension, and the 422 passed in is its
  // height, the longer side.
  expect(await pickImages()).toMatchObject({
    items: [{ name: "白板.jpg", mimeType: "image/jpeg", width: 195, height: 422 }],
  });
  willChoose(page, "假.png", Buffer.from("no image"));
  expect(await pickImages()).toEqual({ status: "error" });
});

test("a shared file is downloaded under a harmless name", async ({ page }) => {
  const file = { fileName: "../plan.md", mimeType: "text/markdown", text: "# 计划" };
  // The wait for the download is set up before the share starts, so a quick download cannot be
  // missed.
  const [download] = await Promise.all([
    page.waitForEvent("download"),
    page.evaluate((outgoing) => platform.VelmoraFileBridge.shareFile(outgoing), file),
  ]);
  expect(download.suggestedFilename()).toBe("plan.md");
  expect(await readFile(await download.path(), "utf8")).toBe(file.text);
});

test("a launch link and a dropped file are each handed over once", async ({ page }) => {
  expect(await page.evaluate(() => platform.readLaunchLink())).toContain("#share=");
  // The first read uses the link up, so a second one cannot open the same share again.
  expect(await page.evaluate(() => platform.readLaunchLink())).toBeNull();

  const handed = await page.evaluate(async () => {
    const { consumePendingInboundUrl, readInboundFile } = platform.VelmoraFileBridge;
    await new Promise<void>((onPending) => {
      // The subscription has to exist before the drop is dispatched, and its onPending call is
      // what lets the test go on to collect the file.
      platform.subscribeToInboundLinks({ onLink() {}, onPending });
      const dataTransfer = new DataTransfer();
      dataTransfer.items.add(new File(["# a"], "计划.md"));
      dispatchEvent(new DragEvent("drop", { dataTransfer }));
    });
    const file = await readInboundFile((await consumePendingInboundUrl()) ?? "");
    return [file, await consumePendingInboundUrl()];
  });
  expect(handed).toEqual([{ status: "picked", fileName: "计划.md", bytesBase64: "IyBh" }, null]);
});
