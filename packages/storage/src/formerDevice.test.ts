/*
 * Replays a phone transfer: the store is kept while the device mark changes and the credentials
 * are emptied. Maps and preferences must outlive the restart, whereas the sign-in and voter id
 * must not.
 */
import { expect, test } from "vitest";
import { Device } from "@/tests/support/device";

test("a phone that is set up from another has its maps and settings, and is a device of its own", async () => {
  const device = new Device();
  device.mark = "old";
  await device.start();
  const id = await device.createMap("计划");
  const { storage } = device.modules;
  await storage.updateAppPreferences({ themeMode: "dark" });
  const voter = await storage.getOrCreateStageVoterIdAsync();
  const account = { token: "t", email: "a@b.test", accountId: "a", apiBase: "https://b.test" };
  // Written straight into the store, as a leftover sign-in that the changed mark has to clear.
  device.store.entries.set(storage.CLOUD_ACCOUNT_STORAGE_KEY, JSON.stringify(account));

  device.mark = "new";
  device.credentials.reset();
  await device.restart();
  expect(device.model).toMatchObject({ cloudAccount: null, entries: [{ id }, {}] });
  const { getAppPreferencesSnapshot, getOrCreateStageVoterIdAsync } = device.modules.storage;
  expect(getAppPreferencesSnapshot().themeMode).toBe("dark");
  const newVoter = await getOrCreateStageVoterIdAsync();
  expect(newVoter).not.toBe(voter);
  // The mark is now unchanged, so nothing is forgotten and the new id stays.
  await device.restart();
  expect(await device.modules.storage.getOrCreateStageVoterIdAsync()).toBe(newVoter);
});
