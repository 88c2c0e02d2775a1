import { type DocumentRecord, type EngineReply, messageOf } from "@velmora/format";
import type { Outcome } from "@velmora/model";
import { randomUUID } from "@velmora/platform/random";
import { loadRecords, persistRecords } from "@velmora/storage";
import { requireSyncBookkeeping } from "@/cloud/sync/bookkeeping";
import { withSyncStatus } from "@/cloud/sync/cloudState";
import type { AppRuntimeState } from "../AppRuntimeState";
import { collectOrphanImageCache, countStoredImages } from "../images";
import { commitEngineReply, isStored } from "../pipeline/commit";
import { runAction } from "../pipeline/documentRunner";
import { listEntries } from "../pipeline/publish";
import { LEGACY_RECORDS } from "../seed";
import { readStartupState } from "./startupState";

/** An end of the page's process that we slept through may be reported only after the return. */
const LATE_REPORT_MS = 3000;

/** The hydration of one page. It is abandoned when that page fails or is replaced. */
interface Attempt {
  finished: boolean;
}

function accepted<Reply extends EngineReply>(reply: Reply, fallback: string): Reply {
  if (!reply.ok) throw new Error(reply.message || fallback);
  return reply;
}

/** Brings the stored library into each engine page, and starts a new page when one has failed. */
export class Hydration {
  private readonly runtime: AppRuntimeState;
  /**
   * For a device that has never stored a library. People make the seed map their first real one, so it
   * has an id of its own on each: sync and restores take what has one id for copies of one map.
   */
  private readonly firstRecords = LEGACY_RECORDS.map((record) => ({
    ...record,
    id: `${record.id}-${randomUUID()}`,
  }));
  private startupLoad: Promise<void> | undefined;
  private recordsLoad: Promise<DocumentRecord[]> | undefined;
  private attempt: Attempt | undefined;
  /** The engine refuses to reopen it. Trying that at every restart would lock the library. */
  private unopenableDocumentId: string | undefined;
  /** When the application came back, until a page has been replaced for it. */
  private returnedAt = Number.NEGATIVE_INFINITY;
  private reportReplacement: ((worked: boolean) => void) | undefined;

  constructor(runtime: AppRuntimeState) {
    this.runtime = runtime;
  }

  loadStartupState(): Promise<void> {
    this.startupLoad ??= readStartupState(this.runtime);
    return this.startupLoad;
  }

  /** Fills the library from the stored records, without waiting for the engine. */
  async listStoredRecords(): Promise<void> {
    const { runtime } = this;
    try {
      const records = await this.loadRecordsOnce();
      const { libraryPhase, document } = runtime.latestModel;
      if (libraryPhase !== "loading" || document) return;
      runtime.setModel({ entries: withSyncStatus(runtime, listEntries(records)) });
    } catch (error) {
      runtime.setModel({ libraryPhase: "error", libraryError: messageOf(error), busy: false });
    }
  }

  /** Runs once per readiness, however often the page announces itself. */
  async hydrateEngine(): Promise<void> {
    // The announcement may come from a page that was loaded anew. Its answer will show that.
    if (this.attempt?.finished) void runAction(this.runtime, "snapshot", {});
    if (this.attempt) return;
    const attempt = { finished: false };
    this.attempt = attempt;
    try {
      const reply = await this.restoreLibrary(attempt);
      this.runtime.engineHoldsLibrary = true;
      await commitEngineReply(this.runtime, reply, { skipAutoSyncTrigger: true });
      this.endReplacement(true);
      await this.finish(attempt);
    } catch (error) {
      if (attempt === this.attempt) this.showFailure(messageOf(error));
    }
  }

  /** A page that the system ended while we were away is replaced on the return, without a word. */
  handleEngineFailure(message: string): void {
    this.abandonPage();
    const { bridge, appInForeground } = this.runtime;
    const hasJustReturned = Date.now() - this.returnedAt < LATE_REPORT_MS;
    if (bridge.processEnded && (!appInForeground || hasJustReturned)) {
      this.runtime.engineReplaced ??= new Promise((resolve) => {
        this.reportReplacement = resolve;
      });
      this.runtime.setModel({ busy: true, libraryPhase: "loading" });
      if (appInForeground) this.replaceEndedPage();
    } else {
      this.showFailure(message);
    }
  }

  handleReturn(): void {
    this.returnedAt = Date.now();
    if (this.runtime.bridge.processEnded) this.replaceEndedPage();
  }

