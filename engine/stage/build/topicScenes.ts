import type { StageLayout } from "@velmora/format";
import { createBlock, imageBlocks, noteBlock, repeated, titleBlock } from "../blocks";
import type { DraftBlock, DraftScene } from "../draft";
import { hasStructure, MAX_POINT_LINES, within } from "../excerpt";
import { MAX_CARD_LINES, overflows, paginate } from "../fill";
import { quoteTopic } from "../notes";
import { createScene, revealInTurn } from "../scenes";
import type { StageSource, Topic } from "../source";

/** More than anyone would list in a talk. The rest is counted, and stays on the map. */
const MAX_LISTED_TOPICS = 60;
const MAX_LEAD_LINES = 5;
const MAX_LONE_NOTE_LINES = 10;

/** A topic that gets scenes of its own. */
export interface Stop {
  topic: Topic;
  /** The topic itself, or the next one above it that has a title. A picture often has none. */
  heading: Topic;
  /** The first-level topic above it. */
  branch: Topic;
  depth: number;
}

const ORDERED_SUBJECT =
  /步骤|流程|阶段|历程|顺序|路线|里程碑|时间线|\b(?:steps|process|roadmap|timeline)\b/i;
const ORDINAL =
  /^\s*(?:第\s*[\d一二三四五六七八九十]+|(?:step|阶段|步骤)\s*[\d一二三四五六七八九十]|[\d一二三四五六七八九十]+\s*[.、)）年月]|Q[1-4]|[①-⑳])/i;

const hasNote = (topic: Topic) => topic.note.trim() !== "";
const isLeaf = (topic: Topic) => topic.children.length === 0 && topic.assetIds.length === 0;

export const listedChildren = (topic: Topic) => topic.children.slice(0, MAX_LISTED_TOPICS);

export function pointsOf(topic: Topic): DraftBlock[] {
  const points = listedChildren(topic)
    .filter(({ title }) => title.trim())
    .map((child) => within(MAX_POINT_LINES, titleBlock("point", child)));
  const unlisted = topic.children.length - MAX_LISTED_TOPICS;
  if (unlisted <= 0) return points;
  return [...points, createBlock("aside", `另有 ${unlisted} 项，详见脑图`, { level: "caption" })];
}

/** What a topic says and shows of itself. */
export function leadOf(topic: Topic): DraftBlock[] {
  const proseLines = isLeaf(topic) ? MAX_LONE_NOTE_LINES : MAX_LEAD_LINES;
  // A table, a list, a formula or code may take a scene of its own.
  const note = hasStructure(topic.note)
    ? within(MAX_CARD_LINES, noteBlock("statement", topic))
    : within(proseLines, noteBlock("statement", topic, { color: "token:jade" }));
  return [...(note.text.trim() ? [note] : []), ...imageBlocks(topic)];
}

/** Two sides with a few details each are shown against each other, and need no further scene. */
export function contrastOf(topic: Topic): DraftBlock[] | undefined {
  const sides = topic.children;
  const isSide = (side: Topic) =>
    side.title.trim() !== "" &&
    side.assetIds.length === 0 &&
    side.children.every(isLeaf) &&
    (hasNote(side) || side.children.length > 0);
  if (sides.length !== 2 || !sides.every(isSide) || topic.assetIds.length > 0) return undefined;

  const blocks = sides.flatMap((side, appearAt) => {
    const place = { appearAt, column: appearAt === 0 ? "main" : "side" } as const;
    const details = side.children.map((child) =>
      titleBlock("detail", child, { ...place, level: "body" }),
    );
    return [
      titleBlock("statement", side, { ...place, level: "title", color: "token:jade" }),
      ...(details.length > 0 ? details : [noteBlock("detail", side, { ...place, level: "body" })]),
    ];
  });
  return overflows(blocks) ? undefined : blocks;
}

/** "二、数据" gets no number beside its own, least of all another one. */
export const haveOwnNumbers = ({ children }: Topic) =>
  children.some(({ title }) => ORDINAL.test(title));

function isOrdered(topic: Topic, source: StageSource): boolean {
  const { children } = topic;
  if (children.length < 2) return false;
  if (source.isTimeline && topic === source.root) return true;
  return ORDERED_SUBJECT.test(topic.title) || children.every(({ title }) => ORDINAL.test(title));
}

