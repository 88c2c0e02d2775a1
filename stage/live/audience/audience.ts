import { maxStepForScene, messageOf } from "@velmora/format";
import { getOrCreateStageVoterIdAsync } from "@velmora/storage";
import { castStageVote, submitStageQuestion } from "@/cloud/service/stage/cast";
import { type FollowedCast, followCast } from "../followCast";
import { withItem, withNewItem } from "../interaction";

export function createAudience(apiBase: string, publicationId: string) {
  const cast = followCast(apiBase, publicationId, "无法获取在线演说内容。");

  async function attempt(fallback: string, task: () => Promise<void>): Promise<boolean> {
    cast.update({ error: "" });
    try {
      await task();
      return true;
    } catch (failure) {
      cast.update({ error: messageOf(failure, fallback) });
      return false;
    }
  }

  return {
    cast,
    ask: (text: string) =>
      attempt("提交提问失败，请重试。", async () => {
        const question = await submitStageQuestion(apiBase, publicationId, text);
        cast.update({ questions: withNewItem(cast.get().questions, question) });
      }),
    vote: (voteId: string, optionIndex: number) =>
      attempt("提交投票失败，请重试。", async () => {
        const voterId = await getOrCreateStageVoterIdAsync();
        const vote = await castStageVote(apiBase, publicationId, voteId, optionIndex, voterId);
        cast.update({ votes: withItem(cast.get().votes, vote) });
      }),
  };
}

export type Audience = ReturnType<typeof createAudience>;

export interface Browsing {
  mode: "follow" | "explore";
  browseIndex: number;
}

/** What one member of the audience sees. */
export function audienceViewOf({ stage, session }: FollowedCast, { mode, browseIndex }: Browsing) {
  const browseList = stage ? [...new Set([...stage.mainScenes, ...stage.exploreScenes])] : [];
  const position = browseIndex % Math.max(1, browseList.length);
  const exploring = mode === "explore";
  const presented = session?.sceneId ? stage?.allScenesById.get(session.sceneId) : undefined;
  const scene = exploring ? browseList[position] : (presented ?? stage?.mainScenes[0]);
  return {
    scene,
    step: (exploring ? undefined : session?.step) ?? maxStepForScene(scene),
    blackout: !exploring && session?.blackout === true,
    exploring,
    position,
    browseCount: browseList.length,
  };
}
