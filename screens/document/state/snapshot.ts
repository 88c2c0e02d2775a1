import {
  type DocumentNode,
  type DocumentRelation,
  type EngineDocument,
  findById,
} from "@velmora/format";
import type { AppActions, AppModel } from "@velmora/model";
import type { EditorDraft, FieldText, ViewStateValue } from "@velmora/storage";
import type { EditorState } from "./editorState";
import { isWorthOffering } from "./fieldTexts";
import { createNodeIndexer, type NodesById } from "./nodeIndex";
import { findNodes, isInBranch, narrowToBranch } from "./tree";

/** What the screen around the editor may change while it lives. */
export interface EditorSettings {
  actions: AppActions;
  canDockInspector: boolean;
  reducedMotion: boolean;
}

export interface GuardedSettings extends EditorSettings {
  /** A dialog covers the retry and holds typed text, so its own changes replace a failed or hanging engine. */
  dialogActions: AppActions;
}

interface Sources extends EditorState, GuardedSettings {
  model: AppModel;
  document: EngineDocument;
  viewState: ViewStateValue;
  /** The view state and the journals have been loaded. */
  ready: boolean;
  cellError: string | undefined;
  strandedTexts: readonly FieldText[];
}

/** The editor at one moment: its sources, and all that follows from them. */
export interface EditorSnapshot extends Omit<Sources, "recovery"> {
  /** What the recovery banner offers: the journal's draft first, then the texts of fields in turn. */
  recovery: EditorDraft | FieldText;
  /** Deleted elsewhere, no longer shared, or removed on signing out. The screen shows what it had. */
  takenAway: boolean;
  readonly: boolean;
  busy: boolean;
  /** Busy, or a draft waits for its recovery: topics cannot be worked on. */
  locked: boolean;
  /** A title is being edited in place, or is about to be. */
  typing: boolean;
  inspectorDocked: boolean;
  nodesById: NodesById;
  collapsedIds: ReadonlySet<string>;
  /** The document's root, unless a branch is focused. */
  focusRootId: string;
  focusMode: boolean;
  focusedDocument: EngineDocument;
  selected: DocumentNode | undefined;
  /** What adding works on: the edited topic, else the selected one. */
  commandNode: DocumentNode | undefined;
  /** The relation whose dialog is open. */
  relation: DocumentRelation | undefined;
  findMatches: readonly DocumentNode[];
  highlightedNodeIds: ReadonlySet<string> | undefined;
}

export function sameItems(a: readonly unknown[], b: readonly unknown[]): boolean {
  return a.length === b.length && a.every((item, index) => Object.is(item, b[index]));
}

/** Computes again only when an argument has changed. */
function remembering<Args extends unknown[], Result>(compute: (...args: Args) => Result) {
  let last: { args: Args; result: Result } | undefined;
  return (...args: Args): Result => {
    if (!last || !sameItems(last.args, args)) last = { args, result: compute(...args) };
    return last.result;
  };
}

/** Without the topics that somebody has deleted meanwhile. */
function narrowToExisting(ids: ReadonlySet<string> | null, nodesById: NodesById) {
  const isThere = (id: string) => nodesById.has(id);
  return !ids || [...ids].every(isThere) ? ids : new Set([...ids].filter(isThere));
}

/** Each editor has its own, so that what did not change keeps its identity and the views stay still. */
export function createSnapshotMaker() {
  const indexOf = remembering(createNodeIndexer());
  const branchOf = remembering(narrowToBranch);
  const matchesOf = remembering(findNodes);
  const chosenOf = remembering(narrowToExisting);
  const idsOf = remembering((nodes: DocumentNode[]) => new Set(nodes.map(({ id }) => id)));
  // Every write of the view state copies this list, so it is compared by its items.
  const setOf = remembering((...ids: string[]) => new Set(ids));

  return (sources: Sources): EditorSnapshot => {
    const { model, document, viewState, editing } = sources;
    const nodesById = indexOf(document.nodes);
    const existing = (id?: string) => (id === undefined ? undefined : nodesById.get(id));

    const focusRootId = existing(viewState.focusRootId)?.id ?? document.rootId;
    const focusMode = focusRootId !== document.rootId;
    const stored = existing(viewState.selectedId);
    const storedShows = stored && (!focusMode || isInBranch(nodesById, focusRootId, stored.id));
    const selected = storedShows ? stored : existing(focusRootId);

    const busy = sources.running || model.busy || model.saveState === "saving" || !sources.ready;
    const takenAway =
      model.document === null &&
      model.libraryPhase === "ready" &&
      !model.entries.some(({ id }) => id === document.id);
    const findMatches = matchesOf(document.nodes, sources.findOpen ? sources.findQuery : "");
    // What is being typed ahead is on its way to its topic.
    const stranded = sources.typeAhead ? [] : sources.strandedTexts;
    const recovery =
      sources.recovery ??
      stranded.find((draft) => isWorthOffering(draft, { document, nodesById })) ??
      null;
    return {
      ...sources,
      recovery,
      takenAway,
      readonly: document.readonly || takenAway,
      busy,
      locked: busy || recovery !== null,
      typing: editing !== null || sources.typeAhead?.phase === "coming",
      inspectorDocked: sources.canDockInspector && sources.sheet?.kind === "properties",
      nodesById,
      multiSelectIds: chosenOf(sources.multiSelectIds, nodesById),
      collapsedIds: setOf(...viewState.collapsedIds),
      focusRootId,
      focusMode,
      focusedDocument: branchOf(document, focusRootId),
      selected,
      commandNode: existing(editing?.id) ?? selected,
      relation: findById(document.relations, sources.relationId ?? ""),
      findMatches,
      highlightedNodeIds: findMatches.length > 0 ? idsOf(findMatches) : undefined,
    };
  };
}