function layoutFor(
  page: DraftBlock[],
  { topic, source, isOnlyPage }: { topic: Topic; source: StageSource; isOnlyPage: boolean },
): StageLayout {
  if (page.some(({ role }) => role === "image")) return page.length > 1 ? "evidence" : "thesis";
  const ids = new Set([topic.id, ...page.map(({ nodeId }) => nodeId)]);
  if (source.relations.some(({ from, to }) => ids.has(from) && ids.has(to))) return "relation";
  // A sequence numbers its points from one, which would be wrong on a further page.
  const canNumber =
    isOnlyPage && page.every(({ role }) => role === "point") && !haveOwnNumbers(topic);
  return canNumber && isOrdered(topic, source) ? "sequence" : "thesis";
}

/** Each point with its topic's note beneath it, when the topic gets no scene to show it in. */
function withDetails(points: DraftBlock[], source: StageSource): DraftBlock[] {
  return points.flatMap((point) => {
    const topic = source.topics.get(point.nodeId ?? "");
    return topic && isLeaf(topic) && hasNote(topic) ? [point, noteBlock("detail", topic)] : [point];
  });
}

/** Hands the presenter what the scene's topics say beyond what it shows. */
export function withCues(scene: DraftScene, source: StageSource): DraftScene {
  const shownNotes = new Set(
    scene.blocks
      .filter((block) => block.bindingField === "body" && !block.maxLines)
      .map(({ nodeId }) => nodeId),
  );
  // The scene's own topic has no block if the scene stands under the title above it.
  const told: Partial<DraftBlock>[] = [...scene.blocks, { nodeId: scene.focusNodeId }];
  return told.reduce((cued, { nodeId, bindingField, maxLines }) => {
    const topic = source.topics.get(nodeId ?? "");
    if (!topic) return cued;
    const titled = maxLines && bindingField === "title" ? quoteTopic(cued, topic, "title") : cued;
    return shownNotes.has(topic.id) ? titled : quoteTopic(titled, topic, "body");
  }, scene);
}

function pagesOf(topic: Topic, source: StageSource): DraftBlock[][] {
  const points = pointsOf(topic);
  // Numbers on a sequence would count the note and the details too, so those go to the presenter.
  if (points.length > 0 && isOrdered(topic, source) && topic.assetIds.length === 0)
    return paginate(points);
  const lead = leadOf(topic);
  const detailed = [...lead, ...withDetails(points, source)];
  if (detailed.length === 0 && !hasNote(topic)) return [];
  return overflows(detailed) ? paginate([...lead, ...points]) : [detailed];
}

/** A scene opens with its pictures and its first text. The other points follow one by one. */
function inSteps(page: DraftBlock[]): DraftBlock[] {
  const images = page.filter(({ role }) => role === "image");
  return [
    ...revealInTurn(
      page.filter(({ role }) => role !== "image"),
      0,
    ),
    ...images,
  ];
}

/** The scenes that present one topic and name its children. None if they would say only its title. */
export function topicScenes({ topic, heading, branch }: Stop, source: StageSource): DraftScene[] {
  const title = within(MAX_POINT_LINES, titleBlock("title", heading));
  const chapter = [branch, source.root].find((each) => each !== heading && each?.title.trim());
  const common: Partial<DraftScene> = {
    focusNodeId: topic.id,
    chapterNodeId: chapter?.id,
    transition: topic === branch ? "expand" : "focus",
  };
  const sceneOf = (blocks: DraftBlock[], layout: StageLayout) => {
    const scene = withCues(createScene(blocks, { ...common, layout }), source);
    return quoteTopic(scene, topic, "privateNote");
  };
  const contrast = contrastOf(topic);
  if (contrast) return [sceneOf([title, ...contrast], "contrast")];

  const pages = pagesOf(topic, source);
  const setting = { topic, source, isOnlyPage: pages.length === 1 };
  return pages.map((page, index) => {
    const blocks = [index === 0 ? title : repeated(title), ...inSteps(page)];
    return sceneOf(blocks, layoutFor(page, setting));
  });
}
