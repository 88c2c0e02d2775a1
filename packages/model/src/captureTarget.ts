import type { AppModel } from "./appModel";
import { INBOX_TITLE, type LibraryEntry, resolveEffectiveDocumentTitle } from "./libraryEntry";

type Library = Pick<AppModel, "entries" | "localTrash">;

/** Whether new content may go there: the map is on the device, not trashed and not read-only. */
export function acceptsNewContent(entry: LibraryEntry, { localTrash = {} }: Library): boolean {
  return (
    !Object.hasOwn(localTrash, entry.id) &&
    entry.syncStatus !== "cloud-only" &&
    entry.cloudRole !== "viewer"
  );
}

/**
 * The map that a quick capture goes to: the preferred one, else the inbox. Without either the
 * engine creates an inbox. The sheet that names the target and the capture itself both ask here.
 */
export function resolveCaptureTarget(
  library: Library,
  preferredId: string | null,
): LibraryEntry | undefined {
  const candidates = library.entries.filter((entry) => acceptsNewContent(entry, library));
  return (
    candidates.find(({ id }) => id === preferredId) ??
    candidates.find(
      ({ title, rootTitle }) => resolveEffectiveDocumentTitle(title, rootTitle) === INBOX_TITLE,
    )
  );
}
