/*
 * Copies, merges and splits scenes, and lightens those that hold too much. Copying, merging and
 * shortening turn scenes into new scene values, while splitting works on the whole draft because a
 * second scene has to be inserted. Both the overflow split and the split at a chosen block end in
 * splitOff. OVERFLOW_REPAIRS gives three repairs one signature, with inPlace adapting those that
 * change a single scene.
 */
import { newId } from "../../documents/ids";
import {
  createBlock,
  followsText,
  independentCopy,
  isTitle,
  linkedCopy,
  repeated,
  reword,
} from "../blocks";
import type { Draft, DraftBlock, DraftScene } from "../draft";
import { endingsOf, excerptOf } from "../excerpt";
import { loadOf, overflows } from "../fill";
import { quoteBlock } from "../notes";
import { joinNotes } from "../passages";
import { reject } from "../reject";
import { bodyOf, compactSteps, mapSteps, stepsInUse, withBlocks } from "../scenes";
import type { StageSource } from "../source";
import { editScene, insertAfter } from "./editing";

const CONDENSED_LINES = 1;
const MINOR_ROLES = ["aside", "detail", "caption", "evidence"];

/** A linked copy follows the same topics and shares edits of text and pictures with the original. */
export function copyScene(scene: DraftScene, mode: "linked" | "independent"): DraftScene {
  // Both modes need a fresh scene id, since routes refer to scenes by id.
  const copy = { ...scene, id: newId("scene") };
  if (mode === "linked") {
    return {
      ...copy,
      blocks: scene.blocks.map(linkedCopy),
      withheldBlocks: scene.withheldBlocks.map(linkedCopy),
    };
  }
  // An independent copy leaves the withheld blocks behind. Its quotes lose their field, which
  // marks them as wording that no longer follows a topic.
  return {
    ...copy,
    blocks: scene.blocks.map(independentCopy),
    withheldBlocks: [],
    quotes: scene.quotes.map((quote) => ({ ...quote, field: undefined })),
  };
}

/** The merged scene's title becomes a subheading, unless it only repeats the other's. */
export function mergeScenes(into: DraftScene, merged: DraftScene): DraftScene {
  // Titles are compared by exact text. If the receiving scene has no title, those of the merged
  // scene stay titles.
  const titles = into.blocks.filter(isTitle).map(({ text }) => text);
  const demote = (block: DraftBlock): DraftBlock[] => {
    if (!isTitle(block) || titles.length === 0) return [block];
    return titles.includes(block.text)
      ? []
      : [{ ...block, role: "statement", color: block.color ?? "token:jade" }];
  };
  const lastStep = stepsInUse(into).at(-1) ?? 0;
  // The merged scene's steps start after the last one in use. With a last step of 2 the offset is
  // 3, so steps 0 and 1 become 3 and 4. If the receiving scene has no step above 0, nothing shifts
  // and both openings appear together.
  const offset = lastStep > 0 ? lastStep + 1 : 0;
  const later = mapSteps(merged, (step) => step + offset);
  const joined = {
    ...into,
    withheldBlocks: [...into.withheldBlocks, ...merged.withheldBlocks.flatMap(demote)],
    speakerNotes: joinNotes(into.speakerNotes, merged.speakerNotes),
    quotes: [...into.quotes, ...merged.quotes],
    camera: [...into.camera, ...later.camera],
  };
  return compactSteps(withBlocks(joined, [...into.blocks, ...later.blocks.flatMap(demote)]));
}

/** Moves some blocks into a new scene that follows under the same title. */
export function splitOff(draft: Draft, scene: DraftScene, moved: DraftBlock[]): Draft {
  // The moved list must not be empty, or the minimum would be Infinity. Blocks that appeared at
  // steps 3 and 5 start at 0 and 2 in the new scene, and anything earlier is held at 0.
  const firstStep = Math.min(...moved.map(({ appearAt }) => appearAt));
  // Notes, quotes, camera moves and withheld blocks stay with the first scene, so none of them is
  // told twice.
  const blank = {
    ...scene,
    id: newId("scene"),
    withheldBlocks: [],
    speakerNotes: "",
    quotes: [],
    camera: [],
  };
  const continued = withBlocks(blank, [...scene.blocks.filter(isTitle).map(repeated), ...moved]);
  // Blocks are matched by identity. The moved ones must be the very objects in scene.blocks, or
  // they would stay here and also appear in the new scene.
  const kept = withBlocks(
    scene,
    scene.blocks.filter((block) => !moved.includes(block)),
  );
  // The stored scene is found by id and given the kept blocks, so the scene passed in may already
  // hold blocks that the draft does not have yet.
  return insertAfter(
    editScene(draft, scene.id, () => compactSteps(kept)),
    scene.id,
    compactSteps(mapSteps(continued, (step) => Math.max(0, step - firstStep))),
  );
}

/** How many of the items make up about half of the weight, leaving at least one on either side. */
function halfway<Item>(items: Item[], weigh: (some: Item[]) => number): number {
  // If weights simply add up, items of 1, 1 and 4 have a half of 3. The count goes from 1 to 2 and
  // stops there, because one item must remain. Items of 4, 1 and 1 stop at 1. A single item also
  // gives 1, so callers need at least two.
  const half = weigh(items) / 2;
  let count = 1;
  while (count < items.length - 1 && weigh(items.slice(0, count)) < half) count++;
  return count;
}

