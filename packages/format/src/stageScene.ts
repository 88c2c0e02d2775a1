import { isFiniteNumber } from "./guards";
import type { StageBlock, StageCameraKey, StagePayload, StageRelation, StageScene } from "./stage";

// How a scene is arranged and revealed. The screens and the exported files both draw by these rules.

export const UNTITLED_SCENE = "未命名幕";

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value));

/** The active route and its scenes. Without a route, all scenes form the main line. */
export function resolveActiveRoute(
  stage: Pick<StagePayload, "routes" | "activeRouteId" | "scenes">,
) {
  const route = stage.routes?.find(({ id }) => id === stage.activeRouteId) ?? stage.routes?.[0];
  const scenesById = new Map(stage.scenes.map((scene) => [scene.id, scene]));
  const lookUp = (ids: string[] = []) => ids.flatMap((id) => scenesById.get(id) ?? []);
  return {
    route,
    scenesById,
    mainScenes: route ? lookUp(route.sceneIds) : stage.scenes,
    detourScenes: lookUp(route?.detourSceneIds),
    exploreScenes: lookUp(route?.exploreSceneIds),
  };
}

/** Every block of it has lost its topic. Only the studio shows it, for repair. */
function isSceneLost({ blocks }: StageScene): boolean {
  return blocks.length > 0 && blocks.every(({ sourceMissing }) => sourceMissing);
}

function withoutLostBlocks(scene: StageScene): StageScene {
  const blocks = scene.blocks.filter(({ sourceMissing }) => !sourceMissing);
  if (blocks.length === scene.blocks.length) return scene;
  const keepsTitle = blocks.some((block) => block === titleBlockOf(scene));
  // The later steps close the gaps, or the presenter would meet steps at which nothing happens.
  const inUse = new Set(stepsOf({ ...scene, blocks }));
  const vacated = [...new Set(stepsOf(scene))].filter((step) => !inUse.has(step));
  const earlier = (step: number) => step - vacated.filter((gap) => gap < step).length;
  const mark = (step?: number | null) => (isFiniteNumber(step) ? earlier(step) : null);
  return {
    ...scene,
    title: keepsTitle ? scene.title : "",
    blocks: blocks.map((block) => ({
      ...block,
      appearAt: earlier(block.appearAt ?? 0),
      emphasizeAt: mark(block.emphasizeAt),
      focusAt: mark(block.focusAt),
    })),
    camera: scene.camera?.map((key) => ({ ...key, step: earlier(key.step) })),
  };
}

/** What is played, cast and exported. A topic may have been deleted for a reason, so its blocks are not. */
export function playableStage<Stage extends Pick<StagePayload, "routes" | "scenes">>(
  stage: Stage,
): Stage {
  const scenes = stage.scenes.filter((scene) => !isSceneLost(scene)).map(withoutLostBlocks);
  const sceneIds = new Set(scenes.map(({ id }) => id));
  const kept = (ids: string[] = []) => ids.filter((id) => sceneIds.has(id));
  const routes = stage.routes?.map((route) => ({
    ...route,
    sceneIds: kept(route.sceneIds),
    detourSceneIds: kept(route.detourSceneIds),
    exploreSceneIds: kept(route.exploreSceneIds),
  }));
  return { ...stage, scenes, routes };
}

function titleBlockOf({ blocks }: StageScene): StageBlock | undefined {
  return sortBlocksBySlot(blocks).find(({ role, text }) => role === "title" && text.trim());
}

/** The heading as Markdown. In the presenter's scenes, `title` has lost its marks and formulas. */
export function headingTextOf(scene: StageScene): string {
  return titleBlockOf(scene)?.text.trim() ?? scene.title;
}

export function sortBlocksBySlot<Block extends { slot?: number }>(blocks: readonly Block[]) {
  return [...blocks].sort((a, b) => (a.slot ?? 0) - (b.slot ?? 0));
}

function isStageDigestText(text?: string | null): boolean {
  return /^(?:sha256:[0-9a-f]{16,}|[0-9a-f]{64})$/i.test(text?.trim() ?? "");
}

/** An image's id is no caption. */
export function sanitizeStageBlockText({ role, text }: StageBlock): string {
  return role === "image" && isStageDigestText(text) ? "" : text;
}

