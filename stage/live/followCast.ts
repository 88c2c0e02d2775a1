import { createObservable, messageOf, type PublishedStage } from "@velmora/format";
import {
  fetchStagePublication,
  isCastEnded,
  type StageControl,
  type StageQuestion,
  type StageVote,
} from "@/cloud/service/stage/cast";
import { Timer } from "@/cloud/timer";
import { withItem } from "./interaction";
import { type OrderedSession, StageLiveClient } from "./StageLiveClient";
import { publicationToJorScenes, type ViewerStage } from "./viewerStage";

/** A hall that gets its connection back must not ask for everything at the same moment. */
const RELOAD_SPREAD_MS = 3000;
const RETRY_DELAY_MS = 4000;

export interface FollowedCast {
  stage: ViewerStage | null;
  session: OrderedSession | null;
  /** The last session whose scene we have. The presenter may be on one that is not published yet. */
  known: OrderedSession | null;
  /** Where the main line was left, while a detour is shown. */
  left: OrderedSession | null;
  questions: StageQuestion[];
  votes: StageVote[];
  connected: boolean;
  ended: boolean;
  loading: boolean;
  error: string;
}

/** A scene that is taken out while it is shown gives way to the next one, as on the presenter's screen. */
function stillShown({ stage: before, known }: FollowedCast, stage: ViewerStage) {
  if (!before || !known || stage.allScenesById.has(known.sceneId ?? "")) return known;
  const place = before.mainScenes.findIndex(({ id }) => id === known.sceneId);
  const next = before.mainScenes.slice(place).find(({ id }) => stage.allScenesById.has(id));
  const sceneId = (place >= 0 && next ? next : stage.mainScenes.at(-1))?.id;
  return { ...known, sceneId };
}

/**
 * Someone else's presentation, as the audience and the remote see it. Its service may come from a
 * link, so nothing here knows the account.
 */
export function followCast(apiBase: string, publicationId: string, loadFailure: string) {
  const { get, set, subscribe } = createObservable<FollowedCast>({
    stage: null,
    session: null,
    known: null,
    left: null,
    questions: [],
    votes: [],
    connected: false,
    ended: false,
    loading: true,
    error: "",
  });
  function update(patch: Partial<FollowedCast>): void {
    const next = { ...get(), ...patch };
    const isKnown = next.stage?.allScenesById.has(next.session?.sceneId ?? "");
    set(isKnown ? { ...next, known: next.session } : next);
  }
  const soughtSceneIds = new Set<string>();
  let client: StageLiveClient | undefined;
  const reload = new Timer();
  /** Counts the versions asked for or pushed: an answer that was overtaken is not shown. */
  let newest = 0;

  function show(publication: PublishedStage): void {
    const before = get();
    const stage = publicationToJorScenes(publication, apiBase);
    // Beside a stage, the error is about something else that the user did.
    const error = before.stage ? before.error : "";
    update({ stage, known: stillShown(before, stage), error });
  }

  async function load(): Promise<void> {
    newest += 1;
    const version = newest;
    update({ loading: true });
    try {
      const publication = await fetchStagePublication(apiBase, publicationId);
      if (version === newest) show(publication);
    } catch (failure) {
      const ended = get().ended || isCastEnded(failure);
      if (ended || !get().stage) update({ ended, error: messageOf(failure, loadFailure) });
      if (version === newest) loadSoon(RETRY_DELAY_MS);
    }
    if (version === newest) update({ loading: false });
    seekUnknownScene();
  }

  function loadSoon(delayMs = 0): void {
    if (client && !get().ended)
      reload.arm(delayMs + Math.random() * RELOAD_SPREAD_MS, () => void load());
  }

  /** A scene that we do not have means that we may have missed a republication. */
  function seekUnknownScene(): void {
    const { stage, session, loading, ended } = get();
    const sceneId = session?.sceneId;
    if (!client || loading || ended || !sceneId) return;
    if (stage?.allScenesById.has(sceneId) || soughtSceneIds.has(sceneId)) return;
    soughtSceneIds.add(sceneId);
    loadSoon();
  }

  /** Returns the way to stop. */
  function start(): () => void {
    let mayHaveMissedNews = false;
    client = new StageLiveClient(apiBase, publicationId, {
      onConnectionChange(connected) {
        update({ connected });
        // Nobody repeats the corrections that were pushed while we were away.
        if (connected && mayHaveMissedNews) loadSoon();
        mayHaveMissedNews = true;
      },
      onSession(session) {
        const { stage, session: before, left } = get();
        const wasOnMainLine = stage?.mainScenes.some(({ id }) => id === before?.sceneId);
        update({ session, left: wasOnMainLine ? before : left });
        seekUnknownScene();
      },
      onPublication(publication) {
        newest += 1;
        reload.clear();
        show(publication);
        update({ loading: false });
      },
      onQuestion: (question) => update({ questions: withItem(get().questions, question) }),
      onVote: (vote) => update({ votes: withItem(get().votes, vote) }),
      onRevoked() {
        reload.clear();
        update({ ended: true });
      },
      onControlRejected: ({ message }) =>
        update({ error: message || "遥控口令已失效或未被接受。" }),
    });
    void load();
    client.connect();
    return () => {
      client?.dispose();
      client = undefined;
      reload.clear();
    };
  }

  const sendControl = (control: StageControl) => void client?.sendControl(control);
  return { get, subscribe, update, start, sendControl };
}
