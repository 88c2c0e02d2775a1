/*
 * Adds the HTTP routes for sign-up, password reset, sign-in and the list of sessions. Sign-up and
 * reset take two calls: the first issues a code and returns its id, the second redeems that id
 * with the same e-mail address. Sign-up, sign-in and a password change end in a new session whose
 * token goes back in the answer, while a reset answers 204 and leaves signing in to the client.
 * The other routes find the caller by bearer token and work on that account's sessions.
 */
import { randomInt } from "node:crypto";
import type { Context } from "hono";
import * as v from "valibot";
import { bodyOf, found, Refusal, type Service, signedIn } from "../http";
import { type Account, type CloudState, hashPassword, hasPassed, newId, timeIn } from "../state";

/**
 * Lower-cased on the way in, so the address given for a code and the one given to redeem it match
 * whatever their case.
 */
const email = v.pipe(v.string(), v.toLowerCase(), v.includes("@"));
/**
 * For new passwords only. Sign-in and the current password take any string, so a short one is
 * answered as wrong and not as malformed.
 */
const password = v.pipe(v.string(), v.minLength(6), v.maxLength(128));
const text = v.string();

/** Six-digit codes sent by e-mail. Each works once, for ten minutes and five tries. */
function createCodeDesk(state: CloudState) {
  const issued = new Map<string, { to: string; code: string; expiresAt: string; tries: number }>();
  return {
    issue(to: string, deliver = true) {
      const id = newId("code");
      // randomInt leaves out its bound, so the number is 0 to 999999, and 42 becomes "000042".
      const code = String(randomInt(1_000_000)).padStart(6, "0");
      const expiresAt = timeIn(600_000);
      // Without delivery the caller gets an answer of the same form, but nothing is stored, so
      // redeeming that id fails like a wrong code.
      if (deliver) {
        issued.set(id, { to, code, expiresAt, tries: 0 });
        state.emit("email", { to, code });
      }
      return { id, expiresAt, retryAfterSeconds: 60 };
    },
    redeem(id: string, to: string, code: string): void {
      const entry = issued.get(id);
      // A try counts only for a known id that has not expired, and before the code is compared.
      // After five tries the sixth is refused even with the right code.
      const open = entry && !hasPassed(entry.expiresAt) && ++entry.tries <= 5;
      if (!open || entry.to !== to || entry.code !== code) {
        throw new Refusal(400, "INVALID_CODE", "验证码不正确或已过期。");
      }
      issued.delete(id);
    },
  };
}

/** Not a 401, which would tell the client that its sign-in has ended. */
export function checkPassword(account: Account, given: string): void {
  if (account.passwordHash !== hashPassword(given)) {
    throw new Refusal(403, "WRONG_PASSWORD", "当前密码不正确。");
  }
}

export function accountRoutes({ app, state }: Service): void {
  // Two desks with a map each, so a sign-up code cannot be redeemed for a password reset, nor the
  // reverse.
  const [registrations, resets] = [createCodeDesk(state), createCodeDesk(state)];
  const publicPartOf = ({ id, email }: Account) => ({ id, email });

  function answerWithSession(c: Context, account: Account) {
    const { token } = state.startSession(account, c.req.header("user-agent"));
    return c.json({ token, account: publicPartOf(account) });
  }

  // The caller's own session ends too, which is why the password change route starts a new one
  // afterwards.
  function setPassword(account: Account, newPassword: string) {
    account.passwordHash = hashPassword(newPassword);
    state.endSessions(state.sessionsOf(account.id));
  }

  app.post("/v0/accounts/email-code", async (c) => {
    const body = await bodyOf(c, { email });
    if (state.accountByEmail(body.email)) throw new Refusal(409, "EMAIL_TAKEN", "该邮箱已注册。");
    const { id, ...timing } = registrations.issue(body.email);
    return c.json({ registrationId: id, ...timing });
  });

  app.post("/v0/accounts", async (c) => {
    const body = await bodyOf(c, { email, password, registrationId: text, verificationCode: text });
    registrations.redeem(body.registrationId, body.email, body.verificationCode);
    return answerWithSession(c, state.createAccount(body.email, body.password));
  });

  // The answer does not tell whether the address has an account.
  app.post("/v0/password-reset/email-code", async (c) => {
    const body = await bodyOf(c, { email });
    const { id, ...timing } = resets.issue(body.email, Boolean(state.accountByEmail(body.email)));
    return c.json({ resetId: id, ...timing });
  });

  app.post("/v0/password-reset", async (c) => {
    const body = await bodyOf(c, {
      email,
      resetId: text,
      verificationCode: text,
      newPassword: password,
    });
    resets.redeem(body.resetId, body.email, body.verificationCode);
    setPassword(found(state.accountByEmail(body.email), "账户不存在。"), body.newPassword);
    return c.body(null, 204);
  });

  app.post("/v0/sessions", async (c) => {
    const body = await bodyOf(c, { email, password: text });
    const account = state.accountByEmail(body.email);
    // For an unknown address the left side is undefined, which equals no hash, so the answer is
    // the same as for a wrong password.
    if (account?.passwordHash !== hashPassword(body.password)) {
      throw new Refusal(401, "INVALID_CREDENTIALS", "邮箱或密码不正确。");
    }
    return answerWithSession(c, account);
  });

  app.get("/v0/me", (c) => c.json({ account: publicPartOf(signedIn(c, state).account) }));

  app.post("/v0/me/password", async (c) => {
    const { account } = signedIn(c, state);
    const body = await bodyOf(c, { currentPassword: text, newPassword: password });
    checkPassword(account, body.currentPassword);
    setPassword(account, body.newPassword);
    return answerWithSession(c, account);
  });

  app.get("/v0/sessions", (c) => {
    const own = signedIn(c, state);
    const sessions = state.sessionsOf(own.account.id).map((session) => {
      const { id, createdAt, expiresAt, userAgent } = session;
      // Compared by identity, so the state must hand out the same session object from authenticate
      // and sessionsOf.
      return { id, createdAt, expiresAt, userAgent, current: session === own };
    });
    return c.json({ sessions });
  });

  app.delete("/v0/sessions", (c) => {
    state.endSessions([signedIn(c, state)]);
    return c.body(null, 204);
  });

  // Must stay ahead of the ":id" route: Hono runs matching handlers in the order they were added,
  // and "others" would be taken for a session id.
  app.delete("/v0/sessions/others", (c) => {
    const own = signedIn(c, state);
    const others = state.sessionsOf(own.account.id).filter((session) => session !== own);
    state.endSessions(others);
    return c.json({ revokedCount: others.length });
  });

  app.delete("/v0/sessions/:id", (c) => {
    const sessions = state.sessionsOf(signedIn(c, state).account.id);
    const session = sessions.find(({ id }) => id === c.req.param("id"));
    state.endSessions([found(session, "该设备已退出登录。")]);
    return c.body(null, 204);
  });
}
