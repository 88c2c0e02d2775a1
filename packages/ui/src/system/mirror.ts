export interface Mirror<T> {
  get(): T;
  /** A listener that joins others is told the current value at once. */
  subscribe(listener: (value: T) => void): () => void;
}

interface MirrorSource<T> {
  idle: T;
  read?(): T;
  /** Starts reporting to `publish`, and returns the way to stop. */
  watch(publish: (value: T) => void): () => void;
}

/** A copy of some system state that listens to the system only while someone listens to it. */
export function createMirror<T>({ idle, read, watch }: MirrorSource<T>): Mirror<T> {
  const listeners = new Set<(value: T) => void>();
  let value = idle;
  let sleep = () => {};

  function wake(): void {
    let awake = true;
    let stop = () => {};
    sleep = () => {
      awake = false;
      value = idle;
      stop();
    };
    try {
      value = read ? read() : idle;
      stop = watch((next) => {
        // An answer may still be on its way when the last listener leaves.
        if (!awake) return;
        value = next;
        for (const listener of [...listeners]) listener(next);
      });
    } catch {
      // A system that cannot tell counts as idle.
    }
  }

  return {
    get: () => value,
    subscribe(listener) {
      const first = listeners.size === 0;
      listeners.add(listener);
      if (first) wake();
      else listener(value);
      return () => {
        if (listeners.delete(listener) && listeners.size === 0) sleep();
      };
    },
  };
}
