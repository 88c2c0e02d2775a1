/*
 * Builds one small talk through the engine and checks every export made from it: two kinds of
 * slide deck, PDFs and offline players. A shared helper prepares the talk and returns a writer
 * that yields bytes whichever form the engine answered in. Expected counts follow from the talk's
 * shape: its first scene has two steps and its second has one. The files are inspected directly,
 * and the players are also opened and stepped through without a network.
 */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { dirname } from "node:path";
import { pathToFileURL } from "node:url";
import { expect, type Page, test } from "@playwright/test";
import {
  decodeUtf8,
  type EngineAction,
  type EnginePayload,
  type StageCommand,
  type StageExportFormat,
  sha256Hex,
} from "@velmora/format";
import { unzipSync } from "fflate";
import { openEnginePage } from "../support/enginePage";
import { ONE_PIXEL_PNG } from "../support/foreignFiles";

/**
 * Text that tests escaping in every format: a closing script tag, an image element with a handler,
 * a control character that XML 1.0 forbids, and an emoji outside the basic plane.
 */
const HOSTILE = "</script><img src=x onerror=alert(1)>\u0007 🌊";
const SVG = Buffer.from('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1 1"/>');

/** Two scenes of three steps in all, with notes, a formula, a PNG and an SVG picture. */
async function openTalk(page: Page) {
  const engine = await openEnginePage(page);
  async function ask<Action extends EngineAction>(action: Action, payload: EnginePayload<Action>) {
    const { extras, message } = await engine.request(action, payload);
    // Turns an answer without extras into a failure that carries the engine's own message, so
    // callers need no check.
    if (!extras) throw new Error(message);
    return extras;
  }
  const apply = async (command: StageCommand) =>
    (await ask("applyStageCommand", { command })).stagePayload;

  // The order is required: the stage is built from the new map, and the outline then replaces its
  // content.
  await engine.request("create", {});
  await ask("buildStage", {});
  const outlineText = "# 开场 $x^2$\n- **质能** $E=mc^2$\n- 第二点\n# 图片";
  const { scenes } = (await ask("importStageOutline", { outlineText, mode: "replace" }))
    .stagePayload;
  const [first = "", sceneId = ""] = scenes.map(({ id }) => id);
  const heading = { sceneId: first, blockId: scenes[0]?.blocks[0]?.id ?? "" };
  // These values are looked for later: the colour as E69F87, or rgb(230, 159, 135), and the
  // alignment as "r" in a deck and "end" in a player.
  await apply({
    type: "block.setStyle",
    ...heading,
    align: "end",
    level: "body",
    color: "token:apricot",
  });
  await apply({ type: "scene.setNotes", sceneId: first, notes: "只给讲者" });
  await apply({ type: "scene.addIndependent", sceneId, role: "quote", text: HOSTILE });

  const assetsMap: EnginePayload<"exportStageFile">["assetsMap"] = {};
  for (const [text, bytes, mimeType] of [
    ["位图", ONE_PIXEL_PNG, "image/png"],
    ["矢量图", SVG, "image/svg+xml"],
  ] as const) {
    // The id is the hash of the content. The block and the assets map must use the same one, or
    // the export could not find the picture.
    const assetId = `sha256:${sha256Hex(bytes)}`;
    assetsMap[assetId] = { bytesBase64: bytes.toString("base64"), mimeType };
    const { scenes } = await apply({ type: "scene.addIndependent", sceneId, role: "image", text });
    // The new block is the last one of the second scene, the scene it was just added to.
    const blockId = scenes[1]?.blocks.at(-1)?.id ?? "";
    await apply({
      type: "block.setAsset",
      sceneId,
      blockId,
      assetId,
      name: text,
      mimeType,
      cached: true,
    });
  }

  async function write(
    format: StageExportFormat,
    options: { audienceBuild?: boolean; fontGzBase64?: string } = {},
  ) {
    const { exportPayload } = await ask("exportStageFile", { format, assetsMap, ...options });
    const { text, bytesBase64 = "" } = exportPayload;
    // Text formats come as a string and binary ones as base64; either way the caller gets a
    // buffer.
    return {
      ...exportPayload,
      bytes: text ? Buffer.from(text) : Buffer.from(bytesBase64, "base64"),
    };
  }
  return { engine, ask, write };
}

