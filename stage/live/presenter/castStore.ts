import { createObservable } from "@velmora/format";
import type { LiveCasting } from "@velmora/model";
import type { StageQuestion, StageVote } from "@/cloud/service/stage/cast";
import type { Move } from "../../player/position";
import { focusOf, inMode, type StageState, stageKeyOf } from "../../screen/stageState";
import type { StageStore } from "../../screen/stageStore";
import { withItem } from "../interaction";
import type { OrderedSession } from "../StageLiveClient";
import { DEFAULT_ROUTE_ID } from "../viewerStage";
import { type Intention, type Picture, PresenterLink } from "./PresenterLink";

export interface CastState {
  /** Set while casting. */
  livePubId: string | null;
  audienceUrl: string | null;
  /** Set while the remote is armed. It holds the remote's token. */
  remoteUrl: string | null;
  liveConnected: boolean;
  liveBlackout: boolean;
  questions: StageQuestion[];
  votes: StageVote[];
}

const NOT_CASTING: CastState = {
  livePubId: null,
  audienceUrl: null,
  remoteUrl: null,
  liveConnected: false,
  liveBlackout: false,
  questions: [],
  votes: [],
};

const showsSameScene = (a: StageState, b: StageState) =>
  a.script === b.script && focusOf(a).scene === focusOf(b).scene;

/** The presenter's live state. While casting, the audience follows the screen, and the screen the remote. */
export function createCastStore(screen: StageStore, move: (next: Move) => void) {
  const { get, set, subscribe } = createObservable(NOT_CASTING);
  const update = (patch: Partial<CastState>) => set({ ...get(), ...patch });
  let link: PresenterLink | undefined;
  let applyingRemote = false;
  let opening = 0;
  /** The main line as the audience and the remote know it, by scene id. */
  let publishedLine: string[] = [];
  /** What the notice says while a control could not be sent. */
  let trouble = "";

  function picture(): Picture | undefined {
    // A scene that is in the studio for repair is not in the publication.
    const state = inMode(screen.get(), "play");
    const { scene } = focusOf(state);
    return (
      scene && {
        routeId: state.script.route?.id ?? DEFAULT_ROUTE_ID,
        sceneId: scene.id,
        step: state.position.step,
        transition: scene.transition ?? "focus",
        blackout: get().liveBlackout,
      }
    );
  }

  /** False when there is no cast, or no scene to name. */
  function send(intention: Intention = { intent: "show" }): boolean {
    const shown = picture();
    if (intention.intent === "republish") notePublishedLine();
    if (shown) link?.send(shown, intention);
    return Boolean(shown && link);
  }

  function notePublishedLine(): void {
    publishedLine = inMode(screen.get(), "play").script.mainScenes.map(({ id }) => id);
  }

  /** The next scene in the direction in which the remote has met a deleted one. */
  function sceneBeyond(deletedId: string): string | undefined {
    const place = publishedLine.indexOf(deletedId);
    const leadsBack = place < publishedLine.indexOf(picture()?.sceneId ?? "");
    const rest = leadsBack ? publishedLine.slice(0, place).reverse() : publishedLine.slice(place);
    const { scenesById } = screen.get().script;
    return rest.find((id) => scenesById.has(id));
  }

  /** The audience may lack the scene. In the studio, the presenter is still at work on it. */
  function publishShown(): void {
    const shown = screen.get().position.mode === "play" ? picture() : undefined;
    if (link) screen.host().actions.followStageLiveCasting(link.publicationId, shown);
  }

  function follow({ sceneId = "", step = 0, blackout = get().liveBlackout }: OrderedSession): void {
    update({ liveBlackout: blackout });
    const shown = picture();
    if (shown?.sceneId === sceneId && shown?.step === step) return;
    const { mainScenes, scenesById } = screen.get().script;
    const isDeleted = publishedLine.includes(sceneId) && !scenesById.has(sceneId);
    const targetId = isDeleted ? sceneBeyond(sceneId) : sceneId;
    const index = mainScenes.findIndex(({ id }) => id === targetId);
    // Answering this move with a control would send it back and forth.
    applyingRemote = true;
    if (index >= 0) move({ type: "goTo", index, step: isDeleted ? 0 : Math.max(0, step) });
    applyingRemote = false;
    // The audience must not stay behind, on a scene that the presenter cannot show.
    if (isDeleted) send();
  }

  function end(): void {
    link?.dispose();
    link = undefined;
    set(NOT_CASTING);
  }

  function begin({ apiBase, publicationId, audienceUrl, authorToken, accountToken }: LiveCasting) {
    end();
    update({ livePubId: publicationId, audienceUrl });
    link = new PresenterLink(
      apiBase,
      publicationId,
      { authorToken, accountToken },
      {
        onConnectionChange(liveConnected) {
          update({ liveConnected });
          if (liveConnected && screen.get().notice === trouble) screen.update({ notice: "" });
        },
        onQuestion: (question) => update({ questions: withItem(get().questions, question) }),
        onVote: (vote) => update({ votes: withItem(get().votes, vote) }),
        onSession: follow,
        onUnconfirmed: send,
        onRevoked() {
          end();
          // The news of our own stop may come before its answer.
          if (screen.get().running.includes("live-stop")) return;
          screen.update({ notice: "在线投屏场次已被终止或失效。" });
        },
        onControlRejected({ message }) {
          trouble = message || "在线投屏同步被拒绝，可点「主讲接管」。";
          screen.update({ notice: trouble });
        },
      },
    );
    notePublishedLine();
    send();
    publishShown();
  }

  let seen = screen.get();
  screen.subscribe(() => {
    const [before, now] = [seen, screen.get()];
    seen = now;
    if (now.isOpen !== before.isOpen || stageKeyOf(now.stage) !== stageKeyOf(before.stage)) {
      opening += 1;
      end();
      return;
    }
    const isSameScene = showsSameScene(before, now);
    if (link && !applyingRemote && !(isSameScene && now.position.step === before.position.step))
      send();
    if (!isSameScene) publishShown();
  });

  return {
    get,
    subscribe,
    update,
    begin,
    end,
    send,
    picture,
    link: () => link,
    /** Changes whenever the screen is closed or opened. */
    opening: () => opening,
  };
}

export type CastStore = ReturnType<typeof createCastStore>;
