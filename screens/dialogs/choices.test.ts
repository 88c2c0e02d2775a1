/*
 * Checks the pure helpers behind the dialogs' choices with plain data and no rendering: which
 * parents a branch may move to, how a group's run shifts, and which direction a new structure
 * takes.
 */
import { type DocumentNode, structureMeta } from "@velmora/format";
import { expect, test } from "vitest";
import { moveRunEnd } from "./groupEdits";
import { withStructure } from "./layoutChoices";
import { moveTargets, searchTitles } from "./targets";

test("a branch cannot move into itself, however the topics are listed", () => {
  // The grandchild is listed before its ancestors, so a single pass in list order would miss that
  // it belongs to the moving branch.
  const nodes: DocumentNode[] = [
    { id: "grandchild", parentId: "child", title: "abc" },
    { id: "root", title: "根" },
    { id: "child", parentId: "moving", title: "子" },
    { id: "moving", parentId: "root", title: "移动" },
    { id: "other", parentId: "root", title: "My ABC notes" },
  ];
  const found = (search: string) =>
    searchTitles(moveTargets(nodes, ["moving"]), search).map(({ id }) => id);
  expect(found("  ")).toEqual(["root", "other"]);
  // The grandchild's title matches too, but it lies inside the moving branch. The match ignores
  // case and outer spaces.
  expect(found(" abc ")).toEqual(["other"]);
});

// From a run of 1 to 2, an end moved past the other takes it along: start to 3 gives 3 to 3.
test.each([
  ["start", 3, { start: 3, end: 3 }],
  ["start", 0, { start: 0, end: 2 }],
  ["end", 0, { start: 0, end: 0 }],
  ["end", 3, { start: 1, end: 3 }],
] as const)("moving the %s of a group's run to %i", (end, position, run) => {
  expect(moveRunEnd({ start: 1, end: 2 }, end, position)).toEqual(run);
});

test.each([
  ["tree", "left"],
  ["orgchart", "down"],
  ["timeline", "right"],
] as const)("from a logic chart to the left, a %s grows %s", (structure, direction) => {
  const layout = withStructure({ structure: "logic", direction: "left" }, structureMeta(structure));
  expect(layout).toEqual({ structure, direction });
});
