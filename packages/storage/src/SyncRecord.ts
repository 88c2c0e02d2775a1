import { createSerialQueue, parseJson } from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import { canonicalizeHostedApiBase } from "./apiBase";

/** Moves a former hosted base to the current one. */
export type Rebase = (apiBase: string) => string;

interface SyncRecordKind<T> {
  key: string;
  /** The valid entries of the stored value, which may be anything or absent. */
  parse(stored: unknown, rebase: Rebase): T;
  /** Joins what was stored and what was noted without knowing it. */
  layOver(stored: T, noted: T): T;
}

/** One record of the sync bookkeeping. The caller holds its value, and saves it whole. */
export class SyncRecord<T> {
  private readonly inTurn = createSerialQueue();
  /** After a failed load: what the caller's copy lacks, once a later read has found out. */
  private missed: { value?: T } | undefined;

  constructor(private readonly kind: SyncRecordKind<T>) {}

  get isUnread(): boolean {
    return this.missed !== undefined;
  }

  /** Never fails: what cannot be read is empty for now. */
  readonly load = async (): Promise<T> => {
    const stored = await this.read().catch(() => undefined);
    this.missed = stored ? undefined : {};
    if (stored?.rebased) this.save(stored.value).catch(() => undefined);
    return stored?.value ?? this.kind.parse(undefined, canonicalizeHostedApiBase);
  };

  /** Never writes over a record that was not read. */
  readonly save = (value: T): Promise<void> => {
    const { missed, kind } = this;
    return this.inTurn(async () => {
      if (missed) missed.value ??= (await this.read()).value;
      const whole = missed?.value ? kind.layOver(missed.value, value) : value;
      await keyValueStore.setItem(kind.key, JSON.stringify(whole));
    });
  };

  /** Adds what a failed load missed to the holder's copy. Rejects while the store still fails. */
  complete<Field extends string>(holder: Record<Field, T>, field: Field): Promise<void> {
    return this.inTurn(async () => {
      const { missed } = this;
      if (!missed) return;
      missed.value ??= (await this.read()).value;
      holder[field] = this.kind.layOver(missed.value, holder[field]);
      this.missed = undefined;
    });
  }

  private async read(): Promise<{ value: T; rebased: boolean }> {
    let rebased = false;
    const stored = parseJson(await keyValueStore.getItem(this.kind.key));
    const value = this.kind.parse(stored, (apiBase) => {
      const canonical = canonicalizeHostedApiBase(apiBase);
      rebased ||= canonical !== apiBase;
      return canonical;
    });
    return { value, rebased };
  }
}
