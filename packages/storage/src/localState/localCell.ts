import { createObservable, messageOf, parseJson, readAs } from "@velmora/format";
import { subscribeForeground } from "@velmora/platform/foreground";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import { DEVICE_OWNER, type TextOwner } from "./textOwner";

const LOCAL_CELL_DEBOUNCE_MS = 180;

export const LocalIdSchema = v.pipe(v.string(), v.minLength(1), v.maxLength(256));

export interface LocalCellSnapshot<T> {
  /** The load has finished, or the cell was primed. */
  ready: boolean;
  value: T;
  /** The last failure, as a text for the user. */
  error?: string;
}

/** Makes a cell an account's own. By default it is the device's. */
export interface Ownership<T> {
  owner?: TextOwner;
  /** The device's cell. Whoever signs in finds its value here, and takes it over by typing on. */
  lender?: LocalCell<T>;
}

export interface LocalCellKind<T> extends Ownership<T> {
  kind: "view" | "draft" | "fields" | "stage-texts" | "capture" | "cut";
  initial: T;
  schema: v.GenericSchema<unknown, T>;
  maxRecordChars: number;
  /** The value to go on with when writes came before the load. */
  mergeLoaded(loaded: T, current: T): T;
  /** Whether this value may replace a stored record that could not be understood. */
  canReplaceInvalid(current: T): boolean;
  /** What the messages call the value. */
  label: string;
  /** What the user can do about a record that could not be understood. */
  invalidAdvice: string;
  saveFailedMessage: string;
}

export const cellKeyPrefix = (kind: LocalCellKind<unknown>["kind"]) =>
  `@velmora/native-renderer-jor/${kind}/v1/`;

/**
 * A small value kept beside a document. It changes in memory at once and is stored after a quiet
 * period. A failure never loses the value in memory; it is published beside it.
 */
export class LocalCell<T> {
  private snapshot: LocalCellSnapshot<T>;
  /** What the listeners were last told. Silent writes leave it behind. */
  private readonly published = createObservable<LocalCellSnapshot<T> | undefined>(undefined);
  private writeCount = 0;
  private storedWriteCount = 0;
  private started = false;
  private loadFailure: "invalid" | "io" | undefined;
  private loading: Promise<void> | undefined;
  private saving: { done: Promise<void>; writeCount: number } | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  /** The value is the lender's until it is stored here. */
  private isLent = false;
  /** The latest value was refused. An earlier one that is stored after that does not make up for it. */
  private isRefused = false;

  constructor(
    private readonly documentId: string,
    private readonly options: LocalCellKind<T>,
  ) {
    this.snapshot = { ready: false, value: options.initial };
  }

  readonly getSnapshot = (): LocalCellSnapshot<T> => this.snapshot;
  readonly subscribe = this.published.subscribe;

  /** Loads the stored value, once unless forced. What was lent is looked up each time. Never rejects. */
  readonly start = (force = false): Promise<void> => {
    if (!this.loading && (force || !this.started || this.lenderHasChanged)) {
      this.started = true;
      this.loading = this.load().finally(() => {
        this.loading = undefined;
      });
    }
    return this.loading ?? Promise.resolve();
  };

  /** For the screen that shows it: loads it, and stores it when the application goes or on release. */
  hold(): () => void {
    void this.start();
    const unsubscribe = subscribeForeground((inForeground) => {
      if (!inForeground) void this.flushQuietly();
    });
    return () => {
      unsubscribe();
      void this.flushQuietly();
    };
  }

  /** False when the value is refused. A silent write causes no redraw. */
  readonly write = (value: T, { silent = false } = {}): boolean => {
    const { success, output } = v.safeParse(this.options.schema, value);
    if (!success || !v.is(LocalIdSchema, this.documentId)) {
      this.isRefused = true;
      this.report(`${this.options.label}无法记录，当前文档未改变。`);
      return false;
    }
    this.isRefused = false;
    this.writeCount++;
    this.snapshot = { ...this.snapshot, value: output };
    this.scheduleFlush();
    if (!silent) this.publish(this.snapshot);
    return true;
  };

  /** Resolves when every accepted write is stored. Rejects with the text that it also publishes. */
  readonly flush = async (): Promise<void> => {
    clearTimeout(this.timer);
    // What was lent in the middle of typing would be overwritten unseen.
    await (this.started ? this.loading : this.start());
    if (this.loadFailure === "io") await this.start(true);
    if (this.loadFailure === "io") throw new Error(this.loadFailureMessage());

    while (this.saving) {
      const { done, writeCount } = this.saving;
      await done.catch((failure) => {
        // A newer value deserves an attempt of its own.
        if (writeCount === this.writeCount) throw failure;
      });
    }
    if (!this.isDirty) return;

    const { writeCount } = this;
    const done = this.save(writeCount).finally(() => {
      this.saving = undefined;
    });
    this.saving = { done, writeCount };
    await done;
  };

  /** Takes over what the lender has, unless there is a value here. Rejects when either cannot be read. */
  async takeOver(): Promise<void> {
    const { lender } = this.options;
    await lender?.flush();
    if (!lender || lender.isEmpty(lender.snapshot.value)) return;
    await this.start();
    if (this.isLent) this.writeCount++;
    await this.flush();
  }

