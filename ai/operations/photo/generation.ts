/*
 * Takes the staged photos from upload and quote through the paid task to a draft for review. A
 * press enters at runPhotoMindmapGeneration, which checks the conditions, takes the flow as it
 * stands and runs advance as photoWork. Advance either gets a quote and stops for confirmation, or
 * hands a confirmed or free one to recognize; there runJob follows the task and openReview turns
 * its draft into the review. The steps share one Run and change the screen through show, which
 * throws once the work is stopped.
 */
import {
  type AppModel,
  type CloudAccount,
  failure,
  type Outcome,
  type PhotoMindmapSession,
  type PhotoMindmapTarget,
  type PhotoQuote,
  updatePhotoSession,
} from "@velmora/model";
import { refreshCloudOverview } from "@/cloud/sync/catalog";
import { buildAccountScopeKey } from "@/cloud/sync/metadata";
import type { AiQuote } from "../../service/answers";
import {
  fetchAiDraft,
  type QuotedRequest,
  quoteAiTask,
  quoteParameters,
} from "../../service/client";
import { INSUFFICIENT_CREDITS_MESSAGE } from "../../service/errors";
import { getOrCreateAiDeviceId } from "../../service/ids";
import { MAX_PHOTOS } from "../../sources/input";
import { isReadable, uploadAiSourceOperation, wholeRangeOf } from "../../sources/upload";
import { type AiRuntime, canceled } from "../AiRuntime";
import { cannotAfford, type DeliveredJob, runJob, stageOf } from "../jobs";
import { previewDraft, toActiveDraft } from "../preview";
import { holdToQuote } from "../quotedDraft";
import type { Work } from "../Work";
import {
  appendTargetOf,
  hasLostItsPlace,
  hasSameInputs,
  isTargetClosed,
  PLACE_LOST,
  quoteFingerprintOf,
  taskNameOf,
} from "./request";

interface Run {
  ai: AiRuntime;
  account: CloudAccount;
  /** As it was when the button was pressed. */
  flow: PhotoMindmapSession;
  work: Work;
}

/** Ends a run that was stopped, before it can touch the state of a newer one. */
function show({ ai, work }: Run, patch: Partial<PhotoMindmapSession>): void {
  work.throwIfStopped();
  updatePhotoSession(ai.core, patch);
}

function obstacleOf(model: AppModel, { stagedPhotos, target }: PhotoMindmapSession) {
  // Only an explicit false blocks. While the capability is not yet known, the press goes on.
  if (model.aiState.visionEnabled === false)
    return "当前云端服务未开启图片识图能力，请先配置视觉模型。";
  if (stagedPhotos.length === 0) return "请先拍照或从相册选择 1 至 5 张图片。";
  if (stagedPhotos.length > MAX_PHOTOS) return "单次最多支持 5 张图片，请先移除多余照片。";
  return isTargetClosed(model.document, target)
    ? "原脑图已关闭或切换，请重新从目标节点发起。"
    : undefined;
}

function quotedOf(flow: PhotoMindmapSession): QuotedRequest {
  return { taskType: "mindmap", context: null, parameters: quoteParameters(flow) };
}

function requestKeyOf(account: CloudAccount, fingerprint: string): string {
  // With the account in the key, a quote in doubt is offered again only to the account that
  // confirmed it, and only for the same inputs.
  return `${buildAccountScopeKey(account)} ${fingerprint}`;
}

function toPhotoQuote(quote: AiQuote, fingerprint: string): PhotoQuote {
  const { id: quoteId, pricePoints, warnings, expiresAt } = quote;
  return { quoteId, pricePoints, warnings, expiresAt, fingerprint };
}

async function quotePhotos(run: Run): Promise<AiQuote> {
  const { ai, account, flow, work } = run;
  const { signal } = work;
  show(run, {
    busyMessage: `正在上传 ${flow.stagedPhotos.length} 张照片并计算点数报价…`,
    errorMessage: undefined,
    pendingQuote: null,
  });
  const name = taskNameOf(flow, ai.core.latestModel.document);
  const images = flow.stagedPhotos.map((photo) => ({ ...photo, dataBase64: photo.base64 }));
  const source = await uploadAiSourceOperation(
    account,
    { kind: "images", name, images },
    { signal },
  );
  if (!isReadable(source)) {
    // The first warning of the report becomes the error message; the default serves only when
    // there are no warnings.
    const [warning = "图片内容不清晰或无可用结构信息，请更换照片后重试。"] = source.report.warnings;
    throw new Error(warning);
  }
  // The range is taken with partial reading already acknowledged, so partly readable photos do not
  // stop for a confirmation as a reference file does.
  return quoteAiTask(
    account,
    {
      ...quotedOf(flow),
      deviceId: await getOrCreateAiDeviceId(),
      topic: name,
      source: wholeRangeOf(source, true),
    },
    signal,
  );
}

