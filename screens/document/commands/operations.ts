// The two ways in which a command runs one operation of the table.
import type { AppActions, Outcome } from "@velmora/model";
import type { Editor } from "../state/Editor";
import { showSelection } from "./camera";
import { commitInput } from "./sheet";

export type Operation = (actions: AppActions) => Outcome;

/** What is being typed is committed first: the operation may move or remove its topic. */
export function perform(editor: Editor, operation: Operation): Promise<boolean> {
  return editor.run(
    async () => (await commitInput(editor)) && editor.step(operation(editor.actions)),
  );
}

/** Then selects the given topic, else the one that the operation names, and shows it. */
export async function performAndSelect(editor: Editor, operation: Operation, nodeId?: string) {
  const done = await editor.run(async () => {
    const result =
      (await commitInput(editor)) && (await editor.resultOf(operation(editor.actions)));
    if (!result) return false;
    editor.set({ pendingSelectNodeId: nodeId ?? result.nodeId ?? null });
    return editor.ensureSaved();
  });
  if (done) showSelection(editor);
  return done;
}