  async retry(): Outcome {
    const { runtime } = this;
    if (runtime.unsavedReply) {
      const result = await runAction(runtime, "snapshot", {});
      if (runtime.unsavedReply) return result;
      if (this.attempt && runtime.engineHoldsLibrary) {
        // The write that had failed may have been hydration's own.
        await this.finish(this.attempt);
        return result;
      }
    } else if (runtime.engineHoldsLibrary && runtime.latestModel.libraryPhase === "ready") {
      const result = await runAction(runtime, "snapshot", {});
      if (result.ok || runtime.engineHoldsLibrary) return result;
    }
    this.restartEngine(false);
    return { ok: true };
  }

  /**
   * Once for each return, so that a page that ends again and again is not restarted in a loop. The queue
   * waits for this, so nothing here may wait for the queue: an unsaved edit goes along with the records.
   */
  private replaceEndedPage(): void {
    this.returnedAt = Number.NEGATIVE_INFINITY;
    this.restartEngine(true);
  }

  private async loadRecordsOnce(): Promise<DocumentRecord[]> {
    const { unsavedReply, currentRecords } = this.runtime;
    // A page that comes back by itself must get the edit that is still waiting to be written.
    const newest = unsavedReply?.records ?? currentRecords;
    if (newest) return [...newest];
    this.recordsLoad ??= loadRecords().then(async (stored) => {
      // They need no writing, so the library opens on a full disk too.
      this.runtime.currentRecords ??= stored;
      if (stored) return stored;
      // Stored before it is shown, since what is kept beside a map is found by its id.
      await persistRecords(this.firstRecords).catch(() => undefined);
      return this.firstRecords;
    });
    return this.recordsLoad;
  }

  /** The reply to commit: that of the restore, or of reopening the document that was shown. */
  private async restoreLibrary(attempt: Attempt): Promise<EngineReply> {
    const { runtime } = this;
    const [records] = await Promise.all([this.loadRecordsOnce(), this.loadStartupState()]);
    this.ensureCurrent(attempt);
    const restored = accepted(
      await runtime.bridge.requestEngine("restore", { records }),
      "本机文档无法恢复，原数据已保留。",
    );
    // Text that is still being typed belongs to the document that is shown.
    const { document } = runtime.latestModel;
    if (!document || document.id === this.unopenableDocumentId) return restored;

    if (!isStored(runtime, restored.records)) {
      await runtime.writer.persistRecordsExclusive(restored.records);
      runtime.currentRecords = restored.records;
    }
    this.ensureCurrent(attempt);
    const { id, activeSheetId: sheetId } = document;
    const reopened = await runtime.bridge.requestEngine("open", { id, sheetId });
    if (!reopened.ok) this.unopenableDocumentId = id;
    return accepted(reopened, "文档无法重新打开。");
  }

  private async finish(attempt: Attempt): Promise<void> {
    if (attempt.finished) return;
    attempt.finished = true;
    this.unopenableDocumentId = undefined;

    const { runtime } = this;
    const reply = await runtime.bridge.requestEngine("getCatalogMeta", {}).catch(() => undefined);
    const catalog = reply?.ok ? reply.extras?.catalogMeta : undefined;
    if (catalog) {
      runtime.setModel({ mapThemes: catalog.mapThemes, officialMethods: catalog.officialMethods });
    }
    if (attempt !== this.attempt || !runtime.appMounted) return;
    countStoredImages(runtime).catch(() => undefined);
    void collectOrphanImageCache(runtime, { manual: false });
    runtime.emit("hydrated");
  }

  private restartEngine(unseen: boolean): void {
    const { runtime } = this;
    requireSyncBookkeeping(runtime).catch(() => undefined);
    if (!runtime.currentRecords) this.recordsLoad = undefined;
    this.abandonPage();
    runtime.bridge.restart();
    runtime.setModel({ busy: true, libraryPhase: "loading" });
    runtime.emit("engineRestarted", unseen);
  }

  private abandonPage(): void {
    this.attempt = undefined;
    this.runtime.engineHoldsLibrary = false;
    if (!this.runtime.unsavedReply) this.runtime.lateChanges.forget();
  }

  private ensureCurrent(attempt: Attempt): void {
    if (attempt !== this.attempt) throw new Error("文档已关闭。");
  }

  private endReplacement(worked: boolean): void {
    this.runtime.engineReplaced = undefined;
    this.reportReplacement?.(worked);
  }

  private showFailure(message: string): void {
    this.endReplacement(false);
    this.runtime.setModel({
      busy: false,
      libraryPhase: "error",
      libraryError: message,
      saveState: "error",
      saveError: message,
    });
  }
}
