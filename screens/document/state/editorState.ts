import type {
  ContentSearchHit,
  DocumentNode,
  GroupRef,
  NoteFormat,
  StagePayload,
} from "@velmora/format";
import type { ViewportPose } from "@velmora/geometry";
import type { KeyPress } from "@velmora/platform/hardwareKeys";
import type { EditorDraft } from "@velmora/storage";
import type { InlineEdit } from "@/map/documentViewInputs";
import type { FieldTarget } from "../../dialogs/fieldDrafts";
import type { NoteViewMode } from "../../inspector/inspectorProps";

/** A topic's menu or, without a topic, the document's. */
export interface ActionsSheet {
  kind: "actions";
  nodeId?: string;
  /** "add" offers only the ways of adding a topic. */
  scope?: "node" | "add";
}

export interface TitleSheet {
  kind: "title";
  title: string;
  initial: string;
}

export interface PropertiesSheet {
  kind: "properties";
  id: string;
  title: string;
  note: string;
  noteFormat: NoteFormat;
  initialTitle: string;
  initialNote: string;
  initialNoteFormat: NoteFormat;
}

export type FormSheet = TitleSheet | PropertiesSheet;
export type EditorSheet = ActionsSheet | FormSheet;

export type EditorOverlay =
  | { kind: "sheets" | "theme" | "export" | "harvest" | "account" | "ai-presentation" }
  | { kind: "ai-branch" | "move" | "outline-paste"; nodeId: string }
  | { kind: "batch-move"; nodeIds: string[] };

interface TypedAhead {
  /** What the text is kept under, should the topic not come. */
  target: FieldTarget;
  text: string;
  /** An input method has not finished its word. */
  composing: boolean;
  /** How much of the text has become held keys, or was not meant for a title. */
  taken: number;
  /** What the last held key may type after that, although it was taken. */
  echo: string;
}

export interface OpenTypeAhead extends TypedAhead {
  phase: "open";
  /** What stands before the text in the title. */
  lead: string;
}

/**
 * What is typed between the asking for a topic and the moment when its field has the focus:
 * - "waiting" for the keys that are held before it;
 * - "coming": the title before is being saved, and the topic made;
 * - "open": the title takes the text, and its field the focus as soon as no word is cut by that.
 */
export type TypeAhead = (TypedAhead & { phase: "waiting" | "coming" }) | OpenTypeAhead;

/** The map that was last on screen. */
export interface SeenMap {
  sheetId: string;
  focusRootId: string;
  selectedId: string | undefined;
  nodes: readonly DocumentNode[];
  collapsedIds: ReadonlySet<string>;
}

/** What the editor holds beside the document and its stored view state. */
export interface EditorState {
  /** A task of the single-flight guard is under way. */
  running: boolean;
  notice: string;
  /** The editor has closed its document, and goes. */
  closed: boolean;
  /** Why the document could not be opened again. The editor has to go. */
  refusal: string;

  editing: InlineEdit | null;
  typeAhead: TypeAhead | null;
  /** Hardware keys that came before the editor was ready for them, oldest first. */
  heldKeys: readonly KeyPress[];
  /** Input that is in the journal only, and waits for the user to continue or discard it. */
  recovery: EditorDraft;
  /** A topic to select as soon as the document shows it. */
  pendingSelectNodeId: string | null;

  sheet: EditorSheet | null;
  /** Keeps an input that is still finishing from bringing a discarded sheet back. */
  discarding: boolean;
  noteViewMode: NoteViewMode;
  overlay: EditorOverlay | null;
  relationId: string | null;
  selectedGroup: GroupRef | null;
  presenceSheetOpen: boolean;
  /** The last AI draft that opened its dialog, so that it does so only once. */
  openedAiDraftId: string | null;
  stage: StagePayload | null;
  /** The content that `stage` was built from. */
  stageSignature: string;

  findOpen: boolean;
  findQuery: string;
  crossSheetHits: readonly ContentSearchHit[];
  connectingFromId: string | null;
  /** In the order of picking; null outside multi-select. */
  multiSelectIds: ReadonlySet<string> | null;

  scale: number;
  /** Where the camera stood before a branch was focused. */
  savedFullViewport: ViewportPose | undefined;
  largeMap: boolean;
  minimapOverride: boolean | null;
}

export const INITIAL_EDITOR_STATE: EditorState = {
  running: false,
  notice: "",
  closed: false,
  refusal: "",
  editing: null,
  typeAhead: null,
  heldKeys: [],
  recovery: null,
  pendingSelectNodeId: null,
  sheet: null,
  discarding: false,
  noteViewMode: "edit",
  overlay: null,
  relationId: null,
  selectedGroup: null,
  presenceSheetOpen: false,
  openedAiDraftId: null,
  stage: null,
  stageSignature: "",
  findOpen: false,
  findQuery: "",
  crossSheetHits: [],
  connectingFromId: null,
  multiSelectIds: null,
  scale: 1,
  savedFullViewport: undefined,
  largeMap: false,
  minimapOverride: null,
};

export function isForm(sheet: EditorSheet | null): sheet is FormSheet {
  return sheet !== null && sheet.kind !== "actions";
}

export function hasChanges(sheet: EditorSheet | null): boolean {
  if (!isForm(sheet)) return false;
  if (sheet.kind === "title") return sheet.title !== sheet.initial;
  return (
    sheet.title !== sheet.initialTitle ||
    sheet.note !== sheet.initialNote ||
    sheet.noteFormat !== sheet.initialNoteFormat
  );
}

/** The journal's entry for an inline edit: none while the text is as it was. */
export function draftOfEdit(edit: InlineEdit | null): EditorDraft {
  if (!edit || edit.text === edit.initial) return null;
  return { kind: "node", id: edit.id, text: edit.text, initial: edit.initial };
}
