/** Holds up whatever waits for `opened` until the test calls `open`. */
export function createGate() {
  const { promise, resolve } = Promise.withResolvers<undefined>();
  return { opened: promise, open: () => resolve(undefined) };
}
