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
import type { AutoSyncMetadata, SyncMarks, SyncRequest } from "./cloudSync";
import type { LibraryShelfSnapshot } from "./libraryShelf";

/** What sync code may ask of the controller that runs the automatic passes. */
export interface SyncScheduler {
  requestSync(request: SyncRequest): void;
  /** A pause of all sync until somebody signs in again. Single maps have theirs in `AutoSyncMetadata`. */
  pauseForAuth(): void;
  resetAuthPause(): void;
}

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
  /** The number of the newest request for those lists, and of the one whose answer they are. */
  catalogRequests: { latest: number; adopted: number };
  syncingDocumentId: string | null;
  /** Documents whose last push failed for good. Like the next, only `sync/troubles.ts` changes it. */
  erroredDocumentIds: Set<string>;
  /** What the banner says of them, and of the maps that have lost their cloud copy. */
  syncTroubles: Map<string, string>;
  /** Document id to the time of the directory row whose automatic pull was skipped. */
  autoPullSkipMemo: Map<string, string>;
  /** The images that the cloud was sent in this run, by account and document. */
  uploadedAssetMemo: Map<string, Set<string>>;
  /** Documents whose presentations the cloud has, or has refused with this sentence for the author. */
  settledDrafts: Map<string, string>;
  /** Automatic sync stands still, so that it does not fetch back what the sign-out removes. */
  signingOut: boolean;
  shelfSnapshot: LibraryShelfSnapshot;
  /** The shelf has changes that the cloud has not accepted yet. */
  shelfDirty: boolean;
  shelfPushSequence: number;
  shelfPullLoop: Promise<void> | null;
  queuedShelfPullAccount: CloudAccount | null;
  /** There while the root is mounted. */
  syncController: SyncScheduler | null;
}

export interface CommittedEdit {
  reply: EngineReply;
  createdIds: string[];
  /** The documents that were there before and are different now. */
  changedIds: string[];
  kind: "text" | "structural";
}

/** The moments of the application's life that a feature can follow, and what each one tells. */
export interface CoreEvents {
  mounted: [];
  unmounted: [];
  modelChanged: [model: AppModel, previous: AppModel];
  /** An engine page holds the library. It happens again after every restart. */
  hydrated: [];
  /**
   * A new engine page takes the place of the old one, and all that one kept in memory is gone.
   * `unseen` when the user has no part in it, and so should notice nothing.
   */
  engineRestarted: [unseen: boolean];
  /** A change by the user is stored and shown. Not sent under `skipAutoSyncTrigger`. */
  editCommitted: [edit: CommittedEdit];
  foregroundChanged: [active: boolean];
  onlineChanged: [online: boolean];
  /** A push or a pull has renewed the document's sync mark. */
  documentTransferred: [documentId: string];
  /** The service refused the signed-in account's token, perhaps with a message for the user. */
  signInExpired: [message: string | undefined];
  /** Also after the account was closed or another took its place. Whatever still works for it must stop. */
  signedOut: [account: CloudAccount];
  /** The account's lists are being fetched. The refresh also waits for what is given to `include`. */
  overviewRefreshing: [account: CloudAccount, include: (work: Promise<unknown>) => void];
  /** That refresh has ended, with the account still signed in and not refused. */
  overviewRefreshed: [account: CloudAccount];
}

export interface CommitOptions {
  /** The change came from the cloud or a backup, so it is nothing to upload. */
  skipAutoSyncTrigger?: boolean;
}

type RequestDecision<Action extends EngineAction> =
  { proceed: true; payload?: EnginePayload<Action> } | { proceed: false; reason: string };

interface ReplyHooks<Action extends EngineAction> {
  /** Stores what the reply brought beside its records, before anyone hears of those. */
  beforeCommit?(reply: EngineReply<Action>): Promise<void>;
}

export interface DocumentOptions<Action extends EngineAction>
  extends CommitOptions,
    ReplyHooks<Action> {
  /** Runs inside the queue, so no other operation comes between it and the request. */
  beforeRequest?(): Promise<RequestDecision<Action>>;
  /**
   * The operation failed for its caller, but a later commit has saved its change after all, and has
   * run `beforeCommit` for it. Returns what the user has to be told, if anything.
   */
  onSavedLate?(reply: EngineReply<Action>): string | undefined;
}

export interface BackgroundOptions<Action extends EngineAction> extends ReplyHooks<Action> {
  /** Runs inside the queue, just before the request, to decide on the state of that moment. */
  beforeRequest?(): RequestDecision<Action>;
  /** Store and show the reply's records. */
  persist?: boolean;
  /** With `persist`: show them first, and write in the background. */
  immediateUi?: boolean;
}

export type EngineOperationResult<Action extends EngineAction> =
  { ok: true; nodeId?: string; message?: string; reply: EngineReply<Action> } | ActionFailure;

/** The root controller's state. Read it at the moment of use: never keep a copy across a wait. */
export interface CoreState {
  readonly latestModel: AppModel;
  readonly appMounted: boolean;
  readonly appInForeground: boolean;
  readonly engineReady: boolean;
  /** The list last committed. Null until the stored one has been read or a first one written. */
  readonly currentRecords: readonly DocumentRecord[] | null;
  /** A reply whose records are being written, or could not be. It blocks every further edit. */
  readonly unsavedReply: EngineReply | null;
  /** A request went unanswered. The engine may have carried it out, and a later commit would show it. */
  readonly replyMissed: boolean;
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
  emit<Event extends keyof CoreEvents>(event: Event, ...details: CoreEvents[Event]): void;
  /** Waits until no record is left to write, and tells whether the device then holds them all. */
  recordsStored(): Promise<boolean>;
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
    options?: DocumentOptions<Action>,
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
  /** Renews the image figures of the storage summary. */
  countStoredImages(): Promise<void>;
  collectOrphanImageCache(options: { manual: boolean }): Outcome;
}
