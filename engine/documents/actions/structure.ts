// Adding, moving, copying and deleting topics.
import {
  CANVAS_EXTENSION,
  FormatNodeSchema,
  PortableAssetSchema,
  PortableRelationSchema,
  readGroups,
  type Subtree,
} from "@velmora/format";
import * as v from "valibot";
import { changing, editing, reading } from "../../handler";
import { branchOf, findTopic, type Topic } from "../content";
import { META } from "../crdt/Replica";
import { copyBranch, neighbourOf, topmost, withNewIds } from "../editing/branches";
import { travel } from "../editing/edit";
import type { SheetEditor } from "../editing/SheetEditor";
import type { Library } from "../Library";
import { parseOutlineText } from "../outline";
import { FORMER_IDS, formerIdsOf, isPrivate, leftPrivateField } from "../privacy";
import { refuse } from "../refuse";
import { addRelation } from "./marks";
import { id, ruled } from "./payloads";
import { replaceStyle, styleOrNull } from "./topics";

const nodeId = id;
const parentId = id;

/**
 * A branch as it travels through the clipboard. cutSubtree adds cutFrom; its formerIds hold one
 * list per topic, in the outline order of branchOf, and insertCopy matches them to nodes by
 * position, so neither list may be reordered.
 */
const SubtreeSchema = v.object({
  rootId: id,
  nodes: v.array(FormatNodeSchema),
  relations: v.optional(v.array(PortableRelationSchema)),
  groups: v.optional(v.pipe(v.unknown(), v.transform(readGroups))),
  assets: v.array(PortableAssetSchema),
  cutFrom: v.optional(v.object({ documentId: id, key: id, formerIds: v.array(v.array(id)) })),
});

const BatchOperationSchema = v.variant("kind", [
  v.object({ kind: v.literal("style"), style: styleOrNull }),
  v.object({ kind: v.literal("delete") }),
  v.object({ kind: v.literal("connect") }),
  v.object({ kind: v.literal("move"), parentId }),
]);

/** A topic with its parent, for actions that make no sense on the root. */
function branchTopic(editor: SheetEditor, topicId: string, onRoot = "中心主题不能移动。") {
  // refuse never returns, so callers get a parent that is surely a Topic. The result is a new
  // object, not the sheet's own topic, and must not go to code that compares topics by identity,
  // as deleteTopics does.
  const topic = findTopic(editor.sheet, topicId);
  return { ...topic, parent: topic.parent ?? refuse("ROOT_IMMUTABLE", onRoot) };
}

function refusePlacement(sentence: string): never {
  return refuse("INVALID_PLACEMENT", sentence);
}

/**
 * Removes what topmost keeps of the selection, then names a neighbour of the first removed topic.
 * The set lets neighbourOf pass over topics that went in the same call. With no topics, first is
 * undefined and so is nodeId.
 */
function deleteTopics(editor: SheetEditor, topics: Topic[]): { nodeId?: string } {
  const doomed = new Set(topmost(editor.sheet, topics));
  for (const topic of doomed) editor.remove(topic.id);
  const [first] = doomed;
  return { nodeId: first && neighbourOf(first, (topic) => !doomed.has(topic))?.id };
}

/**
 * Used for copying and cutting alike. Each call replaces copiedAssetIds, so it names the images of
 * the latest branch and of no earlier one.
 */
function copyToClipboard(library: Library, topicId: string): Subtree {
  const { content, sheet } = library.open();
  const subtree = copyBranch(content, sheet, topicId);
  library.copiedAssetIds = subtree.assets.map((asset) => asset.id);
  return subtree;
}

function insertCopy(editor: SheetEditor, underId: string, subtree: Subtree, index?: number) {
  const copy = withNewIds(subtree);
  const copyId = editor.insert(underId, copy, index);
  // Hands each pasted topic the ids it had before the cut. The match is by position: for a branch
  // A with A1 and A2, formerIds[1] goes to the copy of A1. A list with no node at its position
  // falls to the top of the copy.
  subtree.cutFrom?.formerIds.forEach((ids, at) => {
    editor.update(copy.nodes[at]?.id ?? copyId, { [FORMER_IDS]: ids });
  });
  // The offset was from the original's place, and means nothing at the copy's.
  editor.setExtension(copyId, CANVAS_EXTENSION, null);
  return { nodeId: copyId };
}

