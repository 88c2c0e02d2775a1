/*
 * Checks that the secure store keeps awkward keys distinct and lists them in order.
 */
import { expect, test } from "@jest/globals";
import { credentialStore } from "@velmora/platform/credentialStore";

test("any keys are kept apart in the secure store, and can be listed", async () => {
  // "/" is U+002F, so a plain escape would turn "a/b" into "a_002fb", the next key.
  const keys = ["@velmora/a:文档", "a/b", "a_002fb", "index"];
  await Promise.all(keys.map((key) => credentialStore.setItem(key, `secret of ${key}`)));
  for (const key of keys) expect(await credentialStore.getItem(key)).toBe(`secret of ${key}`);

  await credentialStore.removeItem("a/b");
  expect(await credentialStore.getItem("a/b")).toBeNull();
  expect(await credentialStore.getAllKeys()).toEqual(keys.filter((key) => key !== "a/b"));
});
