import { createObservable } from "@velmora/format";
import {
  type AppActions,
  type AppModel,
  failure,
  type LibraryEntry,
  type OpenDocumentOptions,
  type Outcome,
  reportingFailure,
  UNTITLED_DOCUMENT,
} from "@velmora/model";
import { findActiveCollection, normalizeCollectionName } from "@velmora/storage";
import type { SettingsTab } from "@velmora/ui";
import { accountKey } from "@/cloud/account/sheetContext";
import { type ContentSearchState, createContentSearch, NO_CONTENT_SEARCH } from "./contentSearch";
import {
  DEFAULT_FILTERS,
  type LibraryFilters,
  type LibraryScope,
  namesCollection,
} from "./filters";
import { isCloudOnly } from "./listModel";

export const COLLECTION_NAME_REFUSED = "分组名称不能为空（最多 60 个字符）";

export type LibrarySheetId =
  | "start-more"
  | "methods"
  | "capture"
  | "import"
  | "account"
  | "ai"
  | "settings"
  | "update"
  | "collections";

export type StartTarget = "import" | "methods" | "example" | "stage-join" | "ai";

/** A form shows its failure itself, in `error`, since the sheet covers the screen's alert line. */
export type LibraryEntrySheet = { entry: LibraryEntry; error?: string } & (
  | { kind: "menu" }
  | { kind: "rename"; title: string }
  | { kind: "collection"; newCollectionName: string }
);

export interface ExportTarget {
  entry: LibraryEntry;
  initialMode: "export" | "share";
}

export interface LibraryState extends LibraryFilters, ContentSearchState {
  searchQuery: string;
  sidebarCollapsed: boolean;
  operationRunning: boolean;
  /** What the running operation does, for the status line. */
  operationText: string;
  /** How many cloud maps are on their way to the trash. The library can be used meanwhile. */
  leavingCloud: number;
  refreshing: boolean;
  screenError: string;
  /** What the last operation, though it succeeded, had to leave out. */
  screenWarning: string;
  activeSheet: LibrarySheetId | null;
  settingsInitialTab: SettingsTab;
  entrySheet: LibraryEntrySheet | null;
  /** Outlasts `entrySheet`, so that a leaving sheet still has something to show. */
  shownEntrySheet: LibraryEntrySheet | null;
  exportTarget: ExportTarget | null;
  /** Outlasts `exportTarget` in the same way. */
  shownExportTarget: ExportTarget | null;
}

const INITIAL_STATE: LibraryState = {
  ...DEFAULT_FILTERS,
  ...NO_CONTENT_SEARCH,
  searchQuery: "",
  sidebarCollapsed: false,
  operationRunning: false,
  operationText: "",
  leavingCloud: 0,
  refreshing: false,
  screenError: "",
  screenWarning: "",
  activeSheet: null,
  settingsInitialTab: "general",
  entrySheet: null,
  shownEntrySheet: null,
  exportTarget: null,
  shownExportTarget: null,
};

export interface LibraryInputs {
  model: AppModel;
  actions: AppActions;
  onOpenStageJoin?: () => void;
  /** Grows with every map that another application has opened. */
  mapsFromOutside?: number;
}

/** The library screen's state, and everything that its controls do. */
export class LibraryStore {
  private readonly state = createObservable(INITIAL_STATE);
  /** The collection that the map being created joins, once its id is known. */
  private pendingNewDocumentCollection: string | null = null;
  private unlistedIds: string[] = [];
  private readonly searchContent = createContentSearch(
    (query) => this.actions.searchLibraryContent(query, this.unlistedIds),
    (change) => this.set(change),
  );

  readonly get = this.state.get;
  readonly subscribe = this.state.subscribe;

  constructor(
    private inputs: LibraryInputs,
    private readonly dismissKeyboard: () => void,
  ) {}

  private get actions(): AppActions {
    return this.inputs.actions;
  }

  set(change: Partial<LibraryState>): void {
    const next = { ...this.get(), ...change };
    this.state.set({
      ...next,
      shownEntrySheet: next.entrySheet ?? next.shownEntrySheet,
      shownExportTarget: next.exportTarget ?? next.shownExportTarget,
    });
  }

