import {
  ASSET_ID_PATTERN,
  clampColumnRatio,
  resolveActiveRoute,
  type StageBlock,
  type StagePublicationProjection,
  type StageScene,
} from "@velmora/format";
import { type StageView, titleAmong } from "./view";

/** A block whose topic was deleted may have been deleted for a reason, so it never goes out. */
function outgoingScene(scene: StageScene, withNotes: boolean): StageScene {
  const blocks = scene.blocks.filter((block) => !block.sourceMissing);
  return {
    ...scene,
    blocks,
    title: titleAmong(blocks),
    speakerNotes: withNotes ? scene.speakerNotes : "",
  };
}

/** The presentation as it may leave the device. */
export function outgoingStage(view: StageView, { withNotes }: { withNotes: boolean }): StageView {
  return { ...view, scenes: view.scenes.map((scene) => outgoingScene(scene, withNotes)) };
}

export function assetIdsOf(scenes: readonly StageScene[]): string[] {
  return [
    ...new Set(scenes.flatMap(({ blocks }) => blocks.flatMap(({ assetId }) => assetId ?? []))),
  ];
}

// Published member by member, so that nothing goes out by accident.

function publishBlock(block: StageBlock) {
  const { id, role, text, assetId, slot, column, x, y } = block;
  const { appearAt, emphasizeAt, focusAt, align, level, color } = block;
  const performance = { appearAt, emphasizeAt, focusAt };
  return { id, role, text, assetId, slot, column, x, y, ...performance, align, level, color };
}

function publishScene(scene: StageScene) {
  const { id, chapter, layout, themeId, transition, camera, relations = [] } = scene;
  return {
    id,
    chapter,
    layout,
    ...(themeId && { themeId }),
    transition,
    // Viewers have a default of their own, which is not the presenter's.
    columnRatio: clampColumnRatio(scene.columnRatio),
    blocks: scene.blocks.map(publishBlock),
    camera,
    relations: relations.map(({ fromBlockId, toBlockId, label }) => ({
      fromBlockId,
      toBlockId,
      label,
    })),
  };
}

export function projectPublication(view: StageView, id: string): StagePublicationProjection {
  const { route, mainScenes, detourScenes, exploreScenes } = resolveActiveRoute(
    outgoingStage(view, { withNotes: true }),
  );
  const scenes = [...new Set([...mainScenes, ...detourScenes, ...exploreScenes])];
  const requiredAssetIds = assetIdsOf(scenes).filter((assetId) => ASSET_ID_PATTERN.test(assetId));
  return {
    publication: {
      id,
      title: view.title,
      routeId: route?.id,
      routeName: route?.name,
      theme: { id: view.themeId },
      assets: requiredAssetIds.map((assetId) => ({ id: assetId })),
      scenes: scenes.map(publishScene),
      sceneOrder: route?.sceneIds,
      detourSceneIds: route?.detourSceneIds,
      exploreSceneIds: route?.exploreSceneIds,
    },
    presenterNotes: Object.fromEntries(scenes.map((scene) => [scene.id, scene.speakerNotes])),
    requiredAssetIds,
  };
}
