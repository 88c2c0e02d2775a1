import { createObservable, type EngineDocument, type Observable } from "@velmora/format";
import type { ActionSuccess, AppActions, AppModel, Outcome } from "@velmora/model";
import type {
  getOrCreateFieldsCell,
  getOrCreateJournalCell,
  getOrCreateViewCell,
} from "@velmora/storage";
import type { ConfirmedTextInputHandle } from "@velmora/ui";
import type { Locate } from "@/map/documentViewInputs";
import { isLargeNativeMap } from "@/map/minimap/largeMap";
import type { NativeMapViewportHandle } from "@/map/viewport/types";
import type { StageModalHandle } from "@/stage/screen/screenProps";
import { createFieldDrafts, type FieldDrafts } from "../../dialogs/fieldDrafts";
import { type EditorState, INITIAL_EDITOR_STATE, type SeenMap } from "./editorState";
import { guardChanges, guardReadOnly } from "./readOnlyGuard";
import {
  createSnapshotMaker,
  type EditorSettings,
  type EditorSnapshot,
  type GuardedSettings,
  sameItems,
} from "./snapshot";

export type LiveModel = Pick<Observable<AppModel>, "get" | "subscribe">;

/** What the editor needs of the application and the device. */
export interface EditorHost {
  /** Read directly, not through a redraw, so that a step sees what the step before it did. */
  liveModel: LiveModel;
  view: ReturnType<typeof getOrCreateViewCell>;
  journal: ReturnType<typeof getOrCreateJournalCell>;
  fields: ReturnType<typeof getOrCreateFieldsCell>;
  dismissKeyboard(): void;
  giveSelectionFeedback(): void;
  isTextInputFocused(): boolean;
  /** How many sheets and stages are open, the editor's own among them. */
  countOverlays(): number;
}

/** A rule that keeps the editor in step. It runs at the start, and whenever what it is `on` changes. */
export interface Reaction {
  on(now: EditorSnapshot): unknown[];
  /** May return what to do before it runs again, and when the editor stops. */
  run(editor: Editor): unknown;
}

function modelOnceLoaded(liveModel: LiveModel): Promise<AppModel> {
  return new Promise((resolve) => {
    const check = () => {
      if (liveModel.get().libraryPhase === "loading") return;
      unsubscribe();
      resolve(liveModel.get());
    };
    const unsubscribe = liveModel.subscribe(check);
    check();
  });
}

const slot = <T>(): { current: T | null } => ({ current: null });

/**
 * The state of the one open document's editor, readable at any moment, and the guard through
 * which its operations run. The commands are plain functions over it; it knows no views.
 */
export class Editor {
  /** Filled by the views while they are shown. */
  readonly refs = {
    nodeInput: slot<ConfirmedTextInputHandle>(),
    titleInput: slot<ConfirmedTextInputHandle>(),
    propTitleInput: slot<ConfirmedTextInputHandle>(),
    noteInput: slot<ConfirmedTextInputHandle>(),
    noteSelection: { current: { start: 0, end: 0 } },
    typeAheadInput: slot<{ restart(): void }>(),
    viewport: slot<NativeMapViewportHandle>(),
    stage: slot<StageModalHandle>(),
    locateSelection: slot<Locate>(),
    seenMap: slot<SeenMap>(),
  };
  readonly fieldDrafts: FieldDrafts;

  private state: EditorState;
  private settings: GuardedSettings;
  private snapshot: EditorSnapshot;
  private readonly makeSnapshot = createSnapshotMaker();
  private readonly published = createObservable<EditorSnapshot | null>(null);
  private watchers: { reaction: Reaction; seen?: unknown[]; undo?: unknown }[] = [];
  private changing = false;

  constructor(
    readonly host: EditorHost,
    /** Stays when the model lets go of it, so that the screen can leave with its content. */
    private document: EngineDocument,
    settings: EditorSettings,
  ) {
    const size = { nodeCount: document.nodes.length, contentWidth: 0, contentHeight: 0 };
    this.state = { ...INITIAL_EDITOR_STATE, largeMap: isLargeNativeMap(size) };
    this.fieldDrafts = createFieldDrafts(
      host.fields,
      () => this.state.sheet?.kind === "properties",
    );
    this.settings = this.guarded(settings);
    this.snapshot = this.takeSnapshot();
  }

  get now(): EditorSnapshot {
    return this.snapshot;
  }

  get actions(): AppActions {
    return this.settings.actions;
  }

  readonly subscribe = this.published.subscribe;

