/*
 * Runs one pick at a time, from the camera or the gallery, and appends what comes back to the
 * staged photos. Both sources go through the same add function, which clears the old error, marks
 * the pick as running and sorts the answer into canceled, failed or picked.
 */
import { useState } from "react";
import { captureLocalPhoto, pickLocalImages } from "@/device/files";
import { keepingInputs, MAX_EDGE, toStagedPhotos } from "../../operations/photo/interruption";
import { MAX_PHOTOS } from "../../sources/input";
import type { FlowProps } from "../flowProps";

/** Adds photos from the camera or the gallery to the staged ones. */
export function usePhotoPicker({ flow, actions, setError }: FlowProps) {
  const { stagedPhotos } = flow;
  const [picking, setPicking] = useState(false);
  const remaining = MAX_PHOTOS - stagedPhotos.length;

  async function add(ask: () => ReturnType<typeof captureLocalPhoto | typeof pickLocalImages>) {
    setError("");
    setPicking(true);
    // The flag is cleared in finally, so a pick that throws does not leave the buttons disabled.
    const answer = await keepingInputs(flow, async () => ask()).finally(() => setPicking(false));
    if (answer.status === "canceled") return;
    if (answer.status !== "picked") return setError(answer.message);
    // The camera answers with a single photo and the gallery with a list, so both are brought to a
    // list here.
    const added = "photo" in answer ? [answer.photo] : answer.photos;
    actions.setPhotoMindmapStagedPhotos([...stagedPhotos, ...toStagedPhotos(added)]);
  }

  return {
    picking,
    canAdd: !picking && remaining > 0,
    capture: () => add(() => captureLocalPhoto(MAX_EDGE)),
    pick: () => add(() => pickLocalImages(remaining, MAX_EDGE)),
  };
}
