/*
 * Pins the wording of device names, the sync line and the credit balance. The rows mostly cover
 * inputs that fit several answers, where the order of the checks decides.
 */
import { type AppModel, createInitialModel, DEFAULT_AI_STATE } from "@velmora/model";
import { expect, test } from "vitest";
import { describeAutomaticSync, describeCredits, formatMobileSessionDevice } from "./wording";

// The first agent also says Linux and Android, and the iPad's also says Mac OS X. An unknown agent
// of 32 characters stays whole, while one of 40 is cut to 32 and an ellipsis.
test.each([
  [null, "未识别设备"],
  ["Mozilla/5.0 (Linux; Android 12; HarmonyOS; NOH-AN00)", "HarmonyOS 设备"],
  ["Mozilla/5.0 (Linux; android 14)", "Android 设备"],
  ["okhttp/4.9.2", "Android 设备"],
  ["Mozilla/5.0 (iPad; CPU OS 17_0 like Mac OS X)", "iPad"],
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X)", "iPhone / iOS"],
  ["x".repeat(32), "x".repeat(32)],
  ["x".repeat(40), `${"x".repeat(32)}…`],
])("the device of %s is %s", (userAgent, label) => {
  expect(formatMobileSessionDevice(userAgent)).toBe(label);
});

test.each<[Partial<AppModel>, string]>([
  [{ cloudAuthExpired: true, cloudSyncState: "error" }, "登录凭证已过期"],
  [{ cloudSyncState: "error", cloudOnline: false }, "请点击同步核对重试"],
  [{ cloudSyncState: "syncing", cloudOnline: false }, "当前离线"],
  [{ cloudSyncState: "syncing" }, "正在同步"],
])("the sync line tells the gravest of %o", (state, words) => {
  // The row's state is spread last, so it overrides the online, signed-in model.
  const model = createInitialModel({ cloudApiBase: "", cloudOnline: true });
  const cloudAccount = { email: "lin@example.com", accountId: "lin", apiBase: "" };
  expect(describeAutomaticSync({ ...model, cloudAccount, ...state }).text).toContain(words);
});

// Null means an unknown balance and hides even the 5 held, while 0 is a known balance and is
// shown.
test.each([
  [null, 5, ""],
  [0, 0, " · AI 点数：0 点"],
  [12, 3, " · AI 点数：12 点（预留中 3 点）"],
])("%s credits with %s held read %j", (availableCredits, heldCredits, text) => {
  expect(describeCredits({ ...DEFAULT_AI_STATE, availableCredits, heldCredits })).toBe(text);
});
