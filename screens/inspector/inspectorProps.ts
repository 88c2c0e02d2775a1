import type { DocumentNode, EngineDocument, GroupRef, NoteFormat } from "@velmora/format";
import type { AppActions, AppModel } from "@velmora/model";
import type { ConfirmedTextInputHandle, PresentationFrame } from "@velmora/ui";
import type { RefObject } from "react";
import type { FieldDrafts } from "../dialogs/fieldDrafts";
import type { MarkdownInsertMode, NoteSelection } from "./markdownToolbar";

export type InspectorTab = "content" | "style" | "stage";
export type NoteViewMode = "edit" | "preview";

interface SharedInputs {
  frame: PresentationFrame;
  readonly: boolean;
  /** Pending like the note itself, and saved with it. */
  noteFormat: NoteFormat;
  onChangeNoteFormat: (format: NoteFormat) => void;
  suppressTestIds?: boolean;
}

/** The title and the note. They belong to the document screen's draft until that is committed. */
export interface DraftInputs extends SharedInputs {
  draft: { title: string; note: string };
  noteViewMode: NoteViewMode;
  busy: boolean;
  compact?: boolean;
  propTitleInputRef: RefObject<ConfirmedTextInputHandle | null>;
  noteInputRef: RefObject<ConfirmedTextInputHandle | null>;
  /** Where the Markdown toolbar inserts. */
  noteSelectionRef: RefObject<NoteSelection>;
  onChangeTitle: (title: string) => void;
  onChangeNote: (note: string) => void;
  onChangeNoteViewMode: (mode: NoteViewMode) => void;
  onClearNote: () => void;
  onInsertMarkdown: (marker: string, mode: MarkdownInsertMode) => void;
}

/** Every other property of the topic. These change the document at once. */
export interface ExtrasInputs extends SharedInputs {
  node: DocumentNode;
  document: EngineDocument;
  actions: AppActions;
  assetDataUris?: AppModel["assetDataUris"];
  mapThemes?: AppModel["mapThemes"];
  /** The fields that save by themselves enter here, so that a commit takes their text along. */
  fieldDrafts: FieldDrafts;
  /** Saves the draft without closing, and tells whether that worked. */
  onCommitBeforeAction: () => Promise<boolean>;
  onSelectNodeById: (nodeId: string) => void;
  onStartCanvasConnect: (nodeId: string) => void;
  onOpenGroupDetail: (group: GroupRef) => void;
  onCloseSheet: () => void;
}
