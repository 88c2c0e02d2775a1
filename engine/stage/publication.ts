import {
  ASSET_ID_PATTERN,
  clampColumnRatio,
  playableStage,
  resolveActiveRoute,
  type StageBlock,
  type StagePublicationProjection,
  type StageScene,
} from "@velmora/format";
import type { Draft } from "./draft";
import { hiddenSlideIdsOf } from "./routes";
import type { StageView } from "./view";

/** Without the topic's text that the block does not show. */
const asShown = ({ sourceText: _source, writeBackText: _whole, ...block }: StageBlock) => block;

/** The presentation as it may leave the device. Hidden slides are the presenter's, as the notes are. */
export function outgoingStage(
  view: StageView,
  draft: Draft,
  { withNotes }: { withNotes: boolean },
): StageView {
  if (withNotes) return playableStage(view);
  const hidden = hiddenSlideIdsOf(draft);
  const scenes = view.scenes
    .filter(({ id }) => !hidden.has(id))
    .map((scene) => ({ ...scene, speakerNotes: "", blocks: scene.blocks.map(asShown) }));
  return playableStage({ ...view, scenes });
}

export function assetIdsOf(scenes: readonly StageScene[]): string[] {
  return [
    ...new Set(scenes.flatMap(({ blocks }) => blocks.flatMap(({ assetId }) => assetId ?? []))),
  ];
}

// Published member by member, so that nothing goes out by accident.

function publishBlock(block: StageBlock) {
  const text = block.markdown ?? block.text;
  const { id, role, assetId, slot, column, x, y } = block;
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

export function projectPublication(
  view: StageView,
  draft: Draft,
  id: string,
): StagePublicationProjection {
  // The presenter may step into a hidden slide. But viewers take all scenes for a main line that has none.
  const hasMainLine = resolveActiveRoute(playableStage(view)).mainScenes.length > 0;
  const { route, mainScenes, detourScenes, exploreScenes } = resolveActiveRoute(
    outgoingStage(view, draft, { withNotes: hasMainLine }),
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
