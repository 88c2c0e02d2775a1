/*
 * Runs one pass of automatic sync for the account that is signed in when it starts, and turns
 * whatever happens into a single result. The steps run one after another and share what was
 * uploaded, whether anything was transferred and the first passing trouble. Since the user can
 * sign out, edit or restore during any request, the steps check the sign-in and the document's
 * state again after waiting. One document's failure is noted and the pass goes on, while a failure
 * that would hit all the others ends it by an exception, which is mapped to the result at the end.
 */
import { type DocumentRecord, findById, messageOf, ownValue } from "@velmora/format";
import type {
  CloudAccount,
  CloudDocumentRow,
  Core,
  SyncPassResult,
  SyncReason,
} from "@velmora/model";
import {
  type CloudProjection,
  fetchCloudProjection,
  listCloudDirectory,
  listCloudTrash,
} from "../service/documents";
import { classifyCloudError } from "../service/errors";
import type { SyncPassRequest } from "./AutomaticCloudSyncController";
import { isSeedOfAnother, isTrashedOrPendingTrash } from "./accountBinding";
import { patchSyncMark, requireSyncBookkeeping } from "./bookkeeping";
import { adoptCatalog, noteCatalogRequest, refreshCatalog } from "./catalog";
import { publishCloudState } from "./cloudState";
import { documentsWithUnsentDrafts, sendDrafts } from "./draftUploads";
import { boundMarkOf, hasUnsentEdits, pendingSaveEnded, recordOf } from "./localCopy";
import { scopedIds } from "./metadata";
import { sendOwedTrash } from "./owedTrash";
import { canAutoUploadDocument, shouldAutoPullCloudDocument } from "./policy";
import { pullCloudDocumentIntoLocal } from "./pull";
import { pushDocumentToCloud } from "./push";
import { pullCloudShelf } from "./shelf";
import { handleCloudAuthExpired, isSameSignIn } from "./signIn";

/**
 * For other reasons, documents are pulled only in a pass that also refreshed the catalogue.
 */
const REASONS_TO_PULL_DOCUMENTS: readonly SyncReason[] = ["login", "manual"];
const REASONS_TO_PULL_SHELF: readonly SyncReason[] = ["login", "manual", "foreground", "online"];

/** Ends the pass from any depth. */
class PassEnded extends Error {
  readonly result: SyncPassResult;

  constructor(result: SyncPassResult) {
    super(result.message);
    this.result = result;
  }
}

/** One round of automatic sync: owed trash, the catalogue, uploads, presentations, pulls, the catalogue again. */
class SyncPass {
  private readonly core: Core;
  private readonly account: CloudAccount;
  /**
   * Documents uploaded in this pass. The rows that the pull step walks through may date from
   * before the upload, so it leaves these out.
   */
  private readonly pushedIds = new Set<string>();
  private transferred = false;
  /** The first trouble that may pass. The other documents are still handled. */
  private transientMessage: string | undefined;

  constructor(core: Core, account: CloudAccount) {
    this.core = core;
    this.account = account;
  }

  async run({ forceCatalogRefresh, reason }: SyncPassRequest, catalogWatched: boolean) {
    const { core, account } = this;
    const { sync } = core;
    await requireSyncBookkeeping(core);
    // Comes before the refresh, so that the new lists already show what was trashed.
    const trashed = await this.sendAllOwedTrash();

    const covered = reason === "poll" && catalogWatched;
    // A poll on a watched, loaded catalogue with no trash sent skips the refresh, even a forced
    // one. The shelf is then pulled only if it is dirty, but uploads and drafts still get their
    // turn.
    const refreshes = (forceCatalogRefresh && !covered) || !sync.catalogLoaded || trashed;
    // The last trash request may have outlived the sign-in, and nothing has checked since.
    this.checkSignIn();
    if (refreshes) await refreshCatalog(core, account, { trashMayFail: sync.catalogLoaded });
    else if (sync.shelfDirty || REASONS_TO_PULL_SHELF.includes(reason))
      await pullCloudShelf(core, account);

    // Uploads go ahead of pulls, which then skip the documents that were just sent.
    await this.uploadAll();
    await this.sendAllDrafts();
    if (refreshes || REASONS_TO_PULL_DOCUMENTS.includes(reason)) await this.pullAll();
    if (this.transferred) await this.rereadCatalog();
    return this.result;
  }

  /** What a failure that no step dealt with makes of the pass. */
  resultOf(error: unknown): SyncPassResult {
    const { core, account } = this;
    // An "auth-error" of an earlier sign-in would pause the present one.
    if (!isSameSignIn(core, account)) return { status: "idle" };
    if (error instanceof PassEnded) return error.result;
    // Of the remaining kinds, only "auth" and "network" have a status of their own. Everything
    // else, a permission error included, is reported as transient.
    const [kind, message] = [classifyCloudError(error), messageOf(error)];
    if (kind === "auth") {
      handleCloudAuthExpired(core, account, message);
      return { status: "auth-error", message };
    }
    if (kind !== "network") return { status: "transient-error", message };
    publishCloudState(core, { cloudOnline: false });
    return { status: "offline" };
  }