function originOf(editor: SheetEditor, top: Topic, documentId: string): Subtree["cutFrom"] {
  const { replica } = editor.transaction;
  // The current id goes after the older ones, so a topic with id "b" that was "a" before an
  // earlier cut gives ["a", "b"].
  const formerIds = branchOf(top).map(({ id, key }) => [...formerIdsOf(replica.fields(key)), id]);
  return { documentId, key: top.key, formerIds };
}

/** The document that a branch was cut from cannot see where in another one it was pasted. */
function reportPastedInPrivate(library: Library, { cutFrom }: Subtree): void {
  if (!cutFrom || cutFrom.documentId === library.openId || !library.find(cutFrom.documentId))
    return;
  library.replica(cutFrom.documentId).set(META, leftPrivateField(cutFrom.key), true);
  library.save(cutFrom.documentId);
}

function connectInOrder(editor: SheetEditor, topics: Topic[]): void {
  if (topics.length < 2) refuse("COMMAND_REJECTED", "请至少选择两个主题。");
  // Pairs are directed: a relation from A to B does not stop one from B to A. For A, B, C the loop
  // adds A to B and B to C, and a second run adds nothing. New pairs need not go into the set,
  // since batchNodes passes no topic twice.
  const joined = new Set(editor.sheet.relations.map(({ data }) => `${data.from}\n${data.to}`));
  topics.forEach(({ id: to }, i) => {
    const from = topics[i - 1]?.id;
    if (from && !joined.has(`${from}\n${to}`)) addRelation(editor, { from, to });
  });
}

function runBatch(
  editor: SheetEditor,
  topics: Topic[],
  operation: v.InferOutput<typeof BatchOperationSchema>,
) {
  // A selection may hold the root among others; it then simply stays where it is.
  const branches = topics.length > 1 ? topics.filter(({ parent }) => parent) : topics;
  switch (operation.kind) {
    case "style":
      // The root is styled too, as this goes over topics and not branches. replaceStyle clears
      // what it is not given, so the present style is spread in first: a bold topic that gets a
      // colour stays bold. Null clears the whole style.
      for (const { id, data } of topics) {
        replaceStyle(editor, id, operation.style && { ...data.style, ...operation.style });
      }
      return {};
    case "connect":
      connectInOrder(editor, topics);
      return {};
    case "move":
      for (const { id } of topmost(editor.sheet, branches)) editor.rehang(id, operation.parentId);
      return {};
    case "delete":
      return deleteTopics(editor, branches);
  }
}