test("both decks are well-formed, and notes go in only when asked for", async ({ page }) => {
  const { engine, ask, write } = await openTalk(page);
  // The appearance deck has a slide for each step (3), the editable one for each scene (2). Sizes
  // are in hundredths of a point, so 2250 is 22.5 pt.
  for (const [format, audienceBuild, slideCount, headingSize] of [
    ["pptx-appearance", undefined, 3, 2250],
    ["pptx-editable", false, 2, 2880],
  ] as const) {
    const { bytes, bytesBase64 = "", omissions } = await write(format, { audienceBuild });
    const parts = Object.entries(unzipSync(bytes));
    const xml = parts
      .filter(([name]) => /\.(xml|rels)$/.test(name))
      .map(([, part]) => decodeUtf8(part));
    // The browser's parser does not throw on bad XML but returns a document with a parsererror
    // element, so those texts are filtered out and none may remain.
    const malformed = await page.evaluate(
      `${JSON.stringify(xml)}.filter((text) => new DOMParser().parseFromString(text, "text/xml").querySelector("parsererror"))`,
    );
    expect(malformed).toEqual([]);
    // Paragraph properties must come before the first run; after one, the XML is well-formed but
    // not valid for a slide.
    expect(xml.join("")).not.toContain("</a:r><a:pPr");
    // The inner lookaheads refuse to cross another text element, so size and colour must belong to
    // the heading's own run.
    expect(xml.join("")).toMatch(
      new RegExp(`sz="${headingSize}"(?:(?!<a:t>).)*E69F87(?:(?!<a:t>).)*<a:t>开场`, "s"),
    );
    const formulaPictures = xml.join("").match(/descr="(?:x²|E = mc²)"/g) ?? [];
    // The first scene's two formulas appear on both of its step slides: 2 × 2 = 4. The editable
    // deck has no formula pictures.
    expect(formulaPictures).toHaveLength(format === "pptx-appearance" ? 4 : 0);
    // Notes appear only where audienceBuild is explicitly false; leaving it undefined keeps them
    // out.
    expect(xml.join("").includes("只给讲者")).toBe(audienceBuild === false);
    expect(parts.filter(([name]) => /slides\/slide\d+\.xml$/.test(name))).toHaveLength(slideCount);
    expect(omissions?.join()).toContain("矢量图");
    if (format !== "pptx-editable") continue;
    expect(xml.join("")).toMatch(/algn="r"(?:(?!<a:t>).)*<a:t>开场/s);

    const { stagePayload, importedAssets } = await ask("importStagePptx", {
      bytesBase64,
      mode: "replace",
    });
    // Arrays must match in length too, so this also fixes two scenes and three blocks in the
    // first.
    expect(stagePayload.scenes).toMatchObject([
      {
        title: "开场 x²",
        speakerNotes: "只给讲者",
        blocks: [{}, { text: "质能 E = mc²" }, { text: "第二点" }],
      },
      { title: "图片" },
    ]);
    expect(stagePayload.scenes[1]?.blocks[1]?.text).toContain("🌊");
    // Only the PNG returns, as the SVG was listed among the omissions.
    expect(importedAssets).toHaveLength(1);
  }
  expect(engine.disturbances).toEqual([]);
});

test("a PDF has a page for each scene, or for each step", async ({ page }) => {
  const { write } = await openTalk(page);
  // The font comes from a generated file, which has to exist before this test runs.
  const fontGzBase64 = JSON.parse(
    readFileSync("generated/export-font.json", "utf8"),
  ).EXPORT_CJK_FONT_GZ_BASE64;
  for (const [format, pageCount] of [
    ["pdf-final", 2],
    ["pdf-steps", 3],
  ] as const) {
    // Latin-1 maps each byte to one character, so binary content can be searched as text.
    const source = (await write(format, { fontGzBase64 })).bytes.toString("latin1");
    // The word boundary keeps the page tree's "/Type /Pages" from being counted as a page.
    expect(source.match(/\/Type \/Page\b/g)).toHaveLength(pageCount);
    expect(source).toContain("/Subtype /Image");
  }
});

for (const format of ["html", "offline-zip"] as const) {
  test(`the ${format} player steps through the talk offline`, async ({ page, context }, info) => {
    const { bytes } = await (await openTalk(page)).write(format);
    const files = format === "html" ? { "index.html": bytes } : unzipSync(bytes);
    for (const [name, content] of Object.entries(files)) {
      // Names within the archive may contain folders, which must exist before writing.
      mkdirSync(dirname(info.outputPath(name)), { recursive: true });
      writeFileSync(info.outputPath(name), content);
    }
    // Cut off before the player opens, so anything it tried to fetch from the network would be
    // missing.
    await context.setOffline(true);
    const player = await context.newPage();
    await player.goto(pathToFileURL(info.outputPath("index.html")).href);

    expect(await player.content()).not.toContain("只给讲者");
    await expect(player.getByRole("heading")).toHaveCSS("color", "rgb(230, 159, 135)");
    await expect(player.getByRole("heading")).toHaveCSS("text-align", "end");
    await expect(player.getByRole("heading").getByRole("math", { name: "x²" })).toBeVisible();
    await expect(player.getByRole("math", { name: "E = mc²" })).toBeVisible();
    await expect(player.getByText("第二点")).toBeHidden();
    await player.keyboard.press("ArrowRight");
    await expect(player.getByText("第二点")).toBeVisible();
    await player.getByRole("button", { name: "下一步" }).click();
    // The markup must appear as plain text, without the control character.
    await expect(player.getByText(HOSTILE.replace("\u0007", ""))).toBeVisible();
    // Exactly the two pictures: had the markup in the quote become an element, there would be a
    // third image.
    await expect(player.getByRole("img")).toHaveCount(2);
    // A picture that failed to load would have a natural width of 0.
    await expect(player.getByAltText("位图")).toHaveJSProperty("naturalWidth", 1);
  });
}