  /** The lender gets what is here, unless it has a value of its own. Rejects like `takeOver`. */
  async handBack(): Promise<void> {
    const { lender } = this.options;
    await Promise.all([this.flush(), lender?.flush()]);
    if (!lender?.isEmpty(lender.snapshot.value)) return;
    lender.write(this.snapshot.value);
    await lender.flush();
  }

  /** For callers that do not wait: a failure is published all the same. */
  readonly flushQuietly = (): Promise<void> => this.flush().catch(() => {});

  /** Makes an untouched cell ready without reading: a new document has nothing stored. */
  primeFresh(value: T = this.options.initial): void {
    if (this.started || this.writeCount > 0) return;
    this.started = true;
    const { success, output } = v.safeParse(this.options.schema, value);
    this.publish({ ready: true, value: success ? output : this.options.initial });
  }

  private get isDirty(): boolean {
    return this.writeCount !== this.storedWriteCount;
  }

  private get key(): string {
    const id = JSON.stringify(v.parse(LocalIdSchema, this.documentId));
    const { kind, owner = DEVICE_OWNER } = this.options;
    return cellKeyPrefix(kind) + id + owner.suffix;
  }

  private async load(): Promise<void> {
    let text: string | null;
    try {
      // A forced load must not read from under a save.
      if (this.saving) await this.saving.done.catch(() => {});
      text = await keyValueStore.getItem(this.key);
    } catch {
      return this.failLoad("io");
    }
    const record = text === null ? { value: this.options.initial } : this.parseRecord(text);
    if (!record) return this.failLoad("invalid");

    const lender = this.isEmpty(record.value) ? this.options.lender : undefined;
    await lender?.start();
    this.loadFailure = undefined;
    const { value } = (!this.isDirty && lender?.snapshot) || record;
    this.isLent = lender !== undefined && !this.isDirty && !this.isEmpty(value);
    this.publish({
      ready: true,
      value: this.isDirty ? this.options.mergeLoaded(value, this.snapshot.value) : value,
    });
  }

  private isEmpty(value: T): boolean {
    return JSON.stringify(value) === JSON.stringify(this.options.initial);
  }

  /** Something was typed signed out since, or another account has taken it over. */
  private get lenderHasChanged(): boolean {
    const { lender } = this.options;
    const { value } = this.snapshot;
    if (!lender || this.isDirty || !(this.isLent || this.isEmpty(value))) return false;
    return JSON.stringify(value) !== JSON.stringify(lender.snapshot.value);
  }

  private parseRecord(text: string): { value: T } | undefined {
    const { kind, schema, maxRecordChars } = this.options;
    if (text.length > maxRecordChars) return undefined;
    const RecordSchema = v.object({
      version: v.literal(1),
      documentId: v.literal(this.documentId),
      kind: v.literal(kind),
      value: v.unknown(),
    });
    const value = readAs(schema, readAs(RecordSchema, parseJson(text))?.value);
    return value === undefined ? undefined : { value };
  }

  private failLoad(failure: "invalid" | "io"): void {
    this.loadFailure = failure;
    this.publish({ ...this.snapshot, ready: true, error: this.loadFailureMessage() });
  }

  private loadFailureMessage(): string {
    const { label, invalidAdvice } = this.options;
    return this.loadFailure === "io"
      ? `暂时无法恢复${label}。当前内容仍保留在本页，请重试。`
      : `上次${label}的记录无法恢复，原记录已保留。${invalidAdvice}`;
  }

  private async save(writeCount: number): Promise<void> {
    try {
      await keyValueStore.setItem(this.key, this.serialize()).catch(() => {
        throw new Error(this.options.saveFailedMessage);
      });
    } catch (failure) {
      this.report(messageOf(failure));
      throw failure;
    }
    this.storedWriteCount = writeCount;
    this.loadFailure = undefined;
    if (this.isLent) {
      this.isLent = false;
      this.options.lender?.write(this.options.initial);
      void this.options.lender?.flushQuietly();
    }
    const { error, ...rest } = this.snapshot;
    if (error !== undefined && !this.isRefused) this.publish(rest);
  }

  private serialize(): string {
    const { kind, label, maxRecordChars, canReplaceInvalid } = this.options;
    const { value } = this.snapshot;
    if (this.loadFailure === "invalid" && !canReplaceInvalid(value)) {
      throw new Error(this.loadFailureMessage());
    }
    const text = JSON.stringify({ version: 1, documentId: this.documentId, kind, value });
    if (text.length > maxRecordChars) {
      throw new Error(`${label}暂时无法记录。当前输入仍保留在本页，请先保存文档。`);
    }
    return text;
  }

  private scheduleFlush(): void {
    clearTimeout(this.timer);
    this.timer = setTimeout(this.flushQuietly, LOCAL_CELL_DEBOUNCE_MS);
  }

  private report(error: string): void {
    if (error !== this.snapshot.error) this.publish({ ...this.snapshot, error });
  }

  private publish(snapshot: LocalCellSnapshot<T>): void {
    this.snapshot = snapshot;
    this.published.set(snapshot);
  }
}
