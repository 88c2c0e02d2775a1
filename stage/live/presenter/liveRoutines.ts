import { messageOf, resolveActiveRoute } from "@velmora/format";
import { randomUrlSafeString } from "@velmora/storage";
import {
  closeStageVote,
  createStageVote,
  type StageQuestion,
  takeStageQuestion,
} from "@/cloud/service/stage/cast";
import { buildStageRemoteUrl } from "@/cloud/service/stage/links";
import type { Move } from "../../player/position";
import type { BusyAction } from "../../screen/stageState";
import { required, type StageStore } from "../../screen/stageStore";
import { withItem, withNewItem } from "../interaction";
import type { CastStore } from "./castStore";
import type { PresenterLink } from "./PresenterLink";

const generateStageRemoteToken = () => randomUrlSafeString(32);

interface StageScreen {
  store: StageStore;
  navigate(next: Move): Promise<void>;
  /** Saves what was typed, so that it is published too. */
  commitDrafts(): Promise<unknown>;
}

/** What the live control sheet can do. */
export function createLiveRoutines(
  cast: CastStore,
  { store, navigate, commitDrafts }: StageScreen,
) {
  const tell = (notice: string) => store.update({ notice });
  const run = (busyAction: BusyAction, fallback: string, task: () => Promise<unknown>) =>
    store.run({ busyAction, fallback, reportsTo: "sheetError" }, task);

  async function whileCasting(
    busyAction: BusyAction,
    fallback: string,
    task: (link: PresenterLink) => Promise<unknown>,
  ): Promise<boolean> {
    const link = cast.link();
    return link ? run(busyAction, fallback, () => task(link)) : false;
  }

  function closeSheet() {
    if (store.get().sheet === "live") store.showSheet(null);
  }

  /** The presenter has sent them, and a failure has kept them back. */
  let mustSendCorrections = false;

  async function publish(link?: PresenterLink) {
    const { startStageLiveCasting } = store.host().actions;
    await commitDrafts();
    const casting = required(await startStageLiveCasting(link?.publicationId));
    const { stage, authorToken, accountToken } = casting;
    mustSendCorrections = false;
    // To show the stage already sends a control.
    if (link) link.tokens = { authorToken, accountToken };
    if (stage) store.showStage(stage);
    return casting;
  }

  async function republish(link: PresenterLink) {
    await publish(link);
    cast.send({ intent: "republish" });
  }

  const sendCorrections = () =>
    whileCasting("live-republish", "更新在线演说内容失败。", async (link) => {
      mustSendCorrections = true;
      await republish(link);
      store.announce("已将最新修改同步推送给在线观众。");
    });

  const renewSignIn = () =>
    whileCasting("live-republish", "更新在线演说内容失败。", async (link) => {
      const { renewStageLiveCasting } = store.host().actions;
      const { authorToken, accountToken } = required(
        await renewStageLiveCasting(link.publicationId),
      );
      link.tokens = { authorToken, accountToken };
      cast.send();
    });

  async function enterDetourFor(text: string) {
    const known = new Set(store.get().script.detourScenes.map(({ id }) => id));
    const stage = await store.apply({ type: "scene.detourFromQuestion", text });
    const detour = resolveActiveRoute(stage).detourScenes.find(({ id }) => !known.has(id));
    if (!detour) return;
    closeSheet();
    await navigate({ type: "enterDetour", sceneId: detour.id });
  }

  function setBlackout(blackout: boolean) {
    cast.update({ liveBlackout: blackout });
    cast.send();
  }

  return {
    onStartLive: () =>
      run("live-start", "开启在线投屏失败。", async () => {
        const opening = cast.opening();
        const casting = await publish();
        if (opening === cast.opening()) {
          cast.begin(casting);
          store.announce("已开启在线投屏，可分享观众链接同步观看。");
        } else {
          // The screen was closed meanwhile. Nobody has the link, and nobody could end the cast later.
          const { publicationId, authorToken } = casting;
          await store.host().actions.stopStageLiveCasting(publicationId, authorToken);
        }
      }),

    onRepublishLive: sendCorrections,

    /** The controls of a cast carry the sign-in. What nobody has sent still waits. */
    onSignedInAgain: () => (mustSendCorrections ? sendCorrections() : renewSignIn()),

    onStopLive: () =>
      whileCasting("live-stop", "结束投屏失败。", async ({ publicationId, tokens }) => {
        const { stopStageLiveCasting } = store.host().actions;
        required(await stopStageLiveCasting(publicationId, tokens.authorToken));
        cast.end();
        closeSheet();
        tell("已结束本次在线投屏。");
      }),

    onToggleBlackout: () => setBlackout(!cast.get().liveBlackout),

    onArmRemote() {
      const link = cast.link();
      const remoteToken = generateStageRemoteToken();
      if (!link || !cast.send({ intent: "arm-remote", remoteToken })) return;
      cast.update({
        remoteUrl: buildStageRemoteUrl(link.publicationId, remoteToken, link.apiBase),
      });
      tell("已生成遥控器链接，请勿将链接公开分享。");
    },

    onDisableRemote() {
      if (!cast.send({ intent: "arm-remote", remoteToken: null })) return;
      cast.update({ remoteUrl: null });
      tell("已停用手机遥控器。");
    },

    onHandover() {
      const [link, picture] = [cast.link(), cast.picture()];
      if (!link || !picture) return;
      link.handover(picture);
      cast.send();
      tell("已接管当前主讲控制权。");
    },

    onCreateVote: (prompt: string, options: string[]) =>
      whileCasting("live-vote", "发起投票失败。", async ({ apiBase, publicationId, tokens }) => {
        const vote = await createStageVote(apiBase, publicationId, prompt, options, tokens);
        cast.update({ votes: withNewItem(cast.get().votes, vote) });
      }),

    async onCloseVote(voteId: string) {
      const link = cast.link();
      if (!link) return;
      try {
        const vote = await closeStageVote(link.apiBase, link.publicationId, voteId, link.tokens);
        cast.update({ votes: withItem(cast.get().votes, vote) });
      } catch (failure) {
        store.update({ sheetError: messageOf(failure, "结束投票失败。") });
      }
    },

    async onTakeQuestion({ id, text }: StageQuestion) {
      // A second tap would make a second detour.
      if (store.get().running.includes("live-question")) return;
      await whileCasting("live-question", "采纳观众提问失败。", async (link) => {
        const taken = await takeStageQuestion(link.apiBase, link.publicationId, id, link.tokens);
        cast.update({ questions: withItem(cast.get().questions, taken) });
        if (!store.editing().applyStageCommand || link !== cast.link()) return;
        await enterDetourFor(text);
        await republish(link);
      });
    },
  };
}

export type LiveRoutines = ReturnType<typeof createLiveRoutines>;
