/*
 * Runs the four forms for signing in, registering, resetting a password and choosing the service
 * address. The first three draw on one set of fields, so an email typed in one is there in the
 * next, while the address has a form of its own. The chosen tab decides which submission is handed
 * out and which kind of code is requested. A code request stores an id that must go back with the
 * code when the form is submitted.
 */
import { DEFAULT_CLOUD_API_BASE } from "@velmora/storage";
import { useForm } from "@velmora/ui";
import { useEffect, useRef, useState } from "react";
import { Keyboard } from "react-native";
import type { AccountSheet } from "./sheetContext";

export type SignInTab = "login" | "register" | "reset" | "server";

const RESEND_SECONDS = 60;
const NO_SECRETS = { password: "", confirmation: "", code: "" };

/** Goes by the clock, as the service does: no timer runs while the user is away reading the mail. */
function useCountdown() {
  const [seconds, setSeconds] = useState(0);
  const endsAt = useRef(0);
  const running = seconds > 0;
  // The effect depends on whether the count runs, not on the seconds, so one interval serves the
  // whole countdown. Reaching 0 turns that off, and the cleanup stops the interval.
  useEffect(() => {
    if (!running) return;
    // The rest is worked out from the end time, so late or missed ticks do no harm. With 42.4
    // seconds left it shows 42, and after the end it stays at 0.
    const tick = () => setSeconds(Math.max(0, Math.round((endsAt.current - Date.now()) / 1000)));
    const timer = setInterval(tick, 1000);
    return () => clearInterval(timer);
  }, [running]);
  function start(from: number) {
    endsAt.current = Date.now() + from * 1000;
    setSeconds(from);
  }
  return [seconds, start] as const;
}

/**
 * Returns an empty string when the password will do. Lengths 6 and 128 are both accepted.
 */
function newPasswordProblem(password: string, confirmation: string): string {
  if (password.length < 6 || password.length > 128) return "密码长度须为 6–128 个字符。";
  return password === confirmation ? "" : "两次输入的密码不一致。";
}

/** The forms shown while nobody is signed in. They share their fields. */
export function useSignInForms(sheet: AccountSheet) {
  const { visible, model, actions, messages, runner, onClose } = sheet;
  const [tab, setTab] = useState<SignInTab>("login");
  const [countdown, startCountdown] = useCountdown();
  const server = useForm(
    { base: model.cloudApiBase || DEFAULT_CLOUD_API_BASE },
    model.cloudApiBase,
  );
  const { values, set } = useForm({
    ...NO_SECRETS,
    email: "",
    passwordShown: false,
    registrationId: "",
    resetId: "",
  });
  const { password, registrationId, resetId } = values;
  // Email and code lose stray spaces from typing or pasting. The password is sent exactly as
  // typed.
  const email = values.email.trim();
  const verificationCode = values.code.trim();

  useEffect(() => {
    if (!visible) set({ confirmation: "", passwordShown: false });
  }, [visible, set]);

  function signedIn(): void {
    set(NO_SECRETS);
    // Whoever signs out next comes back to the form for signing in.
    setTab("login");
    Keyboard.dismiss();
    onClose();
  }

  const submissions: Record<SignInTab, () => Promise<void>> = {
    async login() {
      if (await runner.runOp(() => actions.loginCloud(email, password))) signedIn();
    },
    async register() {
      // Checked before any request, so a mistyped confirmation never reaches the service.
      const problem = newPasswordProblem(password, values.confirmation);
      if (problem) {
        messages.clear();
        return messages.setError(problem);
      }
      const form = { email, password, registrationId, verificationCode };
      if (await runner.runOp(() => actions.registerCloud(form))) signedIn();
    },
    async reset() {
      const form = { email, resetId, verificationCode, newPassword: password };
      if (!(await runner.runOp(() => actions.resetCloudPassword(form)))) return;
      // A reset does not sign the user in. The email is not among the cleared fields, so only the
      // new password has to be typed on the login tab.
      set(NO_SECRETS);
      setTab("login");
      messages.setNotice("密码已重置，请使用新密码登录。");
    },
    async server() {
      const saved = await runner.runOp(() => actions.setCloudApiBase(server.values.base));
      if (saved) messages.setNotice("服务地址已保存。");
    },
  };

  // Reached only when the request gave a result, so a failed one neither starts the wait nor
  // replaces an id that was stored before.
  function codeSent(requestId: Partial<typeof values>, notice: string): void {
    set(requestId);
    startCountdown(RESEND_SECONDS);
    messages.setNotice(notice);
  }

  async function sendCode(): Promise<void> {
    if (tab === "register") {
      const sent = await runner.attempt(() => actions.requestRegistrationCode(email));
      if (sent) codeSent({ registrationId: sent.registrationId }, "验证码已发送至邮箱。");
    } else {
      const sent = await runner.attempt(() => actions.requestPasswordResetCode(email));
      if (sent) codeSent({ resetId: sent.resetId }, "重置验证码已发送至邮箱。");
    }
  }

  function chooseTab(chosen: SignInTab): void {
    setTab(chosen);
    set({ confirmation: "" });
    messages.clear();
  }

  return { tab, chooseTab, values, set, server, countdown, sendCode, submit: submissions[tab] };
}

export type SignInForms = ReturnType<typeof useSignInForms>;
