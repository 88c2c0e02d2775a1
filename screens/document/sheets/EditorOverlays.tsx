/*
 * Mounts the dialogs that can stand over the editor, beside the presence sheet and the stage. Each
 * `DialogMount` takes its subject from the current snapshot: an overlay of a given kind, a
 * relation, a group or a topic. A subject opens the dialog and its loss closes it; closing sets
 * the state named by `clears` to null, which is `overlay` unless another is given. As `overlay`
 * holds a single value, setting a new kind there moves the user from one dialog to the next.
 */
import { resolveSheetEntryTitle } from "@velmora/format";
import { AiBranchModal } from "@/ai/sheets/branch/AiBranchModal";
import { AiCreateModal } from "@/ai/sheets/create/AiCreateModal";
import { CloudAccountModal } from "@/cloud/account/CloudAccountModal";
import { ExportAndShareModal } from "@/device/sharing/ExportAndShareModal";
import { GroupDetailSheet } from "../../dialogs/GroupDetailSheet";
import { HarvestMethodModal } from "../../dialogs/HarvestMethodModal";
import { MoveNodeModal } from "../../dialogs/MoveNodeModal";
import { OutlinePasteModal } from "../../dialogs/OutlinePasteModal";
import { RelationDetailSheet } from "../../dialogs/RelationDetailSheet";
import { SheetsAndLayoutModal } from "../../dialogs/SheetsAndLayoutModal";
import { ThemePickerModal } from "../../dialogs/ThemePickerModal";
import { zoomControlsOf } from "../chrome/zoomControls";
import { endMultiSelect } from "../commands/multiSelect";
import { showAiDraft } from "../commands/overlays";
import { offerIfTopicIsGone } from "../commands/recovery";
import type { EditorProps } from "../editorProps";
import { DialogMount, overlayOf } from "./DialogMount";
import { PresenceSheet } from "./PresenceSheet";
import { StagePresenter } from "./StagePresenter";

/**
 * For these three the subject only opens the dialog; what they show comes from the current
 * document. An empty document title gives the harvest dialog a fixed default title instead.
 */
function DocumentDialogs(screen: EditorProps) {
  const { document, model, viewState } = screen.now;
  // Zoom controls go with the map view; in another view the sheets dialog gets undefined for them.
  const zoomControls = viewState.view === "map" ? zoomControlsOf(screen) : undefined;
  return (
    <>
      <DialogMount screen={screen} subject={overlayOf(screen, "sheets")}>
        {(dialog) => (
          <SheetsAndLayoutModal {...dialog} document={document} zoomControls={zoomControls} />
        )}
      </DialogMount>
      <DialogMount screen={screen} subject={overlayOf(screen, "theme")}>
        {(dialog) => <ThemePickerModal {...dialog} document={document} model={model} />}
      </DialogMount>
      <DialogMount screen={screen} subject={overlayOf(screen, "harvest")}>
        {(dialog) => (
          <HarvestMethodModal {...dialog} defaultTitle={document.title || "个人思考骨架"} />
        )}
      </DialogMount>
    </>
  );
}

/**
 * The export dialog can hand over to the account dialog: `onOpenAccount` replaces the "export"
 * overlay with "account", so one loses its subject as the other gains it. Once redrawn as leaving,
 * the export dialog can no longer clear the overlay that took its place.
 */
function CloudDialogs(screen: EditorProps) {
  const { document, model, selected } = screen.now;
  // The library entry with the same id supplies the title for sharing; when the list has none, the
  // open document itself is used.
  const entry = model.entries.find(({ id }) => id === document.id);
  return (
    <>
      <DialogMount screen={screen} subject={overlayOf(screen, "export")}>
        {(dialog) => (
          <ExportAndShareModal
            {...dialog}
            hasEditorContext
            model={model}
            documentId={document.id}
            documentTitle={resolveSheetEntryTitle(entry ?? document)}
            selectedNodeId={selected?.id}
            activeSheetId={document.activeSheetId}
            onOpenAccount={() => screen.editor.set({ overlay: { kind: "account" } })}
          />
        )}
      </DialogMount>
      <DialogMount screen={screen} subject={overlayOf(screen, "account")}>
        {(dialog) => <CloudAccountModal {...dialog} model={model} />}
      </DialogMount>
    </>
  );
}

