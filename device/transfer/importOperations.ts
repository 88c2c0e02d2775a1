/*
 * Turns a picked file, raw bytes, text or a link into a document. These sources meet in
 * `importContent`, where the engine's result is committed only after its images have been stored.
 * Images that fail do not stop the import; they are counted and reported as warnings. A source
 * that cannot be imported is checked for being a backup, so that the user gets a more useful
 * refusal.
 */
import { type EnginePayload, estimateBase64ByteLength, type ImportedAsset } from "@velmora/format";
import {
  type AppActions,
  type Core,
  failure,
  reportingFailure,
  withoutReply,
} from "@velmora/model";
import { bytesToBase64Async } from "@velmora/platform/bytes";
import { parseHttpUrl, saveReceivedAssetAsync } from "@velmora/storage";
import { download } from "@/cloud/service/transport";
import { warnOfMissingImages } from "@/cloud/sync/imageTransfer";
import { declaredBackupForm, MAX_MOBILE_BACKUP_BYTES, parseBackupText } from "../backup/formats";
import { pickLocalImportFile } from "../files";
import { detectInboundBackupPayload } from "../inbound/backupDetection";
import { safeDecodeFileNameHint } from "../inbound/links";

/** Answers how many of the images could not be stored. The document is worth keeping without them. */
async function persistImportedAssets(assets: ImportedAsset[] = []): Promise<number> {
  // Images are stored one after another, and a failure is counted without ending the loop: if 1 of
  // 3 fails, the other 2 are kept and the answer is 1.
  let failed = 0;
  for (const { id, mimeType, bytesBase64, byteLength } of assets) {
    await saveReceivedAssetAsync({
      id,
      mimeType: mimeType || "image/png",
      bytesBase64,
      byteLength: byteLength || estimateBase64ByteLength(bytesBase64),
    }).catch(() => {
      failed += 1;
    });
  }
  return failed;
}

/**
 * Text is parsed directly, while bytes go through the detection used for inbound files, which also
 * takes the name.
 */
async function isBackup({ text, bytesBase64 = "", fileName = "" }: EnginePayload<"importContent">) {
  if (text !== undefined) return declaredBackupForm(parseBackupText(text)) !== undefined;
  return (await detectInboundBackupPayload(fileName, bytesBase64)).isBackup;
}

/**
 * `typed` is what the user entered: the text itself, or the link for a download. File and byte
 * imports have none.
 */
async function importContent(
  core: Core,
  source: EnginePayload<"importContent">,
  typed = source.text,
) {
  // Shared by the two callbacks and the report below. `beforeCommit` sets it, so `lostImages` must
  // be a function that is read afterwards; a value computed here would always be empty.
  let failedImages = 0;
  const lostImages = () => (failedImages > 0 ? [`${failedImages} 张图片未能保存到本机。`] : []);
  const result = await core.runDocumentOperation("importContent", source, {
    // The commit asks for a sync pass, which would upload the document without its images.
    async beforeCommit({ extras }) {
      failedImages = await persistImportedAssets(extras?.importedAssets);
    },
    // Covers a document that was saved only by a later retry, when the caller has already received
    // a failure. The returned text becomes the message of that retry.
    onSavedLate() {
      if (typed) core.setModel({ importSavedLate: { typed } });
      return lostImages()[0];
    },
  });
  // The backup check runs only after a failure, so a normal import does not pay for it.
  if (!result.ok) {
    return (await isBackup(source))
      ? failure("这是备份文件，不是单份脑图。请在「设置」的「存储与备份」中恢复。")
      : result;
  }

  const { extras, document } = result.reply;
  const imported = extras?.importedAssets?.map(({ id }) => id);
  // Stands in when the engine sends no report: text counts as Markdown, and at least one node is
  // assumed if there is no document.
  const report = extras?.importReport ?? {
    format: source.text === undefined ? "unknown" : "markdown",
    sheetCount: 1,
    nodeCount: document?.nodes.length ?? 1,
    warnings: [],
  };
  return {
    ...withoutReply(result),
    report: {
      ...report,
      warnings: [
        ...report.warnings,
        ...lostImages(),
        ...(await warnOfMissingImages(core, document?.id, imported)),
      ],
    },
  };
}

async function importFromUrl(core: Core, link: string) {
  const address = parseHttpUrl(link);
  if (!address) return failure("请输入完整的 https:// 或 http:// 文件链接。");

  const { ok, status, bytes } = await download(address.href, MAX_MOBILE_BACKUP_BYTES);
  if (!ok) return failure(`下载文件失败（HTTP ${status}）`);
  // Missing bytes mean that the size limit was passed, whereas an empty file arrives as zero bytes
  // and is refused on the next line.
  if (!bytes) return failure("文件超过 32MB 导入上限。");
  if (bytes.length === 0) return failure("下载到的文件内容为空。");

  // Only the path is used, so a query does not end up in the name. Trailing slashes go first:
  // "/files/plan.md/" becomes "/files/plan.md", whose last part can serve as the name.
  const fileName = safeDecodeFileNameHint(address.pathname.replace(/\/+$/, "")) ?? "imported-map";
  return importContent(core, { bytesBase64: await bytesToBase64Async(bytes), fileName }, link);
}

export function createImportOperations(core: Core) {
  return {
    importFromNativeBytes: (fileName, bytesBase64, options) =>
      importContent(core, { bytesBase64, fileName, markdownMode: options?.markdownMode }),

    async importFromNativeFile(options) {
      const picked = await pickLocalImportFile();
      // Closing the picker is no error, hence `ok` with a flag; a status other than "picked"
      // carries its own message.
      if (picked.status === "canceled") return { ok: true, canceled: true };
      if (picked.status !== "picked") return failure(picked.message);
      const { bytesBase64, fileName } = picked;
      return importContent(core, { bytesBase64, fileName, markdownMode: options?.markdownMode });
    },

    importFromText: (text, fileName, markdownMode) =>
      importContent(core, { text, fileName, markdownMode }),

    importFromUrl: (link) => reportingFailure(() => importFromUrl(core, link)),
  } satisfies Partial<AppActions>;
}
