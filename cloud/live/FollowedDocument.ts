import { type DocumentLineage, readAs, readLineageOf } from "@velmora/format";
import type { CloudRole } from "@velmora/model";
import * as v from "valibot";
import type { LiveConnection } from "./LiveConnection";
import {
  coversBatch,
  helloPayload,
  type IncomingFrame,
  LORO_ENCODING,
  type Payload,
  readDurableVersion,
  readText,
  updatePayload,
} from "./protocol";
import type { LiveSyncHandlers, LiveSyncTarget, LiveSyncUpdate, WritingRole } from "./types";

const CAPABILITIES = [LORO_ENCODING, "loro-live-v1", "catalog-watch-v1", "presence"];

const MissingUpdatesSchema = v.array(
  v.object({ encoding: v.literal(LORO_ENCODING), updateBase64: v.string() }),
);

/** A durable state of the server of which the device has every update. */
interface Position {
  version: number;
  vector?: string;
  lineage?: DocumentLineage;
}

/** False once the socket or the followed document has changed: what was awaited is then void. */
type IsCurrent = () => boolean;

const canWrite = (role: unknown): role is WritingRole => role === "owner" || role === "editor";

function positionOf({ knownVersion, versionVectorBase64, lineage }: LiveSyncTarget): Position {
  return { version: Number(knownVersion) || 0, vector: versionVectorBase64, lineage };
}

/**
 * Keeps one document in step with the server: takes the others' updates strictly in order, sends
 * ours one at a time, and catches up after a gap. Whatever does not fit ends in a fallback.
 */
export class FollowedDocument {
  readonly id: string;
  /** The server has answered our HELLO. */
  documentJoined = false;
  private readonly connection: LiveConnection;
  private readonly handlers: LiveSyncHandlers;
  private known: Position;
  /** What our owner last told us, moved on as we advance. It fills the gaps in `known`. */
  private target: Position;
  private knownRole: CloudRole | undefined;
  /** In step with the server: only then are updates sent and live ones taken. */
  private liveWritable = false;
  private catchupInFlight = false;
  /** The highest version that we heard of beyond a gap. */
  private highestSeenRemoteVersion = 0;
  private inFlight: (LiveSyncUpdate & { batchId: string }) | undefined;
  private pending: LiveSyncUpdate | undefined;

  constructor(target: LiveSyncTarget, connection: LiveConnection, handlers: LiveSyncHandlers) {
    this.id = target.documentId;
    this.known = this.target = positionOf(target);
    this.connection = connection;
    this.handlers = handlers;
  }

  get serverVersionVectorBase64(): string | undefined {
    return this.known.vector;
  }

  get canPush(): boolean {
    const hasBase = Boolean(this.known.vector) || this.known.version === 0;
    return this.liveWritable && canWrite(this.knownRole) && hasBase;
  }

  sendHello(): void {
    const { version, vector, lineage } = this.position;
    const held = vector && lineage;
    this.connection.hello(this.id, this.id, {
      ...helloPayload(CAPABILITIES),
      ...(held && { knownVersion: version || undefined, lineage, versionVectorBase64: vector }),
    });
  }

  /** Takes a newer sync mark. Out of step, it joins again when the mark gives hope of success. */
  retarget(target: LiveSyncTarget, forceRejoin: boolean): void {
    const [before, next] = [this.target, positionOf(target)];
    this.target = next;
    if (this.liveWritable) return;

    const movedOn =
      next.lineage?.bootstrapId !== before.lineage?.bootstrapId ||
      next.version > this.known.version ||
      (Boolean(next.vector) && next.vector !== before.vector);
    this.known = next;
    if (next.lineage && (forceRejoin || movedOn)) {
      this.documentJoined = false;
      this.forgetGap();
      this.sendHello();
    }
  }

  queue(update: LiveSyncUpdate): void {
    this.pending = { ...update, assetIds: [...update.assetIds] };
    this.flushPending();
  }

