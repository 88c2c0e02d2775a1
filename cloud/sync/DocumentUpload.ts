import { type CloudBundle, type EnginePayload, findById } from "@velmora/format";
import {
  type CloudAccount,
  type CloudRole,
  type Core,
  resolveEffectiveDocumentTitle,
} from "@velmora/model";
import { pushCloudUpdateViaWebSocket } from "../live/oneShotPush";
import {
  type CloudProjection,
  ensureCloudDocumentCreated,
  fetchCloudProjection,
} from "../service/documents";
import { CloudSyncError, classifyCloudError } from "../service/errors";
import { isListedInCloud, isTrashedOrPendingTrash } from "./accountBinding";
import { changeAutoSyncMeta } from "./bookkeeping";
import { forgetUploadedImages, uploadImages } from "./imageTransfer";
import { boundMarkOf, recordOf, recordTransfer } from "./localCopy";
import { isDocumentLocalOnly, scopedIds, setCreatedInCloud } from "./metadata";
import { sendOwedTrash, setTrashOwed } from "./owedTrash";
import { importCloudState, pullCloudDocumentIntoLocal } from "./pull";
import { isSameSignIn } from "./signIn";

const IMAGE_UPLOADS_AT_ONCE = 4;
const EMPTY_PROJECTION: CloudProjection = { document: null, durableVersion: "0", role: "owner" };

export const TRASHED_MESSAGE = "文档已移入最近删除";
const PAUSED_MESSAGE = "这份脑图已暂停云端同步。";

export interface Push {
  account: CloudAccount;
  documentId: string;
  interactive: boolean;
}

/** The push is no longer wanted. Nothing is wrong, so nothing is shown or paused. */
export class PushAbandoned extends Error {}

const transient = (message: string) => new CloudSyncError(message, { kind: "transient" });

function cloudHasEverything(bundle: CloudBundle, projection: CloudProjection): boolean {
  const { loroSnapshotBase64, versionVectorBase64 } = projection;
  if (!loroSnapshotBase64 || !versionVectorBase64) return false;
  return bundle.versionVectorBase64 === versionVectorBase64 || bundle.deltaBase64 === "";
}

/** Uploads one document. After a conflict it tries once more, trusting nothing that it remembers. */
export class DocumentUpload {
  private readonly core: Core;
  private readonly account: CloudAccount;
  private readonly id: string;
  private readonly interactive: boolean;
  private afterConflict = false;
  private readonly wasLocalOnly: boolean;

  constructor(core: Core, { account, documentId, interactive }: Push) {
    this.core = core;
    this.account = account;
    this.id = documentId;
    this.interactive = interactive;
    this.wasLocalOnly = this.isLocalOnly;
  }

  run(): Promise<void> {
    return this.attempt().catch((error) => {
      if (classifyCloudError(error) !== "conflict") throw error;
      this.afterConflict = true;
      return this.attempt();
    });
  }

  private async attempt(): Promise<void> {
    const { core, account, id } = this;
    // Read before any request: a later row may tell of changes that this push does not merge.
    const seenRowTime = findById(core.sync.cloudRows, id)?.updatedAt;
    const whole = await this.exportBundle({ id });
    this.ensureWanted();
    if (!this.interactive && this.isTrashed) throw new PushAbandoned(TRASHED_MESSAGE);

    const rootTitle = findById(core.latestModel.entries, id)?.rootTitle;
    const title = resolveEffectiveDocumentTitle(whole.title, rootTitle);
    const projection = await this.findCloudDocument(title);
    this.ensureWanted();
    if (projection.role === "viewer") {
      throw new CloudSyncError("当前账户对该云端文档仅有只读权限。", {
        kind: "permission",
        status: 403,
      });
    }

    const bundle = await this.catchUpWith(projection, whole);
    const acknowledged = await this.send(bundle, projection);
    await this.followIntoTrash();
    this.ensureWanted();

    // Ours is durable, but the versions before it have not reached us: the mark stays behind them.
    const jumped = Number(acknowledged) > Number(projection.durableVersion) + 1;
    const role = projection.role ?? "owner";
    core.sync.autoPullSkipMemo.delete(id);
    this.listInDirectory(title, role);
    await recordTransfer(core, account, id, {
      syncedUpdatedAt: Math.max(
        bundle.updatedAt,
        boundMarkOf(core, id, account)?.syncedUpdatedAt ?? 0,
      ),
      durableVersion: jumped ? projection.durableVersion : acknowledged,
      role,
      versionVectorBase64: bundle.versionVectorBase64,
      lineage: bundle.lineage,
      remoteUpdatedAt: seenRowTime,
    });
    // Should this fail, the next pass finds the mark behind the cloud.
    if (jumped) await pullCloudDocumentIntoLocal(core, account, id, { quiet: true });
  }

  private get isTrashed(): boolean {
    return isTrashedOrPendingTrash(this.core, this.id, this.account);
  }

