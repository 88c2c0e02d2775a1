/*
 * Starts, renews, refreshes and stops the online casts of a talk. The engine projects the stage
 * into a publication, the cloud service receives it under an author token, and a RunningCast then
 * keeps it up to date. The map of casts is the shared state: core events reach the running casts
 * through it, and the actions at the end look casts up by publication id. Projecting must happen
 * inside a queued engine task; the cloud calls that start, republish and stop a cast happen
 * outside it.
 */
import {
  type CastingActions,
  type CloudAccount,
  failure,
  type LiveCasting,
  type Outcome,
} from "@velmora/model";
import { getOrCreateStageAuthorTokenAsync } from "@velmora/storage";
import { withAccount } from "@/cloud/operations/withAccount";
import { buildStageAudienceUrl } from "@/cloud/service/stage/links";
import {
  publishStagePublication,
  revokeStagePublication,
} from "@/cloud/service/stage/publications";
import { type CastAddress, uploadPicture } from "./CastPictures";
import type { CurrentStage } from "./CurrentStage";
import { persistStagePayload } from "./drafts";
import { RunningCast, type Version } from "./RunningCast";

const PROJECTION_TIMEOUT_MS = 30_000;

/**
 * Call it inside a queued engine task, since it aligns the engine, asks it and accepts the answer
 * as one sequence. Another action in between could change the stage that is being projected.
 */
async function project(current: CurrentStage, publicationId?: string): Promise<Version> {
  await current.align();
  const { stagePublication, published } = await current.ask(
    "projectStagePublication",
    { publicationId },
    "生成在线演说发布内容失败。",
    PROJECTION_TIMEOUT_MS,
  );
  // The raw payload is split off so that only a stage that accept has stored is handed on. If
  // storing fails, this rejects and nothing is published.
  const { stagePayload, ...projection } = stagePublication;
  const stage =
    stagePayload && (await current.accept(() => persistStagePayload(current.core, stagePayload)));
  return { ...projection, published, stage };
}

/**
 * Callers take the document and sheet ids from the stage, so here it may not be missing.
 */
type Projection = Version & Required<Pick<Version, "stage">>;

