/*
 * Exports maps from the engine page and examines the resulting files as pictures, markup or raw
 * PDF text. Each test imports its map as text, calls exported for a format, and then looks at the
 * bytes, the reported omissions or the data address. A separate viewer page decodes the pictures,
 * so the engine page does not judge its own output. The font is read from a generated JSON file
 * when the tests load, so that file must exist beforehand.
 */
import { readFileSync } from "node:fs";
import { expect, type Page, test } from "@playwright/test";
import { type EnginePage, openEnginePage } from "../support/enginePage";

const fontGzBase64: string = JSON.parse(
  readFileSync("generated/export-font.json", "utf8"),
).EXPORT_CJK_FONT_GZ_BASE64;

/**
 * SVG is requested without the font, the other formats with it. A reply holds either text or
 * base64, and both end up as bytes, so callers can treat the formats alike. An unexpected message
 * fails here, before anything is decoded.
 */
async function exported(engine: EnginePage, format: "svg" | "png" | "pdf") {
  const reply = await engine.request("exportContent", {
    format,
    scope: "document",
    fontGzBase64: format === "svg" ? undefined : fontGzBase64,
  });
  expect(reply.message).toBeUndefined();
  const { text, bytesBase64 = "", mimeType = "", omissions } = reply.extras?.exportPayload ?? {};
  const bytes = text === undefined ? Buffer.from(bytesBase64, "base64") : Buffer.from(text);
  return { bytes, omissions, address: `data:${mimeType};base64,${bytes.toString("base64")}` };
}

/** Decodes a picture as a browser does, and counts its colours: a blank one has one. */
function inspect(viewer: Page, address: string) {
  return viewer.evaluate(async (source) => {
    const image = Object.assign(new Image(), { src: source });
    await image.decode();
    const { width, height } = image;
    const context = new OffscreenCanvas(width, height).getContext("2d");
    context?.drawImage(image, 0, 0);
    // Viewing the four bytes of each pixel as one 32-bit number lets the set count whole colours
    // rather than separate channel values.
    const pixels = new Uint32Array(context?.getImageData(0, 0, width, height).data.buffer ?? []);
    return { width, height, colours: new Set(pixels).size };
  }, address);
}

test("the page draws a map as SVG, PNG and PDF under its content policy", async ({ context }) => {
  const engine = await openEnginePage(await context.newPage());
  const viewer = await context.newPage();
  // The ampersand, angle brackets, quotes and "]]>" would break the SVG markup if they were not
  // escaped, and the picture would then fail to decode.
  await engine.request("importContent", { text: '# 研发 & <测试>\n- 表情 🌊\n- "引号" ]]>' });

  const svg = await inspect(viewer, (await exported(engine, "svg")).address);
  const png = await inspect(viewer, (await exported(engine, "png")).address);
  expect(Math.min(svg.colours, png.colours)).toBeGreaterThan(100);
  // The PNG has twice the SVG's width in pixels. One digit of precision accepts a ratio between
  // 1.95 and 2.05.
  expect(png.width / svg.width).toBeCloseTo(2, 1);

  const { bytes } = await exported(engine, "pdf");
  // Latin-1 turns each byte into one character, so binary parts of the PDF cannot upset the text
  // searches.
  const pdf = bytes.toString("latin1");
  expect(pdf).toMatch(/^%PDF-[\s\S]*%%EOF\s*$/);
  for (const part of ["/FontFile2", "/ToUnicode", "/Subtype /Image"]) expect(pdf).toContain(part);
  // The whole font would take megabytes.
  expect(bytes.length).toBeLessThan(100_000);
  expect(engine.disturbances).toEqual([]);
});

test("a title keeps its marks, and its formula is drawn in outlines", async ({ context }) => {
  const engine = await openEnginePage(await context.newPage());
  const viewer = await context.newPage();
  const titles = ["解 $\\color{red}\\frac{a}{b}$ 毕", "**粗** ~~删~~ `a  b`", "$\\nosuch$"];
  await engine.request("importContent", { text: `# 笔记\n- ${titles.join("\n- ")}` });

  const { bytes, omissions } = await exported(engine, "svg");
  // Of the three topics only the last, with its unknown command, falls back to source text; the
  // fraction must not be counted.
  expect(omissions).toEqual(["1 个主题中的公式无法排版，以 LaTeX 源码显示。"]);
  await viewer.setContent(bytes.toString());
  const texts = viewer.locator("text");
  // The formula leaves no text element between 解 and 毕, because it is drawn as paths. The order
  // also matters to the nth(3) and nth(5) checks below, which pick the bold and the code text.
  expect(await texts.allTextContents()).toEqual([
    "笔记",
    "解",
    "毕",
    "粗",
    "删",
    "a  b",
    "\\nosuch",
  ]);
  await expect(texts.nth(3)).toHaveCSS("font-weight", "600");
  await expect(texts.nth(5)).toHaveCSS("font-family", /monospace/);

  const edgesOf = (selector: string) =>
    viewer.locator(selector).evaluate((element) => element.getBoundingClientRect().toJSON());
  // The red set in the title's LaTeX is what identifies the formula's group in the drawing.
  const formula = await edgesOf('g:has(> path[fill="#ff0000"])');
  expect(formula.left).toBeGreaterThan((await edgesOf('text:text-is("解")')).right);
  expect(formula.right).toBeLessThan((await edgesOf('text:text-is("毕")')).left);
  const struck = await edgesOf('text:text-is("删")');
  const rule = await edgesOf('text:text-is("删") + path');
  // Top plus bottom is twice the middle, so a difference below 4 puts the two middles less than 2
  // pixels apart. Text from 10 to 30 and a rule from 20 to 22 give 40 and 42, which passes.
  expect(Math.abs(rule.top + rule.bottom - struck.top - struck.bottom)).toBeLessThan(4);

  expect((await exported(engine, "pdf")).bytes.toString("latin1")).not.toContain("/Subtype /Image");
  expect(engine.disturbances).toEqual([]);
});

test("the words of a line from right to left stay in one piece", async ({ context }) => {
  const engine = await openEnginePage(await context.newPage());
  const imagesIn = async (title: string) => {
    await engine.request("importContent", { text: `# ${title}` });
    return (await exported(engine, "pdf")).bytes.toString("latin1").split("/Subtype /Image").length;
  };
  // Splitting gives one piece more than there are images, on both sides alike. Three words must
  // therefore need no more images than one; drawing them word by word would raise the count.
  expect(await imagesIn("שלום עולם 2026")).toBe(await imagesIn("שלום"));
  expect((await exported(engine, "svg")).bytes.toString()).toContain('direction="rtl"');
});

test("a map too large for a canvas or a page is scaled to fit", async ({ context }) => {
  const engine = await openEnginePage(await context.newPage());
  await engine.request("importContent", { text: `# 很长\n${"- 主题\n".repeat(3000)}` });

  const { address, omissions } = await exported(engine, "png");
  const png = await inspect(await context.newPage(), address);
  expect(png.height).toBeLessThanOrEqual(16_384);
  expect(png.colours).toBeGreaterThan(10);
  expect(omissions?.join()).toContain("已整体缩小");

  const pdf = await exported(engine, "pdf");
  // The page's height is pinned at 14400 while its width may vary, so the long map has to shrink
  // to the page instead of being cut off.
  expect(pdf.bytes.toString("latin1")).toMatch(/\/MediaBox \[0 0 [\d.]+ 14400\]/);
  expect(pdf.omissions?.join()).toContain("已整体缩小");
});