  private get result(): SyncPassResult {
    const message = this.transientMessage;
    // Trouble outweighs success: a pass that sent three documents and failed on a fourth reports
    // "transient-error".
    if (message !== undefined) return { status: "transient-error", message };
    return { status: this.transferred ? "synced" : "idle" };
  }

  private checkSignIn(): void {
    // Call this after every wait that is followed by a write or another request. It ends the pass
    // as "idle", because a changed sign-in is no error.
    if (!isSameSignIn(this.core, this.account) || this.core.sync.signingOut) {
      throw new PassEnded({ status: "idle" });
    }
  }

  /** The failure of one document ends the pass only when it would meet all the others too. */
  private tolerate(error: unknown): void {
    const kind = classifyCloudError(error);
    // `PassEnded` has to travel on, or a pass that was meant to stop would continue with the next
    // document.
    if (error instanceof PassEnded || kind === "auth" || kind === "network") throw error;
    // Only the first message is kept. Other kinds, such as a permission error, are passed over
    // without a trace in the result.
    if (kind === "transient" || kind === "conflict") this.transientMessage ??= messageOf(error);
  }

  /** Tells whether anything went to the cloud trash. */
  private async sendAllOwedTrash(): Promise<boolean> {
    const { core, account } = this;
    // Read afresh on each call, because a change replaces the metadata instead of altering it. The
    // loop below walks the list as it was at the start.
    const owedIds = () => scopedIds(core.sync.autoSyncMeta, "pendingCloudTrashByAccount", account);
    let trashed = false;
    for (const id of owedIds()) {
      this.checkSignIn();
      // The user may have restored it during the requests before.
      if (!owedIds().includes(id)) continue;
      // A tolerated failure yields undefined and a final refusal yields false, so neither asks for
      // a refresh of the catalogue.
      if (await sendOwedTrash(core, account, id).catch((error) => this.tolerate(error)))
        trashed = true;
    }
    return trashed;
  }

  /**
   * Decides from the present state and changes nothing, so it can be asked again at any time. A
   * document without a local record has nothing to send.
   */
  private needsUpload(documentId: string): boolean {
    const { sync } = this.core;
    const record = recordOf(this.core, documentId);
    if (!record) return false;
    return canAutoUploadDocument({
      documentId,
      updatedAt: record.updatedAt,
      account: this.account,
      meta: sync.autoSyncMeta,
      mark: ownValue(sync.syncMarks, documentId),
      cloudRow: findById(sync.cloudRows, documentId),
      inCloudTrash: findById(sync.cloudTrashRows, documentId) !== undefined,
    });
  }

  private async uploadAll(): Promise<void> {
    const { core } = this;
    // Lets a running save reach the records before the candidates are chosen. Whether it succeeded
    // is asked before each upload.
    await pendingSaveEnded(core);
    const isOpen = ({ id }: DocumentRecord) => Number(id === core.latestModel.document?.id);
    // The open document goes first, then the most recently edited: an open one last changed at 5
    // goes ahead of a closed one changed at 9.
    const candidates = (core.currentRecords ?? [])
      .filter(({ id }) => this.needsUpload(id))
      .sort((a, b) => isOpen(b) - isOpen(a) || b.updatedAt - a.updatedAt);

    for (const { id } of candidates) {
      const saved = await pendingSaveEnded(core);
      this.checkSignIn();
      // An edit is still not on the device, so an upload could send a state without it.
      if (!saved) throw new PassEnded({ status: "transient-error" });
      // Its turn may have been long in coming, and the user may have kept it off the cloud since.
      if (this.needsUpload(id)) await this.upload(id);
    }
  }

  private async upload(id: string): Promise<void> {
    const { outcome, message } = await pushDocumentToCloud(this.core, this.account, id, {
      interactive: false,
    });
    this.checkSignIn();
    // The next documents would meet the same obstacle, so these two outcomes end the whole pass.
    if (outcome === "offline") throw new PassEnded({ status: outcome });
    if (outcome === "auth-error") throw new PassEnded({ status: outcome, message });
    if (outcome === "transient-error") this.transientMessage ??= message;
    // An outcome that is not named here counts as neither trouble nor transfer.
    if (outcome !== "synced") return;
    this.transferred = true;
    this.pushedIds.add(id);
  }

  private async sendAllDrafts(): Promise<void> {
    for (const id of await documentsWithUnsentDrafts(this.core, this.account)) {
      this.checkSignIn();
      await sendDrafts(this.core, this.account, id).catch((error) => this.tolerate(error));
    }
  }

  private async pullAll(): Promise<void> {
    for (const row of this.core.sync.cloudRows) {
      const saved = await pendingSaveEnded(this.core);
      this.checkSignIn();
      // Ends only the pulling, unlike the same case in the uploads: the pass still rereads the
      // catalogue and reports what it did.
      if (!saved) return;
      if (!this.pushedIds.has(row.id))
        await this.autoPullCloudRow(row).catch((error) => this.tolerate(error));
    }
  }

