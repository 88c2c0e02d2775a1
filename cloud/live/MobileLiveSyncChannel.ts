/*
 * Joins one document, or the catalogue when none is followed, over a single connection and turns
 * incoming frames into handler calls. Each opened socket begins with a HELLO; its frames then pass
 * through `consume`, which sorts them by document, session and kind and leaves version tracking to
 * the FollowedDocument. Switching documents replaces that object, while a lost connection keeps it
 * and clears the catalogue subscription. Refusals decide between catching up, falling back,
 * returning to the catalogue and stopping.
 */
import { isOneOf } from "@velmora/format";
import { CLOUD_ROLES, type CloudAccount, normalizePresence } from "@velmora/model";
import { nonBlank } from "../service/errors";
import { FollowedDocument } from "./FollowedDocument";
import { LiveConnection } from "./LiveConnection";
import { CATALOG_DOCUMENT_ID, helloPayload, type IncomingFrame } from "./protocol";
import type { LiveSyncHandlers, LiveSyncTarget, LiveSyncUpdate } from "./types";

/**
 * The real-time client of one sign-in. It follows the open document, or else watches the cloud
 * catalogue. It stores nothing and edits no document: every effect goes through the handlers.
 */
export class MobileLiveSyncChannel {
  private readonly connection: LiveConnection;
  private readonly handlers: LiveSyncHandlers;
  /**
   * Undefined means that the catalogue is watched. The object's identity also marks one particular
   * join, so work begun for an earlier join can be recognised.
   */
  private followed: FollowedDocument | undefined;
  /**
   * Belongs to the socket and not to the document: joining another document keeps it, losing the
   * connection clears it.
   */
  private catalogSubscribed = false;

  constructor(
    account: CloudAccount,
    handlers: LiveSyncHandlers,
    { responseTimeoutMs = 15_000 } = {},
  ) {
    this.handlers = handlers;
    this.connection = new LiveConnection(account, responseTimeoutMs, {
      // Runs for each socket that opens, so a reconnect joins whatever is followed at that moment.
      onOpen: () => this.sendHello(),
      onFrame: (frame, isCurrent) =>
        this.consume(frame, isCurrent).catch(() => {
          // An error while handling a frame ends as a fallback, unless its socket has been
          // replaced meanwhile.
          if (isCurrent()) this.followed?.fallBack();
        }),
      onLost: (timedOut) => {
        this.catalogSubscribed = false;
        handlers.onPresenceReset?.();
        this.followed?.disconnected(timedOut);
      },
    });
  }

  connect(): void {
    this.connection.start();
  }

  dispose(): void {
    this.connection.stop();
    // Unlike going inactive, which keeps the waiting update for the next connection, disposing
    // discards it.
    this.followed?.dropPending();
  }

  /** While inactive (in the background, or offline) there is no socket and no timer. */
  setActive(active: boolean): void {
    this.connection.setActive(active);
  }

  reconnectNow(): void {
    this.connection.reconnectNow();
  }

  /** Chooses the document to follow; null goes back to watching the catalogue. */
  joinDocument(target: LiveSyncTarget | null, { forceRejoin = false } = {}): void {
    // The same id keeps the object with its version state and its queue. Two missing ids also
    // compare equal, so null while already on the catalogue sends no second HELLO.
    if (target?.documentId === this.followed?.id) {
      if (target) this.followed?.retarget(target, forceRejoin);
      return;
    }
    this.followed = target
      ? new FollowedDocument(target, this.connection, this.handlers)
      : undefined;
    // The sessions shown so far belonged to the previous document.
    this.handlers.onPresenceReset?.();
    this.sendHello();
  }

  isCatalogWatchLive(): boolean {
    return this.catalogSubscribed;
  }

  canPushDocument(documentId: string): boolean {
    return this.followed?.id === documentId && this.followed.canPush;
  }

  getServerVersionVectorBase64(documentId: string): string | undefined {
    return this.followed?.id === documentId ? this.followed.serverVersionVectorBase64 : undefined;
  }

  /** One update is in flight at a time, and the newest one waits behind it. False when refused. */
  queueUpdate(update: LiveSyncUpdate): boolean {
    if (!this.canPushDocument(update.documentId)) return false;
    this.followed?.queue(update);
    return true;
  }

