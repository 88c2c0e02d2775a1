import type { EnginePayload } from "@velmora/format";
import type { Core, DocumentOptions, Outcome } from "@velmora/model";
import { downloadMissingImages, missingImagesOf } from "../sync/imageTransfer";

/**
 * Duplicates a document. Sync brings a map without its images, and the cloud gives those only under
 * the original's id, so they are fetched first. `done` is the message of a success.
 */
export async function copyDocument(
  core: Core,
  payload: EnginePayload<"duplicateRecord">,
  done: string,
  options?: DocumentOptions<"duplicateRecord">,
): Outcome<{ documentId?: string }> {
  const wanted = (await missingImagesOf(core, payload.id)) ?? [];
  await downloadMissingImages(core, payload.id, wanted);
  const result = await core.runDocumentOperation("duplicateRecord", payload, options);
  if (!result.ok) return result;

  // Counted on the copy: a merge may have brought further images during the download.
  const documentId = result.reply.extras?.createdDocumentId;
  const { length } = (await missingImagesOf(core, documentId ?? payload.id)) ?? wanted;
  if (length === 0) return { ok: true, documentId, message: done };
  const message = `${done}。${length} 张图片未能下载到本机，未包含在副本中。`;
  return { ok: true, documentId, message, incomplete: true };
}
