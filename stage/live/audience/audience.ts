/*
 * Joins a followed cast with what one viewer can do and see. The cast observable is the shared
 * state: questions and votes patch the service's answers into it, beside what the socket brings.
 * The caller runs cast.start() to get it filled. The view is then computed afresh from that state
 * and the viewer's own browsing place, and holds nothing itself.
 */
import { maxStepForScene, messageOf } from "@velmora/format";
import { getOrCreateStageVoterIdAsync } from "@velmora/storage";
import { castStageVote, submitStageQuestion } from "@/cloud/service/stage/cast";
import { type FollowedCast, followCast } from "../followCast";
import { withItem, withNewItem } from "../interaction";

export function createAudience(apiBase: string, publicationId: string) {
  const cast = followCast(apiBase, publicationId, "无法获取在线演说内容。");

  // Resolves to false on failure instead of rejecting, so a caller has to look at the result. The
  // old error goes first, so a retry does not run under the last message.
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
  /** The scene at that index, which a new version of the talk may have moved. */
  browsedId?: string;
}

/** What one member of the audience sees. */
export function audienceViewOf(
  { stage, session, known }: FollowedCast,
  { mode, browseIndex, browsedId }: Browsing,
) {
  const browseList = stage ? [...new Set([...stage.mainScenes, ...stage.exploreScenes])] : [];
  // The id wins over the index. Without a match the index wraps: 7 among 5 scenes gives 2, and an
  // empty list gives 0 because the divisor is at least 1.
  const moved = browseList.findIndex(({ id }) => id === browsedId);
  const position = moved >= 0 ? moved : browseIndex % Math.max(1, browseList.length);
  const exploring = mode === "explore";
  const presented = stage?.allScenesById.get(known?.sceneId ?? "");
  const scene = exploring ? browseList[position] : (presented ?? stage?.mainScenes[0]);
  const { step } = (presented ? known : session) ?? {};

  /** The place so many scenes further on. It begins anew behind the last. */
  function browse(by: number): Pick<Browsing, "browseIndex" | "browsedId"> {
    // Adding the length keeps a step back from going negative: from 0 by -1 among 4 scenes gives
    // 3. This holds for steps back of at most one whole round.
    const index = (position + by + browseList.length) % Math.max(1, browseList.length);
    return { browseIndex: index, browsedId: browseList[index]?.id };
  }

  return {
    scene,
    step: (exploring ? undefined : step) ?? maxStepForScene(scene),
    blackout: !exploring && session?.blackout === true,
    exploring,
    position,
    browseCount: browseList.length,
    browse,
  };
}