  private async autoPullCloudRow(row: CloudDocumentRow): Promise<void> {
    const { core, account } = this;
    // A seed map that counts as another's is treated as if the device had no copy.
    const hasLocalCopy = recordOf(core, row.id) && !isSeedOfAnother(core, row.id, account);
    if (hasLocalCopy) return this.refreshCopy(row);
    const { autoSyncMeta: meta, autoPullSkipMemo } = core.sync;
    const localCount = core.currentRecords?.length ?? 0;
    const isWanted = shouldAutoPullCloudDocument({
      row,
      account,
      meta,
      hasLocalCopy: false,
      localCount,
    });
    // A row whose pull was skipped is left alone until the cloud gives it a new time.
    if (isWanted && autoPullSkipMemo.get(row.id) !== row.updatedAt) await this.pull(row);
  }

  private async refreshCopy(row: CloudDocumentRow): Promise<void> {
    const { core, account } = this;
    const { id, updatedAt: remoteUpdatedAt } = row;
    // The last argument lets a mark that names no account count as this account's.
    const mark = boundMarkOf(core, id, account, true);
    // Without a mark there is nothing to compare with, and an equal time means that the row has
    // not changed since it was last checked.
    if (!mark || mark.remoteUpdatedAt === remoteUpdatedAt) return;
    if (isTrashedOrPendingTrash(core, id, account)) return;
    // An upload merges the cloud's changes itself. Edits that may not go up must not keep those out.
    const isEdited = hasUnsentEdits(core, id, mark);
    const isLocalOnly = core.sync.autoSyncMeta.localOnlyDocumentIds.includes(id);
    if (isEdited && (isLocalOnly || this.needsUpload(id))) return;
    if (row.contentStatus === "empty" || findById(core.sync.cloudTrashRows, id)) return;

    // Fetched without the document, as the version alone often settles the matter. A pull that
    // does follow is handed this projection.
    const projection = await fetchCloudProjection(account, id, { omitDocument: true });
    this.checkSignIn();
    // A merge alone can make a reader's copy look edited. Pulling once more sets that right.
    const looksEdited = isEdited && mark.role === "viewer";
    // A row can get a new time without new content. With version 7 in both, only the time is
    // noted, which spares the next pass this request; with 8 in the cloud, the document is pulled.
    if (projection.durableVersion === mark.durableVersion && !looksEdited)
      await patchSyncMark(core, id, { remoteUpdatedAt });
    else await this.pull(row, projection);
  }

  private async pull(
    { id, updatedAt }: CloudDocumentRow,
    projection?: CloudProjection,
  ): Promise<void> {
    const { core, account } = this;
    const options = { quiet: true, remoteUpdatedAt: updatedAt, projection };
    const result = await pullCloudDocumentIntoLocal(core, account, id, options);
    this.checkSignIn();
    // Thrown so that the caller's `tolerate` can sort it by kind like any other failure.
    if (!result.ok) throw result.error ?? new Error(result.message);
    if (result.skipped) {
      // Remembers the row's time along with the id, so that a later change in the cloud gets a new
      // attempt.
      core.sync.autoPullSkipMemo.set(id, updatedAt);
    } else {
      core.sync.autoPullSkipMemo.delete(id);
      this.transferred = true;
    }
  }

  /** The marks keep the row times that they were checked against, so a later change still looks new. */
  private async rereadCatalog(): Promise<void> {
    const { core, account } = this;
    this.checkSignIn();
    // Noted before the lists are asked for, so that the request's place in the order is that of
    // asking, not of arrival.
    const request = noteCatalogRequest(core);
    // Both lists are needed. If either fails the old catalogue stays, and the result is not
    // affected, because the transfers themselves are done.
    const lists = await Promise.all([listCloudDirectory(account), listCloudTrash(account)]).catch(
      () => undefined,
    );
    this.checkSignIn();
    if (!lists) return;
    const [cloudDocuments, cloudTrash] = lists;
    adoptCatalog(core, account, { ...request, cloudDocuments, cloudTrash }, this.pushedIds);
    publishCloudState(core, { cloudSyncDocumentId: undefined, cloudSyncState: "synced" });
  }
}

export function isReadyToSync(core: Core): boolean {
  return core.appMounted && core.engineReady && core.latestModel.libraryPhase === "ready";
}

/** With `catalogWatched` the live channel would have told of any change, so a poll lists nothing. */
export async function runAutomaticSyncPass(
  core: Core,
  request: SyncPassRequest,
  catalogWatched = false,
): Promise<SyncPassResult> {
  // Read once and kept for the whole pass, so that each check compares the present sign-in with
  // the one that the pass began under.
  const account = core.sync.accountSession;
  if (!account || !isReadyToSync(core)) return { status: "idle" };
  const pass = new SyncPass(core, account);
  // Callers get a result for a failed pass too, and need not handle a rejection from its steps.
  return pass.run(request, catalogWatched).catch((error) => pass.resultOf(error));
}
