/*
 * Handles the commands that change a single scene, its place in a route, or its steps. Most
 * handlers pass an id and a function to editScene, which takes the changed fields. Those that add
 * a scene also enter its id in a route, since a scene is told through the routes that list it.
 * Copying, merging, splitting and overflow repairs are left to the reshaping functions.
 */
import { clampColumnRatio, type StageLayout } from "@velmora/format";
import { createBlock, isTitle } from "../blocks";
import type { DraftBlock, DraftScene } from "../draft";
import { reject } from "../reject";
import {
  appendBlocks,
  bodyOf,
  compactSteps,
  createScene,
  mapSteps,
  revealInTurn,
  withBlocks,
} from "../scenes";
import { gistAsTitle, literal } from "../wording";
import {
  activeRouteOf,
  blockIn,
  type CommandFamily,
  editRoute,
  editScene,
  insertAfter,
  movedTo,
  removeScene,
  routeIn,
  sceneIn,
} from "./editing";
import { copyScene, mergeScenes, OVERFLOW_REPAIRS, splitOff } from "./reshaping";

const QUESTION_TITLE_LENGTH = 16;

/** Blocks that all stand in the main column are dealt out again, or the second column stays empty. */
function withLayout(scene: DraftScene, layout: StageLayout): DraftScene {
  // One block in the side column is enough to count as the author's arrangement, which is then
  // kept. Otherwise the columns are cleared and withBlocks gets blocks without one.
  const isArranged = bodyOf(scene).some(({ column }) => column === "side");
  const blocks = isArranged
    ? scene.blocks
    : scene.blocks.map((block) => ({ ...block, column: undefined }));
  return withBlocks({ ...scene, layout }, blocks);
}

/**
 * Puts a block on stage from the start, without emphasis or focus at a later step.
 */
const withoutSteps = (block: DraftBlock) => ({
  ...block,
  appearAt: 0,
  emphasizeAt: null,
  focusAt: null,
});