  sendPresence(displayName: string, nodeId: string | null): boolean {
    if (!this.followed?.documentJoined) return false;
    const presence = normalizePresence(displayName, nodeId);
    // A null node becomes undefined, which JSON leaves out of the frame.
    return this.connection.send({
      kind: "PRESENCE",
      documentId: this.followed.id,
      requestId: this.connection.nextRequestId(`presence-${this.followed.id}`),
      payload: { ...presence, nodeId: presence.nodeId ?? undefined },
    });
  }

  private sendHello(): void {
    if (this.followed) this.followed.sendHello();
    else this.connection.hello(CATALOG_DOCUMENT_ID, "catalog", helloPayload(["catalog-watch-v1"]));
  }

  private async consume(frame: IncomingFrame, socketIsCurrent: () => boolean): Promise<void> {
    // Catalogue frames also arrive while a document is followed, so they must be taken before the
    // check on the document id.
    if (frame.documentId === CATALOG_DOCUMENT_ID) return this.takeCatalogFrame(frame);
    const document = this.followed;
    if (!document || frame.documentId !== document.id) return;

    // Compares objects and not ids: leaving a document and joining it again gives the same id but
    // a new state, which a slow merge from before must not change.
    const isCurrent = () => socketIsCurrent() && this.followed === document;
    // Acknowledgements count only for our own session, and updates only from other sessions, as
    // our own content is already in the local copy.
    const isOwn = frame.sessionId === this.connection.sessionId;
    switch (frame.kind) {
      case "PRESENCE":
        return this.takePresence(document, frame);
      case "DURABLE_ACK":
        return isOwn ? document.takeAcknowledgement(frame) : undefined;
      case "UPDATE":
        return isOwn ? undefined : document.takeUpdate(frame.payload, isCurrent);
      case "SYNC_STATE":
        // A document's HELLO asks for catalogue notices too.
        this.catalogSubscribed ||= isOneOf(CLOUD_ROLES, frame.payload.role);
        return document.takeState(frame.payload, isCurrent);
      case "REJECT":
      case "NEED_DEPENDENCIES":
        return this.takeRefusal(document, frame);
    }
  }

  private takeCatalogFrame({ kind, payload: { code, catalogChanged } }: IncomingFrame): void {
    // FORBIDDEN ends the connection here, whereas for a document it only leads back to the
    // catalogue.
    if (kind === "REJECT" && (code === "UNAUTHORIZED" || code === "FORBIDDEN")) this.giveUp();
    if (kind !== "SYNC_STATE") return;

    // A notice can come at any time, and is no answer to what a document is waiting for.
    if (!this.followed) this.connection.answered();
    // Without a boolean the frame does not confirm a subscription. False confirms it and reports
    // no change.
    if (typeof catalogChanged !== "boolean") return;
    this.catalogSubscribed = true;
    this.handlers.onConnected?.();
    if (catalogChanged) this.handlers.onCatalogChanged();
  }

  private takePresence(document: FollowedDocument, frame: IncomingFrame): void {
    const sessionId = nonBlank(frame.sessionId);
    if (!sessionId || sessionId === this.connection.sessionId) return;
    const presence = normalizePresence(frame.payload.displayName, frame.payload.nodeId);
    this.handlers.onPresence?.({ documentId: document.id, sessionId, ...presence });
  }

  private takeRefusal(document: FollowedDocument, { kind, payload: { code } }: IncomingFrame) {
    // Asked before anything else, since the branches below may drop the document or stop the
    // connection. The fallback at the end still reaches the refused document through the
    // parameter.
    const outstanding = document.takeRefusal();
    const behind = kind === "NEED_DEPENDENCIES" || code === "VERSION_CONFLICT";
    if (code === "UNAUTHORIZED") this.giveUp();
    else if (code === "FORBIDDEN") this.joinDocument(null);
    else if (behind && document.requestCatchUp()) return;
    if (outstanding) document.fallBack();
  }

  private giveUp(): void {
    this.connection.stop();
    this.handlers.onGivenUp?.();
  }
}
