/*
 * The lookups and edits that commands are built from. A lookup finds a route, scene, block or
 * topic by id, or refuses the command. An edit copies the draft with the found object replaced and
 * leaves the old draft as it was, so earlier drafts stay usable. Replacement goes by object
 * identity, so whatever is passed in must come from the same draft.
 */
import type { StageCommand, StageCommandType } from "@velmora/format";
import { linkKeyOf } from "../blocks";
import type { Draft, DraftBlock, DraftRoute, DraftScene } from "../draft";
import { reject } from "../reject";
import { mapSceneLists } from "../routes";
import type { StageSource, Topic } from "../source";

/** Each command is a pure function that returns the next draft, or throws to refuse. */
export type CommandTable<Types extends StageCommandType = StageCommandType> = {
  /**
   * Ties each handler to the fields of its own command type.
   */
  [Type in Types]: (draft: Draft, command: StageCommand<Type>, source: StageSource) => Draft;
};

/** The commands whose type begins with one of the families. */
export type CommandFamily<Family extends string> = CommandTable<
  Extract<StageCommandType, `${Family}.${string}`>
>;

type BlockAddress = { sceneId: string; blockId: string };

export function routeIn(draft: Draft, routeId: string): DraftRoute {
  return draft.routes.find(({ id }) => id === routeId) ?? reject("这条演说路线已不存在。");
}

export function activeRouteOf({ routes, activeRouteId }: Draft): DraftRoute {
  // An activeRouteId that matches no route falls back to the first one.
  return routes.find(({ id }) => id === activeRouteId) ?? routes[0] ?? reject("演说还没有路线。");
}

/**
 * A withheld scene counts as gone, so `editScene`, `editBlock` and `removeScene` refuse it.
 */
export function sceneIn(draft: Draft, sceneId: string): DraftScene {
  return (
    draft.scenes.find(({ id, withheld }) => id === sceneId && !withheld) ??
    reject("这一幕已不存在。")
  );
}

export function blockIn(scene: DraftScene, blockId: string): DraftBlock {
  return scene.blocks.find(({ id }) => id === blockId) ?? reject("这个内容块已不存在。");
}

export function topicIn(source: StageSource, nodeId: string): Topic {
  // Checked before the lookup, so a private topic gets this message whether or not `topics` holds
  // it.
  if (source.privateIds.has(nodeId)) reject("私密节点及其子节点不能加入演说。");
  return source.topics.get(nodeId) ?? reject("源脑图节点已不存在。");
}

/**
 * Matches by identity. An object from an earlier draft matches nothing, and the edit is lost
 * without an error.
 */
const replace = <Item>(items: Item[], old: Item, next: Item) =>
  items.map((item) => (item === old ? next : item));

export function editRoute(draft: Draft, route: DraftRoute, fields: Partial<DraftRoute>): Draft {
  return { ...draft, routes: replace(draft.routes, route, { ...route, ...fields }) };
}

export function editScene(
  draft: Draft,
  sceneId: string,
  edit: (scene: DraftScene) => Partial<DraftScene>,
): Draft {
  const scene = sceneIn(draft, sceneId);
  // The edit may return a whole scene or just the changed fields.
  return { ...draft, scenes: replace(draft.scenes, scene, { ...scene, ...edit(scene) }) };
}

/**
 * Changes this block alone; its linked copies keep their own values.
 */
export function editBlock(
  draft: Draft,
  { sceneId, blockId }: BlockAddress,
  fields: Partial<DraftBlock>,
): Draft {
  return editScene(draft, sceneId, (scene) => {
    const block = blockIn(scene, blockId);
    return { blocks: replace(scene.blocks, block, { ...block, ...fields }) };
  });
}

/**
 * Reaches withheld scenes as well.
 */
export function mapBlocks(draft: Draft, change: (block: DraftBlock) => DraftBlock): Draft {
  return {
    ...draft,
    scenes: draft.scenes.map((scene) => ({ ...scene, blocks: scene.blocks.map(change) })),
  };
}

/** Changes what a block says or shows, in its linked copies too. */
export function editContent(
  draft: Draft,
  { sceneId, blockId }: BlockAddress,
  edit: (block: DraftBlock) => DraftBlock,
): Draft {
  // The addressed block gives the key, and the edit runs on each block that shares it, with that
  // block's own values.
  const key = linkKeyOf(blockIn(sceneIn(draft, sceneId), blockId));
  return mapBlocks(draft, (block) => (linkKeyOf(block) === key ? edit(block) : block));
}

/** Puts a new scene behind another, on the main line, among the detours or among the spare scenes. */
export function insertAfter(draft: Draft, anchorId: string, scene: DraftScene): Draft {
  // With anchor a and new scene c, [a, b] becomes [a, c, b]. Lists without the anchor stay as they
  // are, and an unknown anchor adds the scene nowhere.
  const insert = (ids: string[]) => ids.flatMap((id) => (id === anchorId ? [id, scene.id] : [id]));
  return {
    ...draft,
    routes: draft.routes.map((route) => mapSceneLists(route, insert)),
    scenes: draft.scenes.flatMap((other) => (other.id === anchorId ? [other, scene] : [other])),
  };
}

export function removeScene(draft: Draft, sceneId: string): Draft {
  const scene = sceneIn(draft, sceneId);
  // The id leaves the routes' lists together with the scene, or they would name one that no longer
  // exists.
  return {
    ...draft,
    routes: draft.routes.map((route) =>
      mapSceneLists(route, (ids) => ids.filter((id) => id !== sceneId)),
    ),
    scenes: draft.scenes.filter((other) => other !== scene),
  };
}

/**
 * The index counts without the item: moving a in [t, a, b, c] to 2 gives [t, b, a, c]. Past the
 * end it goes last, and -1 puts it before the last of the others.
 */
export function movedTo<Item>(items: readonly Item[], item: Item, index: number): Item[] {
  const others = items.filter((other) => other !== item);
  return [...others.slice(0, index), item, ...others.slice(index)];
}
