/*
 * Turns an AI presentation draft into a plan that adds one route of scenes to the stage of a
 * sheet. Planning drops what refers to topics the stage source no longer has, and settles the
 * route's name, audience and length. `apply` opens the saved stage, builds the scenes and adds the
 * route, keeping a copy of the scenes as they came out. `revert` opens the stage as saved by then
 * and compares it with that copy, to remove the scenes that are still as they were made.
 */
import {
  type AiDraftOf,
  type AiScene,
  clipAiWording,
  isOneOf,
  STAGE_LAYOUTS,
} from "@velmora/format";
import { sameValue } from "../documents/crdt/fields";
import type { Library } from "../documents/Library";
import { refuse } from "../documents/refuse";
import { sessionOf, sourceIn } from "../stage/actions";
import { createBlock, titleBlock } from "../stage/blocks";
import type { Draft, DraftScene } from "../stage/draft";
import { followMap } from "../stage/follow";
import { quoteBlock } from "../stage/notes";
import { addRoute, mapSceneLists, sceneIdsOf } from "../stage/routes";
import { createScene, revealInTurn } from "../stage/scenes";
import type { StageSource } from "../stage/source";
import { digestOf, type Plan } from "./plan";

type Said = AiScene["points"][number];

/** What a scene says of a topic that has since been deleted or made private is left out. */
function usableScenes(scenes: AiScene[], source: StageSource) {
  // Wording tied to no topic is kept. A scene whose own topic is gone falls with all its points,
  // while a lost point leaves the rest of its scene standing, even with no points left.
  const isUsable = ({ nodeId }: Pick<Said, "nodeId">) => !nodeId || source.topics.has(nodeId);
  const usable = scenes.filter(isUsable).map((scene) => ({
    ...scene,
    layout: isOneOf(STAGE_LAYOUTS, scene.layout) ? scene.layout : "thesis",
    points: scene.points.filter(isUsable),
  }));
  const leftOut = scenes.flatMap((scene) => [scene, ...scene.points]).some((at) => !isUsable(at));
  return { usable, leftOut };
}

/** A topic's own title follows the map. Other wording still leaves when its topic turns private. */
function blockOf(role: "title" | "point", { text, nodeId }: Said, source: StageSource) {
  const topic = source.topics.get(nodeId ?? "");
  // Compared before clipping, so a long title still counts as the topic's own. Without a topic the
  // left side is undefined, and the text becomes a block with no origin.
  return topic?.title === text
    ? titleBlock(role, topic)
    : createBlock(role, clipAiWording(text), { originNodeId: topic?.id });
}

function sceneOf(scene: ReturnType<typeof usableScenes>["usable"][number], source: StageSource) {
  const { title, layout, nodeId = null, points, speakerNotes } = scene;
  const blocks = [
    blockOf("title", { text: title, nodeId }, source),
    ...points.map((point) => blockOf("point", point, source)),
  ];
  const built = createScene(revealInTurn(blocks, 0), { layout, focusNodeId: nodeId });
  return speakerNotes
    ? quoteBlock(built, createBlock("aside", speakerNotes, { nodeId }), source)
    : built;
}

/** Scenes that the author has edited, or used in another route, stay. So does a route that keeps any. */
function withoutRoute(draft: Draft, routeId: string, made: DraftScene[], formerRouteId: string) {
  const elsewhere = new Set(draft.routes.filter(({ id }) => id !== routeId).flatMap(sceneIdsOf));
  // Say the route was made with s1, s2 and s3, the author edited s2, and another route also uses
  // s3. Then s1 and s3 are untouched: the route keeps s2 alone, and the draft loses s1 but keeps
  // s3 for the other route.
  const untouched = new Set(
    draft.scenes.filter((scene) => made.some((own) => sameValue(own, scene))).map(({ id }) => id),
  );
  const routes = draft.routes.flatMap((route) => {
    if (route.id !== routeId) return route;
    const rest = mapSceneLists(route, (ids) => ids.filter((id) => !untouched.has(id)));
    return sceneIdsOf(rest).length > 0 ? rest : [];
  });
  const [first] = routes;
  if (!first) refuse("CANCEL_NOT_SAFE", "这条 AI 路线已是唯一的演说路线，无法撤回。");
  const standing = (id: string) => routes.find((route) => route.id === id);
  // The active route stays active if it still stands. Otherwise the one that was active before
  // `apply` takes over, or the first if that is gone too.
  return {
    ...draft,
    routes,
    activeRouteId: (standing(draft.activeRouteId) ?? standing(formerRouteId) ?? first).id,
    scenes: draft.scenes.filter(({ id }) => !untouched.has(id) || elsewhere.has(id)),
  };
}

export function planPresentation(library: Library, draft: AiDraftOf<"presentation">): Plan {
  const { context, parameters } = draft.quote.request;
  const { documentId, sheetId } = context;
  const source = sourceIn(library, documentId, sheetId);
  const { usable, leftOut } = usableScenes(draft.payload.scenes, source);
  if (usable.length === 0) refuse("COMMAND_REJECTED", "这份演说草稿没有可用的幕，请重新生成。");

  const minutes = Math.round(parameters?.targetMinutes ?? 0);
  // A missing target, or one that rounds to 0 such as 0.4, becomes null; 12.5 becomes 13.
  const settings = {
    name: draft.title.trim() || "AI 演说路线",
    audience: parameters?.audience ?? "",
    targetMinutes: minutes > 0 ? minutes : null,
  };
  const session = sessionOf(library);
  const open = (serialized: string | undefined) =>
    session.open(sourceIn(library, documentId, sheetId), { serialized });

  return {
    preview: {
      taskType: "presentation",
      title: settings.name,
      planHash: digestOf(draft.id, documentId, sheetId, settings, usable),
      targetDocumentId: documentId,
      targetSheetId: sheetId,
      groups: [],
      stagePreview: {
        scenes: usable.map(({ title, layout }) => ({ title: clipAiWording(title), layout })),
      },
      warnings: leftOut ? ["部分内容对应的节点已删除或设为私密，已从路线中略去。"] : [],
    },
    apply({ serialized }) {
      library.show(documentId, sheetId);
      // Read before `addRoute`, because the active route is taken to be the new one afterwards.
      const formerRouteId = open(serialized).activeRouteId;
      const main = usable.map((scene) => sceneOf(scene, source));
      const stagePayload = session.change((stage) => addRoute(stage, { main }, settings));
      const routeId = stagePayload.activeRouteId;
      // Relies on the new scenes standing last in the draft. The refusal of an empty draft above
      // matters here too: with no scenes, `slice(-0)` would take the whole list, and a revert
      // could then remove the author's own scenes.
      const made = session.read().draft.scenes.slice(-main.length);
      return {
        stagePayload,
        revert(saved) {
          open(saved);
          const takeBack = (stage: Draft, now: StageSource) => {
            // Following the map is no edit by the author.
            const { scenes } = followMap({ ...stage, scenes: made }, now);
            return withoutRoute(stage, routeId, scenes, formerRouteId);
          };
          return { stagePayload: session.change(takeBack) };
        },
      };
    },
  };
}
