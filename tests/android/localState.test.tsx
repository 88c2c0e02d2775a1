/*
 * Checks that the draft journal saves without waiting for its pause, using in-memory platform
 * modules.
 */
import { expect, jest, test } from "@jest/globals";
import { act, renderHook } from "@testing-library/react-native";
import { useEditorDraftJournal } from "@velmora/storage";
import { setForeground } from "@/tests/support/platform/foreground";
import { keyValueStore as store } from "@/tests/support/platform/keyValueStore";

// The mock returns the same module that the test imports, so setForeground reaches the journal's
// own listeners.
jest.mock("@velmora/platform/foreground", () =>
  jest.requireActual("@/tests/support/platform/foreground"),
);
jest.mock("@velmora/platform/keyValueStore", () =>
  jest.requireActual("@/tests/support/platform/keyValueStore"),
);

test("typed text is stored at once when the application or the screen goes", async () => {
  // With the clock stopped, the pause after typing never ends.
  jest.useFakeTimers();
  const stored = () => [...store.entries.values()].join();
  const { result, unmount } = await renderHook(() => useEditorDraftJournal("map"));
  // Moving on by zero lets pending promises finish, so the journal can become ready.
  await act(() => jest.advanceTimersByTimeAsync(0));
  expect(result.current.ready).toBe(true);

  result.current.writeSilent({ kind: "title", title: "切到后台", initial: "" });
  setForeground(false);
  // No time passes here either, so the save must come from leaving the foreground.
  await jest.advanceTimersByTimeAsync(0);
  expect(stored()).toContain("切到后台");

  result.current.writeSilent({ kind: "title", title: "关闭页面", initial: "" });
  await unmount();
  await jest.advanceTimersByTimeAsync(0);
  expect(stored()).toContain("关闭页面");
});
