/*
 * Tests the map and the outline with real mouse, wheel and touch input. Most tests hand a scene
 * (document, camera, selection, view) to a test page through openView and then measure topics on
 * screen; that page writes the requests it receives, such as a move or an opened menu, into an
 * element that calls reads. The tests that need stored edits or the editor's own buttons use
 * openStoredMap instead. Positions are polled while something may still move, and read once where
 * the point is that nothing moved.
 */
import { expect, type Page, test } from "@playwright/test";
import type { DocumentNode } from "@velmora/format";
import { PHONE, press } from "../support/app";
import { ONE_PIXEL_PNG } from "../support/foreignFiles";
import { openStoredMap } from "../support/storedMap";
import { openTestPage } from "../support/testPages";
import { boxOf, centerOf, fingersOn } from "../support/touch";
import { manyTopics, sheetOf, topicsAt, type ViewScene } from "../support/viewScene";

// Playwright's tap works only in a context with touch enabled.
test.use({ hasTouch: true, viewport: { width: 900, height: 700 } });

/**
 * openView recognises this object by identity, not by its numbers. A scene that spreads SMALL
 * keeps the same object; a copy with equal values would skip the wait for the camera.
 */
const UNZOOMED = { scale: 1, x: 60, y: 100 };
/**
 * In this small map a1 and a2 hang below a, while a, b and c are siblings under the root. The drop
 * tests count on that order.
 */
const SMALL = { document: sheetOf(topicsAt("a", "a1", "a2", "b", "c")), initialViewport: UNZOOMED };

const topic = (page: Page, id: string) => page.getByTestId(`jor-node-${id}`);
/**
 * The digits keep out other elements whose ids begin alike, such as the title field.
 */
const drawnTopics = (page: Page) => page.getByTestId(/^jor-node-n\d+$/);
const calls = (page: Page) => page.getByTestId("calls");
const topOf = async (page: Page, id: string) => (await boxOf(topic(page, id))).y;

async function openView(page: Page, scene: ViewScene) {
  // An init script runs before the page's own scripts, so the scene is in place when they start.
  // It is serialised on the way, so it can hold plain data but no functions.
  await page.addInitScript((viewScene) => Object.assign(globalThis, { viewScene }), scene);
  await openTestPage(page, "documentViews");
  const root = topic(page, scene.document.rootId);
  // On a large map the root may lie outside the view and not be drawn, so a numbered topic will do
  // as well. Both can match at once, and first() keeps the locator to one element.
  await expect(root.or(drawnTopics(page)).first()).toBeAttached();
  // The map shows once its camera is placed, and then takes the measured heights.
  if (scene.initialViewport === UNZOOMED) {
    // With scale 1 the root must come to rest at 60 + 16 = 76. Measuring earlier would catch the
    // map on its way there.
    await expect.poll(async () => (await boxOf(root)).x).toBe(UNZOOMED.x + 16);
    await expect(root).toHaveCSS("height", "56px");
  }
}

/**
 * Holds a topic until its drag is ready and returns with the finger still down. The caller has to
 * slide, lift or cancel it.
 */
async function pickUp(page: Page, id: string) {
  const fingers = await fingersOn(page);
  await fingers.press(await centerOf(topic(page, id)));
  // Sliding before this text appears could count as a pan, since a pan may begin on a topic too.
  await expect(page.getByTestId("jor-drag-status")).toHaveText("拖动移动节点 · 松手打开菜单");
  return fingers;
}