  /** The pending update survives, and leaves once the document is joined again. */
  disconnected(timedOut: boolean): void {
    const unanswered = timedOut && this.inFlight;
    this.documentJoined = this.liveWritable = false;
    this.inFlight = undefined;
    this.forgetGap();
    if (unanswered) this.fallBack();
  }

  dropPending(): void {
    this.pending = undefined;
  }

  fallBack(): void {
    this.liveWritable = false;
    this.forgetGap();
    this.handlers.onFallbackSyncNeeded(this.id);
  }

  takeAcknowledgement({ requestId, payload }: IncomingFrame): void {
    const update = this.inFlight;
    const version = readDurableVersion(payload.durableVersion);
    if (!update || version === undefined || !coversBatch(payload, update.batchId)) return;
    if ((readText(requestId) ?? update.batchId) !== update.batchId) return;
    this.connection.answered();
    this.inFlight = undefined;

    // Ours is durable, but the versions before it have not reached us: we stay where we were.
    const jumped = version > this.known.version + 1;
    const heldVector = jumped ? this.known.vector : readText(payload.versionVectorBase64);
    const vector = heldVector || update.localVersionVectorBase64;
    this.advanceTo({
      version: jumped ? this.known.version : Math.max(version, this.known.version),
      vector,
      lineage: update.lineage,
    });
    if (canWrite(this.knownRole)) {
      this.handlers.onDurableAck({
        documentId: this.id,
        durableVersion: String(this.known.version),
        versionVectorBase64: vector,
        exportedUpdatedAt: update.exportedUpdatedAt,
        role: this.knownRole,
      });
    }
    if (jumped) this.closeGapTo(version);
    this.flushPending();
  }

  /** The server refused our last request. Tells whether that leaves an update undelivered. */
  takeRefusal(): boolean {
    const outstanding = Boolean(this.inFlight ?? this.pending);
    this.connection.answered();
    this.forgetGap();
    this.liveWritable = false;
    this.inFlight = undefined;
    return outstanding;
  }

  /** Asks for everything after our position. False when that cannot be done. */
  requestCatchUp(): boolean {
    const { version, vector, lineage } = this.position;
    if (!vector || !lineage) return false;
    this.catchupInFlight = this.connection.request({
      kind: "SYNC_STATE",
      documentId: this.id,
      requestId: this.connection.nextRequestId(`sync-${this.id}`),
      payload: {
        knownVersion: String(version),
        encoding: LORO_ENCODING,
        lineage,
        versionVectorBase64: vector,
      },
    });
    return this.catchupInFlight;
  }

  async takeUpdate(payload: Payload, isCurrent: IsCurrent): Promise<void> {
    if (payload.recipientRole === "viewer") return this.becomeViewer();
    if (!this.liveWritable) return;

    const role = this.knownRole;
    const version = readDurableVersion(payload.durableVersion);
    const updateBase64 = readText(payload.updateBase64);
    const lineage = this.lineageIn(payload);
    const fits =
      canWrite(role) &&
      payload.recipientRole === role &&
      version !== undefined &&
      updateBase64 !== undefined &&
      lineage !== undefined &&
      lineage.bootstrapId === this.known.lineage?.bootstrapId;
    if (!fits) return this.fallBack();
    if (version <= this.known.version) return;
    if (version > this.known.version + 1) return this.closeGapTo(version);

    const reached = { version, lineage, vector: readText(payload.versionVectorBase64) };
    await this.merge([updateBase64], role, reached);
    if (!isCurrent()) return;
    this.advanceTo(reached);
    this.flushPending();
  }

  /** The answer to a HELLO or, with `missingUpdates`, to a catch-up request. */
  async takeState(payload: Payload, isCurrent: IsCurrent): Promise<void> {
    const { role, missingUpdates } = payload;
    this.connection.answered();
    this.documentJoined = true;
    if (!canWrite(role)) {
      this.forgetGap();
      this.liveWritable = false;
      if (role !== "viewer") return;
      this.handlers.onConnected?.();
      return this.becomeViewer();
    }

    this.handlers.onConnected?.();
    const version = readDurableVersion(payload.knownVersion);
    if (version === undefined) return;
    const vector = readText(payload.versionVectorBase64);
    const server = { version, vector, lineage: this.lineageIn(payload) };
    if (!Array.isArray(missingUpdates)) return this.takeGreeting(role, server);
    return this.takeCatchUp(role, server, missingUpdates, isCurrent);
  }

