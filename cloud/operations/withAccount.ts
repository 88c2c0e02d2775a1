import {
  type ActionFailure,
  type CloudAccount,
  type Core,
  failure,
  reportingFailure,
} from "@velmora/model";
import { CloudSyncError } from "../service/errors";
import { publishCloudState } from "../sync/cloudState";
import { handleCloudError, isSameSignIn, requestPassLater } from "../sync/signIn";

export interface AccountNeed {
  /** The message when nobody is signed in. */
  refusal?: string;
}

export const SIGN_IN_FIRST = "请先登录云账户。";

/** The user is told of the failure. What it says of the account or the connection holds for all else too. */
function learnFrom(core: Core, account: CloudAccount, error: unknown): void {
  if (handleCloudError(core, account, error) || !isSameSignIn(core, account)) return;
  if (!(error instanceof CloudSyncError && error.kind === "network")) return;
  publishCloudState(core, { cloudOnline: false });
  requestPassLater(core, "retry");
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
