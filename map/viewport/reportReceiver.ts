import { sameViewport, type ViewportPose } from "@velmora/geometry";
import type { CameraRuntime } from "./camera";
import type { ViewportCallbacks } from "./types";

/** The script thread's end of the camera's reports. It drops a pose that repeats the last one. */
export function createReportReceiver(tolerance: number) {
  let callbacks: ViewportCallbacks | null = null;
  let lastPose: ViewportPose | undefined;
  let settlements = 0;

  const deliver: CameraRuntime["report"] = (name, report) => callbacks?.[name]?.(report);

  return {
    deliver,
    settlements: () => settlements,
    /** Reports go to the owner's latest callbacks, and nowhere once it has gone. */
    connect(owner: ViewportCallbacks | null) {
      callbacks = owner && {
        ...owner,
        onViewportChange(pose) {
          if (lastPose && sameViewport(lastPose, pose, tolerance)) return;
          lastPose = pose;
          settlements++;
          owner.onViewportChange?.(pose);
        },
      };
    },
  };
}