/**
 * One move dialog serves two overlay kinds: "move" passes a node and no batch ids, "batch-move"
 * passes a null node and the ids, and ends multi-select once they have moved. Relations and groups
 * live outside `overlay`, so they name their own state to clear; without `clears`, closing a
 * relation would leave `relationId` set and the dialog open. The outline dialog hands its text
 * back when hidden, together with the topic id it was opened for.
 */
function TopicDialogs(screen: EditorProps) {
  const { editor, now, handlers } = screen;
  const { document, readonly } = now;
  return (
    <>
      <DialogMount screen={screen} subject={overlayOf(screen, "move", "batch-move")}>
        {(dialog, move) => (
          <MoveNodeModal
            {...dialog}
            document={document}
            node={move.kind === "move" ? now.nodesById.get(move.nodeId) : null}
            batchNodeIds={move.kind === "batch-move" ? move.nodeIds : undefined}
            onMovedBatch={() => endMultiSelect(editor)}
          />
        )}
      </DialogMount>
      <DialogMount screen={screen} subject={overlayOf(screen, "outline-paste")}>
        {(dialog, { nodeId }) => (
          <OutlinePasteModal
            {...dialog}
            nodeId={nodeId}
            onApplied={() => editor.ensureSaved()}
            onHidden={(text) => offerIfTopicIsGone(editor, nodeId, text)}
          />
        )}
      </DialogMount>
      <DialogMount screen={screen} subject={now.relation} clears="relationId">
        {(dialog, relation) => (
          <RelationDetailSheet
            {...dialog}
            relation={relation}
            fieldDrafts={editor.fieldDrafts}
            document={document}
            readonly={readonly}
            onJumpToNode={handlers.view.onSelectNodeById}
          />
        )}
      </DialogMount>
      <DialogMount screen={screen} subject={now.selectedGroup} clears="selectedGroup">
        {(dialog, group) => (
          <GroupDetailSheet
            {...dialog}
            group={group}
            fieldDrafts={editor.fieldDrafts}
            document={document}
            readonly={readonly}
          />
        )}
      </DialogMount>
    </>
  );
}

/**
 * The branch dialog needs a topic, while the presentation dialog works with the model alone and is
 * locked to its task kind. An applied presentation leads on to the stage through the header's own
 * handler.
 */
function AiDialogs(screen: EditorProps) {
  const { editor, now, handlers } = screen;
  const { model } = now;
  // The overlay carries only an id, so the subject is the topic looked up from it. If that topic
  // goes while the dialog is open, the lookup yields undefined and the dialog leaves.
  const branch = overlayOf(screen, "ai-branch");
  return (
    <>
      <DialogMount screen={screen} subject={branch && now.nodesById.get(branch.nodeId)}>
        {(dialog, node) => <AiBranchModal {...dialog} model={model} targetNode={node} />}
      </DialogMount>
      <DialogMount screen={screen} subject={overlayOf(screen, "ai-presentation")}>
        {(dialog) => (
          <AiCreateModal
            {...dialog}
            model={model}
            initialTaskKind="presentation"
            lockTaskKind
            onAppliedStage={handlers.header.onOpenStage}
            onReopenedInMap={() => showAiDraft(editor)}
          />
        )}
      </DialogMount>
    </>
  );
}

/** The dialogs over the editor. Each is built only while it is open. */
export function EditorOverlays(screen: EditorProps) {
  // The mounts stay in place whether or not their dialogs are open. Rendering one only while it
  // has a subject would throw away the latched content that a leaving dialog still shows.
  return (
    <>
      <DocumentDialogs {...screen} />
      <CloudDialogs {...screen} />
      <TopicDialogs {...screen} />
      <AiDialogs {...screen} />
      <PresenceSheet {...screen} />
      <StagePresenter {...screen} />
    </>
  );
}
