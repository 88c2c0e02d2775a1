interface Handle {
  free(): void;
}

/** Handles hold WebAssembly memory until they are freed, and a large map would leave thousands. */
export function withHandle<H extends Handle, T>(handle: H, use: (handle: H) => T): T {
  try {
    return use(handle);
  } finally {
    handle.free();
  }
}

/** Frees a handle that may have seen bad data. Once Loro has panicked in it, that fails too. */
export function discard(handle: Handle): void {
  try {
    handle.free();
  } catch {
    // Its memory is lost, which must not keep the engine from going on.
  }
}
