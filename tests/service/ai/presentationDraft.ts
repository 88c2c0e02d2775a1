/*
 * Drafts the scenes of a presentation from the nodes of a map, with the first node as its root.
 * The opening, the body and the closing all draw on the same limited list of branches, so a branch
 * cut for time appears in none of them. Without any node there are no scenes.
 */
import type { AiContext, AiScene } from "@velmora/format";
import type { Block, QuoteRequest } from "./state";
import { shortened, withoutMark } from "./wording";

type Node = AiContext["nodes"][number];

const MAX_POINTS = 5;

const pointsOf = (nodes: Node[]) =>
  nodes.slice(0, MAX_POINTS).map(({ id, title }) => ({ text: title, nodeId: id }));

/** An opening, one scene for each main branch that the time allows, and a review. */
export function draftPresentation(
  request: QuoteRequest,
  nodes: Node[],
  blocks: Block[],
): AiScene[] {
  const [root] = nodes;
  if (!root) return [];
  const { audience, targetMinutes } = request.parameters;
  const children = Map.groupBy(nodes, ({ parentId }) => parentId);
  // Roughly a branch a minute, but room for two at least: 0.4 minutes allows two, 4.6 allows five.
  const branches = children.get(root.id)?.slice(0, Math.max(2, Math.round(targetMinutes))) ?? [];

  const opening = {
    title: root.title,
    nodeId: root.id,
    layout: "sequence",
    points: pointsOf(branches),
    speakerNotes: `先向${audience || "听众"}说明这次的目标：${request.topic}。`,
  };
  const body = branches.map(({ id, title, note }) => {
    const points = pointsOf(children.get(id) ?? []);
    // Only exactly two points make a contrast; a branch without children is a thesis with no
    // points.
    const layout = points.length === 2 ? "contrast" : "thesis";
    return {
      title,
      nodeId: id,
      layout,
      points,
      speakerNotes: note || `用一个例子讲清「${title}」。`,
    };
  });
  const quotes = blocks.slice(0, 3).map(({ text }) => ({ text: shortened(withoutMark(text), 60) }));
  const evidence = { title: "资料佐证", layout: "evidence", points: quotes, speakerNotes: "" };
  const closing = {
    title: "回顾与下一步",
    layout: "thesis",
    points: pointsOf(branches.slice(0, 3)),
    speakerNotes: "重申结论，并留出提问的时间。",
  };
  return [opening, ...body, ...(quotes.length > 0 ? [evidence] : []), closing];
}
