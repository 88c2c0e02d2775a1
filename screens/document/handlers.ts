/*
 * Binds one editor to the commands and groups the results by the view or control that takes them.
 * Many handlers only put the editor in front of the arguments; others pick a topic, add a fixed
 * option or set a piece of state directly. They hold the editor and not a snapshot, so those that
 * need state read `editor.now` when called and the same functions stay correct as the document
 * changes. The refs are handed out here as well, which lets the commands reach the fields that the
 * views attach to them.
 */
import type { DocumentNode, DocumentRelation, GroupRef, NoteFormat } from "@velmora/format";
import type { Locate } from "@/map/documentViewInputs";
import type { NoteViewMode } from "../inspector/inspectorProps";
import * as camera from "./commands/camera";
import { toggleFind } from "./commands/find";
import { finishEditing, setEditing } from "./commands/inlineEdit";
import { toggleMultiSelect } from "./commands/multiSelect";
import { openAiBranch, openDocumentMenu, openOverlay } from "./commands/overlays";
import * as inspector from "./commands/properties";
import { revealNode } from "./commands/selection";
import { afterCommit, cancelSheet, closeSheet, commitSheet, finishSheet } from "./commands/sheet";
import { openStagePresenter } from "./commands/stage";
import * as topics from "./commands/topics";
import type { Editor } from "./state/Editor";

/**
 * The commands under the names by which the views and controls take them. Made once for an
 * editor, so that a memoised view is never drawn again for a handler's sake.
 */
export function createHandlers(editor: Editor) {
  // `bound(topics.moveNode)` called with (a, p, 0) runs topics.moveNode(editor, a, p, 0). Whatever
  // the view passes goes on to the command, including an argument meant for nobody, so a command
  // with an optional parameter needs care.
  const bound =
    <Args extends unknown[], Result>(command: (editor: Editor, ...args: Args) => Result) =>
    (...args: Args) =>
      command(editor, ...args);
  const { refs } = editor;

  // Called once for each kind while the handlers are made, and the function it returns is what a
  // press calls with the group's id.
  const pressGroup = (kind: GroupRef["kind"]) => (id: string) => {
    // A press during a running task is dropped and not kept for later. Otherwise the group is
    // selected only once the typed input has been committed.
    if (!editor.now.busy)
      void afterCommit(editor, () => editor.set({ selectedGroup: { kind, id } }));
  };

  return {
    camera: {
      onZoomIn: bound(camera.zoomIn),
      onZoomOut: bound(camera.zoomOut),
      onZoomReset: bound(camera.zoomReset),
      onFit: bound(camera.fit),
      onLocate: bound(camera.locate),
      onToggleMinimap: (open: boolean) => editor.set({ minimapOverride: open }),
    },

    header: {
      onMore: bound(openDocumentMenu),
      onToggleView: bound(camera.toggleView),
      onUndo: bound(topics.undo),
      onRedo: bound(topics.redo),
      // The selection is read at the press. It may be undefined, which editNode answers by doing
      // nothing.
      onEditNode: () => topics.editNode(editor, editor.now.selected),
      onAddChild: bound(topics.addChild),
      onAddSibling: bound(topics.addSibling),
      onNodeMore: () => topics.openNodeMenu(editor, editor.now.selected),
      onToggleInspector: bound(inspector.toggleInspector),
      onOpenSheets: () => openOverlay(editor, { kind: "sheets" }),
      onOpenTheme: () => openOverlay(editor, { kind: "theme" }),
      onOpenExport: () => openOverlay(editor, { kind: "export" }),
      onOpenAi: bound(openAiBranch),
      onOpenFind: bound(toggleFind),
      // Wrapped and not bound, because openStagePresenter takes an optional theme and would use
      // whatever the control passes as one.
      onOpenStage: () => openStagePresenter(editor),
    },

    bars: {
      // Opens the same menu as onNodeMore, but with the scope "add" in place of the default
      // "node".
      onAddMore: () => topics.openNodeMenu(editor, editor.now.selected, "add"),
      onOpenNote: bound(inspector.properties),
      onDone: bound(finishEditing),
    },

    view: {
      nodeInputRef: refs.nodeInput,
      viewportRef: refs.viewport,
      setEditing: bound(setEditing),
      onSelect: bound(topics.selectNode),
      onEdit: bound(topics.editNode),
      // Passes the topic alone, so the default scope holds even if the view sends more arguments.
      onMore: (node: DocumentNode) => topics.openNodeMenu(editor, node),
      onBackgroundPress: bound(finishEditing),
      onToggleCollapse: bound(topics.toggleCollapse),
      onSelectNodeById: bound(revealNode),
      onOpenNote: ({ id }: DocumentNode) =>
        inspector.openPropertiesForNodeId(editor, id, { preferPreview: true }),
      onRelationPress: ({ id }: DocumentRelation) => {
        // Follows the rule of pressGroup: ignored while busy, and typed input is committed before
        // the relation opens.
        if (!editor.now.busy) void afterCommit(editor, () => editor.set({ relationId: id }));
      },
      onPressBoundary: pressGroup("boundary"),
      onPressSummary: pressGroup("summary"),
      onCompleteConnect: bound(topics.completeConnect),
      onToggleMultiSelect: bound(toggleMultiSelect),
      onViewportChange: bound(camera.recordPose),
      // The view hands in its own function for locating, or null when it has none to offer. It
      // goes into a ref and not into the state, so handing it over does not change the snapshot.
      onLocateReady: (locate: Locate | null) => {
        refs.locateSelection.current = locate;
      },
      onCloseMinimap: () => editor.set({ minimapOverride: false }),
      onLargeMapChange: (largeMap: boolean) => editor.set({ largeMap }),
    },

    /** For the view of a document that can be changed. */
    drag: {
      onMoveNode: bound(topics.moveNode),
      onSetNodeCanvasOffset: bound(topics.offsetNode),
    },

    sheetHeader: { onCancel: bound(cancelSheet), onDone: bound(finishSheet) },

    inspector: {
      propTitleInputRef: refs.propTitleInput,
      noteInputRef: refs.noteInput,
      noteSelectionRef: refs.noteSelection,
      fieldDrafts: editor.fieldDrafts,
      // Each field sends only its own part, so a change of the title does not carry an older note
      // along.
      onChangeTitle: (title: string) => inspector.changeProperties(editor, { title }),
      onChangeNote: (note: string) => inspector.changeProperties(editor, { note }),
      onChangeNoteFormat: (noteFormat: NoteFormat) =>
        inspector.changeProperties(editor, { noteFormat }),
      onChangeNoteViewMode: (noteViewMode: NoteViewMode) => editor.set({ noteViewMode }),
      onClearNote: bound(inspector.clearNote),
      onInsertMarkdown: bound(inspector.insertMarkdown),
      // The form is committed but stays open. With `close: false` commitSheet does not submit the
      // smaller open forms, so that follows here, and only after the commit has succeeded. Both
      // steps share one task, and the action should go ahead only on true.
      onCommitBeforeAction: () =>
        editor.run(
          async () =>
            (await commitSheet(editor, { close: false })) && editor.fieldDrafts.submitOpenForms(),
        ),
      onSelectNodeById: bound(revealNode),
      onStartCanvasConnect: bound(inspector.startConnecting),
      onOpenGroupDetail: bound(inspector.openGroupDetail),
      onCloseSheet: bound(closeSheet),
    },
  };
}

/**
 * Derived from the function, so a handler that is added or changed above reaches the views' types
 * without a second declaration.
 */
export type EditorHandlers = ReturnType<typeof createHandlers>;
