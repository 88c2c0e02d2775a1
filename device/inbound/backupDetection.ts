import { parseJson } from "@velmora/format";
import { giveTurn } from "@velmora/platform/turn";
import { declaredBackupForm } from "../backup/formats";
import { decodeUtf8FromBase64Async, textPiecesOf } from "../files";

interface InboundBackupCheck {
  isBackup: boolean;
  encrypted: boolean;
  /** The file's text, only for a backup. */
  rawJson?: string;
}

const BACKUP_NAME = /\.(?:velmora-backup|json)$/i;
const BACKUP_MARKERS = [
  "velmora-encrypted-backup",
  "velmora-device-backup",
  "tessun.mobile.device-backup",
  "tessun-cloud-backup",
];

function beginsAsObject(bytesBase64: string): boolean {
  for (const piece of textPiecesOf(bytesBase64)) {
    const start = piece.trimStart();
    if (start) return start.startsWith("{");
  }
  return false;
}

/** Empty for a file that is no JSON object, which its first bytes tell. */
async function objectTextOf(bytesBase64: string): Promise<string> {
  try {
    return beginsAsObject(bytesBase64) ? (await decodeUtf8FromBase64Async(bytesBase64)).trim() : "";
  } catch {
    return "";
  }
}

/** Whether a handed file calls itself a backup. Whether it is a usable one, the restore decides. */
export async function detectInboundBackupPayload(
  fileName: string,
  bytesBase64: string,
): Promise<InboundBackupCheck> {
  const text = await objectTextOf(bytesBase64);
  const worthParsing =
    BACKUP_NAME.test(fileName.trim()) || BACKUP_MARKERS.some((marker) => text.includes(marker));
  const form = worthParsing ? declaredBackupForm(parseJson(text)) : undefined;
  await giveTurn();
  return form
    ? { isBackup: true, encrypted: form === "encrypted", rawJson: text }
    : { isBackup: false, encrypted: false };
}
