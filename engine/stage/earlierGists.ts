// Earlier versions stored a shortened text as if the author had worded it, so it stopped following.
import { digestOf, sourceTextOf } from "./blocks";
import type { Draft, DraftBlock, DraftScene } from "./draft";
import { separateScenes } from "./earlierLinks";
import { GIST_LENGTH, hasStructure } from "./excerpt";
import { MAX_CARD_LINES, wrappedLines } from "./fill";
import type { StageSource } from "./source";
import { gistOf } from "./wording";

const GIST_LINES = 3;

/** The text that was shortened is the topic's still, or stands in the notes, behind its title. */
function isUntouched(block: DraftBlock, scene: DraftScene, current: string): boolean {
  const quoted = scene.quotes
    .filter(({ nodeId, field }) => nodeId === block.nodeId && field === block.bindingField)
    .flatMap(({ text }) => [text, text.slice(text.indexOf("：\n") + 2)]);
  return [current, ...quoted].some(
    (text) =>
      (digestOf(text) === block.rewrittenFrom || text !== current) &&
      wrappedLines(text) > GIST_LINES &&
      gistOf(text, GIST_LENGTH) === block.text,
  );
}

/** Brings an earlier draft up to date. The gists that its author never touched follow their topics. */
export function bringUpToDate(stored: Draft, source: StageSource): Draft {
  const draft = separateScenes(stored);
  if (draft.gistsFollow) return draft;
  const revive = (scene: DraftScene) => (block: DraftBlock) => {
    const text = block.rewrittenFrom ? sourceTextOf(block, source) : undefined;
    if (text === undefined || !isUntouched(block, scene, text)) return block;
    const maxLines = hasStructure(text) ? MAX_CARD_LINES : GIST_LINES;
    return { ...block, rewrittenFrom: undefined, maxLines };
  };
  const scenes = draft.scenes.map((scene) => ({
    ...scene,
    blocks: scene.blocks.map(revive(scene)),
  }));
  return { ...draft, scenes, gistsFollow: true };
}
