/*
 * Turns an AI mind-map draft and the user's choices into a plan: a preview, and an `apply` that
 * writes the map. The draft's flat node list is cut down to what hangs from its centre, with
 * edited titles and notes put in. That tree then goes into a new document or, given an
 * `appendTarget`, under an existing topic. Target ids and tree are settled while planning, so the
 * preview and a later `apply` speak of the same thing. The library changes in `apply`, not before.
 */
import {
  AI_EXTENSION,
  type AiDraftOf,
  type AiMapNode,
  type AiReferencePhoto,
  clipAiName,
  ownValue,
} from "@velmora/format";
import { literalTitle, stripInlineMarkdownText } from "@velmora/markdown";
import { findSheet, findTopic, flatten } from "../documents/content";
import type { SheetEditor } from "../documents/editing/SheetEditor";
import { newDocumentId, newId } from "../documents/ids";
import type { Library } from "../documents/Library";
import { newDocument, newSheet } from "../documents/outline";
import { refuse } from "../documents/refuse";
import { aiMark, aiTopic, type Choices, digestOf, editRevertibly, type Plan } from "./plan";

type Tree = [root: AiMapNode, ...below: AiMapNode[]];

const REFERENCE_BRANCH_TITLE = "参考原图";

/** The chosen nodes that hang from the root, in outline order. No cycle can be reached from there. */
function treeOf(nodes: AiMapNode[], isChosen: (node: AiMapNode) => boolean): Tree {
  // Reversed, so that the earliest node of an id is written last and wins: of a, b and a second a,
  // the map holds the first a, and the second is dropped.
  const firstOfId = new Map([...nodes].reverse().map((node) => [node.id, node]));
  const distinct = nodes.filter((node) => firstOfId.get(node.id) === node);
  // Looked up before `isChosen` is asked, so the centre stays even when the selection leaves it
  // out. A second parentless node is not reached from here and drops out.
  const root =
    distinct.find(({ parentId }) => parentId === null) ??
    refuse("FORMAT_INVALID", "AI 草稿缺少中心主题，无法使用。");
  const children = new Map<string | null, AiMapNode[]>();
  for (const node of distinct.filter(isChosen)) {
    children.set(node.parentId, [...(children.get(node.parentId) ?? []), node]);
  }
  return [root, ...flatten(root, ({ id }) => children.get(id) ?? []).slice(1)];
}

function chosenTree(nodes: AiMapNode[], { selectedGroupIds, fieldOverrides = {} }: Choices): Tree {
  // No selection means the whole tree, but an empty one leaves just the centre. A chosen node
  // whose parent is not chosen drops out too, with what hangs from it.
  const selected = selectedGroupIds && new Set(selectedGroupIds);
  const edited = nodes.map((node) => ({
    ...node,
    title: ownValue(fieldOverrides, `${node.id}:title`) ?? node.title,
    note: ownValue(fieldOverrides, `${node.id}:notes`) ?? node.note,
  }));
  return treeOf(edited, ({ id }) => selected?.has(id) ?? true);
}

/** Adds nodes that come in outline order. One whose parent is not among them goes under `parentId`. */
function addNodes(
  editor: SheetEditor,
  parentId: string,
  nodes: AiMapNode[],
  applicationId: string,
) {
  // Draft id to the id of the topic made for it. Parents come before their children, so the entry
  // is there when a child looks it up.
  const ids = new Map<string | null, string>();
  for (const node of nodes) {
    const topic = aiTopic(node.title, node.note, applicationId);
    ids.set(node.id, editor.add(ids.get(node.parentId) ?? parentId, topic));
  }
  return [...ids.values()];
}

function addReferenceBranch(
  editor: SheetEditor,
  parentId: string,
  photos: AiReferencePhoto[] = [],
) {
  if (photos.length === 0) return undefined;
  const idOf = ({ asset }: AiReferencePhoto) => `sha256:${asset.sha256}`;
  editor.registerAssets(
    photos.map((photo) => ({
      id: idOf(photo),
      mimeType: photo.asset.mimeType,
      sizeBytes: photo.asset.byteLength,
      originalName: photo.asset.fileName,
    })),
  );
  const children = photos.map((photo) => ({
    title: literalTitle(photo.label),
    assetIds: [idOf(photo)],
  }));
  return editor.add(parentId, { title: REFERENCE_BRANCH_TITLE, children });
}

