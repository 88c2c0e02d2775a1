/*
 * Runs the preferences module against a test store that records its operations and can be told to
 * fail. The cases cover reading damaged records, changes made before the first read, failed reads
 * and writes, and the limit on remembered openings. The module keeps its state in memory, so both
 * it and the store are reset before each test.
 */
import { beforeEach, expect, test } from "vitest";
import { keyValueStore as store } from "@/tests/support/platform/keyValueStore";
import {
  DEFAULT_APP_PREFERENCES as DEFAULTS,
  getAppPreferencesSnapshot,
  APP_PREFERENCES_STORAGE_KEY as KEY,
  loadAppPreferencesAsync,
  recordLocalDocumentOpened,
  resetAppPreferencesMemory,
  updateAppPreferences,
} from "./preferences";

/**
 * A missing key gives null here instead of a parse error.
 */
const stored = () => JSON.parse(store.entries.get(KEY) ?? "null");

beforeEach(() => {
  store.reset();
  resetAppPreferencesMemory();
});

// Each row lists just the fields that differ from the defaults. In the last one, 0 is not above
// zero, "1" is not a number and "" is no id, so c alone remains.
test.each([
  ["{", {}],
  ["[]", {}],
  ['{"themeMode":"DARK","motionMode":"reduce","hapticsEnabled":0}', { motionMode: "reduce" }],
  ['{"hapticsEnabled":false,"quickCaptureTargetId":"  "}', { hapticsEnabled: false }],
  ['{"quickCaptureTargetId":" a "}', { quickCaptureTargetId: "a" }],
  ['{"lastOpenedById":{"a":0,"b":"1","":3,"c":4}}', { lastOpenedById: { c: 4 } }],
])("%s is read field by field", async (text, fields) => {
  store.entries.set(KEY, text);
  expect(await loadAppPreferencesAsync()).toEqual({
    themeMode: "system",
    motionMode: "system",
    hapticsEnabled: true,
    quickCaptureTargetId: null,
    lastOpenedById: {},
    ...fields,
  });
});

test("changes before the first read show at once and are laid over the stored record", async () => {
  store.entries.set(KEY, JSON.stringify({ themeMode: "dark", lastOpenedById: { old: 1 } }));
  // Not awaited, so both changes below are made while the read is still under way.
  void loadAppPreferencesAsync();
  recordLocalDocumentOpened(" new ", 2);
  const updating = updateAppPreferences({ hapticsEnabled: false });
  expect(getAppPreferencesSnapshot().hapticsEnabled).toBe(false);

  const expected = {
    ...DEFAULTS,
    themeMode: "dark",
    hapticsEnabled: false,
    lastOpenedById: { new: 2, old: 1 },
  };
  expect(await updating).toEqual(expected);
  expect(stored()).toEqual(expected);
  // The load and both changes share a single read.
  expect(store.operations.filter(({ kind }) => kind === "read")).toHaveLength(1);
});

test("a record that could not be read is not written over", async () => {
  store.entries.set(KEY, '{"themeMode":"dark"}');
  store.failWhen = ({ kind }) => kind === "read";
  expect(await loadAppPreferencesAsync()).toEqual(DEFAULTS);
  await updateAppPreferences({ motionMode: "off" });
  expect(store.writtenKeys()).toEqual([]);

  store.failWhen = undefined;
  // With the store working again, this change retries the read. The earlier motionMode change was
  // kept waiting, so both are laid over the stored dark theme.
  await updateAppPreferences({ hapticsEnabled: false });
  expect(stored()).toMatchObject({ themeMode: "dark", motionMode: "off", hapticsEnabled: false });
});

test("the 200 newest openings are remembered, also when writes fail", async () => {
  await loadAppPreferencesAsync();
  store.failWhen = () => true;
  // One opening more than the limit: map-1 is the oldest and drops out, leaving map-201 first and
  // map-2 last.
  for (let time = 1; time <= 201; time++) recordLocalDocumentOpened(`map-${time}`, time);
  const ids = Object.keys(getAppPreferencesSnapshot().lastOpenedById);
  expect([ids.length, ids[0], ids.at(-1)]).toEqual([200, "map-201", "map-2"]);
});
