import { maxStepForScene } from "@velmora/format";
import { expect, test } from "vitest";
import { resolveBlockImageUri } from "../scene/imageAddress";
import { fitSlide } from "../scene/slideFit";
import { publicationToJorScenes } from "./viewerStage";

const BASE = "https://cloud.example/api";
const read = (publication: Record<string, unknown>) => publicationToJorScenes(publication, BASE);

const PUBLICATION = {
  id: "pub-1",
  title: " 路演 ",
  routeId: "",
  theme: { id: "stage-dark" },
  assets: [{ id: "sha256:a" }, { id: ".." }, { id: "\ud800" }],
  sceneOrder: ["s2", "gone", "s2"],
  detourSceneIds: ["s1"],
  scenes: [
    {
      id: "s1",
      layout: "relation",
      blocks: [
        { id: "a", role: "title", text: " 开场 ", color: "token:jade" },
        { text: "no id" },
        { id: "b", role: "footnote", text: "要点", column: "SIDE", focusAt: 4 },
        { id: "c", role: "image", assetId: "file:///data/secret.png" },
      ],
      camera: [{ step: 1, scale: 2, x: 0, y: 0 }, { step: 9 }],
      relations: [{ fromBlockId: "b", toBlockId: "gone" }, [], { label: "所以" }],
    },
    { id: "s2", chapter: "第二章" },
  ],
};

test("a publication becomes scenes, with defaults for what it leaves out", () => {
  const stage = read(PUBLICATION);
  const [scene] = stage.detourScenes;
  expect(stage).toMatchObject({ title: "路演", routeId: "", routeName: "主线" });
  expect(stage.mainScenes.map(({ title }) => title)).toEqual(["第二章", "第二章"]);
  expect(stage.assetUris).toEqual({
    "sha256:a": `${BASE}/v0/stage/publications/pub-1/assets/sha256%3Aa`,
  });
  expect(scene).toMatchObject({
    title: "开场",
    themeId: "stage-dark",
    transition: "focus",
    columnRatio: 0.56,
    blocks: [{ slot: 0 }, { slot: 1, role: "footnote", column: "main", appearAt: 0 }, { slot: 2 }],
    camera: [{ step: 1 }],
    relations: [
      { id: "pub-rel-s1-0", fromTitle: "要点", toTitle: "" },
      { id: "pub-rel-s1-2", label: "所以" },
    ],
  });
  expect(maxStepForScene(scene)).toBe(4);
  expect(read({ ...PUBLICATION, sceneOrder: [1] }).mainScenes).toHaveLength(2);
  expect(read({})).toMatchObject({ title: "演说演示", routeId: "route-1", mainScenes: [] });
});

test("a point that was published with escapes is named without them", () => {
  const blocks = [{ id: "b", role: "point", text: "1\\. 背景" }];
  expect(read({ scenes: [{ id: "s", blocks }], sceneOrder: ["s"] }).mainScenes).toMatchObject([
    { blocks: [{ text: "1. 背景", markdown: "1\\. 背景" }] },
  ]);
});

const GARBAGE = [undefined, null, true, -1, Infinity, "", "..", "__proto__", [], [null, []], {}];

/** The value with one of its members, at any depth, replaced by garbage. */
function spoiled(value: unknown): unknown[] {
  if (typeof value !== "object" || value === null) return [];
  return Object.entries(value).flatMap(([key, member]) =>
    [...GARBAGE, ...spoiled(member)].map((bad) =>
      Object.assign(Array.isArray(value) ? [...value] : { ...value }, { [key]: bad }),
    ),
  );
}

test("garbage in any place still gives scenes that can be laid out, and no file of this device", () => {
  for (const publication of spoiled(PUBLICATION)) {
    const { allScenesById, assetUris } = read(Object(publication));
    for (const scene of allScenesById.values()) {
      const { zoom, top } = fitSlide(scene, { width: 800, height: 600 });
      expect(zoom + top + maxStepForScene(scene)).toBeLessThan(Infinity);
      for (const block of scene.blocks) {
        const sources = { assetDataUris: assetUris, published: true };
        expect(resolveBlockImageUri(block, sources)).toBeUndefined();
      }
    }
  }
});
