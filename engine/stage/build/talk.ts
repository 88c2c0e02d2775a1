/*
 * Makes a new talk from a sheet's map. `tell` collects the topics that deserve a scene in map
 * order, as stops, and turns them into scenes between an opening and a closing; `buildDraft` puts
 * the result into an empty draft as its first route. Two budgets, counted in topics, set how deep
 * the main line and the spare scenes reach. The opening and the body must be ready before the
 * relation scenes, which depend on what has been shown by then.
 */
import { NEVER_EDITED, type StageThemeId } from "@velmora/format";
import { newId } from "../../documents/ids";
import { createBlock, repeated, titleBlock } from "../blocks";
import {
  DRAFT_FORMAT,
  DRAFT_VERSION,
  type Draft,
  type DraftBlock,
  type DraftScene,
} from "../draft";
import { NO_EDITS } from "../edits";
import { within } from "../excerpt";
import { overflows, paginate } from "../fill";
import { quoteTopic } from "../notes";
import { reject } from "../reject";
import { addRoute, type Storyline } from "../routes";
import { createScene } from "../scenes";
import type { StageSource, Topic } from "../source";
import {
  contrastOf,
  haveOwnNumbers,
  leadOf,
  listedChildren,
  pointsOf,
  type Stop,
  topicScenes,
  withCues,
} from "./topicScenes";

/** Levels of the map join the main line while it stays this short, and the spare scenes after that. */
const MAIN_LINE_TOPICS = 40;
const ALL_TOPICS = 160;
/** Beyond this, a topic with several scenes keeps only its first on the main line. */
const MAIN_LINE_SCENES = 80;
const RELATIONS_PER_SCENE = 2;
/**
 * At two relations a scene, six make at most three scenes.
 */
const MAX_CROSS_RELATIONS = 6;

/** A deeper topic's note alone is told beside its title, in its parent's scene. */
function deservesScene({ topic, depth }: Stop): boolean {
  // A note of nothing but spaces does not earn a branch its scene.
  return (
    topic.children.length > 0 ||
    topic.assetIds.length > 0 ||
    (depth === 1 && topic.note.trim() !== "")
  );
}

function stopsBelow({ topic, heading, branch, depth }: Stop): Stop[] {
  // Below a contrast no topic becomes a stop. The subject is exempt, or a map whose branches form
  // a contrast would lose the scenes of its branches.
  if (depth > 0 && contrastOf(topic)) return [];
  return listedChildren(topic)
    .map((child) => ({
      topic: child,
      heading: child.title.trim() ? child : heading,
      branch: depth === 0 ? child : branch,
      depth: depth + 1,
    }))
    .filter(deservesScene);
}

/** The deepest level whose topics, with all above them, stay within the budget. At least the first. */
function depthWithin(budget: number, start: Stop): number {
  // With a budget of 40 and levels of 8, 20 and 30 stops, the count runs 8, 28, 58; the third
  // level goes over, so the answer is 2. A first level of 60 still gives 1.
  let level = stopsBelow(start);
  let count = level.length;
  for (let depth = 1; ; depth++) {
    level = level.flatMap(stopsBelow);
    count += level.length;
    if (level.length === 0 || count > budget) return depth;
  }
}

/**
 * A topic comes before everything below it, and its whole subtree before its next sibling.
 * `maxDepth` itself is included.
 */
function stopsInOrder(stop: Stop, maxDepth: number): Stop[] {
  return stop.depth >= maxDepth
    ? []
    : stopsBelow(stop).flatMap((next) => [next, ...stopsInOrder(next, maxDepth)]);
}

function pagedScenes(
  title: DraftBlock,
  pages: DraftBlock[][],
  fields: (page: DraftBlock[]) => Partial<DraftScene>,
) {
  // Later pages get the title as a block with its own id, so no block id occurs in two scenes.
  return pages.map((page, index) =>
    createScene([index === 0 ? title : repeated(title), ...page], fields(page)),
  );
}

/** The subject and the agenda: in one scene when the subject has nothing else to show. */
function openingScenes(root: Topic, source: StageSource): DraftScene[] {
  const title = within(4, titleBlock("title", root));
  const lead = paginate(leadOf(root));
  const agenda = paginate(pointsOf(root));
  const fields = (page: DraftBlock[]): Partial<DraftScene> => {
    // An image alone on its page does not count; it needs something beside it.
    const hasImage = page.length > 1 && page.some(({ role }) => role === "image");
    // Compared by identity, because lead pages pass through the same function. Only an agenda that
    // fits one page is numbered; split in two, it stays a thesis.
    const isNumbered = agenda.length === 1 && page === agenda[0] && !haveOwnNumbers(root);
    const layout = isNumbered ? "sequence" : hasImage ? "evidence" : "thesis";
    return { focusNodeId: root.id, transition: "expand", layout };
  };
  if (lead.length === 0) {
    // A subject without any points still needs one empty page, or there would be no opening scene.
    const scenes = pagedScenes(title, agenda.length > 0 ? agenda : [[]], fields);
    return scenes.map((scene) => quoteTopic(scene, root, "body"));
  }
  return [
    ...pagedScenes(title, lead, fields).map((scene) => withCues(scene, source)),
    ...pagedScenes(createBlock("title", "内容概览"), agenda, fields),
  ];
}

