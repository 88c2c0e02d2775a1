import {
  BUILTIN_SEED_DOCUMENT_ID,
  type CloudAccount,
  type CloudRole,
  type Core,
  presenceNameOf,
} from "@velmora/model";
import { isTrashedOrPendingTrash } from "../sync/accountBinding";
import { patchSyncMark } from "../sync/bookkeeping";
import { publishCloudState } from "../sync/cloudState";
import { boundMarkOf, hasUnsentEdits } from "../sync/localCopy";
import { requestPassNow } from "../sync/signIn";
import { LiveFallback } from "./LiveFallback";
import { LivePresence } from "./LivePresence";
import { LivePusher } from "./LivePusher";
import { mergeRemoteDelta, recordDurableAck } from "./liveMarks";
import { MobileLiveSyncChannel } from "./MobileLiveSyncChannel";
import type { DurableAckEvent, LiveSyncTarget } from "./types";

/** The live channel of one sign-in, with the decisions that the application takes around it. */
export class LiveSession {
  readonly liveChannel: MobileLiveSyncChannel;
  readonly pusher: LivePusher;
  readonly presence: LivePresence;
  private readonly fallback: LiveFallback;
  private readonly core: Core;
  private readonly account: CloudAccount;
  private followedId: string | undefined;
  /** Nobody repeats the news that came while there was no socket, or for a document just left. */
  private mayHaveMissedNews = true;

  constructor(core: Core, account: CloudAccount, activeNodeId: () => string | null) {
    this.core = core;
    this.account = account;
    const sendPresence = () =>
      this.liveChannel.sendPresence(presenceNameOf(account.email), activeNodeId());
    this.liveChannel = new MobileLiveSyncChannel(account, {
      onRemoteDelta: (event) => mergeRemoteDelta(core, account, event),
      onDurableAck: (event) => this.acknowledged(event),
      onConnected: () => {
        this.connected();
        sendPresence();
      },
      onPresence: (event) => this.presence.take(event),
      onPresenceReset: () => this.interrupted(),
      onCatalogChanged: () => this.requestCatalog(),
      // A pass finds out whether the sign-in has ended, and says so.
      onGivenUp: () => this.requestCatalog(),
      onFallbackSyncNeeded: (id) => this.fallback.request(id),
      onRoleChanged: (id, role) => this.roleChanged(id, role),
    });
    this.pusher = new LivePusher(core, account, this.liveChannel);
    this.presence = new LivePresence(core, sendPresence);
    this.fallback = new LiveFallback(
      core,
      account,
      (id) => id === this.followedId && !this.liveChannel.canPushDocument(id),
    );
  }

  dispose(): void {
    this.followedId = undefined;
    this.pusher.cancel();
    this.fallback.cancel();
    this.liveChannel.dispose();
    this.presence.stop();
  }

  /** Points the channel at the open document, if the account's cloud has that. */
  private joinLiveDocument({ forceRejoin = false } = {}): void {
    const openId = this.core.latestModel.document?.id;
    const scheduledId = this.pusher.scheduledDocumentId;
    if (scheduledId && scheduledId !== openId) {
      this.pusher.cancel();
      requestPassNow(this.core, "edit");
    }

    const target = this.openTarget;
    const leftId = this.followedId;
    this.followedId = target?.documentId;
    if (leftId && leftId !== this.followedId) this.mayHaveMissedNews = true;
    this.liveChannel.joinDocument(target, { forceRejoin });
    if (leftId === this.followedId) return;
    if (target) this.presence.start();
    else this.presence.stop();
  }

  /** Also lets go of an open document that was trashed, or whose cloud copy is gone. */
  followOpenDocument(): void {
    if (this.openTarget?.documentId !== this.followedId) this.joinLiveDocument();
  }

  /** A push or a pull has given the document a new mark, from which live editing can go on. */
  transferred(documentId: string): void {
    this.joinLiveDocument({ forceRejoin: true });
    this.recheck(documentId);
  }

  private get openTarget(): LiveSyncTarget | null {
    const { core, account } = this;
    const documentId = core.latestModel.document?.id;
    // A map restored from a backup may still have its mark, and must not go up by itself.
    if (!documentId || core.sync.autoSyncMeta.localOnlyDocumentIds.includes(documentId))
      return null;
    const mark = boundMarkOf(core, documentId, account);
    if (!mark || documentId === BUILTIN_SEED_DOCUMENT_ID) return null;
    if (isTrashedOrPendingTrash(core, documentId, account)) return null;
    const { durableVersion: knownVersion, lineage, versionVectorBase64 } = mark;
    return { documentId, knownVersion, lineage, versionVectorBase64 };
  }

  /** Whether the followed document has edits that no scheduled push will carry. */
  private isLeftUnsent(id: string): boolean {
    const mark = boundMarkOf(this.core, id, this.account);
    return !this.pusher.scheduledDocumentId && hasUnsentEdits(this.core, id, mark);
  }

  private requestCatalog(): void {
    this.core.sync.syncController?.requestSync({
      immediate: true,
      forceCatalogRefresh: true,
      reason: "online",
    });
  }

  private connected(): void {
    const { core, followedId } = this;
    if (!core.latestModel.cloudOnline) publishCloudState(core, { cloudOnline: true });
    if (this.mayHaveMissedNews) this.requestCatalog();
    // The channel forgets an update that the service answers with a catch-up.
    else if (followedId && this.isLeftUnsent(followedId))
      core.sync.syncController?.requestSync({ reason: "edit" });
    this.mayHaveMissedNews = false;
  }

  /** The socket is gone, or another document is followed: no acknowledgement will come now. */
  private interrupted(): void {
    const { core } = this;
    this.mayHaveMissedNews ||= !this.liveChannel.isCatalogWatchLive();
    this.presence.reset();
    if (core.latestModel.cloudSyncState === "syncing" && core.sync.syncingDocumentId === null) {
      publishCloudState(core, { cloudSyncState: "idle", cloudSyncDocumentId: undefined });
    }
  }

  private acknowledged(event: DurableAckEvent): void {
    recordDurableAck(this.core, this.account, event);
    if (event.exportedUpdatedAt >= this.pusher.queuedUpdatedAt) this.recheck(event.documentId);
  }

  /** A merge since the last export makes the copy look edited. One more export finds out if it is. */
  private recheck(id: string): void {
    if (id === this.followedId && this.isLeftUnsent(id))
      this.pusher.scheduleLiveDeltaPush(id, "structural");
  }

  private roleChanged(documentId: string, role: CloudRole): void {
    if (!boundMarkOf(this.core, documentId, this.account)) return;
    void patchSyncMark(this.core, documentId, { role });
    publishCloudState(this.core);
  }
}
