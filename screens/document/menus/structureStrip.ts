/*
 * Builds the chips that change a topic's place in the tree or carry a branch elsewhere. A topic
 * with a parent gets the moving, linking, duplicating and cutting rows first; copy and the two
 * pastes follow for a root as well. Some rows act at once through a command, while others only set
 * editor state from which a next step opens. The whole list passes through `entriesOf`.
 */
import type { DocumentNode } from "@velmora/format";
import type { ActionRowItem } from "@velmora/ui";
import { perform } from "../commands/operations";
import { copySubtree, cutSubtree, duplicateSubtree, pasteSubtree } from "../commands/topics";
import type { Editor } from "../state/Editor";
import { entriesOf, type Row } from "./menu";

type Chip = Row<ActionRowItem>;

/** What only a topic with a parent can do. */
function branchChips(editor: Editor, node: DocumentNode): Chip[] {
  const nodeId = node.id;
  // Returns a press handler, not a result: nothing moves while the chips are being built.
  const move = (name: "moveNodeUp" | "moveNodeDown" | "outdentNode" | "indentNode") => () =>
    perform(editor, (actions) => actions[name](nodeId));
  // For a direct child of the root, `parentId` equals `rootId`, so the `when` of the outdent row
  // is false.
  return [
    { id: "jor-node-move-up", label: "上移", icon: "move-up", onPress: move("moveNodeUp") },
    { id: "jor-node-move-down", label: "下移", icon: "move-down", onPress: move("moveNodeDown") },
    {
      id: "jor-node-outdent",
      label: "升级",
      icon: "outdent",
      when: node.parentId !== editor.now.document.rootId,
      onPress: move("outdentNode"),
    },
    { id: "jor-node-indent", label: "降级", icon: "indent", onPress: move("indentNode") },
    {
      id: "jor-node-move-parent",
      label: "移动到…",
      icon: "relation",
      // Only the id is stored; `TopicDialogs` looks the topic up again when it draws the move
      // dialog.
      onPress: () => editor.set({ overlay: { kind: "move", nodeId } }),
    },
    {
      id: "jor-node-connect-canvas",
      label: "连线",
      icon: "relation",
      onPress: () => editor.set({ connectingFromId: nodeId }),
    },
    {
      id: "jor-node-duplicate-subtree",
      label: "副本",
      icon: "copy",
      onPress: () => duplicateSubtree(editor, node),
    },
    {
      id: "jor-node-cut-subtree",
      label: "剪切",
      icon: "delete",
      destructive: true,
      onPress: () => cutSubtree(editor, node),
    },
  ];
}

export function structureStrip(editor: Editor, node: DocumentNode): ActionRowItem[] {
  // Copying goes too in a readonly document, as this comes before a row is built.
  if (editor.now.readonly) return [];
  return entriesOf<ActionRowItem>(editor, [
    ...(node.parentId ? branchChips(editor, node) : []),
    {
      id: "jor-node-copy-subtree",
      label: "复制分支",
      icon: "copy",
      onPress: () => copySubtree(editor, node),
    },
    {
      id: "jor-node-paste-subtree",
      label: "粘贴子分支",
      icon: "paste",
      when: editor.now.model.copiedSubtree !== null,
      onPress: () => pasteSubtree(editor, node),
    },
    {
      id: "jor-node-paste-outline",
      label: "从大纲文本粘贴子节点",
      icon: "paste",
      onPress: () => editor.set({ overlay: { kind: "outline-paste", nodeId: node.id } }),
    },
  ]);
}