async function openReview(run: Run, job: DeliveredJob): Outcome {
  const { ai, account, flow, work } = run;
  const { stagedPhotos } = flow;
  // The draft is held to the same task type, context and parameters that quotePhotos sent, both
  // built by quotedOf.
  const draft = holdToQuote(await fetchAiDraft(account, job.draftId, work.signal), quotedOf(flow));
  // It is paid for, and asking again would lead to the same.
  const isPlaceLost = hasLostItsPlace(ai.core, flow.target);
  // The map may have been closed while the task ran. The draft then goes to a new map, and
  // PLACE_LOST leads the warnings.
  const target: PhotoMindmapTarget = isPlaceLost ? { mode: "new" } : flow.target;
  const request = {
    draft: draft.whole,
    deviceId: await getOrCreateAiDeviceId(),
    targetDocumentId: target.mode === "append" ? target.documentId : undefined,
    appendTarget: appendTargetOf(target),
  };
  const preview = await previewDraft(ai.core, request, "AI 识图结果未能通过结构校验。");
  // Needed although show checks as well: ai.photoDraft is set before that call, and by then it may
  // belong to a newer flow.
  work.throwIfStopped();

  // Block ids count from 1 in the order of the photos, so the third one becomes img_3. The localId
  // is left out of the review.
  const photos = stagedPhotos.map(({ localId: _, ...photo }, index) => ({
    ...photo,
    blockId: `img_${index + 1}`,
  }));
  ai.photoDraft = draft;
  const warnings = isPlaceLost ? [PLACE_LOST, ...preview.warnings] : preview.warnings;
  const review = { draft: toActiveDraft({ ...preview, warnings }, job), target, photos };
  show(run, { stage: "review", busyMessage: undefined, target, review });
  void refreshCloudOverview(ai.core, account);
  return { ok: true };
}

async function recognize(run: Run, quote: PhotoQuote): Outcome {
  const { ai, account, flow, work } = run;
  const { quoteId: id, pricePoints, warnings, expiresAt, fingerprint } = quote;
  // Checked before show clears the pending quote. With 8 points against a price of 10 the run ends
  // here, and the same quote can be confirmed once there are enough.
  if (await cannotAfford(ai, account, quote)) throw new Error(INSUFFICIENT_CREDITS_MESSAGE);
  show(run, {
    stage: "generating",
    pendingQuote: null,
    errorMessage: undefined,
    busyMessage: `${pricePoints > 0 ? `已确认 ${pricePoints} 点，` : ""}正在启动 AI 识图任务…`,
  });
  // offerQuoteAgain does not go through show, because a failed cancel calls it after the work was
  // stopped, when show would throw.
  return runJob(ai, account, work, {
    confirmed: {
      quote: { id, taskType: "mindmap", pricePoints, warnings, expiresAt },
      requestKey: requestKeyOf(account, fingerprint),
    },
    failureMessage: "AI 识图未能完成，未扣除点数。",
    onProgress: (running) => show(run, { busyMessage: `正在识别图片结构：${stageOf(running)}…` }),
    onDelivered: (job) => openReview(run, job),
    // The inputs can be changed while a cancel is on its way.
    offerQuoteAgain: (offer) =>
      updatePhotoSession(ai.core, (now) =>
        now && hasSameInputs(now, flow)
          ? { ...now, pendingQuote: toPhotoQuote(offer, fingerprint) }
          : now,
      ),
  });
}

/** A press either fetches a quote, or confirms the one that is shown. */
async function advance(run: Run): Outcome {
  const fingerprint = await quoteFingerprintOf(run.flow);
  const shown = run.flow.pendingQuote;
  if (shown?.fingerprint === fingerprint) {
    // An expired quote normally leads to a new one. One in doubt still holds, since its task may
    // already exist and a new quote could mean paying twice. An unreadable date counts as expired.
    const holds =
      Date.parse(shown.expiresAt) > Date.now() || run.ai.quotesInDoubt.has(shown.quoteId);
    if (holds) return recognize(run, shown);
  }
  // A quote in doubt for the same account and inputs is taken up again, without uploading the
  // photos a second time.
  const inDoubt = run.ai.quotesInDoubt.offerFor(requestKeyOf(run.account, fingerprint));
  const quote = toPhotoQuote(inDoubt ?? (await quotePhotos(run)), fingerprint);
  // A price of 0 needs no confirmation and starts at once; a price of 3 is shown and waits for the
  // next press.
  if (quote.pricePoints <= 0) return recognize(run, quote);
  show(run, {
    stage: "staging",
    busyMessage: undefined,
    errorMessage: undefined,
    pendingQuote: quote,
  });
  return {
    ok: true,
    message: `已获取报价（预计消耗 ${quote.pricePoints} 点），请确认后开始生成。`,
  };
}

export async function runPhotoMindmapGeneration(ai: AiRuntime): Outcome {
  const { core } = ai;
  const flow = core.latestModel.aiState.photoSession;
  if (!flow?.active) return failure("拍照转脑图会话未激活。");
  const failWithPhotoError = (errorMessage: string) => {
    // Goes back to staging but leaves the photos and any pending quote in place.
    updatePhotoSession(core, { stage: "staging", busyMessage: undefined, errorMessage });
    return failure(errorMessage);
  };

  const account = core.sync.authExpired ? null : core.sync.accountSession;
  if (!account) return failWithPhotoError("请先登录云账户后再使用 AI 识图转脑图。");
  if (core.latestModel.cloudOnline === false) {
    return failWithPhotoError("当前离线，联网后才能上传照片并生成脑图。");
  }
  if (hasLostItsPlace(core, flow.target)) {
    // This press still fails, so that the user learns of the change first. The next one starts
    // with a new map as its target.
    updatePhotoSession(core, { target: { mode: "new" }, pendingQuote: null });
    return failWithPhotoError(PLACE_LOST);
  }
  const obstacle = obstacleOf(core.latestModel, flow);
  if (obstacle) return failWithPhotoError(obstacle);

  // A cancel still under way no longer owns the photo screen. If it fails, cancelTask reports that
  // in the general AI state instead.
  ai.photoTaskInCancel = undefined;
  return ai.photoWork.run((work) =>
    advance({ ai, account, flow, work }).catch((error: unknown) =>
      work.stopped
        ? canceled("已取消等待当前拍照转脑图任务。")
        : failWithPhotoError(ai.failureOf(account, error).message),
    ),
  );
}
