import type { ReactNode } from "react";

interface OverlayEntry {
  id: string;
  /** Shown, and not on its way out. */
  active: boolean;
  node: ReactNode;
}

export type OverlayRegistry = ReturnType<typeof createOverlayRegistry>;

/** The overlays in drawing order: an update keeps its entry's place, a newcomer goes on top. */
export function createOverlayRegistry() {
  const byId = new Map<string, OverlayEntry>();
  const listeners = new Set<() => void>();
  let entries: readonly OverlayEntry[] = [];

  function publish(): void {
    entries = [...byId.values()];
    for (const listener of [...listeners]) listener();
  }

  return {
    upsert(id: string, active: boolean, node: ReactNode): void {
      const known = byId.get(id);
      if (known?.active === active && known.node === node) return;
      byId.set(id, { id, active, node });
      publish();
    },
    remove(id: string): void {
      if (byId.delete(id)) publish();
    },
    subscribe(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    getEntries: () => entries,
    getHasActive: () => entries.some((entry) => entry.active),
  };
}
