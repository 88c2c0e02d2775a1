import {
  type ActionFailure,
  type CloudAccount,
  type Core,
  failure,
  reportingFailure,
} from "@velmora/model";
import { handleCloudError } from "../sync/signIn";

export interface AccountNeed {
  /** The message when nobody is signed in. */
  refusal?: string;
  /** An authentication failure also marks the sign-in as expired. */
  detectsExpiry?: boolean;
}

export const SIGN_IN_FIRST = "请先登录云账户。";

/** Runs an operation with the account that is signed in at its start, and reports what it throws. */
export function withAccount<Result>(
  core: Core,
  body: (account: CloudAccount) => Promise<Result>,
  { refusal = SIGN_IN_FIRST, detectsExpiry = false }: AccountNeed = {},
): Promise<Result | ActionFailure> {
  return reportingFailure(async () => {
    await core.loadStartupState();
    const account = core.sync.accountSession;
    if (!account) return failure(refusal);
    return body(account).catch((error) => {
      if (detectsExpiry) handleCloudError(core, account, error);
      throw error;
    });
  });
}
