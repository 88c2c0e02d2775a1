import { type CloudRole, type CoreState, resolveEffectiveDocumentTitle } from "@velmora/model";
import { publishCloudState } from "./cloudState";

// What keeps maps from syncing. The banner shows the newest trouble, for as long as there is any.

/** Stands for the way to the service, where a trouble is about no map. */
const CONNECTION = "";

/** The banner has two lines, and the reason must fit in too. */
const MAX_NAMED_TITLE = 10;

/** Nobody is waiting for automatic work, so its message must say which map it is about. */
function nameOf({ latestModel }: CoreState, documentId: string): string | undefined {
  const entry = latestModel.entries.find(({ id }) => id === documentId);
  if (!entry) return undefined;
  const title = [...resolveEffectiveDocumentTitle(entry.title, entry.rootTitle)];
  const cut = title.length > MAX_NAMED_TITLE ? "…" : "";
  return `「${title.slice(0, MAX_NAMED_TITLE).join("")}${cut}」`;
}

export function describeRefusal(core: CoreState, documentId: string, reason: string): string {
  const name = nameOf(core, documentId);
  return name ? `${name}未能同步：${reason}` : reason;
}

function show(core: CoreState, documentId: string, message: string): void {
  const { syncTroubles } = core.sync;
  // The newest comes last, and is the one that the banner shows.
  syncTroubles.delete(documentId);
  syncTroubles.set(documentId, message);
  publishCloudState(core);
}

export function showFailedMap(core: CoreState, documentId: string, message: string): void {
  core.sync.erroredDocumentIds.add(documentId);
  show(core, documentId, message);
}

/** An edited copy whose cloud copy is gone is a map of this device, and its user has to know. */
export function showCutOffMap(core: CoreState, documentId: string): void {
  core.sync.erroredDocumentIds.delete(documentId);
  const name = nameOf(core, documentId) ?? "有脑图";
  show(core, documentId, `${name}已在别处删除，或不再与你共享。你的改动只留在本机。`);
}

/** Another member's unsent edits go up only at the word of whoever is signed in now. */
export function showEditsOfAnother(core: CoreState, documentId: string, role?: CloudRole): void {
  const wayOut = role === "viewer" ? "可移除后重新下载" : "可从菜单开启同步";
  const name = nameOf(core, documentId) ?? "有脑图";
  show(core, documentId, `${name}含其他账户未同步的改动，${wayOut}。`);
}

/** The map is in the cloud, and its talk is not. */
export function showRefusedTalk(core: CoreState, documentId: string, reason: string): void {
  show(core, documentId, `${nameOf(core, documentId) ?? "有脑图"}的演说未能同步：${reason}`);
}

/** Lasts until the service answers again. */
export function showPassingTrouble(core: CoreState, message: string): void {
  show(core, CONNECTION, message);
}

export function clearTrouble(core: CoreState, documentId: string): void {
  const { erroredDocumentIds, settledDrafts } = core.sync;
  erroredDocumentIds.delete(documentId);
  // The next pass sends a refused talk again, and tells anew what came of that.
  if (settledDrafts.get(documentId)) settledDrafts.delete(documentId);
  if (core.sync.syncTroubles.delete(documentId)) publishCloudState(core);
}

export function clearPassingTrouble(core: CoreState): void {
  clearTrouble(core, CONNECTION);
}

/** The user has read what no retry can mend. */
export function dismissNotices(core: CoreState): void {
  const { syncTroubles, erroredDocumentIds } = core.sync;
  for (const id of syncTroubles.keys()) if (!erroredDocumentIds.has(id)) clearTrouble(core, id);
}

/** For another sign-in, which publishes the change itself. */
export function forgetTroubles({ sync }: CoreState): void {
  sync.erroredDocumentIds.clear();
  sync.syncTroubles.clear();
}
