import {
  type ActionFailure,
  type CloudAccount,
  type Core,
  failure,
  reportingFailure,
} from "@velmora/model";
import { CloudSyncError } from "../service/errors";
import { publishCloudState } from "../sync/cloudState";
import { handleCloudError, isSameSignIn } from "../sync/signIn";

export interface AccountNeed {
  /** The message when nobody is signed in. */
  refusal?: string;
}

export const SIGN_IN_FIRST = "请先登录云账户。";

/** What the failure says of the sign-in or the connection holds for everything else too. */
function learnFrom(core: Core, account: CloudAccount, error: unknown): void {
  if (handleCloudError(core, account, error) || !isSameSignIn(core, account)) return;
  // A slow answer is no lost connection.
  if (!(error instanceof CloudSyncError && error.code === "NETWORK_ERROR")) return;
  publishCloudState(core, { cloudOnline: false });
  // At once, since much is refused offline, and perhaps only this request was lost.
  const reason = "retry";
  core.sync.syncController?.requestSync({ immediate: true, forceCatalogRefresh: true, reason });
}

/** Runs an operation in which the account takes part if one is signed in, and reports what it throws. */
export function withAnyAccount<Result>(
  core: Core,
  body: (account: CloudAccount | null) => Promise<Result>,
): Promise<Result | ActionFailure> {
  return reportingFailure(async () => {
    await core.loadStartupState();
    const account = core.sync.accountSession;
    return body(account).catch((error) => {
      if (account) learnFrom(core, account, error);
      throw error;
    });
  });
}

/** The same for an operation that needs an account: the one that is signed in at its start. */
export function withAccount<Result>(
  core: Core,
  body: (account: CloudAccount) => Promise<Result>,
  { refusal = SIGN_IN_FIRST }: AccountNeed = {},
): Promise<Result | ActionFailure> {
  return withAnyAccount<Result | ActionFailure>(core, async (account) =>
    account ? body(account) : failure(refusal),
  );
}
