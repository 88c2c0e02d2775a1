import { parseJson } from "@velmora/format";
import { declaredBackupForm } from "../backup/formats";
import { decodeUtf8FromBase64 } from "../files";

interface InboundBackupCheck {
  isBackup: boolean;
  encrypted: boolean;
  /** The file's text, only for a backup. */
  rawJson?: string;
}

const BACKUP_NAME = /\.(?:velmora-backup|json)$/i;
const BACKUP_MARKER =
  /velmora-(?:encrypted|device)-backup|tessun(?:\.mobile\.device|-cloud)-backup/;

function textOf(bytesBase64: string): string {
  try {
    return decodeUtf8FromBase64(bytesBase64).trim();
  } catch {
    return "";
  }
}

/** Whether a handed file calls itself a backup. Whether it is a usable one, the restore decides. */
export function detectInboundBackupPayload(
  fileName: string,
  bytesBase64: string,
): InboundBackupCheck {
  const text = textOf(bytesBase64);
  const worthParsing =
    text.startsWith("{") && (BACKUP_NAME.test(fileName.trim()) || BACKUP_MARKER.test(text));
  const form = worthParsing ? declaredBackupForm(parseJson(text)) : undefined;
  return form
    ? { isBackup: true, encrypted: form === "encrypted", rawJson: text }
    : { isBackup: false, encrypted: false };
}
