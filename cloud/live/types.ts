import type { DocumentLineage } from "@velmora/format";
import type { CloudRole, Presence } from "@velmora/model";

export type WritingRole = Exclude<CloudRole, "viewer">;

/** The document to follow, as its sync mark describes it. */
export interface LiveSyncTarget {
  documentId: string;
  knownVersion: string;
  versionVectorBase64?: string;
  lineage?: DocumentLineage;
}

/** Everything local since the server's vector, so a newer update holds all of an unsent one. */
export interface LiveSyncUpdate {
  documentId: string;
  updateBase64: string;
  assetIds: readonly string[];
  exportedUpdatedAt: number;
  localVersionVectorBase64: string;
  lineage: DocumentLineage;
}

export interface RemoteDeltaEvent {
  documentId: string;
  /** To be applied in this order. */
  updatesBase64: string[];
  durableVersion: string;
  role: WritingRole;
  lineage: DocumentLineage;
  versionVectorBase64?: string;
}

export interface DurableAckEvent {
  documentId: string;
  /** A version up to which the device has every update, which may be below the acknowledged one. */
  durableVersion: string;
  versionVectorBase64: string;
  exportedUpdatedAt: number;
  role: WritingRole;
}

export interface PresenceEvent extends Presence {
  documentId: string;
  sessionId: string;
}

/** Every effect of the channel goes through these. It never throws at its owner. */
export interface LiveSyncHandlers {
  /** Later frames wait for it. When it fails, the document falls back. */
  onRemoteDelta(event: RemoteDeltaEvent): Promise<void>;
  onDurableAck(event: DurableAckEvent): void;
  onCatalogChanged(): void;
  /** The live path cannot carry the document until it is joined again. */
  onFallbackSyncNeeded(documentId: string): void;
  onConnected?(): void;
  onPresence?(event: PresenceEvent): void;
  onPresenceReset?(): void;
  /** The service refuses this sign-in, so the channel has stopped for good. */
  onGivenUp?(): void;
  onRoleChanged?(documentId: string, role: CloudRole): void;
}
