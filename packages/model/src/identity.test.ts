/*
 * Checks that keepDocumentIdentity hands back objects of the shown document wherever the new reply
 * equals them, and that this reuse never hides a change. Documents come from reply, which shares
 * nothing between calls, so an object of the first argument found in the result was put there by
 * the function under test.
 */
import type { EngineDocument } from "@velmora/format";
import { expect, test } from "vitest";
import { keepDocumentIdentity } from "./identity";

const range = { parentId: "root", startNodeId: "a", endNodeId: "b" };

function reply(edit: (document: EngineDocument) => void = () => {}): EngineDocument {
  const document: EngineDocument = {
    id: "doc",
    title: "计划",
    rootId: "root",
    nodes: [
      { id: "root", title: "计划" },
      { id: "a", parentId: "root", title: "设计", links: [{ href: "https://a.test" }] },
      { id: "b", parentId: "root", title: "开发", note: "备注" },
    ],
    relations: [{ id: "r", from: "a", to: "b" }],
    groups: { boundaries: [{ id: "g", ...range }], summaries: [{ id: "s", ...range }] },
    sheets: [{ id: "one", title: "图页 1", layout: "right", nodeCount: 3 }],
    activeSheetId: "one",
    theme: { tokens: { "line.shape": "curve" } },
    assets: [],
    readonly: false,
    canUndo: false,
    canRedo: false,
  };
  edit(document);
  // The round trip through JSON yields new objects throughout, as a real reply would. Without it
  // the shared range and any object an edit reuses could pass toBe by accident.
  return JSON.parse(JSON.stringify(document));
}

test("an equal reply leaves the very same document", () => {
  const shown = reply();
  expect(keepDocumentIdentity(shown, reply())).toBe(shown);
});

test("an edit renews what it touched, and topics that only moved stay the same objects", () => {
  const shown = reply();
  const next = reply((document) => {
    document.nodes.splice(1, 0, { id: "new", parentId: "root", title: "调研" });
    document.groups?.summaries.pop();
  });
  const kept = keepDocumentIdentity(shown, next);

  expect(kept).toEqual(next);
  // indexOf compares by reference, so a topic that is merely equal would show as -1. Only the
  // inserted one may: "a" goes from index 1 to 2 and is still the object at 1 in shown.
  expect(kept.nodes.map((node) => shown.nodes.indexOf(node))).toEqual([0, -1, 1, 2]);
  for (const key of ["relations", "sheets", "theme", "assets"] as const) {
    expect(kept[key]).toBe(shown[key]);
  }
  // The groups object itself is new because its summaries changed, yet the untouched list inside
  // it survives.
  expect(kept.groups?.boundaries).toBe(shown.groups?.boundaries);
});

test.each<[string, (document: EngineDocument) => void]>([
  ["a removed member", ({ nodes }) => delete nodes[2]?.note],
  ["an added member", ({ nodes }) => Object.assign(nodes[0] ?? {}, { note: "" })],
  ["a nested change", ({ nodes }) => nodes[1]?.links?.push({ href: "https://b.test" })],
  ["a new order", ({ nodes }) => nodes.reverse()],
  ["a removed list", (document) => delete document.relations],
])("%s is never mistaken for no change", (_, edit) => {
  // toEqual takes an undefined member as absent, which the removed list needs: its result carries
  // relations as undefined.
  expect(keepDocumentIdentity(reply(), reply(edit))).toEqual(reply(edit));
});
