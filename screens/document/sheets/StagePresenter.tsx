/*
 * Shows the stage over the editor while `now.stage` is set, using the same mount as the dialogs
 * but clearing `stage` on close. Changes made in the stage are written back to that state, so the
 * editor holds the current one.
 */
import { needsSignIn } from "@velmora/model";
import { StageModal } from "@/stage/screen/StageModal";
import { revealNode } from "../commands/selection";
import type { EditorProps } from "../editorProps";
import { DialogMount } from "./DialogMount";

export function StagePresenter(screen: EditorProps) {
  const { editor, now } = screen;
  const { document, model, readonly } = now;
  // The patch leaves `stage` as it is, so opening the AI dialog does not itself end the stage.
  // Readonly documents pass undefined instead.
  const openAi = () => editor.set({ overlay: { kind: "ai-presentation" } });
  return (
    <DialogMount screen={screen} subject={now.stage} clears="stage">
      {({ frame: _, ...dialog }, stage) => (
        <StageModal
          {...dialog}
          ref={editor.refs.stage}
          stage={stage}
          reducedMotion={now.reducedMotion}
          document={document}
          assetDataUris={model.assetDataUris}
          signedIn={model.cloudAccount !== null && !needsSignIn(model)}
          readonly={readonly}
          onStageChange={(changed) => editor.set({ stage: changed })}
          onSelectFocusNode={(nodeId) => revealNode(editor, nodeId)}
          onOpenAiPresentation={readonly ? undefined : openAi}
          onOpenAccount={() => editor.set({ overlay: { kind: "account" } })}
        />
      )}
    </DialogMount>
  );
}
