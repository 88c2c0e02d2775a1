/*
 * Gathers edits into bursts, exports what the service still lacks of the document and queues it on
 * the live channel. The schedule method runs the timer, and the push behind it reports whether the
 * edit is taken care of; if not, or if it throws, a pass is requested instead. Sign-in and
 * permission are checked again after the slow steps, because either can change while they run.
 * LiveSession reads the scheduled document and the newest queued time to decide whether another
 * push is due.
 */
import type { CloudAccount, CommittedEdit, Core } from "@velmora/model";
import { isTrashedOrPendingTrash } from "../sync/accountBinding";
import { patchSyncMark } from "../sync/bookkeeping";
import { publishCloudState } from "../sync/cloudState";
import { uploadImages } from "../sync/imageTransfer";
import { boundMarkOf, pendingSaveEnded } from "../sync/localCopy";
import { isSameSignIn, requestPassNow } from "../sync/signIn";
import { Timer } from "../timer";
import { showSynced } from "./liveMarks";
import type { MobileLiveSyncChannel } from "./MobileLiveSyncChannel";

const DEBOUNCE_MS = { text: 60, structural: 16 };
const MAX_BURST_MS = 180;

type Channel = Pick<
  MobileLiveSyncChannel,
  "canPushDocument" | "getServerVersionVectorBase64" | "queueUpdate"
>;

/** Turns edits of the followed document into deltas on the channel. A pass takes what cannot go. */
export class LivePusher {
  /** The record time of the newest update that the channel took. */
  queuedUpdatedAt = 0;
  private readonly core: Core;
  private readonly account: CloudAccount;
  private readonly channel: Channel;
  private readonly livePushTimer = new Timer();
  private livePushBurst: { documentId: string; at: number } | undefined;

  constructor(core: Core, account: CloudAccount, channel: Channel) {
    this.core = core;
    this.account = account;
    this.channel = channel;
  }

  get scheduledDocumentId(): string | undefined {
    return this.livePushBurst?.documentId;
  }

  scheduleLiveDeltaPush(documentId: string, kind: CommittedEdit["kind"]): void {
    const now = Date.now();
    // The burst keeps the time of its first edit. An edit of another document begins a new burst
    // with its own 180 ms.
    if (this.livePushBurst?.documentId !== documentId) this.livePushBurst = { documentId, at: now };
    // Text edits at 0, 50, 100 and 150 ms leave 30 ms at the last one. That is less than the
    // debounce of 60, so the push starts at 180 and not at 210.
    const leftOfBurst = Math.max(0, this.livePushBurst.at + MAX_BURST_MS - now);
    this.livePushTimer.arm(Math.min(DEBOUNCE_MS[kind], leftOfBurst), async () => {
      // Cleared before the export, so an edit made while it runs opens a new burst and is seen as
      // scheduled.
      this.livePushBurst = undefined;
      const isOnItsWay = await this.pushLiveDelta(documentId).catch(() => false);
      if (!isOnItsWay) requestPassNow(this.core, "edit");
    });
  }

  /**
   * Drops the scheduled push without asking for a pass. A caller that still wants the edit sent
   * must request one, as LiveSession does when another document is opened.
   */
  cancel(): void {
    this.livePushTimer.clear();
    this.livePushBurst = undefined;
  }

  private canPush(id: string): boolean {
    const { core, account } = this;
    if (!isSameSignIn(core, account) || core.sync.authExpired) return false;
    return this.channel.canPushDocument(id) && !isTrashedOrPendingTrash(core, id, account);
  }

  private async pushLiveDelta(id: string): Promise<boolean> {
    const { core, account, channel } = this;
    // In a burst the next edit is often just being written. It is worth the wait.
    if (!(await pendingSaveEnded(core)) || !this.canPush(id)) return false;
    // With a known server version the export is limited to the delta. Without one neither option
    // is passed, and the snapshot stands in below when the bundle has no delta.
    const remoteVersionVectorBase64 = channel.getServerVersionVectorBase64(id);
    const result = await core.runBackgroundEngineOperation("exportCloudBundle", {
      id,
      lightweightReply: true,
      ...(remoteVersionVectorBase64 && { remoteVersionVectorBase64, deltaOnly: true }),
    });
    const bundle = result.ok ? result.reply.extras?.cloudBundle : undefined;
    if (!bundle || !isSameSignIn(core, account)) return false;

    const { updatedAt } = bundle;
    if (bundle.deltaBase64 === "") {
      // The mark only moves forward: an export at 120 updates a mark at 100 but leaves one at 130
      // alone.
      const mark = boundMarkOf(core, id, account);
      if (mark && updatedAt > mark.syncedUpdatedAt)
        void patchSyncMark(core, id, { syncedUpdatedAt: updatedAt });
      showSynced(core);
      return true;
    }

    // Images go up before the update that lists them is queued. The upload can take a while, hence
    // the second permission check below.
    await uploadImages(core, account, bundle, 1);
    const isQueued =
      this.canPush(id) &&
      channel.queueUpdate({
        documentId: id,
        lineage: bundle.lineage,
        updateBase64: bundle.deltaBase64 ?? bundle.snapshotBase64,
        assetIds: bundle.assetIds,
        exportedUpdatedAt: updatedAt,
        localVersionVectorBase64: bundle.versionVectorBase64,
      });
    if (!isQueued) return false;
    // Set only once the channel has taken the update. With 120 stored here, an acknowledgement for
    // 100 makes LiveSession recheck nothing, while one for 120 does.
    this.queuedUpdatedAt = updatedAt;
    publishCloudState(core, { cloudSyncState: "syncing", cloudSyncDocumentId: id });
    return true;
  }
}