/** Titles and captions take inline marks only. */
export function isInlineBlock({ role, level }: Pick<StageBlock, "role" | "level">): boolean {
  return role === "title" || level === "title" || role === "image";
}

/** The block that the heading stands for. */
export function findHoistedTitleBlock(scene: StageScene): StageBlock | null {
  if (scene.layout === "free") return null;
  const blocks = sortBlocksBySlot(scene.blocks);
  const title = scene.title.trim();
  return (
    titleBlockOf(scene) ??
    blocks.find(({ role, text }) => role !== "image" && title && text.trim() === title) ??
    blocks.find(({ role }) => role === "title") ??
    null
  );
}

const HEADING_SCALES = { title: 1, body: 0.8, caption: 0.64 };

/** The heading stands for the title block, and so takes its colour, alignment and level. */
export function headingStyleOf(scene: StageScene) {
  const block = findHoistedTitleBlock(scene);
  const level = block?.role === "title" ? block.level : undefined;
  return {
    color: block?.color,
    align: block?.align ?? "start",
    scale: HEADING_SCALES[level ?? "title"],
  };
}

/** The scene's body, in order. */
export function filterVisibleCanvasBlocks(scene: StageScene): StageBlock[] {
  const blocks = sortBlocksBySlot(scene.blocks);
  if (scene.layout === "free") return blocks;
  const hoisted = findHoistedTitleBlock(scene);
  return blocks.filter((block) => block.role !== "title" && block !== hoisted);
}

function stepsOf(scene?: Pick<StageScene, "blocks" | "camera"> | null): number[] {
  const marks = scene?.blocks.flatMap((block) => [
    block.appearAt,
    block.emphasizeAt,
    block.focusAt,
  ]);
  const steps = [...(marks ?? []), ...(scene?.camera ?? []).map(({ step }) => step)];
  return steps.filter(isFiniteNumber);
}

/** The highest step of the blocks and the camera. */
export function maxStepForScene(scene?: Pick<StageScene, "blocks" | "camera"> | null): number {
  return stepsOf(scene).reduce((highest, step) => Math.max(highest, step), 0);
}

/** The highest step for the presenter, who does not step through a scene without blocks. */
export function getSceneStepCount(scene?: StageScene | null): number {
  return scene?.blocks.length ? maxStepForScene(scene) : 0;
}

export interface BlockStepState {
  shown: boolean;
  emphasized: boolean;
  focused: boolean;
  dimmed: boolean;
}

export const DIMMED_BLOCK_OPACITY = 0.36;

/** How each block of the body looks at one step of the talk. */
export function blockStatesAt(body: readonly StageBlock[], step: number) {
  const isShown = (block: StageBlock) => (block.appearAt ?? 0) <= step;
  const dimming = body.some((block) => isShown(block) && block.focusAt === step);
  return (block: StageBlock): BlockStepState => ({
    shown: isShown(block),
    emphasized: block.emphasizeAt === step,
    focused: block.focusAt === step,
    dimmed: dimming && block.focusAt !== step,
  });
}

export function cameraKeyAt(camera: readonly StageCameraKey[] | undefined, step: number) {
  const reached = (camera ?? []).filter((key) => key.step <= step);
  return reached.sort((a, b) => a.step - b.step).at(-1);
}

export function clampColumnRatio(ratio: number | undefined): number {
  return isFiniteNumber(ratio) ? clamp(ratio, 0.3, 0.7) : 0.5;
}

type Placeable = Pick<StageBlock, "role" | "column">;

function splitContrastColumns<Block extends Placeable>(blocks: readonly Block[]) {
  const main = blocks.filter(({ column }) => column === "main");
  const side = blocks.filter(({ column }) => column === "side");
  const loose = blocks.filter(({ column }) => column !== "main" && column !== "side");
  if (loose.length === blocks.length) {
    const half = Math.ceil(blocks.length / 2);
    return { main: loose.slice(0, half), side: loose.slice(half) };
  }
  loose.forEach((block, index) => {
    (index % 2 === 0 && main.length <= side.length ? main : side).push(block);
  });
  return { main, side };
}

function splitEvidenceColumns<Block extends Placeable>(blocks: readonly Block[]) {
  const isAside = ({ column, role }: Block) => column === "side" || role === "image";
  const side = blocks.filter(isAside);
  if (side.length === 0) return { main: blocks.slice(0, 1), side: blocks.slice(1) };
  return { main: blocks.filter((block) => !isAside(block)), side };
}

