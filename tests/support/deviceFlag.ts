/** A state of the device that a test can switch off and on, and that the application can watch. */
export function createDeviceFlag() {
  const listeners = new Set<(value: boolean) => void>();
  let current = true;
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