export const SCENE_COMMANDS: CommandFamily<"scene"> = {
  "scene.createBlank": (draft, { routeId, afterSceneId }) => {
    // Without a routeId the new scene goes to the active route.
    const route = routeId === undefined ? activeRouteOf(draft) : routeIn(draft, routeId);
    // Null means the front of the main line. For an unknown scene indexOf gives -1 and the sum is
    // 0 as well, so the next line tells the two apart by afterSceneId.
    const index = afterSceneId === null ? 0 : route.sceneIds.indexOf(afterSceneId) + 1;
    if (afterSceneId !== null && index === 0) reject("这一幕不在当前路线的主线上。");
    const scene = createScene([createBlock("title", "新的一幕")]);
    return editRoute({ ...draft, scenes: [...draft.scenes, scene] }, route, {
      sceneIds: movedTo(route.sceneIds, scene.id, index),
    });
  },

  "scene.overflow": (draft, { sceneId, action }, source) =>
    OVERFLOW_REPAIRS[action](draft, sceneIn(draft, sceneId), source),

  "scene.setLayout": (draft, { sceneId, layout }) =>
    editScene(draft, sceneId, (scene) => withLayout(scene, layout)),

  "scene.setTheme": (draft, { sceneId, themeId }) => editScene(draft, sceneId, () => ({ themeId })),

  "scene.setColumns": (draft, { sceneId, columnRatio }) =>
    editScene(draft, sceneId, () => ({ columnRatio: clampColumnRatio(columnRatio) })),

  "scene.setChapter": (draft, { sceneId, chapter }) =>
    editScene(draft, sceneId, (scene) =>
      chapter.trim() === scene.chapter ? {} : { chapter: chapter.trim(), chapterNodeId: undefined },
    ),

  "scene.setTransition": (draft, { sceneId, transition }) =>
    editScene(draft, sceneId, () => ({ transition })),

  "scene.setNotes": (draft, { sceneId, notes }) =>
    editScene(draft, sceneId, () => ({ speakerNotes: notes })),

  "scene.autoSteps": (draft, { sceneId, mode }) =>
    editScene(draft, sceneId, ({ blocks }) => ({
      blocks: mode === "progressive" ? revealInTurn(blocks, 1) : blocks.map(withoutSteps),
      camera: [],
    })),

  // The index counts the scenes that the author sees, and so none that is withheld.
  "scene.move": (draft, { routeId, sceneId, index }) => {
    const route = routeIn(draft, routeId);
    const shownIds = new Set(draft.scenes.filter((scene) => !scene.withheld).map(({ id }) => id));
    const shown = route.sceneIds.filter((id) => shownIds.has(id));
    if (!shown.includes(sceneId)) reject("这一幕不在当前路线的主线上。");
    // An index past the end is held at the last shown scene. On a main line of a, w, b, c with w
    // withheld, index 1 means b, which stands at position 2 of the full list. That position is the
    // one handed to movedTo.
    const displaced = shown[Math.min(index, shown.length - 1)] ?? sceneId;
    return editRoute(draft, route, {
      sceneIds: movedTo(route.sceneIds, sceneId, route.sceneIds.indexOf(displaced)),
    });
  },

  "scene.copy": (draft, { sceneId, mode }) =>
    insertAfter(draft, sceneId, copyScene(sceneIn(draft, sceneId), mode)),

  "scene.merge": (draft, { sceneId, intoSceneId }) => {
    // Merging a scene into itself would end with its removal.
    if (sceneId === intoSceneId) reject("不能把一幕合并到它自己。");
    // The content is joined before the scene is removed. sceneIn reads the draft as it was, so the
    // merged scene is still there to be found.
    const merged = editScene(draft, intoSceneId, (into) =>
      mergeScenes(into, sceneIn(draft, sceneId)),
    );
    return removeScene(merged, sceneId);
  },

  "scene.delete": (draft, { sceneId }) => removeScene(draft, sceneId),

  "scene.addIndependent": (draft, { sceneId, role, text }) =>
    editScene(draft, sceneId, (scene) => {
      const block = createBlock(role, text);
      // A scene opens with its pictures.
      const isPicture = role === "image";
      return isPicture ? withBlocks(scene, [...scene.blocks, block]) : appendBlocks(scene, [block]);
    }),

  // Nothing lies behind the last block, so that one moves to the new scene itself.
  "scene.splitAt": (draft, { sceneId, afterBlockId }) => {
    const scene = sceneIn(draft, sceneId);
    const block = blockIn(scene, afterBlockId);
    // What comes later is decided by slot. With a title at slot 0 and blocks at 1, 2 and 3,
    // splitting after 1 moves 2 and 3, and splitting after 3 moves block 3 alone.
    const later = bodyOf(scene).filter(({ slot }) => slot > block.slot);
    // A title with nothing behind it cannot be split off, since the new scene would hold nothing
    // else.
    if (later.length === 0 && isTitle(block)) reject("这一幕的内容不足以拆成两幕。");
    return splitOff(draft, scene, later.length > 0 ? later : [block]);
  },

  "scene.detourFromQuestion": (draft, { text }) => {
    // A stranger typed it, so it is shown as it stands and never read as Markdown.
    const question = literal(text.trim()) || reject("问题内容为空，无法生成补充幕。");
    // The title carries a short gist, and the quote below it holds the whole question.
    const title = createBlock("title", `问：${gistAsTitle(text, QUESTION_TITLE_LENGTH)}`);
    const scene = createScene([title, createBlock("quote", question)], {
      chapter: "观众提问",
      transition: "emphasize",
    });
    const route = activeRouteOf(draft);
    // The scene joins the end of the detours, so the main line keeps its order and length.
    return editRoute({ ...draft, scenes: [...draft.scenes, scene] }, route, {
      detourSceneIds: [...route.detourSceneIds, scene.id],
    });
  },
};

export const STEP_COMMANDS: CommandFamily<"step"> = {
  // The steps in between make room.
  "step.reorder": (draft, { sceneId, fromStep, toStep }) =>
    editScene(draft, sceneId, (scene) =>
      mapSteps(scene, (step) => {
        // Moving step 2 to 4 turns 2 into 4, 3 into 2 and 4 into 3. Moving 4 to 2 turns 4 into 2,
        // 2 into 3 and 3 into 4. Steps outside the range stay.
        if (step === fromStep) return toStep;
        const isBetween = step >= Math.min(fromStep, toStep) && step <= Math.max(fromStep, toStep);
        return isBetween ? step + Math.sign(fromStep - toStep) : step;
      }),
    ),

  // The later steps close the gap, or the presenter would meet a step at which nothing happens.
  "step.merge": (draft, { sceneId, fromStep, intoStep }) =>
    editScene(draft, sceneId, (scene) => {
      // With equal steps the second pass would still pull the later ones down, and step 3 would
      // land on step 2.
      if (fromStep === intoStep) reject("不能把一步并入它自己。");
      // The steps are joined first and the gap is closed second. Merging 2 into 4 gives 4, then
      // everything above 2 drops by one, so the joined step ends as 3 and the old 3 becomes 2.
      const merged = mapSteps(scene, (step) => (step === fromStep ? intoStep : step));
      return mapSteps(merged, (step) => (step > fromStep ? step - 1 : step));
    }),

  "step.compact": (draft, { sceneId }) => editScene(draft, sceneId, compactSteps),
};