  private takeGreeting(role: WritingRole, server: Position): void {
    const { vector, lineage } = this.position;
    const sameHistory = server.lineage?.bootstrapId === lineage?.bootstrapId;
    if (server.version === 0) this.startHistory(role);
    else if (!vector || !lineage || (server.lineage && !sameHistory)) this.fallBack();
    else if (sameHistory && server.vector === vector) this.arriveAt(server, role);
    else if (!this.requestCatchUp()) this.fallBack();
  }

  private async takeCatchUp(
    role: WritingRole,
    { version, vector, lineage }: Position,
    entries: unknown[],
    isCurrent: IsCurrent,
  ): Promise<void> {
    if (version === 0 && entries.length === 0) {
      this.forgetGap();
      return this.startHistory(role);
    }
    const updates = readAs(MissingUpdatesSchema, entries)?.map((entry) => entry.updateBase64);
    if (!updates || !lineage || vector === undefined) return this.fallBack();

    const reached = { version, vector, lineage };
    if (updates.length > 0) await this.merge(updates, role, reached);
    if (!isCurrent()) return;
    const wanted = this.highestSeenRemoteVersion;
    this.forgetGap();
    if (wanted <= version) return this.arriveAt(reached, role);
    this.knownRole = role;
    this.advanceTo(reached);
    this.closeGapTo(wanted);
  }

  private get position(): Position {
    const { version, vector = this.target.vector, lineage = this.target.lineage } = this.known;
    return { version, vector, lineage };
  }

  /** The payload's lineage, when it is this document's and in an encoding that we read. */
  private lineageIn({ encoding, lineage }: Payload): DocumentLineage | undefined {
    return encoding === LORO_ENCODING ? readLineageOf(this.id, lineage) : undefined;
  }

  private merge(
    updatesBase64: string[],
    role: WritingRole,
    { version, vector, lineage }: Position & { lineage: DocumentLineage },
  ): Promise<void> {
    return this.handlers.onRemoteDelta({
      documentId: this.id,
      updatesBase64,
      durableVersion: String(version),
      role,
      lineage,
      versionVectorBase64: vector,
    });
  }

  private advanceTo({ version, vector, lineage }: Position): void {
    this.known = { version, vector: vector ?? this.known.vector, lineage };
    this.target = this.position;
  }

  private arriveAt(position: Position, role: WritingRole): void {
    this.advanceTo(position);
    this.knownRole = role;
    this.liveWritable = true;
    this.flushPending();
  }

  /** The server holds nothing yet, so ours becomes the document's history. */
  private startHistory(role: WritingRole): void {
    const { lineage } = this.target;
    if (lineage) this.arriveAt({ version: 0, lineage }, role);
    else this.fallBack();
  }

  private becomeViewer(): void {
    this.liveWritable = false;
    this.knownRole = "viewer";
    this.handlers.onRoleChanged?.(this.id, "viewer");
  }

  private closeGapTo(version: number): void {
    this.highestSeenRemoteVersion = Math.max(this.highestSeenRemoteVersion, version);
    if (!this.catchupInFlight && !this.requestCatchUp()) this.fallBack();
  }

  private forgetGap(): void {
    this.catchupInFlight = false;
    this.highestSeenRemoteVersion = 0;
  }

  private flushPending(): void {
    const update = this.pending;
    if (!update || !this.liveWritable || this.catchupInFlight || this.inFlight) return;
    this.pending = undefined;
    if (!update.updateBase64) return;

    const batchId = this.connection.nextRequestId(`mobile-live-${this.connection.sessionId}`);
    const payload = updatePayload(batchId, String(this.known.version), update);
    const message = { kind: "UPDATE", documentId: this.id, requestId: batchId, payload } as const;
    if (this.connection.request(message)) this.inFlight = { ...update, batchId };
    else this.fallBack();
  }
}
