/** A value that is replaced whole. `get` and `subscribe` fit React's `useSyncExternalStore`. */
export interface Observable<T> {
  get(): T;
  /** Tells the listeners at once, in the order they subscribed, unless the value is the same. */
  set(value: T): void;
  /** Returns the function that removes the listener. */
  subscribe(listener: () => void): () => void;
}

export function createObservable<T>(initial: T): Observable<T> {
  let current = initial;
  const listeners = new Set<() => void>();
  return {
    get: () => current,
    set(value) {
      if (Object.is(value, current)) return;
      current = value;
      for (const listener of [...listeners]) listener();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}
