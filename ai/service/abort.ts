/*
 * Lets callers stop waiting for a promise or a timer when an abort signal fires, with
 * AiTaskAbortedError as the shared outcome.
 */
import { AiTaskAbortedError } from "./errors";

export function throwIfAborted(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new AiTaskAbortedError();
}

/** An abort ends the wait only. The work runs on, and its outcome is dropped. */
export function runWithAbortSignal<T>(work: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const abort = () => reject(new AiTaskAbortedError());
    // A signal that has already fired sends no further event, so it is checked by hand.
    if (signal.aborted) abort();
    signal.addEventListener("abort", abort);
    // Once aborted, a late result changes nothing, and a late failure still counts as handled.
    void work.then(resolve, reject).then(() => signal.removeEventListener("abort", abort));
  });
}

export function waitAbortable(milliseconds: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    // Thrown inside the executor, this rejects the promise before a timer exists.
    throwIfAborted(signal);
    const abort = () => {
      clearTimeout(timer);
      reject(new AiTaskAbortedError());
    };
    const timer = setTimeout(() => {
      signal?.removeEventListener("abort", abort);
      resolve();
    }, milliseconds);
    signal?.addEventListener("abort", abort);
  });
}
