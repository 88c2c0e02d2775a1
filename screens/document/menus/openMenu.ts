import type { Editor } from "../state/Editor";
import { documentMenu } from "./documentMenu";
import type { ActionMenu } from "./menu";
import { addMenu, nodeMenu } from "./nodeMenu";

/** The open menu as it is at this moment; null without one, or when its topic has gone. */
export function buildOpenMenu(editor: Editor): ActionMenu | null {
  const { sheet, nodesById } = editor.now;
  if (sheet?.kind !== "actions") return null;
  if (!sheet.nodeId) return documentMenu(editor);
  const node = nodesById.get(sheet.nodeId);
  if (!node) return null;
  return sheet.scope === "add" ? addMenu(editor, node) : nodeMenu(editor, node);
}
