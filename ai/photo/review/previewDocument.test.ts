/*
 * Tests the pure functions behind the review on one small tree: corrections, omission of branches,
 * and the way from a block id to a photo.
 */
import type { ActiveAiDraft } from "@velmora/model";
import { expect, test } from "vitest";
import {
  buildPhotoPreviewDocument,
  parseBlockIndex,
  resolvePhotoNodeInclusion,
  toggleExclusion,
} from "./previewDocument";

/**
 * The mark stands once in a title and once in a note, so both fields are searched. Topic a has two
 * children, which lets a branch be restored in part.
 */
const nodes = [
  { id: "root", parentId: null, title: "板书", note: "" },
  { id: "a", parentId: "root", title: "定义 [被遮挡]", note: "" },
  { id: "a1", parentId: "a", title: "例一", note: "第二步 [被遮挡]" },
  { id: "a2", parentId: "a", title: "例二", note: "" },
  { id: "b", parentId: "root", title: "小结", note: "" },
];

/**
 * Has no previewNodes, so on its own it leads to the substitute root.
 */
const draft: ActiveAiDraft = {
  draftId: "draft",
  jobId: "job",
  pricePoints: 1,
  taskType: "mindmap",
  planHash: "",
  targetDocumentId: "",
  targetSheetId: "",
  groups: [],
  warnings: [],
};

test("corrections show at once, also empty ones, and clear the mark of what was hidden", () => {
  const withNodes = { ...draft, previewNodes: nodes };
  expect(buildPhotoPreviewDocument(withNodes, {}).occludedIds).toEqual(["a", "a1"]);
  // An empty correction must replace the title and not fall back to the drafted one. Topic a
  // thereby loses its mark, while a1 keeps the one in its note.
  const { document, occludedIds } = buildPhotoPreviewDocument(withNodes, { "a:title": "" });
  expect([document.nodes[1]?.title, occludedIds]).toEqual(["", ["a1"]]);

  const lone = buildPhotoPreviewDocument(draft, {}).document;
  expect(lone.nodes).toMatchObject([{ id: lone.rootId, title: "AI 识图脑图" }]);
});

test("a branch goes with its top, and a topic comes back with the way to it", () => {
  let excluded = new Set<string>();
  const toggle = (id: string) => {
    excluded = toggleExclusion(nodes, excluded, id);
    return [...resolvePhotoNodeInclusion(nodes, excluded)].join(" ");
  };
  // The excluded set runs through {a2}, {a2, a}, {a2} and {}. Taking back a1 also frees its parent
  // a, but a2 stays out because it was omitted by itself.
  expect(["a2", "a", "a1", "a2"].map(toggle)).toEqual([
    "root a a1 b",
    "root b",
    "root a a1 b",
    "root a a1 a2 b",
  ]);
  expect(excluded.size).toBe(0);
});

test("a block leads to its own photo, also when others could not be loaded", () => {
  const photos = [{ blockId: "img_1" }, { blockId: "img_3" }];
  const blocks = ["img_1", " img_3 ", "img_2", "img_0", "image_2", "img_2x", undefined];
  // Here img_3 sits at index 1, as img_2 is missing and gives -1. Number 0 and malformed ids name
  // no photo and give undefined.
  expect(blocks.map((id) => parseBlockIndex(id, photos))).toEqual([
    0,
    1,
    -1,
    undefined,
    undefined,
    undefined,
    undefined,
  ]);
});
