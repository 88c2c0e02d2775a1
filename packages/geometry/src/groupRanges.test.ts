/*
 * Checks how sibling ranges are resolved from a selection, expanded to the topics they cover,
 * labelled and searched. One small tree serves all the cases.
 */
import type { DocumentNode } from "@velmora/format";
import { expect, it } from "vitest";
import {
  collectGroupCoveredIds,
  findInnermostGroupForNodes,
  formatGroupRangeLabel,
  groupsCoveringNode,
  resolveSelectionSiblingRange,
} from "./groupRanges";

/**
 * "c" is listed before "a" and "b" so that childOrder, not array order, must decide. "x" and "y"
 * form a cycle.
 */
const nodes: DocumentNode[] = [
  { id: "root", title: "计划" },
  { id: "c", parentId: "root", childOrder: 2, title: " 测试 " },
  { id: "a", parentId: "root", childOrder: 0, title: "设计" },
  { id: "b", parentId: "root", childOrder: 1, title: "开发" },
  { id: "a1", parentId: "a", title: "草图" },
  { id: "a2", parentId: "a", title: " " },
  { id: "x", parentId: "y", title: "环" },
  { id: "y", parentId: "x", title: "环" },
];

const group = (parentId: string | null, startNodeId: string, endNodeId: string) => ({
  id: `${startNodeId}-${endNodeId}`,
  parentId,
  startNodeId,
  endNodeId,
});

// A selected descendant gives way to its selected ancestor, and unknown ids are dropped. The count
// of 3 includes the unselected "b".
it.each([
  [["c", "a"], { parentId: "root", startNodeId: "a", endNodeId: "c", count: 3 }],
  [["a1", "a", "", "gone", "a"], { parentId: "root", startNodeId: "a", endNodeId: "a", count: 1 }],
  [["x"], { parentId: "y", startNodeId: "x", endNodeId: "x", count: 1 }],
  [["root", "a"], null],
  [["a1", "b"], null],
  [["x", "y"], null],
])("resolves the selection %j", (ids, range) => {
  expect(resolveSelectionSiblingRange(nodes, ids)).toEqual(range);
});

// Ends may be stored backwards. An end that is not a child of the parent covers nothing, yet the
// label still names both ends.
it.each([
  [group("root", "b", "a"), ["a", "a1", "a2", "b"], "设计 ～ 开发"],
  [group("root", "b", "c"), ["b", "c"], "开发 ～ 测试"],
  [group(null, "root", "root"), ["a", "a1", "a2", "b", "c", "root"], "计划"],
  [group("root", "a2", "a"), [], "未命名主题 ～ 设计"],
  [group("y", "x", "x"), ["x", "y"], "环"],
])("covers and labels %j", (range, covered, label) => {
  expect(collectGroupCoveredIds(nodes, range).sort()).toEqual(covered);
  expect(groupsCoveringNode(nodes, [range], "a1")).toEqual(covered.includes("a1") ? [range] : []);
  expect(formatGroupRangeLabel(nodes, range, (title) => title)).toBe(label);
});

// "a-b" and "b-a" cover the same four topics, and the earlier one wins.
it.each([
  [["a", "c"], "c-a"],
  [["a1"], "a-b"],
  [["a1", "c"], "c-a"],
  [["root"], undefined],
  [[""], undefined],
])("finds the innermost group around %j", (ids, found) => {
  const groups = [group("root", "c", "a"), group("root", "a", "b"), group("root", "b", "a")];
  expect(findInnermostGroupForNodes(nodes, groups, ids)?.id).toBe(found);
});