test.describe("map", () => {
  test("a pan that begins on a topic moves the map and selects nothing", async ({ page }) => {
    await openView(page, SMALL);
    const from = await centerOf(topic(page, "root"));
    await page.mouse.move(from.x, from.y);
    await page.mouse.down();
    await page.mouse.move(from.x + 200, from.y + 100, { steps: 10 });
    await page.mouse.up();
    await expect
      .poll(async () => (await centerOf(topic(page, "root"))).x)
      .toBeGreaterThan(from.x + 150);
    await expect(topic(page, "root")).toHaveAttribute("aria-pressed", "false");
  });

  test("a pinch zooms, and fitting brings the whole map back", async ({ page }) => {
    await openView(page, SMALL);
    const widthOfRoot = async () => (await boxOf(topic(page, "root"))).width;
    const unzoomed = await widthOfRoot();
    const fingers = await fingersOn(page);
    // The fingers start 100 pixels apart and end 400 apart, a spread of four times. Asking for
    // more than double the width leaves a wide margin.
    await fingers.press({ x: 400, y: 500 }, { x: 500, y: 500 });
    await fingers.slide(
      [
        { x: 250, y: 500 },
        { x: 650, y: 500 },
      ],
      15,
    );
    await fingers.lift();
    await expect.poll(widthOfRoot).toBeGreaterThan(2 * unzoomed);
    await page.getByRole("button", { name: "适配" }).click();
    await expect.poll(widthOfRoot).toBe(unzoomed);
  });

  test("a title is edited in place, in a box that grows with it", async ({ page }) => {
    await openView(page, SMALL);
    // Date.now stands still from here while timers go on, so by that clock the two clicks are no
    // time apart, however slow the machine is.
    await page.clock.setFixedTime(Date.now());
    await topic(page, "b").dblclick();
    const field = page.getByTestId("jor-node-input");
    await expect(field).toBeFocused();
    const title = "很长的标题".repeat(12);
    await field.fill(title);
    await expect(topic(page, "b")).toHaveCSS("height", "114px");
    // The whole field must be visible, so growing may not push its lower part off the screen.
    await expect(field).toBeInViewport({ ratio: 1 });

    // A click on an empty spot ends the edit and keeps the text.
    await page.mouse.click(880, 20);
    await expect(topic(page, "b")).toHaveText(title);
    // Five lines of a first-level title, as measured: the estimate is half a line more.
    await expect(topic(page, "b")).toHaveCSS("height", "150px");
    // The distance from top to top is b's measured height plus the gap, 150 + 16 = 166, so c has
    // moved down for the real height and not for the estimate.
    await expect.poll(async () => (await topOf(page, "c")) - (await topOf(page, "b"))).toBe(166);
  });

  test("on a large map the field grows over its neighbours, which move only afterwards", async ({
    page,
  }) => {
    const initialViewport = { scale: 1, x: -500, y: 0 };
    await openView(page, { document: sheetOf(manyTopics(2000)), initialViewport });
    const pitch = async () => (await topOf(page, "n587")) - (await topOf(page, "n586"));
    await page.clock.setFixedTime(Date.now());
    await topic(page, "n586").dblclick();
    await page.getByTestId("jor-node-input").fill("很长的标题".repeat(12));
    await expect(topic(page, "n586")).toHaveCSS("height", "114px");
    // Read once, without polling: the field is already 114 high while the next topic still starts
    // 64 below, so it covers 50 pixels of what follows.
    expect(await pitch()).toBeCloseTo(64);
    await page.mouse.click(880, 20);
    await expect.poll(pitch).toBeGreaterThan(112);
  });

  // Here share tells how far down the target's box the finger is let go: the middle makes a child,
  // a place near the top or bottom edge a sibling, and 4.5 lies far below the box. The index in a
  // move counts the siblings without a. With b at 0 and c at 1, dropping before c gives 1 and
  // after c gives 2.
  const DROPS = [
    { onto: "b", share: 0.5, hint: "松手设为「b」的子节点", call: "move a b 0" },
    { onto: "c", share: 0.1, hint: "松手插入到同级位置", call: "move a root 1" },
    { onto: "c", share: 0.9, hint: "松手插入到同级位置", call: "move a root 2" },
    { onto: "c", share: 4.5, hint: "松手自由摆放节点位置", call: "offset a 0 352" },
    { onto: "a2", share: 0.5, hint: "无法移动到自身子节点下", call: "" },
  ];
  for (const { onto, share, hint, call } of DROPS) {
    test(`a drop at ${share} of ${onto}: ${call || "refused"}`, async ({ page }) => {
      await openView(page, SMALL);
      const fingers = await pickUp(page, "a");
      const { x, y, width, height } = await boxOf(topic(page, onto));
      await fingers.slide([{ x: x + width / 2, y: y + share * height }]);
      await expect(page.getByTestId("jor-drag-status")).toHaveText(hint);
      // The ghost names the picked topic and the number of descendants that travel with it, here
      // a1 and a2.
      await expect(page.getByTestId("jor-drag-ghost")).toHaveText("a+2");
      await fingers.lift();
      // The ghost disappears when the drop is over. Reading the calls sooner could pass a refused
      // drop before it had been handled.
      await expect(page.getByTestId("jor-drag-ghost")).toBeHidden();
      await expect(calls(page)).toHaveText(call);
    });
  }

  test("a topic at the edge is shown whole once its drag was refused", async ({ page }) => {
    await openView(page, SMALL);
    const { x } = await centerOf(topic(page, "a"));
    await page.mouse.move(400, 500);
    // Scrolling by x - 40 brings a's centre to 40 pixels from the left edge. Part of it is cut
    // off, yet the centre can still be pressed.
    await page.mouse.wheel(x - 40, 0);
    await expect(topic(page, "a")).not.toBeInViewport({ ratio: 0.9 });
    const fingers = await pickUp(page, "a");
    // Its own child is no valid target, so the drop is refused and a stays where it was in the
    // tree.
    await fingers.slide([await centerOf(topic(page, "a2"))]);
    await fingers.lift();
    await expect(topic(page, "a")).toBeInViewport({ ratio: 1 });
  });

  test("a cancelled drag changes nothing, and a hold opens the menu once", async ({ page }) => {
    await openView(page, SMALL);
    const fingers = await pickUp(page, "b");
    await fingers.slide([await centerOf(topic(page, "c"))]);
    await fingers.cancel();
    await expect(page.getByTestId("jor-drag-status")).toBeHidden();
    await (await pickUp(page, "c")).lift();
    // Exact text covers both claims: a move left over from the cancelled drag would stand before
    // this entry, and a menu opened twice would appear twice.
    await expect(calls(page)).toHaveText("menu c");
    // This finger is not lifted, so the root's menu has to open during the hold itself.
    await fingers.press(await centerOf(topic(page, "root")));
    await expect(calls(page)).toHaveText("menu c, menu root");
  });

  test("chips, pills and groups take their own presses", async ({ page }) => {
    // Start and end are the same topic, which makes the smallest possible range. The boundary and
    // the summary share it, so their controls sit around the same c.
    const run = { parentId: "root", startNodeId: "c", endNodeId: "c" };
    const nodes = SMALL.document.nodes.map((node) =>
      node.id === "b" ? { ...node, note: "**要点**" } : node,
    );
    const document = sheetOf(nodes, {
      relations: [{ id: "r", from: "a", to: "b", label: "依赖" }],
      groups: {
        boundaries: [{ ...run, id: "g" }],
        summaries: [{ ...run, id: "s", title: "小结" }],
      },
    });
    await openView(page, { document, collapsed: ["a"] });
    // The branch is unfolded first, and that press must leave no entry in the calls checked below.
    await page.getByRole("button", { name: "展开 2 个子节点" }).tap();
    await expect(topic(page, "a2")).toBeVisible();
    // The note was written with Markdown asterisks, but the button's name carries the plain text.
    for (const name of ["查看备注：要点", "关系线：依赖", "编辑外框", "概要：小结"]) {
      await page.getByRole("button", { name }).tap();
    }
    await expect(calls(page)).toHaveText("note b, relation r, boundary g, summary s");
    // None of these presses may also select a topic, and no button may sit inside another, which
    // HTML does not allow.
    await expect(page.locator("[aria-pressed=true], button button")).toHaveCount(0);
  });

  test("a topic that unfolding would throw off the screen stays still", async ({ page }) => {
    await openView(page, { document: sheetOf(manyTopics(600)), collapsed: ["n0"] });
    const pill = page.getByTestId("jor-node-collapse-n0");
    // A trial tap runs the checks for being visible, still and uncovered without touching
    // anything, so the position is taken at rest.
    await pill.tap({ trial: true });
    const before = await topOf(page, "n0");
    await pill.tap();
    await expect(pill).toHaveCount(0);
    // Zero digits means within half a pixel. Hundreds of topics appear beside n0, and the camera
    // has to make up for the shift they cause in the layout.
    await expect.poll(() => topOf(page, "n0")).toBeCloseTo(before, 0);
  });

  test("a relation that passes round the map's left edge leaves the topics still", async ({
    page,
  }) => {
    const initialViewport = { scale: 0.5, x: 300, y: 20 };
    const document = sheetOf(manyTopics(73));
    // The scene starts in the middle of connecting from n8, so the click on n11 completes the
    // relation.
    await openView(page, { document, initialViewport, connectingFromId: "n8" });
    const leftOfRoot = async () => (await boxOf(topic(page, "n0"))).x;
    const before = await leftOfRoot();
    await topic(page, "n11").click();
    // Attached is enough here, because the line and its label may run outside the screen.
    await expect(page.getByRole("button", { name: /关系线/ })).toBeAttached();
    await expect.poll(leftOfRoot).toBeCloseTo(before, 0);
  });

  test("after a turn it still shows the selected topic, or the whole map", async ({ page }) => {
    await openView(page, { ...SMALL, selectedId: "a1" });
    await expect(topic(page, "a1")).toBeInViewport({ ratio: 1 });
    // A window as wide as a1's centre position cuts the topic in half, so the view must move to
    // show it whole again.
    const cutInTwo = Math.round((await centerOf(topic(page, "a1"))).x);
    for (const width of [cutInTwo, 360]) {
      await page.setViewportSize({ width, height: 800 });
      await expect(topic(page, "a1")).toBeInViewport({ ratio: 1 });
    }
    // After fitting, a turn has to keep the whole map in view, although a1 is still selected.
    await page.getByRole("button", { name: "适配" }).click();
    await expect(topic(page, "root")).toBeInViewport({ ratio: 1 });
    await page.setViewportSize({ width: 320, height: 800 });
    for (const id of ["root", "a1"]) {
      await expect(topic(page, id)).toBeInViewport({ ratio: 1 });
    }
  });

  test("a double tap shows a topic of a read-only map whole, and edits nothing", async ({
    page,
  }) => {
    const document = sheetOf(topicsAt("a", "a1"), { readonly: true });
    await openView(page, { document, initialViewport: UNZOOMED });
    const { x, y, width } = await boxOf(topic(page, "a1"));
    // The new width leaves the left half of a1 on screen, and the double click lands in that half,
    // 10 pixels in.
    await page.setViewportSize({ width: Math.round(x + width / 2), height: 700 });
    await page.mouse.dblclick(x + 10, y + 10);
    await expect(topic(page, "a1")).toBeInViewport({ ratio: 1 });
    await expect(page.getByTestId("jor-node-input")).toHaveCount(0);
  });

  test("the selected topic comes out from under the minimap", async ({ page }) => {
    const initialViewport = { scale: 1, x: 250, y: 450 };
    await openView(page, { ...SMALL, selectedId: "a1", initialViewport, minimapOpen: true });
    await expect(page.getByTestId("jor-minimap")).toBeVisible();
    // Something that covers it would take the press.
    await topic(page, "a1").click({ trial: true });
  });

  test("a large map of tall topics looks the same after a visit to the outline", async ({
    page,
  }) => {
    const title = "MMMMMMMMMMWWWWWWWWWW ".repeat(3);
    const tall = manyTopics(200).map((node) => ({ ...node, title }));
    await openStoredMap(page, tall);
    // A camera that is still on its way would be stopped by the next command.
    const middle = async () => (await centerOf(topic(page, "n0"))).x;
    await press(page, "jor-locate-node");
    // The middle of the 900 pixel wide window is 450, so n0 has arrived in the centre before the
    // zoom is changed.
    await expect.poll(middle).toBeCloseTo(450, 0);
    await press(page, "jor-zoom-reset");
    await expect(topic(page, "n0")).toBeInViewport({ ratio: 1 });
    // A width of 320 shows that the zoom has finished and the comparison starts from a settled
    // scale.
    await expect.poll(async () => (await boxOf(topic(page, "n0"))).width).toBe(320);
    const before = await topOf(page, "n0");
    await press(page, "jor-view-outline", "jor-view-map");
    await topic(page, "n0").tap({ trial: true });
    // Read once after the trial tap has found n0 still. A poll would hide a map that first comes
    // back in the wrong place.
    expect(await topOf(page, "n0")).toBeCloseTo(before, 0);
  });

  test("a topic dropped at the far end of a list shows there, with the list around it", async ({
    page,
  }) => {
    await page.setViewportSize(PHONE);
    const ids = Array.from("abcdefghij");
    const nodes = topicsAt(...ids).map((node) => ({ ...node, title: `记下的想法 ${node.title}` }));
    await openStoredMap(page, nodes);
    await topic(page, "a").tap({ trial: true });
    const before = await topOf(page, "j");
    const fingers = await pickUp(page, "a");
    await fingers.slide([await centerOf(topic(page, "j"))]);
    await fingers.lift();
    // An enabled undo button tells that the drop has become a change of the document.
    await expect(page.getByTestId("jor-undo")).toBeEnabled();
    // The ratio of 0.99 forgives fractions of a pixel at the edges.
    for (const id of ids) await expect(topic(page, id)).toBeInViewport({ ratio: 0.99 });
    // Besides being visible, the list must not jump: j may shift by less than 40 pixels.
    expect(Math.abs((await topOf(page, "j")) - before)).toBeLessThan(40);
  });

  test("of 10,000 topics it draws those in view, wherever the camera goes", async ({ page }) => {
    const document = sheetOf(manyTopics(10_000));
    const scene = { document, selectedId: "n9999", minimapOpen: true };
    await openView(page, { ...scene, initialViewport: { scale: 1, x: -500, y: 0 } });
    // The starting camera looks at this part of the map, far from the selected n9999. Its
    // neighbour n9998 shows which part is drawn.
    await expect(topic(page, "n4681")).toBeInViewport();
    await expect(topic(page, "n9998")).not.toBeAttached();
    await page.getByRole("button", { name: "定位" }).click();
    await expect(topic(page, "n9998")).toBeInViewport();
    await expect(topic(page, "n4681")).not.toBeAttached();
    expect(await drawnTopics(page).count()).toBeLessThan(120);

    await page.getByTestId("jor-minimap-stage").tap();
    await expect(topic(page, "n9998")).not.toBeAttached();
    // The selected topic stays in the page even when the camera has left it, unlike its neighbour.
    await expect(topic(page, "n9999")).toBeAttached();
  });
});

