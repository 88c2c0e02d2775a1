import { splitColumns } from "@velmora/format";
import { newId } from "../documents/ids";
import { enterAt, isTitle } from "./blocks";
import { type DraftBlock, type DraftScene, MAX_STEP } from "./draft";

export function createScene(blocks: DraftBlock[], fields: Partial<DraftScene> = {}): DraftScene {
  const scene: DraftScene = {
    id: newId("scene"),
    layout: "thesis",
    blocks: [],
    withheldBlocks: [],
    speakerNotes: "",
    quotes: [],
    focusNodeId: null,
    themeId: null,
    chapter: "",
    transition: "focus",
    columnRatio: 0.5,
    camera: [],
    ...fields,
  };
  return withBlocks(scene, blocks);
}

/** What scenes show and say, whatever ids they and their blocks were given. */
export function contentOf(scenes: readonly DraftScene[]): string {
  return JSON.stringify(
    scenes.map(({ chapter, layout, speakerNotes, blocks }) => [
      chapter,
      layout,
      speakerNotes,
      blocks.map(({ nodeId, text, assetId }) => [nodeId, text, assetId]),
    ]),
  );
}

export const bodyOf = (scene: DraftScene) => scene.blocks.filter((block) => !isTitle(block));

/** The blocks that the layout draws in its side column. */
export function sideBlocksOf({ layout, blocks }: Pick<DraftScene, "layout" | "blocks">) {
  const body = blocks.filter((block) => !isTitle(block));
  const columns = splitColumns(layout, body);
  return columns && new Set(columns.side);
}

/** Names each block's column, so that it stays there when others come and go. */
function inColumns({ layout }: DraftScene, blocks: DraftBlock[]): DraftBlock[] {
  const side = sideBlocksOf({ layout, blocks });
  if (!side) return blocks;
  return blocks.map((block) =>
    block.column ? block : { ...block, column: side.has(block) ? "side" : "main" },
  );
}

/** Puts one block into the other column. A layout that cannot show it there gives way to one that can. */
export function switchColumn(scene: DraftScene, moved: DraftBlock): DraftScene {
  const side = sideBlocksOf(scene);
  const blocks = scene.blocks.map((block): DraftBlock => {
    const wasAside = side?.has(block) ?? false;
    return { ...block, column: (block === moved ? !wasAside : wasAside) ? "side" : "main" };
  });
  const drawn = sideBlocksOf({ layout: scene.layout, blocks });
  const isShown = blocks.every((block) => drawn?.has(block) === (block.column === "side"));
  return { ...scene, blocks, layout: isShown ? scene.layout : "contrast" };
}

/** Two cards to a row, in reading order. */
function onCanvas(blocks: DraftBlock[]): DraftBlock[] {
  const rowPitch = Math.min(0.3, 0.68 / Math.max(1, Math.ceil(blocks.length / 2) - 1));
  return blocks.map((block, index) => ({
    ...block,
    x: index % 2 === 0 ? 0.04 : 0.52,
    y: Math.round((0.04 + Math.floor(index / 2) * rowPitch) * 1000) / 1000,
  }));
}

/** The scene with these blocks in this order, each given its place in the layout. */
export function withBlocks(scene: DraftScene, blocks: DraftBlock[]): DraftScene {
  const placed = scene.layout === "free" ? onCanvas(blocks) : inColumns(scene, blocks);
  return {
    ...scene,
    blocks: placed.map((block, slot) => (block.slot === slot ? block : { ...block, slot })),
  };
}

/** Adds blocks behind the others. Where those come one after another, these come last. */
export function appendBlocks(scene: DraftScene, added: DraftBlock[]): DraftScene {
  const lastStep = Math.max(0, ...scene.blocks.map(({ appearAt }) => appearAt));
  const step = lastStep > 0 ? Math.min(MAX_STEP, lastStep + 1) : 0;
  return withBlocks(scene, [...scene.blocks, ...added.map((block) => enterAt(block, step))]);
}

/** Every step at which something happens, rising. */
export function stepsInUse({ blocks, camera }: DraftScene): number[] {
  const marks = blocks.flatMap((block) => [block.appearAt, block.emphasizeAt, block.focusAt]);
  const steps = new Set([...marks, ...camera.map(({ step }) => step)]);
  return [...steps].filter((step) => step !== null).sort((a, b) => a - b);
}

export function mapSteps(scene: DraftScene, moveStep: (step: number) => number): DraftScene {
  const move = (step: number) => Math.min(MAX_STEP, moveStep(step));
  const moveMark = (mark: number | null) => (mark === null ? null : move(mark));
  const moveBlock = (block: DraftBlock) => ({
    ...block,
    appearAt: move(block.appearAt),
    emphasizeAt: moveMark(block.emphasizeAt),
    focusAt: moveMark(block.focusAt),
  });
  return {
    ...scene,
    blocks: scene.blocks.map(moveBlock),
    camera: scene.camera.map((key) => ({ ...key, step: move(key.step) })),
  };
}

export function compactSteps(scene: DraftScene): DraftScene {
  const steps = stepsInUse(scene);
  return mapSteps(scene, (step) => steps.indexOf(step));
}

/** A detail or a caption belongs to the block before it. */
export const isAttached = ({ role }: DraftBlock) => role === "detail" || role === "caption";

/** One step for each point, beginning at `firstStep`. */
export function revealInTurn(blocks: DraftBlock[], firstStep: number): DraftBlock[] {
  let step = firstStep - 1;
  return blocks.map((block) => {
    if (isTitle(block)) return enterAt(block, 0);
    if (step < firstStep || !isAttached(block)) step = Math.min(MAX_STEP, step + 1);
    return enterAt(block, step);
  });
}
