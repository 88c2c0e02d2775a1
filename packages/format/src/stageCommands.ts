/*
 * Declares, as types alone, the commands by which a presentation is changed. One interface maps
 * each command's name to the fields it needs, and the exported union is derived from it, so a new
 * entry there is at once a valid command. The small address types are intersected into the
 * entries, which keeps ids named alike throughout. Nothing runs here; the commands reach the
 * engine as the payload of `applyStageCommand`.
 */
import type {
  StageAlign,
  StageAsset,
  StageBlockRole,
  StageColumn,
  StageLayout,
  StageTextLevel,
  StageThemeId,
  StageTransition,
} from "./stage";

type OnRoute = { routeId: string };
type OnScene = { sceneId: string };
/**
 * A block is addressed together with its scene, so a block command without a `sceneId` does not
 * compile.
 */
type OnBlock = OnScene & { blockId: string };

/** The fields of each change that can be made to a presentation. */
interface StageCommandFields {
  "route.activate": OnRoute;
  "route.create": { name: string };
  "route.rename": OnRoute & { name: string; audience: string; targetMinutes: number | null };
  "route.duplicate": OnRoute & { name: string };
  "route.delete": OnRoute;

  "scene.createBlank": { routeId?: string; afterSceneId: string | null };
  "scene.overflow": OnScene & { action: "split" | "note" | "condense" };
  "scene.setLayout": OnScene & { layout: StageLayout };
  "scene.setTheme": OnScene & { themeId: StageThemeId | null };
  "scene.setColumns": OnScene & { columnRatio: number };
  "scene.setChapter": OnScene & { chapter: string };
  "scene.setTransition": OnScene & { transition: StageTransition };
  "scene.autoSteps": OnScene & { mode: "progressive" | "all-at-once" };
  "scene.move": OnRoute & OnScene & { index: number };
  "scene.copy": OnScene & { mode: "linked" | "independent" };
  "scene.merge": OnScene & { intoSceneId: string };
  "scene.delete": OnScene;
  "scene.addIndependent": OnScene & { text: string; role: StageBlockRole };
  "scene.splitAt": OnScene & { afterBlockId: string };
  "scene.setNotes": OnScene & { notes: string };
  "scene.detourFromQuestion": { text: string };

  "block.setText": OnBlock & { text: string };
  "block.detach": OnBlock;
  "block.restoreFollow": OnBlock;
  "block.acknowledgeSource": OnBlock;
  "block.setStyle": OnBlock & { align: StageAlign; level: StageTextLevel; color: string | null };
  "block.move": OnBlock & { slot: number; column: StageColumn };
  "block.setPerformance": OnBlock & {
    appearAt: number;
    /**
     * Null means no such step: `blockStatesAt` compares with ===, and null equals no step number.
     * `appearAt` has no null, as a block is shown from some step on, 0 being the first.
     */
    emphasizeAt: number | null;
    focusAt: number | null;
  };
  "block.focus": OnBlock & { step: number | null };
  "block.remove": OnBlock;
  "block.bindSource": OnBlock & { nodeId: string; field: "title" };
  "block.setAsset": OnBlock & Omit<StageAsset, "id"> & { assetId: string };

  "step.reorder": OnScene & { fromStep: number; toStep: number };
  "step.merge": OnScene & { fromStep: number; intoStep: number };
  "step.compact": OnScene;

  "theme.set": { themeId: StageThemeId };
  "asset.register": { asset: StageAsset };
  "content.place": { nodeId: string; target: OnScene & { kind: "canvas" } };
  "source.editField": { nodeId: string; field: "body" | "title"; text: string };
}

export type StageCommandType = keyof StageCommandFields;

/** The union of all commands, or of those with the given types. */
export type StageCommand<Type extends StageCommandType = StageCommandType> = {
  /**
   * Mapping over the names first and then indexing ties each name to its own fields.
   * "route.delete" gives { type: "route.delete" } & { routeId: string }. Intersecting the union of
   * names with the union of fields instead would also accept the name of one command with the
   * fields of another.
   */
  [Name in Type]: { type: Name } & StageCommandFields[Name];
}[Type];
