import { maxStepForScene, type StageScene } from "@velmora/format";
import { type FollowedCast, followCast } from "../followCast";
import { DEFAULT_ROUTE_ID } from "../viewerStage";

export interface RemoteTarget {
  page: StageScene;
  step: number;
  blackout?: boolean;
}

/** Where the last confirmed session stands among the main scenes, and where each button leads. */
export function remoteViewOf({ stage, session, left, ended }: FollowedCast) {
  const pages = stage?.mainScenes ?? [];
  const positionOf = (place: typeof session) => pages.findIndex(({ id }) => id === place?.sceneId);
  // A detour is no page. Both buttons lead back from it to where the talk was left.
  const returning = positionOf(session) < 0 && positionOf(left) >= 0;
  const place = returning ? left : session;
  const index = Math.max(0, positionOf(place));
  const [before, page, after] = [pages[index - 1], pages[index], pages[index + 1]];
  const step = place?.step ?? 0;
  const highestStep = maxStepForScene(page);
  const blackout = session?.blackout === true;
  const at = (target: StageScene | undefined, targetStep: number): RemoteTarget | undefined =>
    target && !ended ? { page: target, step: targetStep } : undefined;
  // A blackout must not end a detour.
  const here = at(stage?.allScenesById.get(session?.sceneId ?? "") ?? page, session?.step ?? 0);
  const previous = step > 0 ? at(page, step - 1) : at(before, maxStepForScene(before));
  const next = step < highestStep ? at(page, step + 1) : at(after, 0);
  return {
    pages,
    index,
    page,
    step,
    highestStep,
    blackout,
    previous: returning ? at(page, step) : previous,
    next: returning ? at(page, step) : next,
    blackoutToggled: here && { ...here, blackout: !blackout },
  };
}

/** The remote never moves by itself: it asks, and shows what the service confirms. */
export function createRemote(apiBase: string, publicationId: string, remoteToken: string) {
  const cast = followCast(apiBase, publicationId, "无法加载演说遥控内容。");
  let lastSequence = 1;

  function send(target: RemoteTarget | undefined): void {
    const { stage, session, ended } = cast.get();
    if (!target || ended) return;
    const shown = remoteViewOf(cast.get());
    lastSequence = Math.max(session?.sequence ?? 0, lastSequence) + 1;
    cast.update({ error: "" });
    cast.sendControl({
      publicationId,
      presenterId: session?.presenterId || "mobile-remote",
      controlEpoch: session?.controlEpoch ?? 1,
      sequence: lastSequence,
      routeId: stage?.routeId || session?.routeId || DEFAULT_ROUTE_ID,
      sceneId: target.page.id,
      step: target.step,
      transition: shown.page?.transition || "focus",
      intent: "remote",
      remoteToken,
      blackout: target.blackout ?? shown.blackout,
    });
  }

  return { cast, send };
}
