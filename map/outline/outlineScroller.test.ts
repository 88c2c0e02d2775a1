/*
 * Checks which rows the outline draws and where it scrolls, without a real view. Most tests drive
 * createOutlineScroller with a scene they change in place and a host that only records what it is
 * told. The tests therefore play the platform's part: they report scrolls, row heights and draws
 * themselves, and a recorded scroll has not arrived until it is passed to `scrolled`.
 */
import { expect, test } from "vitest";
import { createOutlineScroller, type OutlineScene } from "./outlineScroller";
import { drawnRows, FIRST_WINDOW } from "./rowWindow";
import { selectionScrollTarget } from "./scrollRequests";

/**
 * What estimateRowHeight gives an untitled topic without details: 48, raised to the minimum of 52.
 * Offsets can thus be reckoned before any row is measured.
 */
const ROW = 52;
/**
 * The least paddingTop of listInsets, which holds here because the clearances are 0.
 */
const TOP_INSET = 10;

/**
 * `to` is exclusive, and ids keep their number in any slice: the first row of listOf(400, 1000) is
 * n400. Each call makes a new list object, which is what tells the scroller to sum its offsets
 * again.
 */
function listOf(from: number, to: number) {
  const rows = Array.from({ length: to - from }, (_, index) => ({
    node: { id: `n${from + index}`, title: "" },
    depth: 0,
  }));
  return { rows, related: new Map() };
}

function outline(selectedIndex = -1) {
  const scene: OutlineScene = {
    list: listOf(0, 1000),
    selectedIndex,
    viewHeight: 10 * ROW,
    restingClearance: 0,
    topClearance: 0,
    bottomClearance: 0,
  };
  const seen = { scrolls: [] as number[], window: FIRST_WINDOW };
  const scroller = createOutlineScroller(() => scene, {
    pixelRatio: 3,
    scrollTo: (offset) => seen.scrolls.push(offset),
    // Assigning into `seen` keeps the object that the tests have already destructured up to date.
    showWindow: (window) => Object.assign(seen, { window }),
  });
  return { scene, scroller, seen };
}

/** The offset that puts the bottom of the list's first `height` units on the bottom margin. */
const showingBottom = (height: number) => TOP_INSET + height - 10 * ROW + 16;

// One row below the threshold everything is drawn and the pinned -1 is dropped. At 200 the window
// 0 to 64 applies; the pinned 3 is in it already, so only 150 is added.
test("a long list draws its first rows and the pinned ones until it knows more", () => {
  expect(drawnRows(199, FIRST_WINDOW, [-1])).toHaveLength(199);
  expect(drawnRows(200, FIRST_WINDOW, [150, 3]).slice(63)).toEqual([63, 64, 150]);
});

// At row 100 the view spans rows 100 to 110, and 24 more on either side give 76 to 134. Rows 84
// and 116 leave exactly 8 spare rows at one end, which is still enough; 117 leaves 7. An offset
// far past the end is clamped to the last row.
test("the window moves only when the view nears one of its ends", () => {
  const { scroller, seen } = outline();
  const windowAt = (row: number) => {
    scroller.scrolled(TOP_INSET + row * ROW);
    return [seen.window.start, seen.window.end];
  };
  expect([100, 84, 116].map(windowAt)).toEqual(Array(3).fill([76, 134]));
  expect(windowAt(117)).toEqual([93, 151]);
  expect(windowAt(5000)).toEqual([975, 999]);
});

test("it scrolls to the selection once, from below and from above", () => {
  const { scene, scroller, seen } = outline(500);
  scroller.showSelection();
  scroller.showSelection();
  expect(seen.scrolls).toEqual([showingBottom(501 * ROW)]);
  expect(seen.window.end).toBeGreaterThan(500);
  // Reports that the scroll has arrived. Row 495 is then in view and needs no scroll, so only row
  // 100 sends one, to its top less the margin of 16.
  scroller.scrolled(showingBottom(501 * ROW));

  for (const index of [495, 100]) {
    scene.selectedIndex = index;
    scroller.showSelection();
  }
  expect(seen.scrolls.slice(1)).toEqual([TOP_INSET + 100 * ROW - 16]);
});