export function createCastingOperations(current: CurrentStage): CastingActions {
  const { core } = current;
  // Keyed by publication id. begin adds an entry and forget removes it; an id that is absent has
  // no timers or retries on this device.
  const casts = new Map<string, RunningCast>();

  core.on("modelChanged", (model, previous) => {
    for (const cast of casts.values()) cast.noteChange(model, previous);
  });
  // Corrections are matched by document alone, so one edit may count for several casts of the same
  // map.
  core.on("editCommitted", ({ reply: { document, nodeId } }) => {
    for (const cast of casts.values())
      if (nodeId && cast.address.documentId === document?.id) cast.noteCorrection(nodeId);
  });
  const catchUp = () => {
    for (const cast of casts.values()) cast.catchUp();
  };
  // Going offline does nothing here. Several events in a row are cheap, as a cast with an attempt
  // already queued only merges the new need into it.
  core.on("onlineChanged", (online) => online && catchUp());
  core.on("overviewRefreshed", catchUp);
  core.on("unmounted", () => {
    // Deleting entries while walking the keys of a Map is well defined: the walk goes on with
    // those that remain.
    for (const id of casts.keys()) forget(id);
  });

  function forget(publicationId: string): void {
    casts.get(publicationId)?.end();
    casts.delete(publicationId);
  }

  /** Only the projection is queued: a slow line must not keep the map from changing. */
  const projectInTurn = (publicationId?: string): Promise<Projection> =>
    core.enqueueEngineTask(async () => {
      // Checked when the turn comes, because the document may have been closed while the task
      // waited.
      if (!core.latestModel.document) throw new Error("请先打开需要投屏的文档。");
      const { stage, ...projection } = await project(current, publicationId);
      if (!stage) throw new Error("生成在线演说发布内容失败。");
      return { ...projection, stage };
    });

  // The projection becomes the version that later revisions are compared with, so it must be the
  // one the cast starts from.
  function begin(address: CastAddress, projection: Version): RunningCast {
    const cast = new RunningCast(current, address, projection);
    casts.set(address.publicationId, cast);
    // The map may have changed while this was published.
    cast.catchUp();
    return cast;
  }

  async function publish(account: CloudAccount) {
    const projection = await projectInTurn();
    const { publication, stage } = projection;
    const { documentId, sheetId } = stage;
    const publicationId = publication.id;
    // The id is the key of the map and the handle for revoking, so a missing one stops here,
    // before anything is sent.
    if (typeof publicationId !== "string" || !publicationId)
      throw new Error("演说发布标识生成失败。");

    const ownToken = await getOrCreateStageAuthorTokenAsync(documentId);
    // A token in the reply wins over the device's own, which is used only when the reply has none.
    // Later revisions and the revocation need the one chosen here.
    const { authorToken = ownToken } = await publishStagePublication(
      account,
      documentId,
      publication,
      ownToken,
    );
    const address = { account, documentId, sheetId, publicationId, authorToken };
    try {
      // The cast is registered before its pictures go up, so changes to the map during a long
      // upload already reach it.
      await begin(address, projection).sendPictures(account);
    } catch (error) {
      // The caller never learns the id, so nobody could end this publication later.
      forget(publicationId);
      // A failing revocation is swallowed, so that the caller gets the error that stopped the
      // start.
      await revokeStagePublication(account, publicationId, authorToken).catch(() => undefined);
      throw error;
    }
    return { publicationId, authorToken };
  }

  /** Takes over a cast that an earlier run of the application has started. */
  async function adopt(account: CloudAccount, publicationId: string): Promise<RunningCast> {
    const projection = await projectInTurn(publicationId);
    const { documentId, sheetId } = projection.stage;
    const authorToken = await getOrCreateStageAuthorTokenAsync(documentId);
    return begin({ account, documentId, sheetId, publicationId, authorToken }, projection);
  }

  async function republish(account: CloudAccount, publicationId: string) {
    const cast = casts.get(publicationId) ?? (await adopt(account, publicationId));
    // The projection is passed as a function and made in the cast's own turn, after earlier
    // publications are done. Made beforehand, it could be older than what they sent.
    await cast.republish(account, () => projectInTurn(publicationId));
    return { publicationId, authorToken: cast.address.authorToken };
  }

  async function startCasting(account: CloudAccount, earlierId?: string): Outcome<LiveCasting> {
    const cast = await (earlierId ? republish(account, earlierId) : publish(account));
    const { token: accountToken, apiBase } = account;
    const audienceUrl = buildStageAudienceUrl(cast.publicationId, apiBase);
    // On a slow line, the presenter has gone on with the talk since it was published.
    const stage = current.payload;
    return { ok: true, ...cast, accountToken, apiBase, audienceUrl, stage };
  }

  const signedIn = <Fields>(refusal: string, task: (account: CloudAccount) => Outcome<Fields>) =>
    withAccount(core, task, { refusal });

  return {
    projectStagePublication: (publicationId) =>
      current.queued(async () => {
        // Already inside a queued task, so it calls project directly: projectInTurn would queue a
        // second task behind the one waiting for it. The draft in published stays out of the
        // reply.
        const { published: _, ...projection } = await project(current, publicationId);
        return { ok: true, ...projection };
      }),

    async uploadStagePublicationAssets(publicationId, assetIds, authorToken) {
      const result = await signedIn("请先登录云端账号后再上传演说图片素材。", async (account) => {
        let uploadedCount = 0;
        // Pictures go up one after another, and only those reported as uploaded count: three ids
        // with one refusal give 2.
        for (const id of assetIds)
          if (await uploadPicture(account, { publicationId, authorToken }, id)) uploadedCount += 1;
        return { ok: true, uploadedCount };
      });
      // The zero comes first, so a count in the result replaces it and a refusal still carries a
      // number.
      return { uploadedCount: 0, ...result };
    },

    startStageLiveCasting: (publicationId) =>
      signedIn("请先登录云端账号后再开启在线投屏。", (account) =>
        startCasting(account, publicationId),
      ),

    followStageLiveCasting: (publicationId, shown) => casts.get(publicationId)?.follow(shown),

    renewStageLiveCasting: (publicationId) =>
      signedIn("请先登录云端账号后再开启在线投屏。", async ({ token: accountToken }) => {
        const cast = casts.get(publicationId);
        if (!cast) return failure("在线投屏场次已被终止或失效。");
        // Not awaited: the answer returns at once and a failed attempt is handled inside the cast.
        cast.catchUp();
        return { ok: true, authorToken: cast.address.authorToken, accountToken };
      }),

    stopStageLiveCasting: (publicationId, authorToken) =>
      signedIn("当前未登录云端账号。", async (account) => {
        // The token held by the running cast goes before the caller's, which serves when no cast
        // with this id is running here.
        const issuedToken = casts.get(publicationId)?.address.authorToken;
        await revokeStagePublication(account, publicationId, issuedToken ?? authorToken);
        // Comes after the revocation: if that rejects, the cast stays registered, keeps following
        // the map and can be stopped again.
        forget(publicationId);
        return { ok: true, message: "已结束本次在线投屏。" };
      }),
  };
}
