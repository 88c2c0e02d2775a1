import { expect, jest, test } from "@jest/globals";
import { credentialStore } from "@velmora/platform/credentialStore";

// As strict about keys as the real module.
jest.mock("expo-secure-store", () => {
  const slots = new Map<string, string>();
  const checked = (slot: string) => {
    if (!/^[\w.-]+$/.test(slot)) throw new Error(`Invalid key: ${slot}`);
    return slot;
  };
  return {
    getItemAsync: async (slot: string) => slots.get(checked(slot)) ?? null,
    setItemAsync: async (slot: string, value: string) => slots.set(checked(slot), value),
    deleteItemAsync: async (slot: string) => slots.delete(checked(slot)),
  };
});

test("any keys are kept apart in the secure store, and can be listed", async () => {
  const keys = ["@velmora/a:文档", "a/b", "a_002fb", "index"];
  await Promise.all(keys.map((key) => credentialStore.setItem(key, `secret of ${key}`)));
  for (const key of keys) expect(await credentialStore.getItem(key)).toBe(`secret of ${key}`);

  await credentialStore.removeItem("a/b");
  expect(await credentialStore.getItem("a/b")).toBeNull();
  expect(await credentialStore.getAllKeys()).toEqual(keys.filter((key) => key !== "a/b"));
});