  /** Takes the screen's newest inputs, and keeps the state true to them. */
  follow(inputs: LibraryInputs): void {
    const { model: before, mapsFromOutside } = this.inputs;
    const { document, libraryShelf, libraryPhase } = inputs.model;
    this.inputs = inputs;
    if (mapsFromOutside !== inputs.mapsFromOutside) this.makeWay();

    // A search is half-typed text too, and no business of the next account.
    if (before.cloudAccount && accountKey(before) !== accountKey(inputs.model)) {
      this.setSearchQuery("");
    }

    const { collectionFilter, searchQuery } = this.get();
    if (
      namesCollection(collectionFilter) &&
      !findActiveCollection(libraryShelf, collectionFilter)
    ) {
      this.set({ collectionFilter: "all" });
    }

    const collectionId = this.pendingNewDocumentCollection;
    if (collectionId && document && document.id !== before.document?.id) {
      this.pendingNewDocumentCollection = null;
      void this.actions.assignDocumentCollection(document.id, collectionId);
    }

    // The hits date from before the edits, or from before the engine could answer.
    const hitsOutdated = (before.document && !document) || libraryPhase !== before.libraryPhase;
    if (searchQuery && hitsOutdated) this.retryContentSearch();
  }

  /** One operation at a time. Its failure goes to the alert line; a refusal shows nothing. */
  async run(operation: () => Outcome, operationText = "正在打开脑图…"): Promise<boolean> {
    if (this.get().operationRunning || this.inputs.model.busy) return false;
    this.set({ operationRunning: true, operationText, screenError: "", screenWarning: "" });
    const result = await reportingFailure(operation);
    this.set({
      operationRunning: false,
      ...(!result.ok && { screenError: result.message }),
      ...(result.ok && result.incomplete && { screenWarning: result.message }),
    });
    return result.ok;
  }

  /** A map of the device leaves the list at once. Nobody has to wait for what the service does then. */
  async moveToTrash(entry: LibraryEntry): Promise<void> {
    this.closeEntrySheet();
    if (this.get().operationRunning || this.inputs.model.busy) return;
    const inCloudOnly = isCloudOnly(entry);
    const trash = inCloudOnly ? this.actions.trashCloudDocument : this.actions.deleteDocument;
    const count = Number(inCloudOnly);
    const { leavingCloud } = this.get();
    this.set({ leavingCloud: leavingCloud + count, screenError: "", screenWarning: "" });
    const result = await reportingFailure(() => trash(entry.id));
    this.set({
      leavingCloud: this.get().leavingCloud - count,
      ...(!result.ok && { screenError: result.message }),
    });
  }

  /** A pull neither waits for other operations nor holds them up. */
  readonly handlePullRefresh = async (): Promise<void> => {
    if (!this.inputs.model.cloudAccount || this.get().refreshing) return;
    this.set({ refreshing: true, screenError: "", screenWarning: "" });
    const result = await this.actions
      .refreshCloudCatalog()
      .catch((error: unknown) =>
        failure(error instanceof Error ? error.message : "同步刷新未完成，请重试。"),
      );
    this.set({ refreshing: false, ...(!result.ok && { screenError: result.message }) });
  };

  readonly setSearchQuery = (searchQuery: string): void => {
    this.set({ searchQuery });
    this.searchContent(searchQuery);
  };

  readonly retryContentSearch = (): void => this.searchContent(this.get().searchQuery);

  /** Hits in maps that the library does not list, such as trashed ones, must not use up a search. */
  passOverInSearch(ids: string[]): void {
    if (ids.join() === this.unlistedIds.join()) return;
    this.unlistedIds = ids;
    if (this.get().searchQuery) this.retryContentSearch();
  }

  selectScopeFilter(libraryScope: LibraryScope): void {
    this.setSearchQuery("");
    this.set({ libraryScope, collectionFilter: "all" });
  }

  selectCollectionFilter(collectionFilter: string): void {
    const { libraryScope } = this.get();
    this.setSearchQuery("");
    this.set({ collectionFilter, libraryScope: libraryScope === "trash" ? "mine" : libraryScope });
  }

  openDocument(documentId: string, options?: OpenDocumentOptions): Promise<boolean> {
    this.dismissKeyboard();
    return this.run(() => this.actions.openDocument(documentId, options));
  }

  readonly openUnifiedEntry = (entry: LibraryEntry): Promise<boolean> => {
    if (!isCloudOnly(entry)) return this.openDocument(entry.id);
    this.dismissKeyboard();
    return this.run(() => this.actions.pullCloudDocument(entry.id, true));
  };

