/*
 * Plays a series of presses for each case and compares the selection at the start and after every
 * press. Ids are joined in insertion order, so the expected strings also fix the order in which
 * groups are added.
 */
import { expect, test } from "vitest";
import { resolveInitialBranchSelection, toggleBranchGroupSelection } from "./groupSelection";

/** Each group is a letter, with the letters that it depends on. "R" removes topics. */
const CASES: [string, Record<string, string>, presses: string, selections: string[]][] = [
  ["a chain that ends in a removal", { A: "B", B: "R", R: "", D: "" }, "AR", ["D", "DABR", "D"]],
  ["groups that need each other", { A: "B", B: "A" }, "AA", ["AB", "", "AB"]],
  ["a dependency outside the draft", { A: "X", B: "A", C: "" }, "BC", ["C", "CBA", "BA"]],
];

test.each(CASES)("the selection stays whole with %s", (_, needs, presses, selections) => {
  const ids = Object.keys(needs);
  const groups = ids.map((id) => ({ id, title: id, opCount: 1, reason: "", destructive: false }));
  const meta = Object.fromEntries(
    Object.entries(needs).map(([id, on]) => [id, { dependsOn: [...on], hasRemove: id === "R" }]),
  );

  let selection = resolveInitialBranchSelection(groups, meta);
  const seen = [selection];
  // In the first case A brings in B and R, giving "DABR"; pressing R then takes B and A away too.
  for (const id of presses) {
    selection = toggleBranchGroupSelection(selection, id, groups, meta);
    seen.push(selection);
  }
  expect(seen.map((each) => [...each].join(""))).toEqual(selections);
});
