/*
 * Sends random editing actions to an engine, with ids drawn from the document that is open at that
 * moment. `payloadsFor` builds a table of payload functions by action name, `randomEdit` picks a
 * row and sends it, and `editingActions` lists the names. The choices come from the seeded source,
 * so adding a row or a draw, or changing their order, changes what an existing seed replays.
 */
import {
  BASE_DIRECTIONS,
  type EngineAction,
  type EnginePayload,
  type EngineReply,
  LINE_SHAPES,
} from "@velmora/format";
import type { EngineClient } from "./engineClient";
import type { SeededRandom } from "./random";

/**
 * Ties each payload to its own action. The table uses it with `satisfies`, which checks the rows
 * but keeps their exact keys.
 */
type Payloads = { [Action in EngineAction]?: () => EnginePayload<Action> };

/** Each editing action with a random payload. Many make no sense, and must then be refused. */
function payloadsFor(engine: EngineClient, random: SeededRandom) {
  const { nodes, sheets, relations = [], groups } = engine.document;
  // `pick` throws on an empty list, so "-" stands for an id when there is nothing to choose, as in
  // a document without relations.
  const anyId = (items: { id: string }[] = []) => (items.length > 0 ? random.pick(items).id : "-");
  const orNull = <T>(value: T) => (random.chance(0.25) ? null : value);
  // Needs at least one node. The defaults replace only undefined fields, so a node without
  // `parentId` is treated as having null.
  const { id: nodeId, title, note = "", parentId = null } = random.pick(nodes);
  const word = random.pick(["想", "法", "Plan", "🌊", " x"]);
  const edited = (text: string) => random.pick([text + word, word + text, word, ""]);
  // With only three possible hashes, different edits often meet the same image, and
  // `detachNodeImage` has a chance to name one that was attached earlier.
  const sha256 = random.pick(["a", "b", "c"]).repeat(64);
  const sheetId = anyId(sheets);
  const relationId = anyId(relations);
  const boundaryId = anyId(groups?.boundaries);
  const summaryId = anyId(groups?.summaries);
  // The end is drawn from the nodes with the same parent, so it may be the start itself or come
  // before it.
  const run = {
    startNodeId: nodeId,
    endNodeId: anyId(nodes.filter((node) => node.parentId === parentId)),
  };
  const patch = random.pick([{ title: word }, run, { color: orNull("#336699") }]);
  const style = random.pick([{ color: "#123" }, { fontWeight: "bold", shape: "pill" }] as const);
  const spec = { structure: "orgchart", direction: random.pick(["up", "down"] as const) } as const;
  const topic = () => ({ nodeId });

  // Values drawn above are shared by the rows, while draws inside a row's function happen only if
  // that row is called.
  return {
    rename: () => ({ title: word }),
    setTitle: () => ({ nodeId, title: edited(title) }),
    // `orNull` yields null, which `?? undefined` turns into a missing format.
    setNote: () => ({
      nodeId,
      note: edited(note),
      format: orNull("markdown" as const) ?? undefined,
    }),
    addChild: () => ({ parentId: nodeId }),
    addSibling: topic,
    deleteNode: topic,
    moveNodeUp: topic,
    moveNodeDown: topic,
    indentNode: topic,
    outdentNode: topic,
    // The index may lie past the end of the new parent's children, and the new parent may be the
    // node itself or one of its descendants.
    moveNode: () => ({ nodeId, parentId: anyId(nodes), index: random.int(0, 3) }),
    cutSubtree: topic,
    duplicateSubtree: topic,
    pasteOutlineText: () => ({ parentId: nodeId, outlineText: `${word}\n  甲\n  乙\n丙` }),
    // The three ids are drawn separately, so the same node may appear more than once.
    batchNodes: () => ({
      nodeIds: [nodeId, anyId(nodes), anyId(nodes)],
      operation: random.pick([
        { kind: "style", style },
        { kind: "delete" },
        { kind: "connect" },
        { kind: "move", parentId: anyId(nodes) },
      ] as const),
    }),
    setLinks: () => ({ nodeId, links: random.pick([[], [{ href: "https://a.example" }]]) }),
    setStyle: () => ({ nodeId, style: orNull(style) }),
    setNodeStagePrivacy: () => ({ nodeId, visibility: "private", privateNote: orNull(word) }),
    attachNodeImage: () => ({
      nodeId,
      sha256,
      mimeType: "image/jpeg",
      sizeBytes: 9,
      originalName: "a.jpg",
    }),
    detachNodeImage: () => ({ nodeId, assetId: `sha256:${sha256}` }),
    setNodeImageLayout: () => ({ nodeId, layout: orNull({ position: "top", size: 120 } as const) }),
    setNodeCanvasOffset: () => ({ nodeId, offset: orNull({ x: random.int(-9, 9), y: 0.5 }) }),
    setNodeLayoutOverride: () => ({ nodeId, spec: orNull(spec) }),
    selectSheet: () => ({ sheetId }),
    createSheet: () => ({}),
    renameSheet: () => ({ sheetId, title: word }),
    deleteSheet: () => ({ sheetId }),
    setSheetLayout: () => ({ direction: random.pick(BASE_DIRECTIONS) }),
    setSheetStructure: () => ({ spec, sheetId }),
    setTheme: () =>
      random.pick([{ presetId: orNull("lagoon") }, { lineShape: random.pick(LINE_SHAPES) }]),
    createRelation: () => ({ from: nodeId, to: anyId(nodes) }),
    setRelationLabel: () => ({ relationId, label: edited("") }),
    setRelationCurve: () => ({ relationId, curve: orNull({ c1: { x: random.int(0, 9), y: 1 } }) }),
    reverseRelation: () => ({ relationId }),
    deleteRelation: () => ({ relationId }),
    createBoundary: () => ({ parentId, ...run }),
    updateBoundary: () => ({ boundaryId, ...patch }),
    deleteBoundary: () => ({ boundaryId }),
    createSummary: () => ({ parentId, ...run, title: word }),
    updateSummary: () => ({ summaryId, ...patch }),
    deleteSummary: () => ({ summaryId }),
  } satisfies Payloads;
}

/** Sends one random editing action to the engine's open document. */
export async function randomEdit(engine: EngineClient, random: SeededRandom): Promise<EngineReply> {
  // Pasting needs the subtree that copying returns, so this pair cannot be a row of the table. It
  // takes about one edit in 25.
  if (random.chance(0.04)) {
    const { nodes } = engine.document;
    const { subtree } = await engine.ask("copySubtree", { nodeId: random.pick(nodes).id });
    return engine.request("pasteSubtree", { parentId: random.pick(nodes).id, subtree });
  }
  // The table is built anew for each edit, because the previous one may have removed nodes or
  // changed the sheet.
  const [action, payload] = random.pick(Object.entries(payloadsFor(engine, random)));
  // `Object.entries` loses the link between an action and its payload type, hence the unchecked
  // request.
  return engine.requestUnchecked(action, payload());
}

/** The names of the actions that `randomEdit` sends. */
export function editingActions(engine: EngineClient, random: SeededRandom): string[] {
  // Building the table draws from `random`, so calling this in the middle of a run shifts the
  // edits that follow.
  return ["copySubtree", "pasteSubtree", ...Object.keys(payloadsFor(engine, random))];
}
