import type { EngineAction, EngineReply } from "@velmora/format";
import type { DocumentOptions } from "@velmora/model";

interface LateChange {
  prepare(): Promise<void> | undefined;
  finish(): string | undefined;
}

/**
 * Operations that were reported as failed although the engine carried them out: their write failed,
 * or their reply came too late. The next commit saves them, and owes them what their own would have done.
 */
export class LateChanges {
  private changes: LateChange[] = [];

  add<Action extends EngineAction>(reply: EngineReply<Action>, options?: DocumentOptions<Action>) {
    this.changes.push({
      prepare: () => options?.beforeCommit?.(reply),
      finish: () => options?.onSavedLate?.(reply),
    });
  }

  /** Their engine is gone, and they with it. */
  forget(): void {
    this.changes = [];
  }

  /** Runs a write of the records. Resolves to what the user has to be told, if anything. */
  async saveWith(write: () => Promise<void>): Promise<string | undefined> {
    const due = [...this.changes];
    for (const change of due) await change.prepare();
    await write();
    this.changes = this.changes.filter((change) => !due.includes(change));
    return due.map((change) => change.finish() ?? "").join("") || undefined;
  }
}
