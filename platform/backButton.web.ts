// The browser's back button stands in for Android's. One spare history entry is kept on top of the
// page's own, so that going back reaches the handlers instead of leaving the page.
import { isRecord } from "@velmora/format";

let handlers: (() => boolean)[] = [];

/** Our entries are numbered, which tells going back from going forward or following a link. */
function depthOf(state: unknown): number | undefined {
  return isRecord(state) && typeof state.backDepth === "number" ? state.backDepth : undefined;
}

let depth = depthOf(history.state) ?? 0;

function keepSpareEntry(): void {
  if (depth > 0) return;
  history.replaceState({ backDepth: 0 }, "");
  depth = 1;
  history.pushState({ backDepth: depth }, "");
}

addEventListener("popstate", ({ state }) => {
  const previous = depth;
  depth = depthOf(state) ?? previous + 1;
  history.replaceState({ backDepth: depth }, "");
  if (depth >= previous) return;
  if (askHandlers()) keepSpareEntry();
  else history.back();
});

/** Does what the back button does within the application. False when there was nothing to do. */
export function askHandlers(): boolean {
  return handlers.some((handler) => handler());
}

export function addBackHandler(handler: () => boolean): () => void {
  handlers = [handler, ...handlers];
  keepSpareEntry();
  return () => {
    handlers = handlers.filter((other) => other !== handler);
  };
}
