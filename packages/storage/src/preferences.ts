import { createObservable, isFiniteNumber, isRecord, parseJson } from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import { useEffect, useSyncExternalStore } from "react";
import * as v from "valibot";

export const APP_PREFERENCES_STORAGE_KEY = "@velmora/app-preferences/v1";
const MAX_REMEMBERED_OPENINGS = 200;

type Opening = [documentId: string, time: number];

function readOpenings(value: unknown): Opening[] {
  return Object.entries(isRecord(value) ? value : {}).flatMap(([id, time]): Opening[] =>
    id !== "" && isFiniteNumber(time) && time > 0 ? [[id, time]] : [],
  );
}

function newestOpenings(value: unknown): Record<string, number> {
  const openings = readOpenings(value).sort(([, a], [, b]) => b - a);
  return Object.fromEntries(openings.slice(0, MAX_REMEMBERED_OPENINGS));
}

const PreferencesSchema = v.object({
  themeMode: v.fallback(v.picklist(["system", "light", "dark"]), "system"),
  motionMode: v.fallback(v.picklist(["system", "reduce", "off"]), "system"),
  hapticsEnabled: v.fallback(v.boolean(), true),
  quickCaptureTargetId: v.fallback(v.nullable(v.pipe(v.string(), v.trim(), v.nonEmpty())), null),
  lastOpenedById: v.pipe(v.optional(v.unknown(), null), v.transform(newestOpenings)),
});

export type AppPreferences = v.InferOutput<typeof PreferencesSchema>;
type Change = (preferences: AppPreferences) => AppPreferences;

function parsePreferences(text: string | null): AppPreferences {
  const value = parseJson(text);
  return v.parse(PreferencesSchema, isRecord(value) ? value : {});
}

/** The valid openings of a stored preferences text, all of them and in their stored order. */
export function extractLastOpenedMapFromPrefs(text: string | null): Record<string, number> {
  const value = parseJson(text);
  return Object.fromEntries(readOpenings(isRecord(value) ? value.lastOpenedById : undefined));
}

export const DEFAULT_APP_PREFERENCES = parsePreferences(null);

const preferences = createObservable(DEFAULT_APP_PREFERENCES);

interface Session {
  /** Changes that wait to be laid over the stored record. Gone once that has been read. */
  earlyChanges: Change[] | undefined;
  /** Resolves with whether the stored record could be read. */
  read?: Promise<boolean>;
}
let session: Session = { earlyChanges: [] };

async function readStored(reader: Session): Promise<boolean> {
  const text = await keyValueStore.getItem(APP_PREFERENCES_STORAGE_KEY).catch(() => undefined);
  if (text === undefined || reader !== session) return false;

  const changes = reader.earlyChanges ?? [];
  reader.earlyChanges = undefined;
  const next = changes.reduce((record, change) => change(record), parsePreferences(text));
  if (JSON.stringify(next) !== JSON.stringify(preferences.get())) preferences.set(next);
  return true;
}

export const getAppPreferencesSnapshot = preferences.get;
const subscribeAppPreferences = preferences.subscribe;

/** Reads the stored record once. Never fails: without it the defaults apply. */
export async function loadAppPreferencesAsync(): Promise<AppPreferences> {
  session.read ??= readStored(session);
  await session.read;
  return preferences.get();
}

/** Shows the change at once, but never writes over a stored record that has not been read. */
async function applyChange(change: Change): Promise<AppPreferences> {
  const writer = session;
  writer.earlyChanges?.push(change);
  preferences.set(change(preferences.get()));

  if (writer.earlyChanges) {
    writer.read = writer.read?.then((done) => done || readStored(writer)) ?? readStored(writer);
    if (!(await writer.read)) return preferences.get();
  }
  const next = preferences.get();
  // The choice holds in memory, and the next change writes the whole record again.
  await keyValueStore.setItem(APP_PREFERENCES_STORAGE_KEY, JSON.stringify(next)).catch(() => {});
  return next;
}

export function updateAppPreferences(patch: Partial<AppPreferences>): Promise<AppPreferences> {
  return applyChange((current) => ({ ...current, ...patch }));
}

export function recordLocalDocumentOpened(documentId: string, time = Date.now()): void {
  const id = documentId.trim();
  if (id === "") return;
  void applyChange((current) => ({
    ...current,
    lastOpenedById: newestOpenings({ ...current.lastOpenedById, [id]: time }),
  }));
}

/** Forgets what is in memory; the next load reads the stored record again. */
export function resetAppPreferencesMemory(): void {
  session = { earlyChanges: [] };
  preferences.set(DEFAULT_APP_PREFERENCES);
}

export function useAppPreferences(): AppPreferences {
  useEffect(() => {
    void loadAppPreferencesAsync();
  }, []);
  return useSyncExternalStore(subscribeAppPreferences, getAppPreferencesSnapshot);
}
