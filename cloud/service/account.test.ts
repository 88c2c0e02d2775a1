/*
 * Runs the account calls against a service obtained anew in each test, and judges them by their
 * results and by the requests recorded in `traffic`. The first test threads one account through
 * registration, password change, reset and sign-out, so its steps depend on their order: each uses
 * a token or code that an earlier one produced. The other tests start from `service.signIn` and go
 * straight to the behaviour in question. Spoiled or refused answers are set up with `traffic.on`
 * just before the call that is to meet them.
 */
import { expect, test } from "vitest";
import { TEST_PASSWORD } from "@/tests/service/service";
import { serviceForTest } from "@/tests/support/cloudService";
import {
  changeCloudAccountPassword,
  fetchCloudDeviceSessions,
  loginCloudAccount,
  logoutCloudAccount,
  registerCloudAccount,
  requestCloudAccountClosure,
  requestCloudPasswordResetCode,
  requestCloudRegistrationCode,
  resetCloudAccountPassword,
  revokeCloudDeviceSession,
  revokeOtherCloudDeviceSessions,
  verifyCloudSession,
} from "./account";
import { ensureCloudDocumentCreated } from "./documents";

const email = "lin@example.com";

test("register, change the password, reset it and sign out", async () => {
  const service = await serviceForTest();
  const { base } = service;
  // The trailing slash and the spaces around the address are deliberate. The account must still
  // come back with `base` without the slash and the bare email, which proves that both were
  // normalised.
  const { registrationId } = await requestCloudRegistrationCode(`${base}/`, ` ${email} `);
  const verificationCode = service.codeSentTo(email);
  // Passwords are not trimmed, so " first " counts as 7 characters and keeps its spaces. The later
  // attempt with "first!" has 6 and passes the local length check, so its refusal comes from the
  // service.
  const form = { email, password: " first ", registrationId, verificationCode };
  const registered = await registerCloudAccount(`${base}/`, form);
  expect(registered).toMatchObject({ email, apiBase: base });

  // A wrong password is a message for the user, never the end of a sign-in.
  await expect(loginCloudAccount(base, email, "first!")).rejects.toMatchObject({
    kind: "transient",
    message: "邮箱或密码不正确。",
  });
  // `registered` still holds the old token and `changed` the new one; checking both shows that the
  // change ends the earlier session.
  const changed = await changeCloudAccountPassword(registered, " first ", "second");
  expect(await verifyCloudSession(registered)).toBe("expired");
  expect(await verifyCloudSession(changed)).toBe("valid");

  const { resetId } = await requestCloudPasswordResetCode(base, email);
  const reset = { email, resetId, verificationCode: service.codeSentTo(email) };
  await resetCloudAccountPassword(base, { ...reset, newPassword: "third!" });
  const account = await loginCloudAccount(base, email, "third!");
  await logoutCloudAccount(account);
  expect(await verifyCloudSession(account)).toBe("expired");
  // An array given to `toMatchObject` must also match in length, so this proves that exactly one
  // sign-out request was made.
  expect(service.traffic.sent("DELETE /v0/sessions")).toMatchObject([
    { headers: { "content-type": "text/plain;charset=utf-8" } },
  ]);
});

test("bad input is refused before anything is sent", async () => {
  const service = await serviceForTest();
  const { base } = service;
  const account = service.signIn(email);
  const form = { email, password: "secret", registrationId: "r", verificationCode: "123456" };
  // Email, code and new password are all acceptable here. Only the blank `resetId` is wrong, so it
  // alone must cause the complaint.
  const reset = { ...form, resetId: " ", newPassword: "secret" };
  const attempts: [() => Promise<unknown>, string][] = [
    [() => loginCloudAccount("a.test", "", ""), "有效服务地址"],
    [() => loginCloudAccount(base, "a@b@c.cn", "secret"), "有效的邮箱"],
    [() => requestCloudRegistrationCode(base, `${"a".repeat(250)}@b.cn`), "有效的邮箱"],
    [() => loginCloudAccount(base, email, "x".repeat(129)), "密码长度"],
    [() => registerCloudAccount(base, { ...form, verificationCode: "12345a" }), "请先获取"],
    [() => resetCloudAccountPassword(base, reset), "请填写收到"],
    [() => changeCloudAccountPassword(account, "short", "short"), "密码长度"],
    [() => changeCloudAccountPassword(account, "secret", "secret"), "不能与当前密码相同"],
  ];
  for (const [attempt, message] of attempts) await expect(attempt()).rejects.toThrow(message);
  expect(service.traffic.log).toEqual([]);
});

test("a portal's page or a broken connection is neither a sign-in nor the end of one", async () => {
  const service = await serviceForTest();
  const account = service.signIn(email);
  service.traffic.on("POST /v0/sessions", { garble: () => "<html>" });
  await expect(loginCloudAccount(service.base, email, TEST_PASSWORD)).rejects.toThrow(
    "账户服务返回格式无效，请重试。",
  );

  // The request succeeds but names another account. That is no refusal of the token, so the
  // session must not count as expired.
  service.traffic.on("GET /v0/me", { garble: () => ({ account: { id: "another" } }) });
  expect(await verifyCloudSession(account)).toBe("unreachable");
  await service.close();
  expect(await verifyCloudSession(account)).toBe("unreachable");
  // No assertion is needed: if signing out rejected on the closed service, the test would fail
  // here.
  await logoutCloudAccount(account);
});

test("other devices are listed and signed out", async () => {
  const service = await serviceForTest();
  // The third sign-in stays unnamed. Once the tablet is revoked, it is the one other session left,
  // hence the count of 1 below.
  const [phone, tablet] = [service.signIn(email), service.signIn(email), service.signIn(email)];
  const { sessions } = await fetchCloudDeviceSessions(phone);
  expect(sessions.map(({ current }) => current)).toEqual([true, false, false]);

  await revokeCloudDeviceSession(phone, sessions[1]?.id ?? "");
  expect(await verifyCloudSession(tablet)).toBe("expired");
  expect(await revokeOtherCloudDeviceSessions(phone)).toBe(1);

  service.traffic.on("GET /v0/sessions", { refuse: { status: 501 } });
  expect(await fetchCloudDeviceSessions(phone)).toEqual({ supported: false, sessions: [] });
});

test("closing an account shows what goes with it, and needs the password", async () => {
  const service = await serviceForTest();
  const account = service.signIn(email);
  await ensureCloudDocumentCreated(account, "d", "计划");
  expect(await requestCloudAccountClosure(account)).toMatchObject({
    state: "ready",
    supported: true,
    ownedDocuments: [{ id: "d", title: "计划", otherOwners: 0, trashed: false }],
  });

  const close = (currentPassword: string) =>
    requestCloudAccountClosure(account, { email, currentPassword, acknowledge: true });
  // The wrong password has to be tried first, because a successful closure ends the token that
  // both attempts use.
  await expect(close("wrong!")).rejects.toThrow("当前密码不正确。");
  expect(await close(TEST_PASSWORD)).toMatchObject({ state: "closed", supported: true });
  expect([await verifyCloudSession(account), service.state.documents.size]).toEqual(["expired", 0]);
});