function splitInTwo(draft: Draft, scene: DraftScene, source: StageSource): Draft {
  const body = bodyOf(scene);
  // With several blocks, whole blocks move and no text is cut.
  if (body.length > 1) return splitOff(draft, scene, body.slice(halfway(body, loadOf)));

  const [only] = body;
  const text = only?.text ?? "";
  const endings = endingsOf(text, "body");
  // The first ending at or past the middle wins, otherwise the last one before it. In a text of
  // 100 characters, endings at 30, 60 and 90 give 60, while a lone ending at 30 gives 30. Without
  // any ending the split is refused.
  const cut = endings.find((at) => at >= text.length / 2) ?? endings.at(-1);
  if (!only || cut === undefined) reject("这一幕的内容不足以拆成两幕。");
  // The fresh linkId keeps the shortened half from spreading to linked copies, which still show
  // the full text.
  const first = {
    ...reword(only, text.slice(0, cut).trim(), source),
    linkId: newId("block"),
  };
  // The second half is not bound to the topic but remembers where it came from, so the topic's
  // privacy still applies to it.
  const second = createBlock(only.role, text.slice(cut).trim(), {
    originNodeId: only.nodeId ?? only.originNodeId,
  });
  const blocks = scene.blocks.flatMap((block) => (block === only ? [first, second] : [block]));
  // The scene passed on already holds both halves, and splitOff then finds the second one in it by
  // identity.
  return splitOff(draft, { ...scene, blocks }, [second]);
}

/** Shortens the texts that take more than a line, and keeps what they said in the notes. */
function condense(scene: DraftScene, source: StageSource): DraftScene {
  // Stays the same object when no text gets shorter. inPlace relies on that to tell that nothing
  // was done.
  let condensed = scene;
  for (const block of bodyOf(scene)) {
    const text = excerptOf(block.text, CONDENSED_LINES, block.bindingField ?? "body");
    // An empty excerpt, or one no shorter than the text, leaves the block alone.
    if (!text || text.length >= block.text.length) continue;
    // A block that still follows its topic goes on doing so, with a line limit. Any other is
    // reworded.
    const follows = followsText(block) && !block.rewrittenFrom;
    const shortened = follows
      ? { ...block, text, maxLines: CONDENSED_LINES }
      : reword(block, text, source);
    // The shorter wording is this scene's own, so it leaves its linked copies.
    const short = { ...shortened, linkId: newId("block") };
    const blocks = condensed.blocks.map((other) => (other === block ? short : other));
    // The notes receive the block as it was before shortening, so the full wording is kept.
    condensed = quoteBlock({ ...condensed, blocks }, block, source);
  }
  return condensed;
}

/** Asides and details go first, then points from the end, until the scene fits. One text stays. */
function moveIntoNotes(scene: DraftScene, source: StageSource): DraftScene {
  // Pictures never move into the notes. Reversed, points A, C and asides B, D in the order A, B,
  // C, D give D, B, C as candidates. A comes last and is spared by the slice.
  const texts = bodyOf(scene)
    .filter(({ role }) => role !== "image")
    .reverse();
  const isMinor = ({ role }: DraftBlock) => MINOR_ROLES.includes(role);
  const moved = new Set<DraftBlock>();
  const kept = () => scene.blocks.filter((block) => !moved.has(block));
  for (const block of [...texts.filter(isMinor), ...texts.filter((text) => !isMinor(text))].slice(
    0,
    -1,
  )) {
    // The block is added before the check, so one text moves even if the scene already fits. After
    // that, moving stops as soon as the rest fits.
    moved.add(block);
    if (!overflows(kept())) break;
  }
  // Quoting runs in the order of the scene's blocks, not in the order of removal, so the notes
  // read in the order of the talk.
  const noted = scene.blocks
    .filter((block) => moved.has(block))
    .reduce((quoted, block) => quoteBlock(quoted, block, source), scene);
  // With nothing moved, the scene itself is returned, which inPlace reads as a refusal unless
  // condensing still changes it.
  const lighter = moved.size > 0 ? compactSteps(withBlocks(noted, kept())) : scene;
  return overflows(lighter.blocks) ? condense(lighter, source) : lighter;
}

type Repair = (draft: Draft, scene: DraftScene, source: StageSource) => Draft;

function inPlace(
  repair: (scene: DraftScene, source: StageSource) => DraftScene,
  refusal: string,
): Repair {
  return (draft, scene, source) => {
    const repaired = repair(scene, source);
    // Compares identity, not content. A repair that returned an equal copy would count as a
    // success and never show the refusal.
    return repaired === scene ? reject(refusal) : editScene(draft, scene.id, () => repaired);
  };
}

/**
 * The keys are the values that a scene.overflow command may carry as its action.
 */
export const OVERFLOW_REPAIRS = {
  split: splitInTwo,
  note: inPlace(moveIntoNotes, "这一幕没有可以移入备注的次要内容。"),
  condense: inPlace(condense, "这一幕的文案已经很精简，可以拆成两幕或将次要项移入备注。"),
} satisfies Record<string, Repair>;
