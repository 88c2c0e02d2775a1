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

const showsTheSame = (a: StageState, b: StageState) =>
  a.script === b.script &&
  a.position.step === b.position.step &&
  focusOf(a).scene === focusOf(b).scene;

/** The presenter's live state. While casting, the audience follows the screen, and the screen the remote. */
export function createCastStore(screen: StageStore, move: (next: Move) => void) {
  const { get, set, subscribe } = createObservable(NOT_CASTING);
  const update = (patch: Partial<CastState>) => set({ ...get(), ...patch });
  let link: PresenterLink | undefined;
  let applyingRemote = false;
  let opening = 0;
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
    if (shown) link?.send(shown, intention);
    return Boolean(shown && link);
  }

  function follow({ sceneId, step = 0, blackout = get().liveBlackout }: OrderedSession): void {
    update({ liveBlackout: blackout });
    const shown = picture();
    if (shown?.sceneId === sceneId && shown?.step === step) return;
    const index = screen.get().script.mainScenes.findIndex(({ id }) => id === sceneId);
    if (index < 0) return;
    // Answering this move with a control would send it back and forth.
    applyingRemote = true;
    move({ type: "goTo", index, step: Math.max(0, step) });
    applyingRemote = false;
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
    send();
  }

  let seen = screen.get();
  screen.subscribe(() => {
    const [before, now] = [seen, screen.get()];
    seen = now;
    if (now.isOpen !== before.isOpen || stageKeyOf(now.stage) !== stageKeyOf(before.stage)) {
      opening += 1;
      end();
    } else if (link && !applyingRemote && !showsTheSame(before, now)) {
      send();
    }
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
