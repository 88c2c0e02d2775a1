import { createSerialQueue, type DocumentRecord, messageOf } from "@velmora/format";
import { persistRecords } from "@velmora/storage";

type Records = readonly DocumentRecord[];

/** Writes the record list, one write at a time. Every list is complete, so the newest will do. */
export class RecordWriter {
  /** Set while the last write has failed: the device may then hold less than the library shows. */
  saveError: string | undefined;

  private pendingPersist: Records | null = null;
  private writeCount = 0;
  private readonly inTurn = createSerialQueue();
  private readonly onBackgroundFailure: (saveError: string | undefined) => void;

  constructor(onBackgroundFailure: (saveError: string | undefined) => void) {
    this.onBackgroundFailure = onBackgroundFailure;
  }

  /** Resolves once the device holds the list, which supersedes any that still waits. */
  persistRecordsExclusive(records: Records, failThisWrite = false): Promise<void> {
    this.pendingPersist = null;
    this.writeCount++;
    return this.inTurn(() => this.write(records, failThisWrite));
  }

  /** Writes in the background. A burst of lists costs one write in flight and one waiting. */
  schedulePersist(records: Records): void {
    this.pendingPersist = records;
    this.writeCount++;
    this.inTurn(async () => {
      const newest = this.pendingPersist;
      this.pendingPersist = null;
      if (newest) await this.write(newest, false);
    }).catch(() => this.onBackgroundFailure(this.saveError));
  }

  /** Also waits for the writes that are asked for meanwhile. False when the last one failed. */
  async recordsStored(): Promise<boolean> {
    let awaited: number;
    do {
      awaited = this.writeCount;
      await this.inTurn(async () => {});
    } while (awaited !== this.writeCount);
    return !this.saveError;
  }

  private async write(records: Records, failThisWrite: boolean): Promise<void> {
    try {
      await persistRecords(records, failThisWrite);
      this.saveError = undefined;
    } catch (error) {
      this.saveError = `未能保存到本机：${messageOf(error)}`;
      throw error;
    }
  }
}
