import {
  isRecord,
  NEVER_EDITED,
  orAbsent,
  parseJson,
  readEach,
  TrimmedText,
} from "@velmora/format";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import {
  CHUNK_MARK,
  CHUNK_SUFFIX,
  ChunkCountSchema,
  MAX_CHUNKS,
  readChunks,
  splitIntoChunks,
  sweepChunks,
  writeNewChunks,
} from "./chunks";
import { createLanes } from "./lanes";

const STAGE_DRAFT_KEY_PREFIX = "@velmora/native-renderer-jor/v1:stage:";
const STAGE_DRAFT_CHUNK_CHARS = 384 * 1024;

export interface StageDraftRecord {
  documentId: string;
  /** Absent for a draft that is kept for the document and names no sheet. */
  sheetId?: string;
  serialized: string;
  /** When this device saved it. */
  updatedAt: number;
}

const isFilled = (text: string) => /\S/.test(text);
const FilledTextSchema = v.pipe(v.string(), v.check(isFilled));

const header = {
  documentId: orAbsent(FilledTextSchema),
  sheetId: orAbsent(TrimmedText),
  updatedAt: orAbsent(v.pipe(v.number(), v.finite())),
};

const EntrySchema = v.union([
  v.object({ ...header, serialized: FilledTextSchema }),
  v.object({
    ...header,
    v: v.literal(3),
    generation: TrimmedText,
    chunkCount: ChunkCountSchema,
  }),
  // The older manifest, whose chunks carry no generation. It is never written.
  v.object({ ...header, v: v.literal(2), chunkCount: ChunkCountSchema }),
]);

/** Per document: the end of a save removes chunks that a read or another save may be using. */
const inStorageLane = createLanes();
let generationCount = 0;

function buildStageBaseKey(documentId: string, sheetId?: string): string {
  return STAGE_DRAFT_KEY_PREFIX + documentId + (sheetId ? `:${sheetId}` : "");
}

const generationStem = (key: string, generation: string) => `${key}:gen:${generation}`;
const nextStageGeneration = () => `${Date.now()}-${++generationCount}`;
const readSheetId = (value: unknown) => v.parse(header.sheetId, value);

function isChunkKeyForBase(key: string, baseKey: string): boolean {
  return key.startsWith(baseKey) && /^(?::gen:[^:]+)?:chunk:\d+$/.test(key.slice(baseKey.length));
}

/** The sheet that a serialized stage was made from. */
function extractSourceSheetId(serialized: string): string | null {
  const stage = parseJson(serialized);
  return (isRecord(stage) && readSheetId(stage.sourceSheetId)) || null;
}

/** When a serialized stage was last changed, by its own word. */
export function readStageSerializedUpdatedAtMs(serialized: string, fallback = 0): number {
  const stage = parseJson(serialized);
  const time =
    isRecord(stage) && typeof stage.updatedAt === "string"
      ? Date.parse(stage.updatedAt)
      : Number.NaN;
  return Number.isFinite(time) ? time : fallback;
}

const WrittenSchema = v.object({ edits: v.object({ routes: v.record(v.string(), v.unknown()) }) });

/** Whether an author has worked on the talk. Nobody has on one that was only built, or recoloured. */
export function isStageWritten(serialized: string): boolean {
  const stage = v.safeParse(WrittenSchema, parseJson(serialized));
  return stage.success
    ? Object.keys(stage.output.edits.routes).length > 0
    : readStageSerializedUpdatedAtMs(serialized, Infinity) > Date.parse(NEVER_EDITED);
}

/** The sheet that a draft is kept for, else the one that it was made from. */
export function sheetOfStageDraft(record: StageDraftRecord): string | undefined {
  return record.sheetId ?? extractSourceSheetId(record.serialized) ?? undefined;
}

