import { utf8SlicesOf } from "@velmora/format";
import { type BackupOptions, type Core, failure, type Outcome } from "@velmora/model";
import { inTurns } from "@velmora/platform/bytes";
import { activeCollections, DEFAULT_APP_PREFERENCES, isDocumentPinned } from "@velmora/storage";
import { type FileShareRequest, shareTextPieces } from "../files";
import { type CollectedBackup, collectBackup } from "./collect";
import {
  BACKUP_TIMEOUT_MS,
  backupFile,
  MAX_MOBILE_BACKUP_BYTES,
  MAX_MOBILE_ENCRYPTED_BACKUP_PLAINTEXT_BYTES,
  MEBIBYTE,
  MIN_BACKUP_PASSWORD_LENGTH,
  type MobileDeviceBackup,
  WEB_RECORD_NAMES,
} from "./formats";

/** What `JSON.stringify` gives, with each document and each image as a piece of its own. */
function* jsonPiecesOf(backup: MobileDeviceBackup): Generator<string> {
  for (const [position, [name, value]] of Object.entries(backup).entries()) {
    yield `${position === 0 ? "{" : ","}${JSON.stringify(name)}:`;
    if (Array.isArray(value) && value.length > 0) {
      for (const [index, item] of value.entries())
        yield (index === 0 ? "[" : ",") + JSON.stringify(item);
      yield "]";
    } else yield JSON.stringify(value);
  }
  yield "}";
}

const piecesOf = (backup: MobileDeviceBackup) => inTurns(jsonPiecesOf(backup), (piece) => piece);

/** The text's size in megabytes, when it is over the limit. */
async function sizeOver(limit: number, pieces: readonly string[]): Promise<string | undefined> {
  let size = 0;
  for (const piece of pieces)
    await inTurns(utf8SlicesOf(piece), ({ length }) => {
      size += length;
    });
  return size > limit ? (size / MEBIBYTE).toFixed(1) : undefined;
}

function summaryOf({ backup, missingImageCount, imagesListed }: CollectedBackup, form = "") {
  const { records, assets = [], personalMethods } = backup;
  const parts = [
    `含 ${records.length} 份脑图、${assets.length} 个素材与 ${personalMethods.length} 个个人方法${form}`,
    missingImageCount > 0 && `另有 ${missingImageCount} 个未缓存到本地的图片素材未包含`,
    !imagesListed && "未能读取图片清单，部分图片可能未包含",
  ];
  return `（${parts.filter(Boolean).join("；")}）`;
}

async function share(
  file: FileShareRequest,
  pieces: readonly string[],
  messages: { launched: string; shared: string },
): Outcome {
  const result = await shareTextPieces(file, pieces);
  if (!result.ok) return result;
  if (result.status !== "canceled") return { ok: true, message: messages[result.status] };
  return { ok: true, canceled: true, message: "已取消系统分享，本机数据未变更。" };
}

async function exportPlain(collected: CollectedBackup): Outcome {
  const pieces = await piecesOf(collected.backup);
  const size = await sizeOver(MAX_MOBILE_BACKUP_BYTES, pieces);
  if (size) {
    return failure(
      `当前本机备份（含图片/演说素材）约 ${size}MB，超过 32MB 移动端备份恢复上限。请精简大图或分批在网页端导出，以免备份无法在本机还原。`,
    );
  }
  const summary = summaryOf(collected);
  return share(backupFile("plain"), pieces, {
    launched: `已打开系统分享面板，请在目标应用中完成本机备份保存${summary}`,
    shared: (collected.imagesListed ? "已导出完整本机备份" : "已导出本机备份") + summary,
  });
}

/** The web edition keeps one presentation for each document. */
function webRecordsOf({ personalMethods, stageDrafts = [] }: MobileDeviceBackup) {
  const records: Record<string, string> = {};
  if (personalMethods.length > 0) {
    const methods = personalMethods.map((method) => ({ ...method, kind: "personal" }));
    records[WEB_RECORD_NAMES.methods] = JSON.stringify(methods);
  }
  for (const { documentId, serialized } of stageDrafts) {
    records[WEB_RECORD_NAMES.stagePrefix + documentId] ??= serialized;
  }
  return records;
}

/** A sentence on what this device has and the web edition's form has no place for. */
function omissionsOf(backup: MobileDeviceBackup): string {
  const { records, libraryShelf: shelf, stageDrafts = [], preferences } = backup;
  const furtherDrafts = stageDrafts.length - new Set(stageDrafts.map((one) => one.documentId)).size;
  const defaults: Record<string, unknown> = DEFAULT_APP_PREFERENCES;
  const omitted = [
    shelf && activeCollections(shelf).length > 0 && "分组",
    shelf && records.some(({ id }) => isDocumentPinned(shelf, id)) && "置顶",
    Object.entries(preferences).some(([name, value]) => value !== defaults[name]) && "偏好设置",
    furtherDrafts > 0 && `其他图页的 ${furtherDrafts} 份演说稿`,
  ].filter(Boolean);
  if (omitted.length === 0) return "";
  return `。加密备份不包含${omitted.join("、")}；如需保留，请另行导出未加密备份。`;
}

/** The backup in the form that the web edition reads, if the engine can put it so. */
async function buildPortableText(core: Core, backup: MobileDeviceBackup) {
  const { records, assets = [] } = backup;
  const { ok, extras } = await core.requestEngine(
    "buildPortableDeviceBackup",
    {
      documentIds: records.map(({ id }) => id),
      assets: assets.map(({ id, mimeType, bytesBase64 }) => ({ id, mimeType, bytes: bytesBase64 })),
      records: webRecordsOf(backup),
    },
    BACKUP_TIMEOUT_MS,
  );
  return ok && extras?.portableBackupWebCompatible ? extras.portableBackupJson : undefined;
}

async function exportEncrypted(core: Core, collected: CollectedBackup, password: string): Outcome {
  const portable = await buildPortableText(core, collected.backup);
  const plaintext = portable || (await piecesOf(collected.backup)).join("");
  const size = await sizeOver(MAX_MOBILE_ENCRYPTED_BACKUP_PLAINTEXT_BYTES, [plaintext]);
  if (size) {
    return failure(
      `当前加密备份明文约 ${size}MB，超过 22MB 移动端安全上限（Base64 封装后需小于 32MB），请精简大图或导出未加密分批备份。`,
    );
  }

  const payload = { plaintext, password };
  const reply = await core.requestEngine("encryptDeviceBackup", payload, BACKUP_TIMEOUT_MS);
  const envelope = reply.ok && reply.extras?.encryptedBackupJson;
  if (!envelope) return failure(reply.message || "加密备份失败，请重试。");

  const summary = portable
    ? summaryOf(collected, "（与网页端互通）") + omissionsOf(collected.backup)
    : summaryOf(collected, "（本机扩展格式）");
  return share(backupFile("encrypted"), [envelope], {
    launched: `已打开系统分享面板，请在目标应用中完成加密备份保存${summary}`,
    shared: `已导出加密备份 .velmora-backup${summary}`,
  });
}

export async function exportDeviceBackup(core: Core, { password }: BackupOptions = {}): Outcome {
  if (password === undefined) return exportPlain(await collectBackup(core));
  if (password.length < MIN_BACKUP_PASSWORD_LENGTH) {
    return failure("加密备份口令至少需要 12 个字符。");
  }
  return exportEncrypted(core, await collectBackup(core), password);
}