  private get isLocalOnly(): boolean {
    return isDocumentLocalOnly(this.core.sync.autoSyncMeta, this.account, this.id);
  }

  private ensureWanted(): void {
    if (!isSameSignIn(this.core, this.account))
      throw new PushAbandoned("登录账户已变更，本机改动已保留。");
    if (!recordOf(this.core, this.id)) throw new PushAbandoned("这份脑图已从本机移除。");
    if (this.isLocalOnly && !this.wasLocalOnly) throw new PushAbandoned(PAUSED_MESSAGE);
  }

  /** The user may have deleted the document while we were creating or filling its cloud copy. */
  private async followIntoTrash(): Promise<void> {
    if (!this.isTrashed) return;
    await setTrashOwed(this.core, this.account, this.id, true);
    await sendOwedTrash(this.core, this.account, this.id).catch(() => undefined);
    throw new PushAbandoned(TRASHED_MESSAGE);
  }

  private async exportBundle(payload: EnginePayload<"exportCloudBundle">): Promise<CloudBundle> {
    const { core } = this;
    const result = this.interactive
      ? await core.requestEngine("exportCloudBundle", payload)
      : await core.runBackgroundEngineOperation("exportCloudBundle", payload);
    const reply = "reply" in result ? result.reply : result;
    const bundle = reply.ok ? reply.extras?.cloudBundle : undefined;
    if (!bundle) throw transient(reply.message || "无法读取本地同步数据。");
    return bundle;
  }

  /** Tells whether the cloud document did not exist before. */
  private async create(title: string): Promise<boolean> {
    const { core, account, id } = this;
    // The map may have been cut off from its cloud copy since the push was asked for.
    if (!this.interactive && this.isLocalOnly) throw new PushAbandoned(PAUSED_MESSAGE);
    // Before the request: a creation whose answer is lost reads as "exists" the next time.
    forgetUploadedImages(core, account, id);
    core.sync.settledDrafts.delete(id);
    const answer = await ensureCloudDocumentCreated(account, id, title);
    await changeAutoSyncMeta(core, (meta) => setCreatedInCloud(meta, account, id, true));
    if (!this.interactive) await this.followIntoTrash();
    return answer === "created";
  }

  /** What has once been in the cloud is never created there again: it may have been purged for good. */
  private async findCloudDocument(title: string): Promise<CloudProjection> {
    const { core, account, id } = this;
    const wasInCloud =
      scopedIds(core.sync.autoSyncMeta, "createdInCloudByAccount", account).includes(id) ||
      isListedInCloud(core, id) ||
      boundMarkOf(core, id, account);
    if (!wasInCloud && (await this.create(title))) return EMPTY_PROJECTION;
    return fetchCloudProjection(account, id, { omitDocument: true });
  }

  /** Merges what the cloud has and we may lack, and gives the bundle to send: a delta if possible. */
  private async catchUpWith(projection: CloudProjection, whole: CloudBundle): Promise<CloudBundle> {
    const { core, account, id } = this;
    const {
      loroSnapshotBase64: snapshotBase64,
      loroLineage: lineage,
      versionVectorBase64,
    } = projection;
    if (!snapshotBase64 || lineage?.bootstrapId !== whole.lineage.bootstrapId) return whole;

    const heldVersion = boundMarkOf(core, id, account, true)?.durableVersion;
    if (this.afterConflict || heldVersion !== projection.durableVersion) {
      const merged = await importCloudState(
        core,
        account,
        { id, snapshotBase64, lineage },
        { quiet: !this.interactive, isWanted: () => recordOf(core, id) !== undefined },
      );
      this.ensureWanted();
      if (!merged.ok) throw transient(merged.message);
    }
    const against = versionVectorBase64 && {
      remoteVersionVectorBase64: versionVectorBase64,
      deltaOnly: true,
    };
    return this.exportBundle({ id, ...against }).catch(() => whole);
  }

  /** The durable version that holds all of the bundle. */
  private async send(bundle: CloudBundle, projection: CloudProjection): Promise<string> {
    const { core, account } = this;
    if (cloudHasEverything(bundle, projection)) return projection.durableVersion;
    await uploadImages(core, account, bundle, IMAGE_UPLOADS_AT_ONCE, () => this.ensureWanted());
    this.ensureWanted();
    return (await pushCloudUpdateViaWebSocket(account, bundle, projection.durableVersion))
      .durableVersion;
  }

  private listInDirectory(title: string, role: CloudRole): void {
    const { core, id } = this;
    const { sync } = core;
    if (isListedInCloud(core, id)) {
      sync.cloudRows = sync.cloudRows.map((row) =>
        row.id === id ? { ...row, contentStatus: "available" } : row,
      );
      return;
    }
    const [updatedAt, ownerId] = [new Date().toISOString(), this.account.accountId];
    sync.cloudRows = [
      { id, title, updatedAt, deletedAt: null, ownerId, role, contentStatus: "available" },
      ...sync.cloudRows,
    ];
  }
}
