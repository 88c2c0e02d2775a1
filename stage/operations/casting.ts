import {
  type CastingActions,
  type CloudAccount,
  failure,
  type LiveCasting,
  type Outcome,
  type StagePublication,
} from "@velmora/model";
import { getOrCreateStageAuthorTokenAsync, loadMobileAssetAsync } from "@velmora/storage";
import { withAccount } from "@/cloud/operations/withAccount";
import { buildStageAudienceUrl } from "@/cloud/service/stage/links";
import {
  publishStagePublication,
  republishStagePublication,
  revokeStagePublication,
  uploadStagePublicationAsset,
} from "@/cloud/service/stage/publications";
import type { CurrentStage } from "./CurrentStage";
import { persistStagePayload } from "./drafts";

const PROJECTION_TIMEOUT_MS = 30_000;

async function project(current: CurrentStage, publicationId?: string): Promise<StagePublication> {
  await current.align();
  const { stagePublication } = await current.ask(
    "projectStagePublication",
    { publicationId },
    "生成在线演说发布内容失败。",
    PROJECTION_TIMEOUT_MS,
  );
  const { stagePayload, ...projection } = stagePublication;
  const stage =
    stagePayload && (await current.accept(() => persistStagePayload(current.core, stagePayload)));
  return { ...projection, stage };
}

/** Images that this device does not hold are passed over. Answers how many went up. */
async function uploadAssets(
  account: CloudAccount,
  publicationId: string,
  assetIds: string[],
  authorToken: string,
): Promise<number> {
  let count = 0;
  for (const id of assetIds) {
    const asset = await loadMobileAssetAsync(id);
    if (!asset) continue;
    await uploadStagePublicationAsset(
      account,
      publicationId,
      id,
      asset.mimeType,
      asset.bytesBase64,
      authorToken,
    );
    count += 1;
  }
  return count;
}

export function createCastingOperations(current: CurrentStage): CastingActions {
  const { core } = current;
  /** The tokens that the service issued, by publication. Only they can change or end it. */
  const issuedTokens = new Map<string, string>();
  const sentAssetIds = new Map<string, string[]>();

  async function publish(
    account: CloudAccount,
    documentId: string,
    publicationId: string,
    { publication, requiredAssetIds }: StagePublication,
  ) {
    const ownToken = await getOrCreateStageAuthorTokenAsync(documentId);
    const { authorToken = ownToken } = await publishStagePublication(
      account,
      documentId,
      publication,
      ownToken,
    );
    try {
      await uploadAssets(account, publicationId, requiredAssetIds, authorToken);
    } catch (error) {
      // The caller never learns the id, so nobody could end this publication later.
      await revokeStagePublication(account, publicationId, authorToken).catch(() => undefined);
      throw error;
    }
    issuedTokens.set(publicationId, authorToken);
    sentAssetIds.set(publicationId, requiredAssetIds);
    return authorToken;
  }

  async function republish(
    account: CloudAccount,
    documentId: string,
    publicationId: string,
    { publication, requiredAssetIds }: StagePublication,
  ) {
    const authorToken =
      issuedTokens.get(publicationId) ?? (await getOrCreateStageAuthorTokenAsync(documentId));
    const send = () =>
      republishStagePublication(account, documentId, publicationId, publication, authorToken);
    await send();
    await uploadAssets(account, publicationId, requiredAssetIds, authorToken);
    // Viewers have asked for a new picture before it was there. Another version makes them ask again.
    const earlier = sentAssetIds.get(publicationId);
    if (requiredAssetIds.some((id) => !earlier?.includes(id))) await send();
    sentAssetIds.set(publicationId, requiredAssetIds);
    return authorToken;
  }

  async function startCasting(account: CloudAccount, earlierId?: string): Outcome<LiveCasting> {
    const { document } = core.latestModel;
    if (!document) return failure("请先打开需要投屏的文档。");
    const projection = await project(current, earlierId);
    const { publication, stage } = projection;
    const publicationId = earlierId || publication.id;
    if (typeof publicationId !== "string" || !publicationId)
      return failure("演说发布标识生成失败。");

    const send = earlierId ? republish : publish;
    const authorToken = await send(
      account,
      stage?.documentId ?? document.id,
      publicationId,
      projection,
    );
    const { token: accountToken, apiBase } = account;
    const audienceUrl = buildStageAudienceUrl(publicationId, apiBase);
    return { ok: true, publicationId, authorToken, accountToken, apiBase, audienceUrl, stage };
  }

  const signedIn = <Fields>(refusal: string, task: (account: CloudAccount) => Outcome<Fields>) =>
    withAccount(core, task, { refusal });

  return {
    projectStagePublication: (publicationId) =>
      current.queued(async () => ({ ok: true, ...(await project(current, publicationId)) })),

    async uploadStagePublicationAssets(publicationId, assetIds, authorToken) {
      const result = await signedIn("请先登录云端账号后再上传演说图片素材。", async (account) => ({
        ok: true,
        uploadedCount: await uploadAssets(account, publicationId, assetIds, authorToken),
      }));
      return { uploadedCount: 0, ...result };
    },

    startStageLiveCasting: (publicationId) =>
      current.queued(() =>
        signedIn("请先登录云端账号后再开启在线投屏。", (account) =>
          startCasting(account, publicationId),
        ),
      ),

    stopStageLiveCasting: (publicationId, authorToken) =>
      signedIn("当前未登录云端账号。", async (account) => {
        await revokeStagePublication(
          account,
          publicationId,
          issuedTokens.get(publicationId) ?? authorToken,
        );
        issuedTokens.delete(publicationId);
        sentAssetIds.delete(publicationId);
        return { ok: true, message: "已结束本次在线投屏。" };
      }),
  };
}
