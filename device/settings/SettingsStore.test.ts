/*
 * Checks the settings store without rendering the sheet: how an encrypted backup moves from the
 * paste field to the password step, what closing erases, and that operations exclude each other.
 * The first test uses real backup text from a test device; the others need just the store.
 */
import { expect, test } from "vitest";
import { BACKUP_PASSWORD, backUp } from "@/tests/support/backups";
import { startDevice } from "@/tests/support/device";
import { createGate } from "@/tests/support/gate";
import { SettingsStore } from "./SettingsStore";

test("a pasted envelope waits for its password through a wrong one", async () => {
  const device = await startDevice();
  const { text } = await backUp(device, { password: BACKUP_PASSWORD });
  const store = new SettingsStore();
  // The added space and line break show that the text is trimmed: the envelope expected below
  // equals the text without them.
  store.set({ pasteOpen: true, pastedText: ` ${text}\n` });
  await store.restorePasted(device.actions);
  expect(store.state.get()).toMatchObject({
    pasteOpen: false,
    envelope: text,
    error: "检测到口令加密备份，请在上方输入解密口令。",
  });

  store.set({ decryptPassword: "错的" });
  // A failed attempt keeps both the envelope and the typed password, so the user can correct it
  // without pasting again.
  expect(await store.decrypt(device.actions)).toBe(false);
  expect(store.state.get()).toMatchObject({ envelope: text, decryptPassword: "错的" });

  store.set({ decryptPassword: BACKUP_PASSWORD });
  expect(await store.decrypt(device.actions)).toBe(true);
  expect(store.state.get()).toMatchObject({
    envelope: null,
    decryptPassword: "",
    pastedText: "",
    error: "",
  });
});

test("closing forgets every password but not the pasted text", () => {
  const store = new SettingsStore();
  store.show("storage", "secret");
  store.set({
    exportPassword: "secret",
    exportConfirmation: "secret",
    decryptPassword: "secret",
    pastedText: "{}",
  });
  store.hide();
  // Searching the serialized state covers each field at once, including a password field added
  // later.
  expect(JSON.stringify(store.state.get())).not.toContain("secret");
  expect(store.state.get().pastedText).toBe("{}");
});

test("one operation runs at a time, and one that throws frees the sheet", async () => {
  const store = new SettingsStore();
  const gate = createGate();
  const first = store.runTask(() => gate.opened.then(() => Promise.reject(new Error("坏了"))));
  // The first task is still held at the gate, so this one is turned away with false although it
  // would have succeeded.
  expect(await store.runTask(async () => ({ ok: true }))).toBe(false);
  gate.open();
  await first;
  expect(store.state.get()).toMatchObject({ busy: false, error: "坏了" });
});
