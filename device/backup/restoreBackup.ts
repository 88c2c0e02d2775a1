/*
 * Takes the text of a device backup, finds out which of the known forms it has and hands the
 * parsed content to the restorer for that form. A picked file is first decoded to text and then
 * follows the same path. An encrypted envelope goes to the engine, and the plaintext comes back
 * through the same entry function, flagged so that a second envelope inside it is refused. When
 * the password is missing or decryption yields nothing, the envelope itself is returned, so that
 * the caller can ask and try again with it.
 */
import { isRecord } from "@velmora/format";
import {
  type BackupOptions,
  type Core,
  failure,
  type PasswordRequired,
  type RestoreResult,
} from "@velmora/model";
import { giveTurn } from "@velmora/platform/turn";
import { publishCloudState } from "@/cloud/sync/cloudState";
import { decodeUtf8FromBase64Async, pickLocalImportFile } from "../files";
import {
  BACKUP_TIMEOUT_MS,
  backupFormOf,
  isEncryptedBackupEnvelope,
  parseBackupText,
} from "./formats";
import { restoreCloudBackup, restoreWebBackup } from "./restoreImported";
import { restoreMobileBackup } from "./restoreMobile";

const RESTORERS = { mobile: restoreMobileBackup, web: restoreWebBackup, cloud: restoreCloudBackup };

export function passwordRequired(envelope: string, message: string): PasswordRequired {
  return { ok: false, requiresPassword: true, pendingEncryptedJson: envelope, message };
}

/** Also after a failure: nothing is rolled back, so what arrived before it is there to be shown. */
async function showRestored(core: Core): Promise<void> {
  publishCloudState(core);
  // Called from a finally block, where a rejection would replace the restorer's own result, so
  // failed refreshes are swallowed.
  await Promise.allSettled([
    core.countStoredImages(),
    core.loadDocumentAssetDataUris(core.latestModel.document),
  ]);
}

async function restoreEnvelope(core: Core, encryptedJson: string, password: string | undefined) {
  // An empty password counts as none, so the engine is not asked in vain.
  if (!password) {
    return passwordRequired(encryptedJson, "当前备份已使用口令加密，请输入备份口令以解密恢复。");
  }
  const payload = { encryptedJson: encryptedJson.trim(), password };
  const reply = await core.requestEngine("decryptDeviceBackup", payload, BACKUP_TIMEOUT_MS);
  const plaintext = reply.ok && reply.extras?.decryptedBackupJson;
  if (plaintext) return restoreDeviceBackupFromJsonImpl(core, plaintext, { fromDecryption: true });
  return passwordRequired(encryptedJson, reply.message || "口令不正确或备份文件已损坏。");
}

export async function restoreDeviceBackupFromJsonImpl(
  core: Core,
  text: string,
  { password, fromDecryption }: BackupOptions & { fromDecryption?: true } = {},
): Promise<RestoreResult> {
  const backup = parseBackupText(text);
  if (!isRecord(backup)) return failure("所选文件不是有效的澜栖脑图备份 JSON。");
  const form = backupFormOf(backup);
  if (!form) {
    return failure(
      "所选文件不是有效的澜栖脑图备份包（支持 tessun.mobile.device-backup.v1、velmora-device-backup 或 tessun-cloud-backup）。若要导入单个脑图文件，请使用「导入脑图」。",
    );
  }
  if (form === "encrypted") {
    if (fromDecryption) return failure("不支持嵌套加密备份文件，请导出单层备份后重试。");
    return restoreEnvelope(core, text, password);
  }

  await giveTurn();
  // Comes before the restorer because the mobile merge reads core.currentRecords and takes a
  // missing list for an empty library.
  await core.loadStartupState();
  try {
    // The await matters: without it the finally block would run while the restorer is still at
    // work.
    return await RESTORERS[form](core, backup);
  } finally {
    await showRestored(core);
  }
}

export async function restoreDeviceBackupFromFile(
  core: Core,
  options?: BackupOptions,
): Promise<RestoreResult> {
  const picked = await pickLocalImportFile();
  // Canceling is the user's choice and not an error, hence ok with nothing restored.
  if (picked.status === "canceled") return { ok: true, message: "已取消选择备份文件。" };
  if (picked.status !== "picked") return failure(picked.message);

  const text = await decodeUtf8FromBase64Async(picked.bytesBase64);
  if (!options?.password && isEncryptedBackupEnvelope(text)) {
    return passwordRequired(
      text,
      "所选文件为口令加密备份（.velmora-backup），请输入口令以解密恢复。",
    );
  }
  return restoreDeviceBackupFromJsonImpl(core, text, options);
}
