import type {
  DocumentRecord,
  EngineAction,
  EngineDocument,
  EnginePayload,
  EngineReply,
} from "@velmora/format";
import type { ActionFailure, Outcome } from "./actionResult";
import type { AiApplication } from "./ai";
import type { AppModel } from "./appModel";
import type { CloudAccount } from "./cloudAccount";
import type { CloudDocumentRow } from "./cloudDocuments";
import type { AutoSyncMetadata, SyncMarks } from "./cloudSync";
import type { LibraryShelfSnapshot } from "./libraryShelf";

/** What the model's cloud fields and sync badges are derived from. Screens never see it. */
export interface SyncState {
  accountSession: CloudAccount | null;
  authExpired: boolean;
  syncMarks: SyncMarks;
  autoSyncMeta: AutoSyncMetadata;
  cloudRows: CloudDocumentRow[];
  cloudTrashRows: CloudDocumentRow[];
  /** Both lists have been loaded for this sign-in. */
  catalogLoaded: boolean;
  syncingDocumentId: string | null;
  /** Documents whose last push failed for good. */
  erroredDocumentIds: Set<string>;
  shelfSnapshot: LibraryShelfSnapshot;
}

export interface CommittedEdit {
  reply: EngineReply;
  createdIds: string[];
  kind: "text" | "structural";
}

/** The moments of the application's life that a feature can follow, and what each one tells. */
export interface CoreEvents {
  mounted: [];
  unmounted: [];
  modelChanged: [model: AppModel, previous: AppModel];
  /** An engine page holds the library. It happens again after every restart. */
  hydrated: [];
  /** A new engine page takes the place of the old one, and all that one kept in memory is gone. */
  engineRestarted: [];
  /** A change by the user is stored and shown. Not sent under `skipAutoSyncTrigger`. */
  editCommitted: [edit: CommittedEdit];
  foregroundChanged: [active: boolean];
  onlineChanged: [online: boolean];
}

export interface CommitOptions {
  /** The change came from the cloud or a backup, so it is nothing to upload. */
  skipAutoSyncTrigger?: boolean;
}

export interface BackgroundOptions<Action extends EngineAction> {
  /** Runs inside the queue, just before the request, to decide on the state of that moment. */
  beforeRequest?():
    | { proceed: true; payload?: EnginePayload<Action> }
    | { proceed: false; reason: string };
  /** Store and show the reply's records. */
  persist?: boolean;
  /** With `persist`: show them first, and write in the background. */
  immediateUi?: boolean;
}

export type EngineOperationResult<Action extends EngineAction> =
  { ok: true; nodeId?: string; reply: EngineReply<Action> } | ActionFailure;

/** The root controller's state. Read it at the moment of use: never keep a copy across a wait. */
export interface CoreState {
  readonly latestModel: AppModel;
  readonly appMounted: boolean;
  readonly appInForeground: boolean;
  readonly engineReady: boolean;
  /** The list last committed. Null until the first commit. */
  readonly currentRecords: readonly DocumentRecord[] | null;
  /** A reply whose records are being written, or could not be. It blocks every further edit. */
  readonly unsavedReply: EngineReply | null;
  readonly sync: SyncState;
  /** Forgotten as soon as another document is shown. */
  lastAiApplication: AiApplication | null;
  /** The pictures of a presentation, which stay in `assetDataUris` while their document is shown. */
  stageImages: { documentId: string; ids: ReadonlySet<string> } | null;

  /** Does nothing once the root has unmounted. */
  setModel(change: Partial<AppModel> | ((model: AppModel) => AppModel)): void;
  /** Returns the function that removes the listener. */
  on<Event extends keyof CoreEvents>(
    event: Event,
    listener: (...details: CoreEvents[Event]) => void,
  ): () => void;
}

/** What an operation set may ask of the root controller. */
export interface Core extends CoreState {
  /** Resolves once the account, the sync bookkeeping and the shelf are in place. */
  loadStartupState(): Promise<void>;

  /** Asks at once, outside the queue, and commits nothing: for actions that change no record. */
  requestEngine<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
    timeoutMs?: number,
  ): Promise<EngineReply<Action>>;
  /** Runs a task behind all queued work. It must not wait for another queued task. */
  enqueueEngineTask<Result>(task: () => Promise<Result>): Promise<Result>;
  /** Resolves when the work queued so far has ended. */
  engineQueueSettled(): Promise<void>;

  /** Runs an action that answers with the complete record list, and commits it. Never rejects. */
  runDocumentOperation<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
    options?: CommitOptions,
  ): Promise<EngineOperationResult<Action>>;
  /** `runDocumentOperation` for callers that have no use for the reply. */
  runAction<Action extends EngineAction>(action: Action, payload: EnginePayload<Action>): Outcome;
  /** For sync work: queued, but it never shows the application as busy. Never rejects. */
  runBackgroundEngineOperation<Action extends EngineAction>(
    action: Action,
    payload: EnginePayload<Action>,
    options?: BackgroundOptions<Action>,
  ): Promise<EngineOperationResult<Action>>;

  /** Shows a reply and its document without writing it. */
  applyEngineReply(reply: EngineReply): void;
  /** Shows a reply's library without opening a document or touching the save state. */
  applyBackgroundEngineReply(reply: EngineReply): void;

  loadDocumentAssetDataUris(document: EngineDocument | null): Promise<void>;
  collectOrphanImageCache(options: { manual: boolean }): Outcome;
}
