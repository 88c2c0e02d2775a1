import { type CoreState, resolveEffectiveDocumentTitle } from "@velmora/model";
import { publishCloudState } from "./cloudState";
import { findById } from "./localCopy";

/** The banner has two lines, and the reason must fit in too. */
const MAX_NAMED_TITLE = 10;

/** Nobody is waiting for an automatic transfer, so its message must say which map it is about. */
export function describeRefusal(core: CoreState, documentId: string, reason: string): string {
  const entry = findById(core.latestModel.entries, documentId);
  if (!entry) return reason;
  const title = [...resolveEffectiveDocumentTitle(entry.title, entry.rootTitle)];
  const cut = title.length > MAX_NAMED_TITLE ? "…" : "";
  return `「${title.slice(0, MAX_NAMED_TITLE).join("")}${cut}」未能同步：${reason}`;
}

/** The copy stays behind the cloud. It is not paused: the next transfer tries the merge again. */
export function showFailedMerge(core: CoreState, documentId: string, reason: string): void {
  core.sync.erroredDocumentIds.add(documentId);
  publishCloudState(core, {
    cloudSyncState: "error",
    cloudSyncMessage: describeRefusal(core, documentId, reason),
  });
}

/** Takes the banner away once no map is left that it could be about. */
export function withdrawFailure(core: CoreState): void {
  const { erroredDocumentIds, authExpired } = core.sync;
  const isOver =
    core.latestModel.cloudSyncState === "error" && erroredDocumentIds.size === 0 && !authExpired;
  publishCloudState(core, isOver ? { cloudSyncState: "idle" } : {});
}
