import { bytesToBase64, MAX_ENGINE_MESSAGE_CHARS } from "@velmora/format";
import { expect, test, vi } from "vitest";
import { BACKUP_PASSWORD, backUp, restore } from "@/tests/support/backups";
import { topicsOn } from "@/tests/support/cloudDevices";
import { type Device, startDevice, succeeds } from "@/tests/support/device";
import { seededRandom } from "@/tests/support/random";

// The same rule on a smaller scale: maps that fill the real limit take minutes to write.
vi.mock("@velmora/format", async (importOriginal) => ({
  ...(await importOriginal<object>()),
  MAX_ENGINE_MESSAGE_CHARS: 500_000,
}));

/** Maps that take about a tenth of the limit each. */
async function deviceWithMaps(count: number, seed: number) {
  const device = await startDevice();
  const random = seededRandom(seed);
  const ids: string[] = [];
  for (let at = 0; at < count; at++) {
    ids.push(await device.createMap(`第 ${at} 份`, [`主题 ${at}`]));
    const bytes = Uint8Array.from({ length: MAX_ENGINE_MESSAGE_CHARS / 37 }, () =>
      random.int(0, 255),
    );
    await succeeds(device.actions.setNodeNote(device.document.rootId, bytesToBase64(bytes)));
  }
  await succeeds(device.actions.closeDocument());
  return { device, ids };
}

const held = ({ core }: Device, ids: string[]) =>
  ids.filter((id) => core.currentRecords?.some((record) => record.id === id));

test.each([
  ["plain", undefined],
  ["encrypted", { password: BACKUP_PASSWORD }],
])("of a %s backup arrives what there is room for, and the rest later", async (_, options) => {
  const { device: old, ids } = await deviceWithMaps(4, 1);
  const { text } = await backUp(old, options);
  const { device, ids: ownIds } = await deviceWithMaps(7, 2);

  const { message } = await succeeds(restore(device, text, options));
  const arrived = held(device, ids);
  expect(arrived.length).toBeGreaterThan(0);
  expect(arrived.length).toBeLessThan(ids.length);
  expect(message).toContain(`恢复 ${arrived.length} 份`);
  expect(message).toContain(`${ids.length - arrived.length} 份因本机空间不足未导入`);
  await device.restart();
  expect(held(device, [...ownIds, ...arrived])).toEqual([...ownIds, ...arrived]);

  for (const id of ownIds) {
    await succeeds(device.actions.deleteDocument(id));
    await succeeds(device.actions.purgeTrashDocument(id));
  }
  await succeeds(restore(device, text, options));
  expect(held(device, ids)).toEqual(ids);
  expect(await topicsOn(device, ids[3] ?? "")).toEqual(["主题 3"]);
});
