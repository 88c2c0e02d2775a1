/*
 * Uploads at most one reference file for an AI request and keeps the parsed result in the mobile
 * session for reuse. Quote requests come in through resolveAiSourceAttachment and the upload
 * handler through authorizeAndUploadSource; both end in uploadAiReferenceSource. That step needs
 * the user's consent, and it pairs the session's uploadedSource with ai.sourceScope, so the two
 * must change together.
 */
import {
  type AiSourceFile,
  type CloudAccount,
  failure,
  type Outcome,
  updateAiState,
} from "@velmora/model";
import { buildAccountScopeKey } from "@/cloud/sync/metadata";
import { isAiAbortError } from "../service/errors";
import { getMobileAiSessionSnapshot, updateMobileAiSession } from "../session";
import { computeAiSourceFingerprint, normalizeAiSourceFile } from "../sources/input";
import { uploadAiSource, wholeRangeOf } from "../sources/upload";
import { type AiRuntime, canceled } from "./AiRuntime";

const CONSENT_MISSING = "请先勾选授权将整份资料上传到云端解析服务。";

async function uploadAiReferenceSource(ai: AiRuntime, account: CloudAccount, file: AiSourceFile) {
  const { uploadAuthorized, uploadedSource } = getMobileAiSessionSnapshot();
  if (uploadAuthorized === false) throw new Error(CONSENT_MISSING);
  const input = normalizeAiSourceFile(file);
  const fileFingerprint = await computeAiSourceFingerprint(input);
  const scope = buildAccountScopeKey(account);
  // Both halves must match: the fingerprint ties the upload to the file's content, the scope to
  // the account it was made for. The same file under another account is uploaded again.
  if (uploadedSource?.fileFingerprint === fileFingerprint && ai.sourceScope === scope) {
    return uploadedSource;
  }

  return ai.uploadWork.run(async (work) => {
    updateMobileAiSession({ uploadingSource: true });
    const source = await uploadAiSource(account, input, { signal: work.signal });
    // Comes before both writes, so an upload that finishes after a stop leaves the stored source
    // and its scope as they were.
    work.throwIfStopped();
    const uploaded = { fileFingerprint, fileName: file.name, source, acknowledgePartial: false };
    ai.sourceScope = scope;
    updateMobileAiSession({ uploadedSource: uploaded });
    return uploaded;
  });
}

/** The range for a quote request, and the file behind it. It uploads the file unless this session already has. */
export async function resolveAiSourceAttachment(
  ai: AiRuntime,
  account: CloudAccount,
  [file, ...more]: AiSourceFile[] = [],
) {
  if (!file) return null;
  if (more.length > 0)
    throw new Error("每次 AI 任务仅支持附加 1 份参考资料，请移除多余文件后再试。");
  const { source, acknowledgePartial, fileFingerprint } = await uploadAiReferenceSource(
    ai,
    account,
    file,
  );
  // A fresh upload starts unacknowledged, so the first request for a partly readable file ends
  // here. Once the stored upload is acknowledged, the next request reuses it and passes.
  if (source.report.status === "partial" && !acknowledgePartial) {
    throw new Error("资料仅部分可读，请核对未读取页与警告并勾选确认后再获取报价。");
  }
  return {
    range: wholeRangeOf(source, acknowledgePartial),
    attachment: { file, fingerprint: fileFingerprint, acknowledgePartial },
  };
}

export function authorizeAndUploadSource(ai: AiRuntime, file: AiSourceFile): Outcome {
  const refusals = {
    signedOut: "请先登录云账户后再上传参考资料。",
    offline: "当前处于离线状态，联网后才能上传资料。",
  };
  return ai.whenOnline(refusals, async (account) => {
    if (!getMobileAiSessionSnapshot().uploadAuthorized) return failure(CONSENT_MISSING);
    try {
      await uploadAiReferenceSource(ai, account, file);
    } catch (error) {
      return isAiAbortError(error) ? canceled("已停止上传资料。") : ai.showFailure(account, error);
    }
    updateAiState(ai.core, { errorMessage: undefined });
    return { ok: true, message: "资料已解析完成，请核对可读范围。" };
  });
}