/** The two columns of a layout that has them. */
export function splitColumns<Block extends Placeable>(
  layout: StageScene["layout"],
  body: readonly Block[],
) {
  if (layout === "contrast") return splitContrastColumns(body);
  return layout === "evidence" ? splitEvidenceColumns(body) : undefined;
}

/** A free layout in which nothing has a position is drawn as one column. */
export function usesFreeCanvas(layout: StageScene["layout"], body: readonly StageBlock[]): boolean {
  return layout === "free" && body.some(({ x, y }) => isFiniteNumber(x) && isFiniteNumber(y));
}

/** A coordinate is a percentage above 1, measured from the centre below 0, and else a fraction. */
function canvasFraction(coordinate: number | null | undefined, max: number): number {
  const value = isFiniteNumber(coordinate) ? coordinate : 0;
  if (value < 0) return (Math.max(-1, value) + 1) * 0.35 + 0.04;
  return clamp(value > 1 ? value / 100 : value, 0.02, max);
}

export function placeOnFreeCanvas(block: StageBlock, canvas: { width: number; height: number }) {
  const width = Math.max(260, canvas.width);
  return {
    left: Math.round(canvasFraction(block.x, 0.62) * width),
    top: Math.round(canvasFraction(block.y, 0.72) * Math.max(240, canvas.height)),
    width: Math.round(Math.max(136, width * 0.44)),
  };
}

/** A block's place as shares of the canvas, for a canvas whose size is not known yet. */
export function shareOfFreeCanvas(block: StageBlock) {
  const { left, top, width } = placeOnFreeCanvas(block, { width: 1000, height: 1000 });
  return { left: left / 1000, top: top / 1000, width: width / 1000 };
}

export type StageRelationItem = Pick<StageRelation, "id" | "fromTitle" | "toTitle" | "label">;

/** What the relation panel lists. The ends read as their blocks do, with marks and formulas. */
export function relationItemsOf(scene: StageScene): StageRelationItem[] {
  const { relations = [], relationFromId, relationToId, relationLabel = "" } = scene;
  const textOf = (blockId: string | null) => scene.blocks.find(({ id }) => id === blockId)?.text;
  if (relations.length > 0 || !(relationFromId || relationToId || relationLabel)) {
    return relations.map((relation) => ({
      ...relation,
      fromTitle: textOf(relation.fromBlockId) ?? relation.fromTitle,
      toTitle: textOf(relation.toBlockId) ?? relation.toTitle,
    }));
  }
  const ends = { fromTitle: relationFromId || "起点", toTitle: relationToId || "终点" };
  return [{ id: "legacy-rel", ...ends, label: relationLabel }];
}

type Metrics = readonly [fontSize: number, lineHeight: number];

export interface StageBlockType {
  fontSize: number;
  lineHeight: number;
  fontWeight: "500" | "600" | "700";
  italic: boolean;
  /** The palette's colour for a block that names none. */
  tone: "ink" | "muted";
}

const TYPES = {
  quote: { regular: [19, 27], compact: [16, 23], fontWeight: "600", tone: "ink" },
  evidence: { regular: [15, 22], compact: [14, 20], fontWeight: "500", tone: "muted" },
  caption: { regular: [13, 19], compact: [13, 19], fontWeight: "500", tone: "muted" },
  title: { regular: [22, 30], compact: [18, 25], fontWeight: "700", tone: "ink" },
  emphasized: { regular: [18, 25], compact: [16, 22], fontWeight: "600", tone: "ink" },
  plain: { regular: [16, 25], compact: [15, 22], fontWeight: "500", tone: "ink" },
} as const satisfies Record<
  string,
  { regular: Metrics; compact: Metrics } & Partial<StageBlockType>
>;

export function stageBlockType(
  { role, level }: StageBlock,
  { emphasized = false, compact = false } = {},
): StageBlockType {
  const kind =
    (role === "quote" || role === "evidence" ? role : undefined) ??
    (["caption", "title"] as const).find((name) => role === name || level === name) ??
    (emphasized ? "emphasized" : "plain");
  const { fontWeight, tone, ...sizes } = TYPES[kind];
  const [fontSize, lineHeight] = compact ? sizes.compact : sizes.regular;
  return { fontSize, lineHeight, fontWeight, italic: kind === "quote", tone };
}
