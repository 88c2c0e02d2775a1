/** A state of the device that a test can switch, and that the application can watch. */
export function createDeviceFlag(initial: boolean) {
  const listeners = new Set<(value: boolean) => void>();
  let current = initial;
  return {
    get: () => current,
    set(value: boolean) {
      current = value;
      for (const listener of [...listeners]) listener(value);
    },
    subscribe(listener: (value: boolean) => void) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
  };
}
