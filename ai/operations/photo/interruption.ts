// Android may end our process while another application is in front, such as the camera, and with it
// the photos that were taken before.
import { parseJson, readAs } from "@velmora/format";
import {
  type Core,
  type PhotoMindmapSession,
  type StagedPhoto,
  updatePhotoSession,
} from "@velmora/model";
import { keyValueStore } from "@velmora/platform/keyValueStore";
import * as v from "valibot";
import { mayLosePhotos, type PickedPhoto, takeInterruptedPhotos } from "@/device/files";
import { MAX_PHOTOS } from "../../sources/input";
import { newPhotoSession } from "./flow";

export const MAX_EDGE = 1600;
const INPUTS_KEY = "@velmora/photo-inputs/v1";

const InputsSchema = v.object({
  target: v.variant("mode", [
    v.object({ mode: v.literal("new") }),
    v.object({
      mode: v.literal("append"),
      documentId: v.string(),
      sheetId: v.string(),
      parentNodeId: v.string(),
      parentTitle: v.string(),
    }),
  ]),
  stagedPhotos: v.array(
    v.object({
      localId: v.string(),
      name: v.string(),
      mimeType: v.string(),
      base64: v.string(),
      byteLength: v.number(),
      width: v.optional(v.number()),
      height: v.optional(v.number()),
    }),
  ),
  detail: v.picklist(["concise", "standard", "detailed"]),
  instruction: v.string(),
});

/**
 * One time and one salt serve the whole batch, and the index tells its photos apart, so the second
 * photo carries a 1 in the middle. The random salt separates two batches made in the same
 * millisecond.
 */
export function toStagedPhotos(photos: PickedPhoto[]): StagedPhoto[] {
  const salt = Math.random().toString(36).slice(2, 6);
  const time = Date.now().toString(36);
  return photos.map((photo, index) => ({ ...photo, localId: `photo-${time}-${index}-${salt}` }));
}

export async function storeInputs(flow: PhotoMindmapSession): Promise<void> {
  if (!mayLosePhotos()) return;
  const { target, stagedPhotos, detail, instruction } = flow;
  const inputs = JSON.stringify({ target, stagedPhotos, detail, instruction });
  // A failed write is let go, so that the picker still opens without this copy.
  await keyValueStore.setItem(INPUTS_KEY, inputs).catch(() => undefined);
}

export function dropInputs(): void {
  if (mayLosePhotos()) void keyValueStore.removeItem(INPUTS_KEY).catch(() => undefined);
}

/** The device holds the flow's inputs for as long as the picker is open. */
export async function keepingInputs<Result>(
  flow: PhotoMindmapSession,
  pick: () => Promise<Result>,
): Promise<Result> {
  // The write is awaited before the picker opens, because the process may end as soon as another
  // application is in front.
  await storeInputs(flow);
  // Runs whether the pick succeeds or fails. When the process ends first it does not run, and the
  // inputs left behind are what `resumeInterruptedFlow` finds.
  return pick().finally(dropInputs);
}

/** After such an end, the flow goes on, also with the photo that was being taken. */
export async function resumeInterruptedFlow(core: Core): Promise<void> {
  const text = mayLosePhotos() && (await keyValueStore.getItem(INPUTS_KEY));
  if (!text) return;
  // Removed before it is used, so that a later start cannot resume the same flow again, even if a
  // step below fails.
  await keyValueStore.removeItem(INPUTS_KEY);
  const inputs = readAs(InputsSchema, parseJson(text));
  const taken = toStagedPhotos(await takeInterruptedPhotos(MAX_EDGE));
  // The stored photos come first, so a cut at the limit falls on the newly taken ones.
  const stagedPhotos = [...(inputs?.stagedPhotos ?? []), ...taken].slice(0, MAX_PHOTOS);
  if (!inputs || stagedPhotos.length === 0) return;

  const { target } = inputs;
  const isThere =
    target.mode === "new" || core.currentRecords?.some(({ id }) => id === target.documentId);
  const flow = newPhotoSession(isThere ? target : { mode: "new" });
  // The order counts: the stored inputs replace the defaults of the new session, and the checked
  // target and the joined photos then replace the stored ones.
  updatePhotoSession(core, () => ({ ...flow, ...inputs, target: flow.target, stagedPhotos }));
}
