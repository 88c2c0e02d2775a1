/*
 * Turns address bar links and files dropped on the window into the two signals of
 * `InboundListener`. A link is passed on directly, whereas a file is held in `droppedFiles.web`
 * until the file bridge asks for it.
 */
import { holdDroppedFile } from "./droppedFiles.web";
import type { InboundListener } from "./inboundLinks";

/** Takes the link out of the address bar, or a reload would import it again. */
function takeLink(): string | null {
  const { href, pathname, search, hash } = location;
  if (!/[?#&](?:share|stage)=/.test(search + hash)) return null;
  // `href` was read beforehand and keeps the full link. Replacing the state fires no `hashchange`,
  // so `onHashChange` is not called again.
  history.replaceState(history.state, "", pathname);
  return href;
}

export async function readLaunchLink(): Promise<string | null> {
  return takeLink();
}

export function subscribeToInboundLinks({ onLink, onPending }: InboundListener): () => void {
  const subscription = new AbortController();
  const options = { signal: subscription.signal };
  const onHashChange = () => {
    const link = takeLink();
    if (link) onLink(link);
  };
  const onDragOver = (event: DragEvent) => {
    // A drop is delivered only where `dragover` was canceled.
    if (event.dataTransfer?.types.includes("Files")) event.preventDefault();
  };
  const onDrop = (event: DragEvent) => {
    const file = event.dataTransfer?.files[0];
    if (!file) return;
    event.preventDefault();
    // Must precede `onPending`, whose listener may ask for the address at once.
    holdDroppedFile(file);
    onPending();
  };
  addEventListener("hashchange", onHashChange, options);
  addEventListener("dragover", onDragOver, options);
  addEventListener("drop", onDrop, options);
  return () => subscription.abort();
}