/** The relations that no scene shows yet, because their ends lie in different branches. */
function relationScenes(told: DraftScene[], source: StageSource): DraftScene[] {
  const shownIds = new Set(told.flatMap(({ blocks }) => blocks.map(({ nodeId }) => nodeId)));
  const panels = told
    .filter(({ layout }) => layout === "relation")
    .map(({ blocks }) => new Set(blocks.map(({ nodeId }) => nodeId)));
  // Both ends must already be on the main line, and no single relation scene may hold both. The
  // cut comes last, so relations that are dropped anyway do not use up the six places.
  const open = source.relations
    .filter(({ from, to }) => shownIds.has(from) && shownIds.has(to))
    .filter(({ from, to }) => !panels.some((ids) => ids.has(from) && ids.has(to)))
    .slice(0, MAX_CROSS_RELATIONS);

  // Five relations give three pages, of 2, 2 and 1.
  const pages = Array.from({ length: Math.ceil(open.length / RELATIONS_PER_SCENE) }, (_, page) => {
    const relations = open.slice(page * RELATIONS_PER_SCENE, (page + 1) * RELATIONS_PER_SCENE);
    // An end shared by two relations appears once: A to B and B to C make three blocks, not four.
    const ends = [...new Set(relations.flatMap(({ from, to }) => [from, to]))];
    return ends
      .flatMap((id) => source.topics.get(id) ?? [])
      .map((topic) => within(3, titleBlock("relation", topic)));
  });
  return pagedScenes(createBlock("title", "相互关联"), pages, () => ({
    layout: "relation",
    transition: "emphasize",
    chapterNodeId: source.root?.id,
  }));
}

function closingScene(root: Topic): DraftScene {
  const recap = pointsOf(root);
  // The same points that open the talk decide its end: if they do not fit one scene, the recap
  // gives way to thanks.
  const isLong = overflows(recap);
  const blocks = isLong
    ? [createBlock("title", "谢谢"), within(4, titleBlock("quote", root))]
    : [createBlock("title", "回顾"), ...recap];
  return createScene(blocks, {
    focusNodeId: root.id,
    // The thanks name the subject themselves.
    chapterNodeId: isLong ? undefined : root.id,
    transition: "gather",
  });
}

function tell(root: Topic, source: StageSource): Storyline {
  const start = { topic: root, heading: root, branch: root, depth: 0 };
  const mainDepth = depthWithin(MAIN_LINE_TOPICS, start);
  // The larger budget never gives a shallower depth, so these stops include all those of the main
  // line.
  const stops = stopsInOrder(start, depthWithin(ALL_TOPICS, start));
  const scenesOf = (chosen: Stop[]) => chosen.map((stop) => topicScenes(stop, source));

  const pages = scenesOf(stops.filter(({ depth }) => depth <= mainDepth));
  // 80 means no limit here: when all scenes together are at most 80, no topic can have more. With
  // 81 in total, each topic keeps one, and the rest become spares.
  const pagesPerTopic = pages.flat().length > MAIN_LINE_SCENES ? 1 : MAIN_LINE_SCENES;
  const body = pages.flatMap((scenes) => scenes.slice(0, pagesPerTopic));
  const told = [...openingScenes(root, source), ...body];
  return {
    main: [
      ...told,
      ...relationScenes(told, source),
      ...(body.length > 1 ? [closingScene(root)] : []),
    ],
    spares: [
      ...pages.map((scenes) => scenes.slice(pagesPerTopic)),
      ...scenesOf(stops.filter(({ depth }) => depth > mainDepth)),
    ].flat(),
  };
}

/** A talk that follows the sheet's structure: the subject, its branches in order, and a recap. */
export function buildDraft(source: StageSource, themeId: StageThemeId): Draft {
  // Checked before anything is built, since every scene hangs on the subject.
  if (!source.root) {
    reject("中心主题已设为私密，没有可用于演说的内容。");
  }
  // Each call makes a new draft id. When the session rebuilds an unwritten talk that has grown, it
  // puts the old id back itself.
  const empty: Draft = {
    format: DRAFT_FORMAT,
    version: DRAFT_VERSION,
    id: newId("stage"),
    sourceSheetId: source.sheetId,
    updatedAt: NEVER_EDITED,
    gistsFollow: true,
    separateTitles: true,
    themeId,
    themes: [],
    routes: [],
    activeRouteId: "",
    scenes: [],
    assets: [],
    edits: NO_EDITS,
  };
  return addRoute(empty, tell(source.root, source), { name: "主线" });
}
