import { createObservable, messageOf, type PublishedStage } from "@velmora/format";
import {
  fetchStagePublication,
  isCastEnded,
  type StageControl,
  type StageQuestion,
  type StageVote,
} from "@/cloud/service/stage/cast";
import { withItem } from "./interaction";
import { type OrderedSession, StageLiveClient } from "./StageLiveClient";
import { publicationToJorScenes, type ViewerStage } from "./viewerStage";

export interface FollowedCast {
  stage: ViewerStage | null;
  session: OrderedSession | null;
  /** Where the main line was left, while a detour is shown. */
  left: OrderedSession | null;
  questions: StageQuestion[];
  votes: StageVote[];
  connected: boolean;
  ended: boolean;
  loading: boolean;
  error: string;
}

/**
 * Someone else's presentation, as the audience and the remote see it. Its service may come from a
 * link, so nothing here knows the account.
 */
export function followCast(apiBase: string, publicationId: string, loadFailure: string) {
  const { get, set, subscribe } = createObservable<FollowedCast>({
    stage: null,
    session: null,
    left: null,
    questions: [],
    votes: [],
    connected: false,
    ended: false,
    loading: true,
    error: "",
  });
  const update = (patch: Partial<FollowedCast>) => set({ ...get(), ...patch });
  const soughtSceneIds = new Set<string>();
  let client: StageLiveClient | undefined;

  const show = (publication: PublishedStage) =>
    update({ stage: publicationToJorScenes(publication, apiBase), error: "" });

  async function load(): Promise<void> {
    const before = get().stage;
    update({ loading: true });
    try {
      const publication = await fetchStagePublication(apiBase, publicationId);
      // What was pushed in the meantime may be newer than this answer.
      if (get().stage === before) show(publication);
    } catch (failure) {
      update({
        error: messageOf(failure, loadFailure),
        ended: get().ended || isCastEnded(failure),
      });
    }
    update({ loading: false });
    seekUnknownScene();
  }

  /** A scene that we do not have means that we may have missed a republication. */
  function seekUnknownScene(): void {
    const { stage, session, loading, ended } = get();
    const sceneId = session?.sceneId;
    if (!client || loading || ended || !sceneId) return;
    if (stage?.allScenesById.has(sceneId) || soughtSceneIds.has(sceneId)) return;
    soughtSceneIds.add(sceneId);
    void load();
  }

  /** Returns the way to stop. */
  function start(): () => void {
    client = new StageLiveClient(apiBase, publicationId, {
      onConnectionChange: (connected) => update({ connected }),
      onSession(session) {
        const { stage, session: before, left } = get();
        const wasOnMainLine = stage?.mainScenes.some(({ id }) => id === before?.sceneId);
        update({ session, left: wasOnMainLine ? before : left });
        seekUnknownScene();
      },
      onPublication: show,
      onQuestion: (question) => update({ questions: withItem(get().questions, question) }),
      onVote: (vote) => update({ votes: withItem(get().votes, vote) }),
      onRevoked: () => update({ ended: true }),
      onControlRejected: ({ message }) =>
        update({ error: message || "遥控口令已失效或未被接受。" }),
    });
    void load();
    client.connect();
    return () => {
      client?.dispose();
      client = undefined;
    };
  }

  const sendControl = (control: StageControl) => void client?.sendControl(control);
  return { get, subscribe, update, start, sendControl };
}
