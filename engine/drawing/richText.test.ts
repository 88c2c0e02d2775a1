/*
 * Checks text layout by its results: a title is parsed into segments, laid out in a room of a
 * given width, and read back as lines of text or turned into shapes. The last cases leave layout
 * aside and test outlines alone, by parsing a path and writing it again.
 */
import { expect, test } from "vitest";
import { parseOutline, writeOutline } from "./outline";
import { layOutText, titleText } from "./richText";
import { richTextShapes } from "./richTextShapes";

const LOOK = { size: 10, lineHeight: 14, color: "#000", align: "center" } as const;

/**
 * A bar in the result marks where one run ends and another begins, so the cases check styles as
 * well as breaks.
 */
const linesOf = (title: string, room: number) =>
  layOutText(titleText(title), LOOK, room).lines.map(({ runs }) =>
    runs.map(({ text }) => text).join("|"),
  );

// In the first case 四 alone would still fit in 40, but the comma clings to it, so 四， moves down
// whole.
test.each([
  ["一二三四，五", 40, ["一二三", "四，五"]],
  ["一二**三四**，五", 40, ["一二|三", "四|，五"]],
  ["一二三$x$。", 45, ["一二三", "x|。"]],
  ["see 0123456789", 30, ["see", "01234", "56789"]],
  ["一二三 `ab`", 50, ["一二三", " ab "]],
  ["don’t (“a”) 一", 26, ["don’t", "(“a”)", "一"]],
  ["一\n\n二", 40, ["一", "", "二"]],
  ["1️⃣ ke\u0302\u0301 hoạch, שלום עולם", 40, ["1️⃣ ke\u0302\u0301", "hoạch,", "שלום", "עולם"]],
  ["👨‍👩‍👧👨‍👩‍👧", 5, ["👨‍👩‍👧", "👨‍👩‍👧"]],
])("%j breaks in a room of %i", (title, room, lines) => {
  expect(linesOf(title, room)).toEqual(lines);
});

test("a reader's gaps between scripts are reckoned with", () => {
  const reachOf = (scriptGap: number) =>
    layOutText(titleText("第3，**共** 10 页"), { ...LOOK, scriptGap }, 200).reach;
  // The script changes at 第3, 3，, 共 10 and 10 页, spaces being skipped, and one gap is 0.25 × 10 =
  // 2.5.
  expect(reachOf(0.25) - reachOf(0)).toBeCloseTo(4 * 2.5);
});

test("a struck-out formula is drawn with a stroke through it", () => {
  const shapesOf = (title: string) => richTextShapes(layOutText(titleText(title), LOOK, 99), 0, 0);
  expect(shapesOf("~~$x=1$~~")).toMatchObject([...shapesOf("$x=1$"), { stroke: LOOK.color }]);
});

test("a wide formula shrinks to the room, and a tall one makes its line higher", () => {
  const wide = layOutText(titleText(`$${"a+".repeat(40)}b$`), LOOK, 100);
  expect(wide.lines).toHaveLength(1);
  expect(wide.reach).toBeCloseTo(100);
  const tall = layOutText(titleText("$\\begin{matrix}1\\\\2\\\\3\\end{matrix}$"), LOOK, 100);
  expect(tall.height).toBeGreaterThan(3 * LOOK.lineHeight);
});

test.each([
  ["M0 0Q30 30 60 0T120 0T180 0", "M0 0C20 20 40 20 60 0C80 -20 100 -20 120 0C140 20 160 20 180 0"],
  ["M0 0C1 1 2 2 3 0S5 5 6 0", "M0 0C1 1 2 2 3 0C4 -2 5 5 6 0"],
  ["M1 2 3 4h2v-1H0V9l1-1Z", "M1 2L3 4L5 4L5 3L0 3L0 9L1 8Z"],
])("the outline %s becomes lines and cubic curves", (d, expected) => {
  expect(writeOutline(parseOutline(d))).toBe(expected);
});
