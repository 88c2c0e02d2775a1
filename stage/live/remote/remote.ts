import { maxStepForScene, type StageScene } from "@velmora/format";
import { type FollowedCast, followCast } from "../followCast";
import { DEFAULT_ROUTE_ID } from "../viewerStage";

export interface RemoteTarget {
  page: StageScene;
  step: number;
  blackout?: boolean;
}

/** Where the last confirmed session stands among the main scenes, and where each button leads. */
export function remoteViewOf({ stage, session, ended }: FollowedCast) {
  const pages = stage?.mainScenes ?? [];
  const index = Math.max(
    0,
    pages.findIndex(({ id }) => id === session?.sceneId),
  );
  const [before, page, after] = [pages[index - 1], pages[index], pages[index + 1]];
  const step = session?.step ?? 0;
  const highestStep = maxStepForScene(page);
  const blackout = session?.blackout === true;
  const at = (target: StageScene | undefined, targetStep: number): RemoteTarget | undefined =>
    target && !ended ? { page: target, step: targetStep } : undefined;
  // A detour is no page, but a blackout must not end it.
  const here = at(stage?.allScenesById.get(session?.sceneId ?? "") ?? page, step);
  return {
    pages,
    index,
    page,
    step,
    highestStep,
    blackout,
    previous: step > 0 ? at(page, step - 1) : at(before, maxStepForScene(before)),
    next: step < highestStep ? at(page, step + 1) : at(after, 0),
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