/** A long draft goes into a new generation of chunks, so a failed save leaves the old one whole. */
export async function saveStageAsync(documentId: string, serialized: string, sheet?: string) {
  if (!documentId || !isFilled(serialized)) return;
  const sheetId = readSheetId(sheet);
  const key = buildStageBaseKey(documentId, sheetId);
  const updatedAt = Date.now();

  await inStorageLane(documentId, async () => {
    if (serialized.length <= STAGE_DRAFT_CHUNK_CHARS) {
      const record = { documentId, sheetId, serialized, updatedAt };
      await keyValueStore.setItem(key, JSON.stringify(record));
      return sweepChunks((other) => isChunkKeyForBase(other, key));
    }

    const generation = nextStageGeneration();
    const stem = generationStem(key, generation);
    const chunks = splitIntoChunks(stem, serialized, STAGE_DRAFT_CHUNK_CHARS);
    const chunkCount = chunks.length;
    if (chunkCount > MAX_CHUNKS) throw new Error("演说草稿体积超过本机缓存上限，请精简后再保存。");

    const manifest = { v: 3, generation, documentId, sheetId, chunkCount, updatedAt };
    await writeNewChunks(chunks, [key, JSON.stringify(manifest)]);
    await sweepChunks(
      (other) => isChunkKeyForBase(other, key) && !other.startsWith(stem + CHUNK_MARK),
    );
  });
}

async function readSerialized(key: string, entry: v.InferOutput<typeof EntrySchema>) {
  if ("serialized" in entry) return entry.serialized;
  return readChunks(entry.v === 3 ? generationStem(key, entry.generation) : key, entry.chunkCount);
}

/** Null for an absent or unusable entry. Rejects when the store fails. */
function readStageRecordAtKey(key: string, documentId: string, fallbackSheetId?: string) {
  return inStorageLane(documentId, async (): Promise<StageDraftRecord | null> => {
    const entry = v.safeParse(EntrySchema, parseJson(await keyValueStore.getItem(key)));
    if (!entry.success) return null;
    const serialized = await readSerialized(key, entry.output);
    if (serialized === null || !isFilled(serialized)) return null;

    const sheetId = entry.output.sheetId ?? fallbackSheetId;
    return {
      documentId: entry.output.documentId ?? documentId,
      ...(sheetId && { sheetId }),
      serialized,
      updatedAt: entry.output.updatedAt ?? Date.now(),
    };
  });
}

/**
 * The sheet's draft, else the document's unless that belongs to another sheet. Rejects when the
 * store fails: whoever saves a new draft in place of a missing one must know the difference.
 */
export async function readSavedStageAsync(documentId: string, sheet?: string) {
  if (!documentId) return null;
  const sheetId = readSheetId(sheet);
  const own = await readStageRecordAtKey(
    buildStageBaseKey(documentId, sheetId),
    documentId,
    sheetId,
  );
  if (own || !sheetId) return own;

  const shared = await readStageRecordAtKey(buildStageBaseKey(documentId), documentId);
  return shared && (sheetOfStageDraft(shared) ?? sheetId) === sheetId
    ? { ...shared, sheetId }
    : null;
}

/** Like `readSavedStageAsync`, but a failing store reads as no draft. */
export function loadSavedStageAsync(documentId: string, sheetId?: string) {
  return readSavedStageAsync(documentId, sheetId).catch(() => null);
}

/** Removes one sheet's draft, or without a sheet every draft of the document. */
export async function clearSavedStageAsync(documentId: string, sheet?: string): Promise<void> {
  if (!documentId) return;
  const sheetId = readSheetId(sheet);
  const baseKey = buildStageBaseKey(documentId, sheetId);
  await removeKeys(documentId, (key) =>
    sheetId ? isKeyOfDraft(key, baseKey) : key === baseKey || key.startsWith(`${baseKey}:`),
  );
}

/** Removes exactly this draft, wherever it is kept, unless it has been saved again since. */
export async function clearUnchangedStageAsync(draft: StageDraftRecord): Promise<void> {
  const { documentId, sheetId, serialized } = draft;
  if ((await readSavedStageAsync(documentId, sheetId))?.serialized !== serialized) return;
  const sharedKey = buildStageBaseKey(documentId);
  const shared = await readStageRecordAtKey(sharedKey, documentId);
  if (shared && sheetOfStageDraft(shared) === sheetId) {
    await removeKeys(documentId, (key) => isKeyOfDraft(key, sharedKey));
  }
  if (sheetId) await clearSavedStageAsync(documentId, sheetId);
}

