/*
 * Checks the parts that decide what a map draws and when it is laid out again: culling of topics
 * and groups, the size of the vector surface, and the bookkeeping of measured heights. Most cases
 * run plain functions on a small or a 121-topic canvas; the last drives the measurement queue with
 * a hand-operated frame clock.
 */
import type { DocumentNode } from "@velmora/format";
import { buildMapCanvas, projectTree } from "@velmora/geometry";
import { afterEach, describe, expect, test, vi } from "vitest";
import { manyTopics, topicsAt } from "@/tests/support/viewScene";
import { cullCanvas, drawnTopics } from "./cullCanvas";
import { type Measurements, signatureOf, validHeights, withReports } from "./measuredHeights";
import { createMeasurementQueue } from "./measurementQueue";
import { MAX_SURFACE_SIDE, vectorSurface } from "./vectorSurface";

/**
 * The first node serves as the root of the projection.
 */
const canvasOf = (nodes: DocumentNode[]) =>
  buildMapCanvas(projectTree(nodes, nodes[0]?.id ?? ""), [], "right");

// The frame test replaces `requestAnimationFrame` globally, which must not leak into other tests.
afterEach(() => vi.unstubAllGlobals());

describe("culling", () => {
  const corner = { minX: 600, maxX: 900, minY: 0, maxY: 100 };

  test("above 120 topics it draws the pinned ones, and those in the window once there is one", () => {
    expect(drawnTopics(canvasOf(manyTopics(120)), null, [])).toHaveLength(120);
    // One topic past the threshold, the smallest map that is culled.
    const large = canvasOf(manyTopics(121));
    const ids = (window: typeof corner | null) =>
      drawnTopics(large, window, ["n72", null, "n0"]).map(({ node }) => node.id);
    expect(ids(null)).toEqual(["n0", "n72"]);
    // The order is that of the canvas rows, not of the ids or the pins: n72 sits in a later row
    // than n74. The null among the pins is skipped.
    expect(ids(corner)).toEqual(["n0", "n73", "n74", "n72"]);
  });

  test("a far group stays only while it is selected, and a far relation goes", () => {
    // The same run serves as boundary and as summary under one id, so the selection must match by
    // kind as well: only the summary survives.
    const run = { id: "g", parentId: "n8", startNodeId: "n71", endNodeId: "n72", title: "组" };
    const groups = { boundaries: [run], summaries: [run] };
    const relations = [{ id: "r", from: "n71", to: "n72" }];
    const canvas = buildMapCanvas(
      projectTree(manyTopics(121), "n0", { groups }),
      relations,
      "right",
    );
    const culled = cullCanvas(canvas, corner, { kind: "summary", id: "g" });
    expect(culled).toMatchObject({ boundaries: [], summaries: [{ id: "g" }], relations: [] });
  });
});

describe("the vector surface", () => {
  test("covers the part of the window that lies on the canvas", () => {
    const canvas = { width: 800, height: 600 };
    // Clipped to the canvas and widened to whole units: 256.5 becomes 256, -10 becomes 0, 300.2
    // becomes 301, and the width is 800 - 256 = 544.
    const window = { minX: 256.5, minY: -10, maxX: 2000, maxY: 300.2 };
    expect(vectorSurface(canvas, window, 3)).toEqual({
      x: 256,
      y: 0,
      width: 544,
      height: 301,
      resolution: 1,
    });
    // A window wholly off the canvas still yields a surface of one unit, never an empty one.
    const outside = { minX: 900, minY: 900, maxX: 1000, maxY: 1000 };
    expect(vectorSurface(canvas, outside, 3)).toMatchObject({ width: 1, height: 1 });
  });

  test.each([
    [2000, 3000, 3],
    [14_000, 12_000, 2.75],
    [300, 640_000, 1],
  ])("%i by %i at density %d fits a bitmap", (width, height, density) => {
    const { resolution } = vectorSurface({ width, height }, null, density);
    // The longer side alone sets the resolution. At density 3, a height of 3000 would need 9000
    // device pixels, and is scaled down until it just meets the limit.
    expect(Math.max(width, height) * resolution * density).toBeCloseTo(MAX_SURFACE_SIDE);
  });
});

describe("measured heights", () => {
  const nodes = topicsAt("a");
  const { byId, positions } = canvasOf(nodes);
  const inputs = { collapsedIds: new Set<string>(), assetDataUris: {}, fontScale: 1 };
  // Skips the root's position and takes the signature of topic "a".
  const [, signature = ""] = positions.map((position) => signatureOf(position, inputs));
  const none: Measurements = new Map();
  // Feeds in a single report for "a" at a pixel ratio of 3; `as` files it under another signature.
  const report = (known: Measurements, height: number, large = false, as = signature) =>
    withReports(known, new Map([["a", { signature: as, height }]]), { byId, large }, 3);

  test("only grow for one signature, in whole device pixels", () => {
    const measured = report(none, 70.1);
    // 70.1 × 3 = 210.3, rounded up to 211 device pixels.
    expect(measured.get("a")?.height).toBe(211 / 3);
    // Smaller, zero and unusable heights return the very same map, which is what spares a new
    // layout.
    for (const height of [60, 0, Number.NaN]) expect(report(measured, height)).toBe(measured);
    // A new signature forgets the old height, so it may shrink, though not below the least topic
    // height of 48.
    expect(report(measured, 30, false, "renamed").get("a")?.height).toBe(48);
  });

  test("cause no new layout when the place fits, nor on a large map when it is roomy", () => {
    expect(byId.get("a")?.height).toBe(50);
    expect(report(none, 50)).toBe(none);
    expect(report(none, 48, true)).toBe(none);
    // The topic is placed at 50, so 51 lacks one unit and counts even on a large map, where 48 did
    // not.
    expect(report(none, 51, true).size).toBe(1);
  });

  test("hold until the content changes", () => {
    const measured = report(none, 70);
    const changed = (patch: Partial<DocumentNode>) => nodes.map((node) => ({ ...node, ...patch }));
    // An offset moves a topic without changing its content, so it is no part of the signature.
    const moved = changed({ canvasOffset: { x: 5, y: 5 } });
    expect(validHeights(moved, measured, inputs).get("a")).toBe(70);
    expect(validHeights(changed({ note: "备注" }), measured, inputs).size).toBe(0);
    expect(validHeights(nodes, measured, { ...inputs, fontScale: 1.3 }).size).toBe(0);
  });

  test("are applied once a frame, and not while the camera moves", () => {
    const frames: (() => void)[] = [];
    vi.stubGlobal("requestAnimationFrame", (run: () => void) => frames.push(run));
    // Runs one waiting callback, or nothing when no frame was requested.
    const nextFrame = () => frames.shift()?.();
    const batches: unknown[] = [];
    const queue = createMeasurementQueue((reports, timing) => batches.push([reports.size, timing]));

    queue.report("a", "s", 50);
    queue.report("b", "s", 50);
    nextFrame();
    queue.setMoving(true);
    queue.report("c", "s", 50);
    nextFrame();
    // Two reports before the first frame arrive as one batch; the one made during movement is held
    // back.
    expect(batches).toEqual([[2, { first: true, waited: false, moved: false }]]);
    queue.setMoving(false);
    nextFrame();
    // The held report is delivered in the frame after the camera stops, marked as having waited.
    expect(batches[1]).toEqual([1, { first: false, waited: true, moved: true }]);
  });
});
