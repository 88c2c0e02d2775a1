/*
 * Holds the list of devices signed in to the account, with the state of the request that last
 * changed it. An effect loads the list while the sheet is visible with an account, and the refresh
 * and the two ways of revoking work on the same fields. These three share the busy flag and return
 * at once while it is set.
 */
import { type CloudDeviceSession, needsSignIn, type Outcome } from "@velmora/model";
import { useForm } from "@velmora/ui";
import { useEffect } from "react";
import { type AccountSheet, accountKey } from "./sheetContext";

interface SessionsState {
  sessions: CloudDeviceSession[];
  supported: boolean;
  loaded: boolean;
  busy: boolean;
  error: string;
}

const NOT_LOADED: SessionsState = {
  sessions: [],
  supported: true,
  loaded: false,
  busy: false,
  error: "",
};

const AT_WORK = { busy: true, error: "" };

/**
 * Gives only the fields that change. A failure names neither the sessions nor the loaded flag, so
 * a list that was read earlier stays beside the error.
 */
function afterListing(
  result: Awaited<ReturnType<AccountSheet["actions"]["listCloudSessions"]>>,
): Partial<SessionsState> {
  if (!result.ok) return { busy: false, error: result.message };
  return { busy: false, loaded: true, supported: result.supported, sessions: result.sessions };
}

/** The devices on which the account is signed in, read anew whenever the sheet opens. */
export function useDeviceSessions({ visible, model, actions, messages }: AccountSheet) {
  const { values, set } = useForm(NOT_LOADED, accountKey(model));
  const { listCloudSessions } = actions;
  const wanted = visible && model.cloudAccount !== null;
  const expired = needsSignIn(model);

  // Also after signing in again, which starts a new session.
  useEffect(() => {
    if (!wanted) return set({ error: "" });
    let current = true;
    set(AT_WORK);
    // The cleanup clears the flag, so an answer to an earlier run cannot overwrite the list that a
    // later run asks for.
    void listCloudSessions().then((result) => current && set(afterListing(result)));
    return () => {
      current = false;
    };
  }, [wanted, expired, listCloudSessions, set]);

  async function refresh(): Promise<void> {
    if (values.busy) return;
    set(AT_WORK);
    set(afterListing(await listCloudSessions()));
  }

  async function revoke(
    operation: () => Outcome,
    stays: (session: CloudDeviceSession) => boolean,
    notice: string,
  ): Promise<void> {
    if (values.busy) return;
    set(AT_WORK);
    const result = await operation();
    if (!result.ok) return set({ busy: false, error: result.message });
    // The list is cut down here without asking the service again. With sessions A, B and the
    // current C, revoking A leaves B and C, and revoking the others leaves C.
    set({ busy: false, sessions: values.sessions.filter(stays) });
    messages.setNotice(result.message || notice);
  }

  return {
    ...values,
    refresh,
    revokeOne: (sessionId: string) =>
      revoke(
        () => actions.revokeCloudSession(sessionId),
        ({ id }) => id !== sessionId,
        "已退出该设备登录状态。",
      ),
    revokeOthers: () =>
      revoke(
        actions.revokeOtherCloudSessions,
        ({ current }) => current,
        "已退出其他设备登录状态。",
      ),
  };
}

export type DeviceSessions = ReturnType<typeof useDeviceSessions>;
