import { messageOf } from "@velmora/format";
import type { CloudAccount, CoreState, SyncReason } from "@velmora/model";
import { classifyCloudError } from "../service/errors";
import { publishCloudState } from "./cloudState";

/** The same account on the same service, though perhaps with a newer token. */
export function isSameAccount({ appMounted, sync }: CoreState, account: CloudAccount): boolean {
  const current = sync.accountSession;
  return (
    appMounted && current?.accountId === account.accountId && current.apiBase === account.apiBase
  );
}

/** Asked after every wait: what was begun under another sign-in must leave no trace. */
export function isSameSignIn(core: CoreState, account: CloudAccount): boolean {
  return isSameAccount(core, account) && core.sync.accountSession?.token === account.token;
}

/** Stops all traffic of the sign-in. The documents on the device stay usable. */
export function handleCloudAuthExpired(core: CoreState, account: CloudAccount, message?: string) {
  if (!isSameSignIn(core, account)) return;
  core.sync.authExpired = true;
  core.sync.syncController?.pauseForAuth();
  core.emit("signInExpired", message);
  publishCloudState(core, {
    cloudSyncState: "error",
    cloudSyncDocumentId: undefined,
    cloudSyncMessage: message ?? "登录状态已失效，请重新登录。本机文档仍完整保留。",
  });
}

/** Takes an authentication failure as the end of the sign-in, and tells whether it was one. */
export function handleCloudError(core: CoreState, account: CloudAccount, error: unknown): boolean {
  if (classifyCloudError(error) !== "auth") return false;
  handleCloudAuthExpired(core, account, typeof error === "string" ? error : messageOf(error));
  return true;
}

/** The service has accepted the token, so an expiry that was noted no longer holds. */
export function noteSignInAccepted(core: CoreState): void {
  if (!core.sync.authExpired) return;
  core.sync.syncController?.resetAuthPause();
  publishCloudState(core, {
    cloudAuthExpired: false,
    cloudSyncState: "idle",
    cloudSyncMessage: undefined,
  });
}

export function requestPassNow({ sync }: CoreState, reason: SyncReason): void {
  sync.syncController?.requestSync({ immediate: true, forceCatalogRefresh: false, reason });
}

/** For work that failed in a way that may pass: a later pass looks at everything again. */
export function requestPassLater({ sync }: CoreState, reason: SyncReason): void {
  sync.syncController?.requestSync({ immediate: false, forceCatalogRefresh: true, reason });
}

/** Whether the same request may succeed later, without anyone doing anything about it. */
export function mayPass(error: unknown): boolean {
  return ["network", "transient"].includes(classifyCloudError(error));
}
