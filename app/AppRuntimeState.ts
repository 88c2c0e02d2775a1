/*
 * The state that the root controller's parts share is held in one object: the published model, the
 * engine bridge, the record writer, and bookkeeping for editing, assets and sync. Model changes go
 * through setModel, which publishes the new model and then tells the modelChanged listeners. Other
 * events travel through on and emit in the same way. The remaining fields are plain and mutable,
 * so changing them notifies nobody.
 */
import {
  createObservable,
  createSerialQueue,
  type DocumentRecord,
  type DocumentSummary,
  type EngineReply,
} from "@velmora/format";
import {
  type AiApplication,
  type AppModel,
  type AssetStoreCounts,
  type CoreEvents,
  type CoreState,
  createInitialModel,
  EMPTY_AUTO_SYNC_METADATA,
  EMPTY_JOR_LIBRARY_SHELF,
  type SyncState,
} from "@velmora/model";
import { isInForeground } from "@velmora/platform/foreground";
import { isDeviceNavigatorOnline } from "@velmora/platform/online";
import { DEFAULT_CLOUD_API_BASE } from "@velmora/storage";
import { EngineBridge, type EngineBridgeListener } from "./bridge/EngineBridge";
import { LateChanges } from "./pipeline/lateChanges";
import { RecordWriter } from "./pipeline/RecordWriter";

type Listener<Event extends keyof CoreEvents> = (...details: CoreEvents[Event]) => void;

/** The root controller's state: the published model, and all that screens never see. */
export class AppRuntimeState implements CoreState {
  readonly model = createObservable(
    createInitialModel({
      cloudApiBase: DEFAULT_CLOUD_API_BASE,
      cloudOnline: isDeviceNavigatorOnline(),
    }),
  );
  /**
   * While this is false, setModel drops every change, including a save error reported by the
   * writer.
   */
  appMounted = false;
  appInForeground = isInForeground();

  /**
   * It is assigned in the constructor, because it needs the listener that is passed in there.
   */
  readonly bridge: EngineBridge;
  /** The current page has been given the records. Until then it would answer with an empty library. */
  engineHoldsLibrary = false;
  /** There while an engine that ended unseen is being replaced. Tells whether that has worked. */
  engineReplaced: Promise<boolean> | undefined;
  readonly enqueueEngineTask = createSerialQueue();

  readonly writer = new RecordWriter((saveError) => {
    this.setModel({ saveState: "error", saveError });
  });
  currentRecords: readonly DocumentRecord[] | null = null;
  currentSummaries: readonly DocumentSummary[] = [];
  unsavedReply: EngineReply | null = null;
  replyMissed = false;
  readonly lateChanges = new LateChanges();
  /** The only records that a reply may lack. */
  readonly deletionsAsked = new Set<unknown>();
  lastEditKind: "text" | "structural" = "structural";
  lastShownDocumentId: string | null = null;
  /** For tests on a device: the next title edit sets `failNextPersist`, which fails one write. */
  failNextWriteArmed = false;
  failNextPersist = false;

  assetStoreCounts: AssetStoreCounts | null = null;
  assetLoadSequence = 0;
  imageGcRunning = false;

  lastAiApplication: AiApplication | null = null;
  stageImages: CoreState["stageImages"] = null;
  /**
   * Only the reference is readonly. The fields inside are replaced in place, and screens see
   * nothing of that until something is put into the model.
   */
  readonly sync: SyncState = {
    accountSession: null,
    authExpired: false,
    syncMarks: {},
    autoSyncMeta: EMPTY_AUTO_SYNC_METADATA,
    cloudRows: [],
    cloudTrashRows: [],
    catalogLoaded: false,
    catalogRequests: { latest: 0, adopted: 0 },
    syncingDocumentId: null,
    erroredDocumentIds: new Set(),
    syncTroubles: new Map(),
    autoPullSkipMemo: new Map(),
    uploadedAssetMemo: new Map(),
    settledDrafts: new Map(),
    signingOut: false,
    shelfSnapshot: EMPTY_JOR_LIBRARY_SHELF,
    shelfDirty: false,
    shelfPushSequence: 0,
    shelfPullLoop: null,
    queuedShelfPullAccount: null,
    syncController: null,
  };

  /**
   * The mapped type demands a set for each event, so a new event in CoreEvents does not compile
   * until it has an entry here.
   */
  private readonly listeners: { [Event in keyof CoreEvents]: Set<Listener<Event>> } = {
    mounted: new Set(),
    unmounted: new Set(),
    modelChanged: new Set(),
    hydrated: new Set(),
    engineRestarted: new Set(),
    editCommitted: new Set(),
    foregroundChanged: new Set(),
    onlineChanged: new Set(),
    documentTransferred: new Set(),
    signInExpired: new Set(),
    signedOut: new Set(),
    overviewRefreshing: new Set(),
    overviewRefreshed: new Set(),
  };

  constructor(engineListener: EngineBridgeListener) {
    this.bridge = new EngineBridge(engineListener);
  }

  get latestModel(): AppModel {
    return this.model.get();
  }

  /**
   * This is read from the bridge each time, so there is no second flag to keep in step.
   */
  get engineReady(): boolean {
    return this.bridge.engineReady;
  }

  recordsStored(): Promise<boolean> {
    return this.writer.recordsStored();
  }

  /**
   * An object is merged shallowly into the model, while a function returns the whole next model. A
   * function that returns the model it was given publishes nothing. An object makes a new model
   * even if its values are unchanged, so passing the same one twice emits twice.
   */
  setModel(change: Partial<AppModel> | ((model: AppModel) => AppModel)): void {
    if (!this.appMounted) return;
    const previous = this.latestModel;
    const next = typeof change === "function" ? change(previous) : { ...previous, ...change };
    if (next === previous) return;
    // The model is set before the event goes out, so a listener that reads latestModel finds the
    // same model as its first argument.
    this.model.set(next);
    this.emit("modelChanged", next, previous);
  }

  /**
   * A function registered twice for one event is held once, and the first removal ends it.
   */
  on<Event extends keyof CoreEvents>(event: Event, listener: Listener<Event>): () => void {
    this.listeners[event].add(listener);
    return () => this.listeners[event].delete(listener);
  }

  emit<Event extends keyof CoreEvents>(event: Event, ...details: CoreEvents[Event]): void {
    // The copy fixes who is called: a listener added during the event waits for the next one, and
    // one removed meanwhile is still called. A listener that throws keeps the later ones from
    // running.
    for (const listener of [...this.listeners[event]]) listener(...details);
  }
}
