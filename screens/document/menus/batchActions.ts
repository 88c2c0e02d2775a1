/*
 * Builds the buttons for acting on several selected topics at once. The state is read once when
 * the list is built, so the list must be built again when the selection, the busy flag or the
 * right to edit changes. Styling, connecting and deleting go through one batch command, while
 * groups and moving open a further step.
 */
import { resolveSelectionSiblingRange } from "@velmora/geometry";
import { openGroupOver } from "../commands/groups";
import { applyBatch } from "../commands/multiSelect";
import type { Editor } from "../state/Editor";

export interface BatchAction {
  id: string;
  label: string;
  tone?: "accent" | "danger";
  disabled: boolean;
  onPress: () => void;
}

const HIGHLIGHT = { fontWeight: "bold", backgroundColor: "#EFF0DE" } as const;

export function batchActions(editor: Editor): BatchAction[] {
  const { multiSelectIds, document, busy, readonly } = editor.now;
  const nodeIds = [...(multiSelectIds ?? [])];
  // Boundary and summary need a sibling range, so without one both are disabled.
  const range = resolveSelectionSiblingRange(document.nodes, nodeIds);
  // An empty or missing selection blocks everything. Connecting needs two topics as well, so with
  // one selected it alone is additionally disabled.
  const blocked = busy || readonly || nodeIds.length === 0;
  return [
    {
      id: "jor-batch-style",
      label: "高亮标注",
      disabled: blocked,
      onPress: () => applyBatch(editor, { kind: "style", style: HIGHLIGHT }),
    },
    {
      id: "jor-batch-connect",
      label: "串联关系线",
      tone: "accent",
      disabled: blocked || nodeIds.length < 2,
      onPress: () => applyBatch(editor, { kind: "connect" }),
    },
    {
      id: "jor-batch-boundary",
      label: "建立外框",
      tone: "accent",
      disabled: blocked || !range,
      onPress: () => range && openGroupOver(editor, "boundary", range),
    },
    {
      id: "jor-batch-summary",
      label: "添加概要",
      tone: "accent",
      disabled: blocked || !range,
      onPress: () => range && openGroupOver(editor, "summary", range),
    },
    {
      id: "jor-batch-move",
      label: "批量移动",
      disabled: blocked,
      onPress: () => editor.set({ overlay: { kind: "batch-move", nodeIds } }),
    },
    {
      id: "jor-batch-delete",
      label: "批量删除",
      tone: "danger",
      disabled: blocked,
      onPress: () => applyBatch(editor, { kind: "delete" }),
    },
  ];
}
