import {
  ASSET_ID_PATTERN,
  clampColumnRatio,
  filterVisibleCanvasBlocks,
  resolveActiveRoute,
  type StagePublicationProjection,
  type StageScene,
  splitColumns,
} from "@velmora/format";
import type { StageView } from "./view";

/** A block whose topic was deleted may have been deleted for a reason, so it never goes out. */
function outgoingScene(scene: StageScene, withNotes: boolean): StageScene {
  const blocks = scene.blocks.filter((block) => !block.sourceMissing);
  const keepsTitle = blocks.some(({ role, text }) => role === "title" && text.trim());
  return {
    ...scene,
    blocks,
    title: keepsTitle ? scene.title : "",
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

/** Member by member, so that nothing is published by accident. */
function publishScene(scene: StageScene) {
  // Viewers have defaults of their own for columns and their ratio, so both are always spelt out.
  const side = new Set(splitColumns(scene.layout, filterVisibleCanvasBlocks(scene))?.side);
  const { id, chapter, layout, themeId, transition, camera, relations = [] } = scene;
  return {
    id,
    chapter,
    layout,
    ...(themeId && { themeId }),
    transition,
    columnRatio: clampColumnRatio(scene.columnRatio),
    blocks: scene.blocks.map((block) => {
      const {
        id,
        role,
        text,
        assetId,
        slot,
        appearAt,
        emphasizeAt,
        focusAt,
        align,
        level,
        color,
        x,
        y,
      } = block;
      const column = side.has(block) ? "side" : "main";
      return {
        id,
        role,
        text,
        assetId,
        slot,
        column,
        appearAt,
        emphasizeAt,
        focusAt,
        align,
        level,
        color,
        x,
        y,
      };
    }),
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