  /** Follows the model and the cells. Returns the function that stops the editor. */
  start(reactions: readonly Reaction[]): () => void {
    const { liveModel, view, journal, fields } = this.host;
    const releases = [
      ...[liveModel, view, journal, fields].map((source) => source.subscribe(() => this.refresh())),
      this.fieldDrafts.subscribeStranded(() => this.refresh()),
      ...[view, journal, fields].map((cell) => cell.hold()),
    ];
    this.watchers = reactions.map((reaction) => ({ reaction }));
    this.refresh();
    return () => {
      for (const release of releases) release();
      for (const { undo } of this.watchers.splice(0)) if (typeof undo === "function") undo();
    };
  }

  configure(settings: EditorSettings): void {
    this.settings = this.guarded(settings);
    this.refresh();
  }

  set(patch: Partial<EditorState>): void {
    this.state = { ...this.state, ...patch };
    this.refresh();
  }

  /**
   * Runs one task at a time: a second one is dropped, not queued. What the task throws becomes the
   * notice. Resolves to false when it was dropped, threw, or itself resolved to false. What comes
   * `afterwards` is no longer part of the task, but drawn together with its end.
   */
  async run(task: () => Promise<unknown>, afterwards?: () => void): Promise<boolean> {
    const { running, model } = this.now;
    if (running || model.busy || model.saveState === "saving") return false;
    this.set({ running: true, notice: "" });
    try {
      return (await task()) !== false;
    } catch (error) {
      this.set({
        notice: error instanceof Error ? error.message : "操作未完成，输入仍保留，请重试。",
      });
      return false;
    } finally {
      this.publishAfter(() => {
        this.set({ running: false });
        afterwards?.();
      });
    }
  }

  /** The result of an operation that succeeded. A failure becomes the notice. */
  async resultOf<Fields>(operation: Outcome<Fields>): Promise<(ActionSuccess & Fields) | null> {
    const result = await operation;
    if (result.ok) return result;
    this.set({ notice: result.message });
    return null;
  }

  async step(operation: Outcome): Promise<boolean> {
    return (await this.resultOf(operation)) !== null;
  }

  /** After a failure it tries again, which may take a new engine and waits for that. */
  async ensureSaved(): Promise<boolean> {
    if (this.now.model.saveState === "saved") return true;
    if (!(await this.step(this.actions.retry()))) return false;
    const { libraryPhase, libraryError = "" } = await modelOnceLoaded(this.host.liveModel);
    if (libraryPhase === "error") this.set({ notice: libraryError });
    return libraryPhase === "ready";
  }

  private guarded(settings: EditorSettings): GuardedSettings {
    const actions = guardReadOnly(settings.actions, () => this.document.readonly);
    const dialogActions = guardChanges(actions, async (proceed) => {
      const { libraryPhase, saveTimedOut } = this.now.model;
      // Not after a failed write: its change is on screen already, and would be made twice.
      if (libraryPhase === "error" || saveTimedOut) await this.ensureSaved();
      return proceed();
    });
    return { ...settings, actions, dialogActions };
  }

  private takeSnapshot(): EditorSnapshot {
    const model = this.host.liveModel.get();
    if (model.document?.id === this.document.id) this.document = model.document;
    const view = this.host.view.getSnapshot();
    const journal = this.host.journal.getSnapshot();
    const fields = this.host.fields.getSnapshot();
    return this.makeSnapshot({
      ...this.state,
      ...this.settings,
      model,
      document: this.document,
      viewState: view.value,
      ready: view.ready && journal.ready && fields.ready,
      strandedTexts: this.fieldDrafts.stranded(),
      cellError: journal.error ?? fields.error ?? view.error,
    });
  }

  private refresh(): void {
    this.snapshot = this.takeSnapshot();
    if (!this.changing) this.publishAfter();
  }

  /** The views hear of a change only after the reactions have come to rest. */
  private publishAfter(change?: () => void): void {
    this.changing = true;
    try {
      change?.();
      while (this.runDueReaction());
    } finally {
      this.changing = false;
    }
    this.published.set(this.snapshot);
  }

  private runDueReaction(): boolean {
    for (const watcher of this.watchers) {
      const watched = watcher.reaction.on(this.snapshot);
      if (watcher.seen && sameItems(watcher.seen, watched)) continue;
      watcher.seen = watched;
      if (typeof watcher.undo === "function") watcher.undo();
      watcher.undo = watcher.reaction.run(this);
      return true;
    }
    return false;
  }
}