  readonly handleCreateNewDocument = (): Promise<boolean> => {
    this.dismissKeyboard();
    return this.run(async () => {
      const { collectionFilter } = this.get();
      if (namesCollection(collectionFilter)) this.pendingNewDocumentCollection = collectionFilter;
      const result = await reportingFailure(() => this.actions.createDocument());
      if (!result.ok) this.pendingNewDocumentCollection = null;
      return result;
    });
  };

  readonly openExample = (): Promise<boolean> =>
    this.run(() => this.actions.createExampleDocument(false));

  readonly openPhotoFlow = (): void => this.actions.openPhotoMindmapFlow({ mode: "new" });

  /** It replaces whichever sheet is open. */
  openSheet(activeSheet: LibrarySheetId): void {
    // The search field's keyboard would stay up over the sheet.
    this.dismissKeyboard();
    this.set({ activeSheet, exportTarget: null });
  }

  /** A sheet whose operation ends late must not close the one that has been opened since. */
  closeSheet(sheet: LibrarySheetId): void {
    if (this.get().activeSheet === sheet) this.set({ activeSheet: null });
  }

  /** The sheets keep what was typed into them. A form for an entry waits open behind the editor. */
  private makeWay(): void {
    const { entrySheet } = this.get();
    const form = entrySheet?.kind === "menu" ? null : entrySheet;
    this.set({ activeSheet: null, exportTarget: null, entrySheet: form });
  }

  readonly openAccount = (): void => this.openSheet("account");

  openSettings(settingsInitialTab: SettingsTab = "general"): void {
    this.set({ settingsInitialTab });
    this.openSheet("settings");
  }

  readonly selectStartTarget = (target: StartTarget): void => {
    this.closeSheet("start-more");
    if (target === "example") void this.openExample();
    else if (target === "stage-join") this.inputs.onOpenStageJoin?.();
    else this.openSheet(target);
  };

  readonly openEntryMenu = (entry: LibraryEntry): void => {
    this.dismissKeyboard();
    this.set({ entrySheet: { kind: "menu", entry } });
  };

  readonly closeEntrySheet = (): void => this.set({ entrySheet: null });

  /** Typing in one of the entry sheet's two forms. A field that is leaving changes nothing. */
  readonly setEntrySheetText = (text: string): void => {
    const sheet = this.get().entrySheet;
    if (sheet?.kind === "rename") this.set({ entrySheet: { ...sheet, title: text } });
    if (sheet?.kind === "collection") {
      this.set({ entrySheet: { ...sheet, newCollectionName: text } });
    }
  };

  /** For the rows of the entry sheet, whose outcome shows on the screen. */
  closeEntrySheetAndRun(operation: () => Outcome): Promise<boolean> {
    this.closeEntrySheet();
    return this.run(operation, "正在处理脑图…");
  }

  /** `endEditing` gives the field's final text, which an input method may still be holding. */
  submitLibraryRename(endEditing: () => Promise<string>): Promise<void> {
    return this.submitEntryForm(async ({ entry }) => {
      const title = (await endEditing()).trim() || UNTITLED_DOCUMENT;
      return this.actions.renameLibraryDocument(entry.id, title);
    });
  }

  readonly createCollectionAndMove = (): Promise<void> =>
    this.submitEntryForm(async (sheet) => {
      const name = sheet.kind === "collection" && normalizeCollectionName(sheet.newCollectionName);
      if (!name) return failure(COLLECTION_NAME_REFUSED);
      const created = await this.actions.createCollection(name);
      if (!created.ok) return created;
      return this.actions.assignDocumentCollection(sheet.entry.id, created.collectionId);
    });

  /** The sheet closes only on success; otherwise it keeps its text. */
  private async submitEntryForm(submit: (sheet: LibraryEntrySheet) => Outcome): Promise<void> {
    const submitted = this.get().entrySheet;
    if (!submitted) return;
    if (await this.run(() => submit(submitted))) {
      this.closeEntrySheet();
      this.dismissKeyboard();
      return;
    }
    const { entrySheet, screenError } = this.get();
    if (entrySheet)
      this.set({ entrySheet: { ...entrySheet, error: screenError }, screenError: "" });
  }
}
