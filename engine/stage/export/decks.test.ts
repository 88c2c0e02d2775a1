/*
 * Checks deck exports from end to end: a planned talk gets a further block or notes, the engine
 * exports it, and the returned archive is unzipped and read as XML. Small helpers reduce a slide
 * to its rows, runs and words, so that the tests compare what a reader would see rather than
 * markup.
 */
import { base64ToBytes, decodeUtf8 } from "@velmora/format";
import { unzipSync } from "fflate";
import { expect, test } from "vitest";
import { planStage } from "@/tests/support/stageClient";
import { descendantsOf, elementAt, parseXml, textOf, type XmlElement } from "../../files/xml";

/** The slides of the plan's talk, with a further block in the scene "开发". */
async function slidesWith(text: string, format: "pptx-editable" | "pptx-appearance") {
  const talk = await planStage();
  const sceneId = talk.scene("开发").id;
  await talk.apply({ type: "scene.addIndependent", sceneId, role: "statement", text });
  const { exportPayload } = await talk.engine.ask("exportStageFile", { format, assetsMap: {} });
  // The pattern passes `slides/slide1.xml` but not layouts, masters, notes or relation files.
  // Slides keep the archive's order, on which the test of titles relies.
  return Object.entries(unzipSync(base64ToBytes(exportPayload.bytesBase64 ?? "")))
    .filter(([name]) => /slides\/slide\d+\.xml$/.test(name))
    .map(([, bytes]) => parseXml(decodeUtf8(bytes)));
}

/**
 * Trimming makes a cell that holds only a blank equal to "".
 */
const wordsOf = (element: XmlElement) => descendantsOf(element, "t").map(textOf).join("").trim();
const rowsOf = (slide: XmlElement) =>
  descendantsOf(slide, "tr").map((row) => descendantsOf(row, "tc").map(wordsOf));
const runsOf = (slides: XmlElement[]) => slides.flatMap((slide) => descendantsOf(slide, "r"));

test.each(["pptx-editable", "pptx-appearance"] as const)(
  "%s has real tables, bold marks and monospaced code",
  async (format) => {
    const text = "| 季度 | 收入 |\n|-|-:|\n| | 1200 |\n\n很**重要**\n\n```\nif a:\n  b\n```";
    const slides = await slidesWith(text, format);
    expect(slides.map(rowsOf)).toContainEqual([
      ["季度", "收入"],
      ["", "1200"],
    ]);
    // Compares a run's whole text, so "重要" is found only if it is a run apart from "很".
    const styleOf = (words: string) =>
      elementAt(
        runsOf(slides).find((run) => textOf(elementAt(run, "t")) === words),
        "rPr",
      );
    expect([styleOf("很")?.attributes.b, styleOf("重要")?.attributes.b]).toEqual([undefined, "1"]);
    // The two leading spaces are part of the match, so lost indentation fails here too.
    expect(elementAt(styleOf("  b"), "latin")?.attributes.typeface).toBe("Courier New");
    for (const slide of slides) {
      // Shape ids must not repeat within one slide; different slides may use the same ones.
      const ids = descendantsOf(slide, "cNvPr").map(({ attributes }) => attributes.id);
      expect(new Set(ids).size).toBe(ids.length);
    }
  },
);

test("the editable deck opens and closes with title slides, and continues what is too long", async () => {
  const numbers = Array.from({ length: 15 }, (_, index) => String(index));
  const table = ["| 序号 |", "|-|", ...numbers.map((number) => `| ${number} |`)].join("\n");
  const slides = await slidesWith(table, "pptx-editable");

  const titles = slides.map((slide) => {
    // A slide with no placeholder shape gives undefined here and so fails the comparison.
    const [shape] = descendantsOf(slide, "sp").filter((one) => descendantsOf(one, "ph").length);
    return shape && `${descendantsOf(shape, "ph")[0]?.attributes.type} ${wordsOf(shape)}`;
  });
  expect(titles).toEqual([
    "ctrTitle 计划",
    "title 设计",
    "title 开发",
    "title 开发（续）",
    "ctrTitle 回顾",
  ]);
  const cells = slides.flatMap(rowsOf).flat();
  // The header stands on both slides of the table, so it is filtered out before the order of the
  // rows is checked.
  expect(cells.filter((cell) => cell !== "序号")).toEqual(numbers);
  // 15 numbers and two headers make 17 cells.
  expect(cells).toHaveLength(numbers.length + 2);
  const sizes = runsOf(slides).map((run) => Number(elementAt(run, "rPr")?.attributes.sz));
  // `sz` counts hundredths of a point. Table type of 14.4 pixels at the projector's scale of 1.5
  // is 21.6 pixels, or 16.2 points, just above this limit of 16.
  expect(Math.min(...sizes)).toBeGreaterThanOrEqual(1600);
  expect(slides.flatMap((slide) => descendantsOf(slide, "buChar"))).toHaveLength(5);
});

test("speaker notes are plain lines in a deck", async () => {
  const talk = await planStage();
  const notes =
    "先**停顿**，再讲 $E=mc^2$\n看 2\\*3，见[a](https://example.com/a) 和 https://example.com/b\n\n- 甲\n  - 乙\n\n| 年 | 数 |\n|-|-|\n| 一 | 二 |";
  await talk.apply({ type: "scene.setNotes", ...talk.at("设计"), notes });
  const { exportPayload } = await talk.engine.ask("exportStageFile", {
    format: "pptx-editable",
    audienceBuild: false,
    assetsMap: {},
  });
  const parts = unzipSync(base64ToBytes(exportPayload.bytesBase64 ?? ""));
  // The opening title slide comes first, so the notes of "设计" belong to the second slide.
  const page = parseXml(decodeUtf8(parts["ppt/notesSlides/notesSlide2.xml"] ?? new Uint8Array()));
  // `join()` puts commas between runs, so a line of notes that is split into several runs fails.
  const lines = descendantsOf(page, "p").map((line) => descendantsOf(line, "t").map(textOf).join());
  expect(lines.slice(0, -1)).toEqual([
    "先停顿，再讲 E = mc²",
    "看 2*3，见a (https://example.com/a) 和 https://example.com/b",
    "",
    "• 甲",
    "  • 乙",
    "",
    "年 | 数",
    "一 | 二",
  ]);
});

test("without a canvas, a formula goes out as its one line", async () => {
  const slides = await slidesWith("$$\n\\frac{a}{b}c\n$$", "pptx-appearance");
  expect(runsOf(slides).map(wordsOf)).toContain("(a/b)c");
});