const nameOf = (root: AiMapNode) => clipAiName(stripInlineMarkdownText(root.title));

type Placement = Pick<Plan, "apply"> & { documentId: string; sheetId: string; parentId?: string };

/** The map starts as its bare centre, which is also what a revert leaves of it. */
function asNewMap(library: Library, [root, ...below]: Tree, choices: Choices): Placement {
  const {
    targetDocumentId: documentId = newDocumentId(),
    targetSheetId: sheetId = newId("sheet"),
  } = choices;
  const apply: Plan["apply"] = ({ applicationId }) => {
    // The id was settled at planning, so applying the same plan again would replace the first map,
    // with whatever the user has edited in it since.
    if (library.record(documentId)) refuse("DUPLICATE_ID", "这份草稿已经生成过脑图了。");
    const sheet = newSheet({ title: root.title }, { id: sheetId });
    library.create({
      ...newDocument(nameOf(root).trim() || "AI 脑图", [sheet]),
      documentId,
    });
    const applied = editRevertibly(library, { documentId, sheetId }, (editor) => {
      if (root.note) editor.update(sheet.rootId, { note: root.note, noteFormat: "markdown" });
      editor.setExtension(sheet.rootId, AI_EXTENSION, aiMark(applicationId));
      addNodes(editor, sheet.rootId, below, applicationId);
      return {
        nodeId: sheet.rootId,
        referenceBranchNodeId: addReferenceBranch(editor, sheet.rootId, choices.referencePhotos),
      };
    });
    library.show(documentId);
    return applied;
  };
  return { documentId, sheetId, apply };
}

function asBranches(
  library: Library,
  tree: Tree,
  { sheetId, parentNodeId: parentId }: NonNullable<Choices["appendTarget"]>,
  choices: Choices,
): Placement {
  const documentId = choices.targetDocumentId ?? library.open().id;
  // The answer is dropped: the call matters by failing while planning, before `apply` has written
  // anything.
  findTopic(findSheet(library.content(documentId), sheetId), parentId);
  const [root, ...below] = tree;
  // The parent takes the centre's place, unless the centre holds something that would be lost.
  const isRenamed = ownValue(choices.fieldOverrides ?? {}, `${root.id}:title`) !== undefined;
  // A plain centre with children b and c yields two sibling topics under the parent, and b is
  // answered as `nodeId`. With a note, an overridden title or no children, the centre comes along
  // as the one topic on top.
  const nodes = below.length === 0 || root.note || isRenamed ? tree : below;
  const apply: Plan["apply"] = ({ applicationId }) => {
    library.show(documentId, sheetId);
    return editRevertibly(library, { documentId, sheetId }, (editor) => ({
      nodeId: addNodes(editor, parentId, nodes, applicationId)[0],
      referenceBranchNodeId: addReferenceBranch(editor, parentId, choices.referencePhotos),
    }));
  };
  return { documentId, sheetId, parentId, apply };
}

export function planMap(library: Library, draft: AiDraftOf<"mindmap">, choices: Choices): Plan {
  const { nodes } = draft.payload;
  // Counted on the draft before any choice, so deselected nodes are not reported. Five nodes, one
  // repeating an id and one childless with an unknown parent, give a tree of 3 and so 2 strays.
  const strays = nodes.length - treeOf(nodes, () => true).length;
  const tree = chosenTree(nodes, choices);
  const { documentId, sheetId, parentId, apply } = choices.appendTarget
    ? asBranches(library, tree, choices.appendTarget, choices)
    : asNewMap(library, tree, choices);
  return {
    apply,
    preview: {
      taskType: "mindmap",
      title: draft.title || nameOf(tree[0]),
      planHash: digestOf(draft.id, documentId, sheetId, parentId, tree, choices.referencePhotos),
      targetDocumentId: documentId,
      targetSheetId: sheetId,
      targetRootNodeId: parentId,
      groups: [],
      previewNodes: tree,
      warnings: strays > 0 ? [`有 ${strays} 个节点的层级关系无效，已忽略。`] : [],
    },
  };
}
