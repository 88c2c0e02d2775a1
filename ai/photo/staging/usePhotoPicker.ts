import { useState } from "react";
import { captureLocalPhoto, pickLocalImages } from "@/device/files";
import { MAX_PHOTOS } from "../../sources/input";
import type { FlowProps } from "../flowProps";

const MAX_EDGE = 1600;

function makePhotoLocalId(index: number): string {
  return `photo-${Date.now().toString(36)}-${index}-${Math.random().toString(36).slice(2, 6)}`;
}

/** Adds photos from the camera or the gallery to the staged ones. */
export function usePhotoPicker({ flow: { stagedPhotos }, actions, setError }: FlowProps) {
  const [picking, setPicking] = useState(false);
  const remaining = MAX_PHOTOS - stagedPhotos.length;

  async function add(ask: () => ReturnType<typeof captureLocalPhoto | typeof pickLocalImages>) {
    setError("");
    setPicking(true);
    const answer = await ask().finally(() => setPicking(false));
    if (answer.status === "canceled") return;
    if (answer.status !== "picked") return setError(answer.message);
    const added = ("photo" in answer ? [answer.photo] : answer.photos).map((photo, index) => ({
      ...photo,
      localId: makePhotoLocalId(stagedPhotos.length + index),
    }));
    actions.setPhotoMindmapStagedPhotos([...stagedPhotos, ...added]);
  }

  return {
    picking,
    canAdd: !picking && remaining > 0,
    capture: () => add(() => captureLocalPhoto(MAX_EDGE)),
    pick: () => add(() => pickLocalImages(remaining, MAX_EDGE)),
  };
}