function isKeyOfDraft(key: string, baseKey: string): boolean {
  return key === baseKey || isChunkKeyForBase(key, baseKey);
}

function removeKeys(documentId: string, belongs: (key: string) => boolean): Promise<void> {
  return inStorageLane(documentId, async () => {
    // A manifest sorts before its chunks, so a failure midway leaves no draft that reads as damaged.
    const keys = (await keyValueStore.getAllKeys()).filter(belongs).sort();
    for (const key of keys) await keyValueStore.removeItem(key);
  });
}

async function listDrafts() {
  const keys = await keyValueStore.getAllKeys();
  return keys
    .filter((key) => key.startsWith(STAGE_DRAFT_KEY_PREFIX) && !CHUNK_SUFFIX.test(key))
    .map((key) => {
      const [documentId = "", ...sheet] = key.slice(STAGE_DRAFT_KEY_PREFIX.length).split(":");
      const read = () =>
        readStageRecordAtKey(key, documentId, readSheetId(sheet.join(":"))).catch(() => null);
      return { documentId, hasSheetKey: sheet.length > 0, read };
    });
}

export async function listStagedDocumentIdsAsync(): Promise<string[]> {
  return [...new Set((await listDrafts()).map(({ documentId }) => documentId))];
}

/** One readable draft for each document and sheet: the one that loading would give. */
export async function exportAllSavedStagesAsync(
  documentIds?: readonly string[],
): Promise<StageDraftRecord[]> {
  const isWanted = (id: string) => documentIds?.includes(id) ?? true;
  const drafts = new Map<string, StageDraftRecord>();
  for (const { documentId, hasSheetKey, read } of await listDrafts()) {
    const record = isWanted(documentId) ? await read() : null;
    if (!record || !isWanted(record.documentId)) continue;
    const sheetId = sheetOfStageDraft(record);
    const pair = JSON.stringify([record.documentId, sheetId]);
    if (hasSheetKey || !drafts.has(pair))
      drafts.set(pair, { ...record, ...(sheetId && { sheetId }) });
  }
  return [...drafts.values()];
}

const SceneSchema = v.object({ blocks: v.array(v.unknown()) });
const ImageBlockSchema = v.object({ assetId: TrimmedText });
const AssetSchema = v.object({ id: TrimmedText });

/** The images that a serialized stage shows or has registered; null when it is no stage at all. */
export function readStageAssetIds(serialized: string): string[] | null {
  const stage = parseJson(serialized);
  if (!isRecord(stage)) return null;
  const blocks = readEach(SceneSchema, stage.scenes).flatMap((scene) => scene.blocks);
  return [
    ...readEach(ImageBlockSchema, blocks).map(({ assetId }) => assetId),
    ...readEach(AssetSchema, stage.assets).map(({ id }) => id),
  ];
}

/** The images that the drafts use. With `hasCorrupt` the list may be incomplete. */
export async function inspectAllSavedStageAssetRefsAsync() {
  const drafts = await listDrafts().catch(() => null);
  const assetIds = new Set<string>();
  let hasCorrupt = drafts === null;
  for (const { read } of drafts ?? []) {
    const record = await read();
    const ids = record && readStageAssetIds(record.serialized);
    if (!ids) hasCorrupt = true;
    for (const id of ids ?? []) assetIds.add(id);
  }
  return { assetIds: [...assetIds], hasCorrupt };
}

/** Hands the drafts of one document to another that has the same sheets. */
export async function moveSavedStagesAsync(documentId: string, nextId: string): Promise<void> {
  for (const draft of await exportAllSavedStagesAsync([documentId])) {
    await saveStageAsync(nextId, draft.serialized, draft.sheetId);
    await clearUnchangedStageAsync(draft);
  }
}
