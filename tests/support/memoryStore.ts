import type { KeyValueStore } from "@/platform/keyValueStore";

export interface StoreOperation {
  kind: "read" | "write" | "remove" | "list";
  keys: string[];
}

/** A working key-value store that logs what it is asked, and can be told to fail or to wait. */
export class MemoryStore implements KeyValueStore {
  readonly entries = new Map<string, string>();
  readonly operations: StoreOperation[] = [];
  failWhen: ((operation: StoreOperation) => boolean) | undefined;
  /** An operation waits for the promise that this returns. */
  holdWhen: ((operation: StoreOperation) => Promise<unknown> | undefined) | undefined;

  reset(): void {
    this.entries.clear();
    this.operations.length = 0;
    this.failWhen = undefined;
    this.holdWhen = undefined;
  }

  writtenKeys(): string[] {
    return this.operations.flatMap(({ kind, keys }) => (kind === "write" ? keys : []));
  }

  async getItem(key: string) {
    await this.begin("read", [key]);
    return this.entries.get(key) ?? null;
  }

  setItem(key: string, value: string) {
    return this.setItems([[key, value]]);
  }

  async setItems(entries: readonly (readonly [string, string])[]) {
    await this.begin(
      "write",
      entries.map(([key]) => key),
    );
    // Like SQLite, it keeps UTF-8: half a surrogate pair does not survive.
    for (const [key, value] of entries) this.entries.set(key, value.toWellFormed());
  }

  async removeItem(key: string) {
    await this.begin("remove", [key]);
    this.entries.delete(key);
  }

  async getAllKeys() {
    await this.begin("list", []);
    return [...this.entries.keys()];
  }

  private async begin(kind: StoreOperation["kind"], keys: string[]) {
    const operation = { kind, keys };
    this.operations.push(operation);
    await this.holdWhen?.(operation);
    if (this.failWhen?.(operation)) throw new Error("存储不可用");
  }
}
