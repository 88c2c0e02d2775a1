import type { EngineDocument, MapThemePreset, OfficialMethod, Subtree } from "@velmora/format";
import { type AiState, DEFAULT_AI_STATE } from "./ai";
import type { CloudAccountInfo } from "./cloudAccount";
import type { CloudDocumentRow, ShareLink } from "./cloudDocuments";
import type { PresenceRecord } from "./cloudPresence";
import type { CloudSyncState, LocalTrash } from "./cloudSync";
import type { LibraryEntry } from "./libraryEntry";
import { EMPTY_JOR_LIBRARY_SHELF, type LibraryShelfSnapshot } from "./libraryShelf";
import type { PersonalMethod } from "./personalMethod";

export type LibraryPhase = "loading" | "ready" | "error";
export type SaveState = "saved" | "saving" | "error";

export interface AssetStoreCounts {
  assetCount: number;
  assetBytes: number;
}

/** The images join it once they have been counted. */
export interface LocalStorageSummary extends Partial<AssetStoreCounts> {
  documentCount: number;
  maxDocuments: number;
  approxBytes: number;
}

/** What the library needs to know of the sync bookkeeping to build its lists. */
export interface LibrarySyncSets {
  localTrash: LocalTrash;
  /** Deleted here, and still to be moved to the account's cloud trash. */
  owedToCloudTrashIds: readonly string[];
  /** Kept off the cloud, for this device or for the signed-in account. */
  pausedLocalOnlyIds: readonly string[];
  /** The account's cloud holds their latest change. */
  cleanSyncedIds: readonly string[];
  /** The account's cloud holds some version of them. */
  cloudHeldIds: readonly string[];
  cloudCatalogLoaded: boolean;
}

/** All that screens draw from. It is replaced whole; what did not change keeps its identity. */
export interface AppModel extends Partial<LibrarySyncSets> {
  libraryPhase: LibraryPhase;
  /** Stays after a recovery: show it only while the phase is "error". */
  libraryError?: string;
  /** The device's documents, trashed ones included, newest first. */
  entries: LibraryEntry[];
  document: EngineDocument | null;
  saveState: SaveState;
  saveError?: string;
  /** The last error was a time-out, from an engine that may hang. */
  saveTimedOut?: boolean;
  busy: boolean;
  mapThemes: MapThemePreset[];
  officialMethods: OfficialMethod[];
  personalMethods: PersonalMethod[];
  libraryShelf: LibraryShelfSnapshot;
  /** Outlives the document it was copied from. */
  copiedSubtree: Subtree | null;
  /** The text or link of an import that was reported as failed, and that a retry has saved. */
  importSavedLate?: { typed: string };
  cloudAccount: CloudAccountInfo | null;
  cloudAuthExpired: boolean;
  /** Always published with the value of `cloudAuthExpired`. */
  cloudAuthRequired?: boolean;
  cloudApiBase: string;
  cloudDocuments: CloudDocumentRow[];
  cloudTrash: CloudDocumentRow[];
  cloudSyncState: CloudSyncState;
  cloudSyncDocumentId?: string;
  cloudSyncMessage?: string;
  cloudOnline: boolean;
  shareLinks: ShareLink[];
  /** Whose links those are. Show them for that document only. */
  shareLinksDocumentId?: string;
  aiState: AiState;
  /** The open document's images by asset id, ready to draw. */
  assetDataUris?: Readonly<Record<string, string>>;
  collaborators?: PresenceRecord[];
  canRevertLastAi?: boolean;
  localStorageSummary?: LocalStorageSummary;
}

/** An account is signed in, but the service no longer accepts its session. */
export function needsSignIn(model: AppModel): boolean {
  return (
    model.cloudAccount !== null && (model.cloudAuthExpired || model.cloudAuthRequired === true)
  );
}

/** Nothing that is known stands between the user and the cloud. */
export function canReachCloud(model: AppModel): boolean {
  return model.cloudOnline && !needsSignIn(model);
}

export function createInitialModel(
  environment: Pick<AppModel, "cloudApiBase" | "cloudOnline">,
): AppModel {
  return {
    libraryPhase: "loading",
    entries: [],
    document: null,
    saveState: "saved",
    busy: true,
    mapThemes: [],
    officialMethods: [],
    personalMethods: [],
    libraryShelf: EMPTY_JOR_LIBRARY_SHELF,
    copiedSubtree: null,
    cloudAccount: null,
    cloudAuthExpired: false,
    cloudDocuments: [],
    cloudTrash: [],
    cloudSyncState: "idle",
    shareLinks: [],
    aiState: DEFAULT_AI_STATE,
    ...environment,
  };
}
