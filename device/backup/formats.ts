import {
  type DocumentRecord,
  ENCRYPTED_BACKUP_FORMAT,
  isRecord,
  parseJson,
  WEB_BACKUP_FORMAT,
} from "@velmora/format";
import type { LibraryShelfSnapshot, PersonalMethod } from "@velmora/model";
import {
  type AppPreferences,
  type MobileAsset,
  readStageAssetIds,
  type StageDraftRecord,
} from "@velmora/storage";
import type { FileShareRequest } from "../files";

export const MEBIBYTE = 1024 * 1024;
/** Binds a plain backup and a file imported from a link. A restore checks no size. */
export const MAX_MOBILE_BACKUP_BYTES = 32 * MEBIBYTE;
/** Leaves room for base64, so that the envelope too stays under 32 MiB. */
export const MAX_MOBILE_ENCRYPTED_BACKUP_PLAINTEXT_BYTES = 22 * MEBIBYTE;
export const MIN_BACKUP_PASSWORD_LENGTH = 12;
/** For the engine steps that handle the whole library. */
export const BACKUP_TIMEOUT_MS = 60_000;

export const MOBILE_BACKUP_SCHEMA = "tessun.mobile.device-backup.v1";
const CLOUD_BACKUP_FORMAT = "tessun-cloud-backup";

/** The names of the texts that a web backup carries under `records`. */
export const WEB_RECORD_NAMES = {
  stagePrefix: "tessun.stage.document.v1:",
  shelf: "tessun.library-shelf.v1",
  methods: "tessun.personal-methods.v1",
} as const;

export interface MobileDeviceBackup {
  schema: typeof MOBILE_BACKUP_SCHEMA;
  exportedAt: string;
  records: readonly DocumentRecord[];
  personalMethods: PersonalMethod[];
  stageDrafts?: StageDraftRecord[];
  assets?: MobileAsset[];
  libraryShelf?: LibraryShelfSnapshot;
  preferences: Omit<AppPreferences, "lastOpenedById">;
}

const BACKUP_FILES = {
  plain: { stem: "velmora-backup", ending: "json", mimeType: "application/json" },
  encrypted: {
    stem: "velmora-device",
    ending: "velmora-backup",
    mimeType: "application/octet-stream",
  },
  cloud: { stem: "velmora-cloud-backup", ending: "json", mimeType: "application/json" },
};

/** The text as a file for the share sheet, named after today's date in UTC. */
export function backupFile(kind: keyof typeof BACKUP_FILES, text?: string): FileShareRequest {
  const { stem, ending, mimeType } = BACKUP_FILES[kind];
  const date = new Date().toISOString().slice(0, 10);
  return { format: "json", fileName: `${stem}-${date}.${ending}`, mimeType, text };
}

export type BackupForm = "encrypted" | "mobile" | "web" | "cloud";

/** Which backup a parsed text says that it is, if any. */
export function declaredBackupForm(value: unknown): BackupForm | undefined {
  if (!isRecord(value)) return undefined;
  if (value.format === ENCRYPTED_BACKUP_FORMAT) return "encrypted";
  if (value.schema === MOBILE_BACKUP_SCHEMA) return "mobile";
  if (value.format === WEB_BACKUP_FORMAT) return "web";
  return value.format === CLOUD_BACKUP_FORMAT ? "cloud" : undefined;
}

/** The declared form, unless it lacks its list of documents. */
export function backupFormOf(value: unknown): BackupForm | undefined {
  const form = declaredBackupForm(value);
  const hasDocuments = isRecord(value) && Array.isArray(value.documents);
  return (form === "web" || form === "cloud") && !hasDocuments ? undefined : form;
}

/** Trimming also drops the byte-order mark that some editors put in front. */
export function parseBackupText(text: string): unknown {
  return parseJson(text.trim());
}

export function isEncryptedBackupEnvelope(text: string): boolean {
  return (
    text.includes(ENCRYPTED_BACKUP_FORMAT) && backupFormOf(parseBackupText(text)) === "encrypted"
  );
}

export function extractStageAssetIds(drafts: readonly StageDraftRecord[]): string[] {
  return [...new Set(drafts.flatMap(({ serialized }) => readStageAssetIds(serialized) ?? []))];
}
