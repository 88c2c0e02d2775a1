/*
 * Carries out what the user does with the cloud account: signing in and out, registering, changing
 * passwords, managing other devices and closing the account. Calls that need no account go through
 * `withBase`, which supplies the service address, and most others through `withAccount`, which
 * supplies the signed-in account. The service is asked first, and the device's own state changes
 * after it has agreed. Since the user may sign out or switch accounts during any wait,
 * `isSameAccount` is asked again before the shared session in `core.sync` is replaced or ended.
 */
import { messageOf } from "@velmora/format";
import {
  type AccountActions,
  type CloudAccount,
  type Core,
  failure,
  reportingFailure,
} from "@velmora/model";
import {
  clearAccountShelfAsync,
  clearStoredStageAuthorTokensAsync,
  listStoredStageAuthorTokensAsync,
  releaseTypedTexts,
  saveCloudAccountAsync,
  saveCloudApiBaseAsync,
} from "@velmora/storage";
import {
  changeCloudAccountPassword,
  fetchCloudDeviceSessions,
  loginCloudAccount,
  registerCloudAccount,
  requestCloudAccountClosure,
  requestCloudPasswordResetCode,
  requestCloudRegistrationCode,
  resetCloudAccountPassword,
  revokeCloudDeviceSession,
  revokeOtherCloudDeviceSessions,
  verifyCloudSession,
} from "../service/account";
import { CloudSyncError, classifyCloudError } from "../service/errors";
import { publishCloudState } from "../sync/cloudState";
import { isSameAccount, noteSignInAccepted, requestPassLater } from "../sync/signIn";
import { beginSession, endSession, signOut } from "./session";
import { withAccount } from "./withAccount";

/** A service may refuse a wrong password as it does an old sign-in, which must not end the present one. */
async function checkingPassword<Answer>(account: CloudAccount, request: Promise<Answer>) {
  // The `await` is needed here: a promise returned without it would reject outside this `try`, and
  // the refusal would pass unexamined.
  try {
    return await request;
  } catch (error) {
    const isRefused = classifyCloudError(error) === "auth";
    // A refusal of kind "auth" is put to the test by verifying the session itself. If that has
    // expired, the original error goes on and the sign-in is treated as lost. Otherwise the
    // password was the cause, and the same message is thrown again as "permission", which leaves
    // the session alone.
    if (!isRefused || (await verifyCloudSession(account)) === "expired") throw error;
    throw new CloudSyncError(messageOf(error), { kind: "permission" });
  }
}

export function createAccountOperations(core: Core): AccountActions {
  /** For the calls made without an account. The stored base is known once start-up has loaded. */
  function withBase<Result>(body: (base: string) => Promise<Result>) {
    return reportingFailure(async () => {
      await core.loadStartupState();
      return body(core.latestModel.cloudApiBase);
    });
  }

  return {
    setCloudApiBase: (text) =>
      withBase(async () => {
        // The model and the message take the address that was returned by the save, which need not
        // equal the text as typed.
        const cloudApiBase = await saveCloudApiBaseAsync(text);
        core.setModel({ cloudApiBase });
        return { ok: true, message: `服务地址已设为 ${cloudApiBase}` };
      }),

    loginCloud: (email, password) =>
      withBase(async (base) => {
        const account = await loginCloudAccount(base, email, password);
        return beginSession(core, account, `已登录 ${account.email}`);
      }),

    requestRegistrationCode: (email) =>
      withBase(async (base) => {
        const { registrationId, retryAfterSeconds } = await requestCloudRegistrationCode(
          base,
          email,
        );
        return { ok: true, registrationId, retryAfterSeconds };
      }),

    registerCloud: (form) =>
      withBase(async (base) => {
        const account = await registerCloudAccount(base, form);
        return beginSession(core, account, `账户 ${account.email} 已创建并登录`);
      }),

    requestPasswordResetCode: (email) =>
      withBase(async (base) => {
        const { resetId, retryAfterSeconds } = await requestCloudPasswordResetCode(base, email);
        return { ok: true, resetId, retryAfterSeconds };
      }),

    resetCloudPassword: (form) =>
      withBase(async (base) => {
        // Unlike registration, a reset starts no session. The user signs in afterwards with the
        // new password.
        await resetCloudAccountPassword(base, form);
        return { ok: true, message: "密码已重置，请使用新密码登录。" };
      }),

    changeCloudPassword: (currentPassword, newPassword) =>
      withAccount(core, async (account) => {
        const renewed = await checkingPassword(
          account,
          changeCloudAccountPassword(account, currentPassword, newPassword),
        );
        // Asked twice because the save is itself a wait. The first check keeps the renewed account
        // from being stored over another one, and the second keeps it from being put back in
        // memory after a sign-out during the save.
        if (isSameAccount(core, account)) await saveCloudAccountAsync(renewed);
        if (isSameAccount(core, account)) {
          core.sync.accountSession = renewed;
          // A request that carried the old token may have been refused in the meantime.
          noteSignInAccepted(core);
          // Comes after the session is replaced, so the pass runs with the renewed account.
          requestPassLater(core, "retry");
          publishCloudState(core);
        }
        return { ok: true, message: "密码已更新。" };
      }),

    listCloudSessions: () =>
      withAccount(core, async (account) => ({
        ok: true,
        ...(await fetchCloudDeviceSessions(account)),
      })),

    revokeCloudSession: (sessionId) =>
      withAccount(core, async (account) => {
        await revokeCloudDeviceSession(account, sessionId);
        return { ok: true, message: "已退出该设备登录状态。" };
      }),

    revokeOtherCloudSessions: () =>
      withAccount(core, async (account) => {
        const count = await revokeOtherCloudDeviceSessions(account);
        const message =
          count > 0 ? `已退出其他 ${count} 台设备的登录状态。` : "当前没有其他已登录设备。";
        return { ok: true, message };
      }),

    // Local copies are cleared on an explicit `true` alone. With no options, or with the field
    // left out, they stay.
    logoutCloud: (options) =>
      reportingFailure(() => signOut(core, options?.clearSyncedLocalCopies === true)),

    // The same service call as for closing, but without a form, so it reports the status and
    // nothing on the device is cleared.
    inspectAccountClosure: () =>
      withAccount(core, async (account) => ({
        ok: true,
        status: await requestCloudAccountClosure(account),
      })),

    closeCloudAccount: (form) =>
      withAccount(core, async (account) => {
        // Read before the request because they are sent along with it. They are removed from the
        // device only once the account is closed.
        const stageAuthorTokens = await listStoredStageAuthorTokensAsync();
        const status = await checkingPassword(
          account,
          requestCloudAccountClosure(account, { ...form, stageAuthorTokens }),
        );
        // "ready" means that the account still exists. Returning here leaves the tokens, the shelf
        // and the session as they were.
        if (status.state === "ready")
          return failure(status.message || "账户未能注销，请稍后重试。");
        await clearStoredStageAuthorTokensAsync();
        await clearAccountShelfAsync(account);
        // If someone else has signed in meanwhile, their session goes on. The clean-up around it
        // still concerns the closed account, because it uses the `account` captured at the start.
        if (isSameAccount(core, account)) await endSession(core);
        await releaseTypedTexts(account);
        return { ok: true, status };
      }),
  };
}
