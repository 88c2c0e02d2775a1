/*
 * Pins down how account, sync status and connection combine into an icon and a library label. One
 * table feeds the same state to both resolvers, so they can't drift apart. A second test covers
 * the badges of a library row.
 */
import { palette } from "@velmora/tokens";
import { expect, test } from "vitest";
import {
  resolveLibraryEntryStatusInfo,
  resolveSyncStatusVisual,
  type SyncState,
} from "./syncStatus";

test.each<[SyncState, string, string]>([
  [{ syncStatus: "error" }, "check", "已保存到本机"],
  [{ signedIn: true }, "local-device", "仅本机"],
  [{ signedIn: true, syncStatus: "pending" }, "cloud-upload", "已保存到本机，等待同步"],
  [
    { signedIn: true, syncStatus: "pending", cloudOnline: false },
    "cloud-off",
    "已保存到本机，联网后同步",
  ],
  [{ signedIn: true, syncStatus: "synced", cloudOnline: false }, "cloud-check", "已同步"],
])("%j shows %s", (state, icon, statusLabel) => {
  expect(resolveSyncStatusVisual({ ...state, frame: { colors: palette.light } }).icon).toBe(icon);
  // The state doubles as the entry, because this resolver reads `syncStatus` from the entry and
  // the account and connection flags from the top level.
  expect(resolveLibraryEntryStatusInfo({ ...state, entry: state }).statusLabel).toBe(statusLabel);
});

test("the role badge needs an account, the inbox badge does not", () => {
  const row = (signedIn: boolean) =>
    resolveLibraryEntryStatusInfo({ entry: { cloudRole: "viewer" }, signedIn, isInbox: true });
  expect(row(true)).toMatchObject({ roleBadge: "共享 · 只读", inboxBadge: "收件箱" });
  expect(row(false)).toMatchObject({ roleBadge: undefined, inboxBadge: "收件箱" });
});