for (const view of [undefined, "outline"] as const) {
  test(`on a phone, content stays inside its topic in the ${view ?? "map"}`, async ({ page }) => {
    await page.setViewportSize(PHONE);
    const assetDataUris = { dot: `data:image/png;base64,${ONE_PIXEL_PNG.toString("base64")}` };
    // Contents that tend to overflow: a long address, unbroken code, a long formula, and pictures
    // beside and below the title.
    const contents: Partial<DocumentNode>[] = [
      { title: `https://example.com/${"address".repeat(12)}` },
      { title: `**粗** \`${"Identifier".repeat(6)}\`` },
      { title: `级数 $${"a_n+".repeat(20)}1$` },
      { title: "旁边的图片", assetIds: ["dot"], imageLayout: { position: "left", size: 160 } },
      { title: "下面的图片", assetIds: ["dot"], imageLayout: { position: "bottom", size: 160 } },
    ];
    // The first topic gets index -1, and spreading undefined adds nothing, so it stays plain while
    // n1 to n5 take the five contents.
    const nodes = manyTopics(6).map((node, index) => ({ ...node, ...contents[index - 1] }));
    await openView(page, { document: sheetOf(nodes), assetDataUris, view });
    // Collects the labels of topics with a part that sticks out sideways, so a failure names the
    // culprits. A part narrower than 10 pixels counts too, since content squeezed to almost
    // nothing would otherwise pass as fitting.
    const jutting = () =>
      drawnTopics(page).evaluateAll((topics) =>
        topics.flatMap((topic) => {
          const box = topic.getBoundingClientRect();
          const juts = [...topic.querySelectorAll("[dir], svg, img")].some((part) => {
            const { left, right, width } = part.getBoundingClientRect();
            return left < box.left || right > box.right || width < 10;
          });
          return juts ? [topic.ariaLabel] : [];
        }),
      );
    await expect.poll(jutting).toEqual([]);
  });

  test(`title and note are tapped apart, and held as one, in the ${view ?? "map"}`, async ({
    page,
  }) => {
    const notes: Record<string, string> = { n0: "引言", n3: "要点" };
    const nodes = manyTopics(4).map((node) => ({ ...node, note: notes[node.id] }));
    await openView(page, { document: sheetOf(nodes), view });
    await topic(page, "n3").getByText("第 3 个主题").tap();
    await expect(topic(page, "n3")).toHaveAttribute("aria-pressed", "true");
    await page.getByRole("button", { name: "查看备注：要点" }).tap();
    // Tapping the title selected the topic and left no entry; tapping the note asked for the note
    // alone.
    await expect(calls(page)).toHaveText("note n3");

    const fingers = await fingersOn(page);
    await fingers.press(await centerOf(page.getByRole("button", { name: "查看备注：引言" })));
    // Holding the note acts on the whole topic: n0's menu opens and its note does not. The finger
    // is still down when this is checked.
    await expect(calls(page)).toHaveText("note n3, menu n0");
    await fingers.lift();
  });

  test(`a relation can be drawn to a topic's note in the ${view ?? "map"}`, async ({ page }) => {
    const nodes = manyTopics(4).map((node) =>
      node.id === "n3" ? { ...node, note: "要点" } : node,
    );
    await openView(page, { document: sheetOf(nodes), view, connectingFromId: "n1" });
    await page.getByRole("button", { name: "查看备注：要点" }).click();
    // The two views show a relation differently, as a line with a button in the map and as an
    // arrow in the outline.
    await expect(page.getByRole("button", { name: /关系线|←/ })).toBeAttached();
    // While a relation is being drawn, a press on the note serves as a press on its topic and must
    // not open the note.
    await expect(calls(page)).toBeEmpty();
  });
}