export const structureActions = {
  undo: changing({}, (library) => travel(library, "undo")),
  redo: changing({}, (library) => travel(library, "redo")),

  addChild: editing({ parentId }, (editor, { parentId }) => ({
    nodeId: editor.add(parentId, { title: "" }),
  })),

  addSibling: editing({ nodeId }, (editor, { nodeId }) => {
    const { parent, order } = branchTopic(editor, nodeId, "中心主题不能添加同级主题。");
    return { nodeId: editor.add(parent.id, { title: "" }, order + 1) };
  }),

  deleteNode: editing({ nodeId }, (editor, { nodeId }) =>
    deleteTopics(editor, [findTopic(editor.sheet, nodeId)]),
  ),

  moveNodeUp: editing({ nodeId }, (editor, { nodeId }) => {
    const { parent, order } = branchTopic(editor, nodeId);
    if (order === 0) refusePlacement("已经是第一个同级主题了。");
    editor.move(nodeId, parent.id, order - 1);
    return { nodeId };
  }),

  moveNodeDown: editing({ nodeId }, (editor, { nodeId }) => {
    const { parent, order } = branchTopic(editor, nodeId);
    if (order === parent.children.length - 1) refusePlacement("已经是最后一个同级主题了。");
    editor.move(nodeId, parent.id, order + 1);
    return { nodeId };
  }),

  indentNode: editing({ nodeId }, (editor, { nodeId }) => {
    const { parent, order } = branchTopic(editor, nodeId);
    // For the first sibling order - 1 is -1, which finds undefined and so ends in the refusal.
    const previous = parent.children[order - 1] ?? refusePlacement("前面没有同级主题，无法降级。");
    editor.rehang(nodeId, previous.id);
    return { nodeId };
  }),

  outdentNode: editing({ nodeId }, (editor, { nodeId }) => {
    const { parent } = branchTopic(editor, nodeId);
    // A parent without a parent is the root, so the topic is already at the first level. Otherwise
    // it lands right behind its old parent: with that at order 2, the index is 3.
    const above = parent.parent ?? refusePlacement("已经是一级分支，无法再升级。");
    editor.rehang(nodeId, above.id, parent.order + 1);
    return { nodeId };
  }),

  moveNode: editing(
    { nodeId, parentId, index: v.optional(v.pipe(v.number(), v.integer(), v.minValue(0))) },
    (editor, { nodeId, parentId, index }) => {
      editor.rehang(nodeId, parentId, index);
      return { nodeId };
    },
  ),

  copySubtree: reading({ nodeId }, (library, { nodeId }) => ({
    extras: { subtree: copyToClipboard(library, nodeId) },
  })),

  cutSubtree: editing({ nodeId }, (editor, { nodeId }, library) => {
    branchTopic(editor, nodeId, "中心主题不能剪切。");
    // The sheet's own topic is needed here, since deleteTopics compares by identity and
    // branchTopic returns a copy.
    const topic = findTopic(editor.sheet, nodeId);
    // Origin and copy are taken before deleteTopics runs; afterwards there would be no branch left
    // to read.
    const cutFrom = originOf(editor, topic, library.open().id);
    const subtree = { ...copyToClipboard(library, nodeId), cutFrom };
    return { ...deleteTopics(editor, [topic]), extras: { subtree } };
  }),

  pasteSubtree: editing(
    { parentId, subtree: ruled(SubtreeSchema, "剪贴板中的内容无法粘贴，请重新复制。") },
    (editor, { parentId, subtree }, library) => {
      if (isPrivate(findTopic(editor.sheet, parentId))) reportPastedInPrivate(library, subtree);
      return insertCopy(editor, parentId, subtree);
    },
  ),

  duplicateSubtree: editing({ nodeId }, (editor, { nodeId }) => {
    const { parent, order } = branchTopic(editor, nodeId, "中心主题不能创建副本。");
    // Goes round the clipboard: copyToClipboard would replace the library's copiedAssetIds.
    const subtree = copyBranch(editor.content, editor.sheet, nodeId);
    return insertCopy(editor, parent.id, subtree, order + 1);
  }),

  pasteOutlineText: editing(
    { parentId, outlineText: v.string() },
    (editor, { parentId, outlineText }) => {
      // Each top-level topic of the text is added under the parent, but only the first one's id is
      // returned. Text that yields no topic leaves first undefined and is refused.
      const [first] = parseOutlineText(outlineText).map((topic) => editor.add(parentId, topic));
      return { nodeId: first ?? refuse("COMMAND_REJECTED", "没有可以生成主题的文字。") };
    },
  ),

  batchNodes: editing(
    { nodeIds: v.array(id), operation: BatchOperationSchema },
    (editor, { nodeIds, operation }) => {
      // A collaborator may have deleted some of a selection that was made a while ago.
      const topics = [...new Set(nodeIds)].flatMap((id) => editor.sheet.topics.get(id) ?? []);
      // Refuses only when none of the selection is left. The set above keeps the order of first
      // mention, which connect then follows.
      if (topics.length === 0) refuse("NODE_NOT_FOUND", "请先选择要操作的主题。");
      return runBatch(editor, topics, operation);
    },
  ),
};
