import {
  type ActionFailure,
  type CloudAccount,
  type Core,
  failure,
  reportingFailure,
} from "@velmora/model";
import { verifyCloudSession } from "../service/account";
import { CloudSyncError } from "../service/errors";
import { publishCloudState } from "../sync/cloudState";
import { handleCloudError, isSameSignIn, requestPassLater } from "../sync/signIn";

export interface AccountNeed {
  /** The message when nobody is signed in. */
  refusal?: string;
}

export const SIGN_IN_FIRST = "请先登录云账户。";

/** What the failure says of the sign-in or the connection holds for everything else too. */
async function learnFrom(core: Core, account: CloudAccount, error: unknown): Promise<void> {
  if (handleCloudError(core, account, error) || !isSameSignIn(core, account)) return;
  // A slow answer is no lost connection.
  if (!(error instanceof CloudSyncError && error.code === "NETWORK_ERROR")) return;
  publishCloudState(core, { cloudOnline: false });
  // Much is refused offline, and perhaps only this request was lost.
  const session = await verifyCloudSession(account);
  if (!isSameSignIn(core, account)) return;
  if (session === "unreachable") requestPassLater(core, "retry");
  else publishCloudState(core, { cloudOnline: true });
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
      if (account) void learnFrom(core, account, error);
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
