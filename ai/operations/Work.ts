import type { CloudAccount } from "@velmora/model";
import { throwIfAborted } from "../service/abort";
import type { AiJob } from "../service/answers";

/** A task whose start was sent. */
export interface StartedTask {
  account: CloudAccount;
  quoteId: string;
  starting: Promise<AiJob>;
  /** Known once the start is answered. */
  jobId?: string;
  /** Puts its quote before the user again. */
  offerAgain(): void;
}

/** One run of an operation. It may change shared state only for as long as it is not `stopped`. */
export class Work {
  /** The task on the service that it waits for. */
  task: StartedTask | undefined;
  private readonly controller = new AbortController();

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  get stopped(): boolean {
    return this.signal.aborted;
  }

  /** To be called after a wait that the signal cannot end. */
  throwIfStopped(): void {
    throwIfAborted(this.signal);
  }

  abort(): void {
    this.controller.abort();
  }
}

/** Holds the one current work of its kind. New work stops the old. */
export class WorkSlot {
  current: Work | undefined;

  /** `tidy` takes down the signs of progress, at the moment when the current work ends or stops. */
  constructor(private readonly tidy: () => void) {}

  async run<Result>(body: (work: Work) => Promise<Result>): Promise<Result> {
    this.stop();
    const work = new Work();
    this.current = work;
    try {
      return await body(work);
    } finally {
      if (this.current === work) this.release();
    }
  }

  stop(): void {
    if (!this.current) return;
    this.current.abort();
    this.release();
  }

  /** Stops on the user's word, and answers the task that is left to cancel. */
  cancel(): StartedTask | undefined {
    const task = this.current?.task;
    this.stop();
    return task;
  }

  private release(): void {
    this.current = undefined;
    this.tidy();
  }
}