test("it follows the selection while rows are measured, but not after the user has scrolled", () => {
  const { scroller, seen } = outline(500);
  scroller.showSelection();
  scroller.rowMeasured("n499", ROW + 100);
  scroller.refresh();
  expect(seen.scrolls.at(-1)).toBe(showingBottom(501 * ROW + 100));

  // This is not the offset that was asked for, so it counts as the user's own scroll and ends the
  // following.
  scroller.scrolled(300);
  scroller.rowMeasured("n7", 90);
  scroller.contentResized();
  expect(seen.scrolls).toHaveLength(2);
});

test("rows that others add take the selection out of view only from who reads elsewhere", () => {
  const { scene, scroller, seen } = outline(12);
  const addRowsAbove = () => {
    scene.selectedIndex += 20;
    scroller.keepSelection();
  };
  // At both offsets row 12 is still in view, so the user does not count as reading elsewhere. At
  // 100 rows down, further on, it is out of view.
  for (const offset of [8 * ROW, 12 * ROW]) scroller.scrolled(offset);
  addRowsAbove();
  expect(seen.scrolls).toEqual([showingBottom(33 * ROW)]);

  for (const offset of [...seen.scrolls, 100 * ROW]) scroller.scrolled(offset);
  addRowsAbove();
  expect(seen.scrolls).toHaveLength(1);
});

test("a view that scrolls back as it grows still shows the selection when it shrinks", () => {
  const { scene, scroller, seen } = outline(8);
  const resize = (rows: number) => {
    scene.viewHeight = rows * ROW;
    scroller.keepSelection();
  };
  resize(5);
  scroller.scrolled(seen.scrolls[0] ?? 0);
  // Row 8 starts at 426, below a view of 260, which looks as if the user had left it. Growing to
  // 520 brings it back into view and clears that.
  scroller.scrolled(0);
  resize(10);
  resize(5);
  expect(seen.scrolls).toEqual([seen.scrolls[0], seen.scrolls[0]]);
});

test("after a change of the rows, heights still count and old offsets do not", () => {
  const { scene, scroller, seen } = outline(500);
  scroller.rowMeasured("n500", 80);
  scroller.showSelection();
  for (const offset of [...seen.scrolls, 0]) scroller.scrolled(offset);
  // Index 100 is n500 again. Its height of 80 is kept by id, while the rows now above it number
  // 100, not 500.
  Object.assign(scene, { list: listOf(400, 1000), selectedIndex: 100 });
  scroller.showSelection();
  expect(seen.scrolls.at(-1)).toBe(showingBottom(100 * ROW + 80));
});

test("rows that come in above the view move nothing in it, and the top is still reached", () => {
  const { scene, scroller, seen } = outline();
  let offset = TOP_INSET + 300 * ROW;
  // Where a row's top lies in the view, leaving out the top inset.
  const onScreen = (index: number) =>
    scroller.shift() + (scroller.offsetsOf(scene.list)[index] ?? 0) - offset;
  const drawAndMeasure = () => {
    for (const { node } of scene.list.rows) {
      if (scroller.isMeasuring(node.id)) scroller.rowMeasured(node.id, ROW + 30);
    }
    scroller.refresh();
    // If the draw trades the shift for a scroll, that scroll is the entry at this index, and the
    // simulated view must follow it.
    const sent = seen.scrolls.length;
    scroller.drawnWith(scroller.shift());
    offset = seen.scrolls[sent] ?? offset;
  };
  while (offset > 0) {
    const step = Math.min(200, offset);
    const expected = onScreen(300) + step;
    offset -= step;
    scroller.scrolled(offset);
    drawAndMeasure();
    expect(onScreen(300)).toBe(expected);
  }
  expect(onScreen(0)).toBe(0);
  // A scroll stops a fling, so there must not be one for each of the seventeen windows.
  expect(seen.scrolls.length).toBeLessThan(5);
});

// Centring 500 to 600 in a view of 200 gives 450. The second would be 875 but stops at 1000 - 200.
// The third is higher than the view, so y is its top less 16, while x stays centred.
test("a selection is centred as far as the content allows, and a tall one shows its top", () => {
  const square = (side: number) => ({ width: side, height: side });
  const target = (at: number, side: number) =>
    selectionScrollTarget({ x: at, y: at, ...square(side) }, square(200), square(1000));
  expect([target(500, 100), target(950, 50), target(300, 400)]).toEqual([
    { x: 450, y: 450 },
    { x: 800, y: 800 },
    { x: 400, y: 284 },
  ]);
});
