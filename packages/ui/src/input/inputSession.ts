import { type Deadline, startDeadline } from "@velmora/platform/deadline";

const TIMEOUT_MS = 2000;
/** How long a blurred field gets to report its final text before the last known one counts. */
const SETTLE_MS = 80;

type Timer = ReturnType<typeof setTimeout>;

interface EndRequest {
  resolve(text: string): void;
  reject(error: Error): void;
  deadline: Deadline;
}

/** Knows a field's text, and when its editing has really ended. */
export interface InputSession {
  focus(): void;
  changed(text: string): void;
  /** The owner's text, which counts only while the field is not being edited. */
  sync(text: string): void;
  /** A text that the owner set and the user never typed, which counts at once. */
  externalSync(text: string): void;
  blurred(): void;
  ended(text: string): void;
  finish(blur: () => void): Promise<string>;
  dispose(): void;
}

export function createInputSession(initial: string, timeoutMs = TIMEOUT_MS): InputSession {
  let phase: "idle" | "focused" | "ending" = "idle";
  let value = initial;
  let request: EndRequest | undefined;
  let sharedResult: Promise<string> | undefined;
  let settleTimer: Timer | undefined;

  function setValue(text: string) {
    value = text;
  }

  function cancelSettle() {
    if (settleTimer) clearTimeout(settleTimer);
    settleTimer = undefined;
  }

  function takeRequest() {
    const taken = request;
    cancelSettle();
    taken?.deadline.cancel();
    request = sharedResult = undefined;
    return taken;
  }

  function fail(message: string) {
    takeRequest()?.reject(new Error(message));
  }

  function ended(text: string) {
    value = text;
    phase = "idle";
    takeRequest()?.resolve(text);
  }

  function armBlurSettle() {
    if (phase !== "ending" || !request || settleTimer) return;
    settleTimer = setTimeout(() => ended(value), Math.min(SETTLE_MS, timeoutMs));
  }

  function finish(blur: () => void): Promise<string> {
    if (phase === "idle") return Promise.resolve(value);
    if (sharedResult) return sharedResult;
    const result = new Promise<string>((resolve, reject) => {
      const giveUp = () => fail("输入尚未确认，已保留内容。请点回输入框后重试。");
      request = { resolve, reject, deadline: startDeadline(timeoutMs, giveUp) };
    });
    sharedResult = result;
    try {
      blur();
      armBlurSettle();
    } catch {
      fail("无法结束当前输入，内容仍保留，请重试。");
    }
    return result;
  }

  return {
    focus() {
      cancelSettle();
      phase = "focused";
    },
    changed: setValue,
    sync(text) {
      if (phase === "idle") value = text;
    },
    externalSync: setValue,
    blurred() {
      if (phase === "focused") phase = "ending";
      armBlurSettle();
    },
    ended,
    finish,
    dispose: () => fail("输入已关闭，当前修改未提交。"),
  };
}
