import { type AiState, type AppModel, needsSignIn } from "@velmora/model";
import type { Tone } from "@velmora/ui";

/** The first match wins: Android's agents also say "Linux", and HarmonyOS's say "Android". */
const DEVICE_LABELS: [RegExp, string][] = [
  [/HarmonyOS|OpenHarmony/i, "HarmonyOS 设备"],
  [/iPad/i, "iPad"],
  [/iPhone|iOS/i, "iPhone / iOS"],
  // Sessions from before phones named themselves name Android's HTTP client.
  [/Android|okhttp/i, "Android 设备"],
  [/Macintosh|Mac OS X/i, "macOS"],
  [/Windows/i, "Windows"],
  [/Linux/i, "Linux"],
];

const MAX_AGENT_LENGTH = 32;

export function formatMobileSessionDevice(userAgent: string | null): string {
  if (!userAgent) return "未识别设备";
  const known = DEVICE_LABELS.find(([pattern]) => pattern.test(userAgent));
  if (known) return known[1];
  return userAgent.length > MAX_AGENT_LENGTH
    ? `${userAgent.slice(0, MAX_AGENT_LENGTH)}…`
    : userAgent;
}

export function describeAutomaticSync(model: AppModel): { text: string; tone: Tone } {
  if (needsSignIn(model)) {
    return { text: "自动同步：登录凭证已过期，需重新验证密码后恢复同步", tone: "warning" };
  }
  if (model.cloudSyncState === "error") {
    const reason = model.cloudSyncMessage || "请点击同步核对重试";
    return { text: `自动同步异常：${reason}`, tone: "danger" };
  }
  if (!model.cloudOnline) {
    return { text: "自动同步：当前离线，本机修改已保存，联网后自动同步", tone: "muted" };
  }
  const text =
    model.cloudSyncState === "syncing"
      ? "自动同步：已开启（正在同步最新修改…）"
      : "自动同步：已开启（新建与修改在联网时自动同步）";
  return { text, tone: "muted" };
}

/** Continues the line of the service base. Empty while the balance is not known. */
export function describeCredits({ availableCredits, heldCredits }: AiState): string {
  if (availableCredits === null) return "";
  const held = heldCredits && heldCredits > 0 ? `（预留中 ${heldCredits} 点）` : "";
  return ` · AI 点数：${availableCredits} 点${held}`;
}
