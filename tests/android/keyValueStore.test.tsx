/*
 * Makes the simulated database fail and checks the message shown.
 */
import { expect, test } from "@jest/globals";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import { phone } from "./support/phone";

test.each([
  ["Error code 13: database or disk is full", "本机存储空间不足。"],
  ["Error code 10: disk I/O error", "本机存储暂时不可用。"],
])("SQLite's %j reaches the user in Chinese", async (cause, message) => {
  phone.database.holdWhen = () => Promise.reject(new Error(`Call has been rejected.\n${cause}`));
  await expect(keyValueStore.setItems([["a", "1"]])).rejects.toThrow(message);
  // Once the fault is gone a write must succeed: one failure may not block later ones.
  phone.database.holdWhen = undefined;
  await keyValueStore.setItem("a", "1");
});