test.describe("outline", () => {
  test("it scrolls to the last of 10,000 rows, drawing few of them", async ({ page }) => {
    await openView(page, { document: sheetOf(manyTopics(10_000)), view: "outline" });
    // The wheel acts on what lies under the pointer, so the pointer has to be over the list first.
    await page.mouse.move(400, 300);
    await page.mouse.wheel(0, 1_000_000);
    // Rows follow the tree and not the numbers in the ids, which is why the list does not end with
    // n9999.
    await expect(topic(page, "n4680")).toBeInViewport({ ratio: 1 });
    expect(await drawnTopics(page).count()).toBeLessThan(120);
  });

  test("it finds a far selection among rows of many heights, and again once scrolled away", async ({
    page,
  }) => {
    // Titles run from 1 to 181 characters in steps of 30 and repeat after seven rows, so a row's
    // position cannot be had by multiplying one fixed height.
    const nodes = manyTopics(3000).map((node, index) => ({
      ...node,
      title: "长".repeat(1 + (index % 7) * 30),
    }));
    await openView(page, { document: sheetOf(nodes), view: "outline", selectedId: "n2500" });
    // The row before it must be there as well, so the selection is not shown alone in an empty
    // list.
    await expect(topic(page, "n2499")).toBeInViewport();
    await expect(topic(page, "n2500")).toBeInViewport({ ratio: 1 });

    await page.mouse.move(400, 300);
    await page.mouse.wheel(0, -5000);
    await expect(topic(page, "n2500")).not.toBeInViewport();
    await page.getByRole("button", { name: "定位" }).click();
    await expect(topic(page, "n2500")).toBeInViewport({ ratio: 1 });
  });

  test("a double tap edits a row that was half in view, and moved after the first", async ({
    page,
  }) => {
    await openView(page, { document: sheetOf(manyTopics(100)), view: "outline" });
    const { x, y, height } = await boxOf(page.getByTestId("jor-outline"));
    // A point 8 pixels above the lower edge hits a row that is probably cut off. The constant
    // tuple lets it be spread into the click's two arguments.
    const edge = [x + 300, y + height - 8] as const;
    const title = await page.evaluate(
      ([x, y]) => document.elementFromPoint(x, y)?.textContent ?? "",
      edge,
    );
    await page.clock.setFixedTime(Date.now());
    await page.mouse.click(...edge);
    // The first click may scroll the row into full view and put another row under the pointer. The
    // edit must still open on the row that was hit first.
    await page.mouse.click(...edge);
    await expect(page.getByTestId("jor-node-input")).toHaveValue(title);
  });

  test("an edited row keeps its field while it is scrolled away", async ({ page }) => {
    await openView(page, { document: sheetOf(manyTopics(1000)), view: "outline" });
    await page.getByTestId("jor-collapse-n1").tap();
    await expect(topic(page, "n1")).toContainText("+");
    // The first click selects the row and the second starts the edit.
    await topic(page, "n2").click();
    await topic(page, "n2").click();
    await page.getByTestId("jor-node-input").fill("草稿");
    await page.mouse.wheel(0, 10_000);
    // Rows that scroll away are removed from the page, as n0 shows. The edited row must be exempt,
    // or the field would lose its focus and the unsaved text.
    await expect(topic(page, "n0")).not.toBeAttached();
    await expect(page.getByTestId("jor-node-input")).toBeFocused();
    await expect(page.getByTestId("jor-node-input")).toHaveValue("草稿");
  });
});
