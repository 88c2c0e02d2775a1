/*
 * Maps topic edits to engine actions, mostly as one `runAction` with the topic's id. Copy, cut and
 * paste are delegated to the clipboard code, which works on the same core. Attaching an image
 * takes more steps, since the file is picked and stored on the device before the engine is told of
 * it.
 */
import {
  type Core,
  failure,
  type Outcome,
  reportingFailure,
  type TopicActions,
} from "@velmora/model";
import { pickLocalImageFile } from "@/device/files";
import { MAX_IMAGE_BYTES, storePickedImage } from "@/device/pickedImage";
import { copySubtree, cutSubtree, offerCutBranch, pasteSubtree } from "./clipboard";
import { ifGiven } from "./payload";

/** Picks and stores the image before entering the queue, so that neither holds up other edits. */
async function attachNodeImage(core: Core, nodeId: string, alt: string | undefined): Outcome {
  // Shared by two checks: the picker gets it along with the size limit, and it is returned again
  // when storing yields no image.
  const message = "图片超过 5MB 上传上限，请压缩后再添加。";
  const pick = await pickLocalImageFile({ maxBytes: MAX_IMAGE_BYTES, message });
  // Canceling is no error: it succeeds with the topic's id, and nothing is sent to the engine.
  if (pick.status === "canceled") return { ok: true, nodeId };
  if (pick.status !== "picked") return failure(pick.message);

  const image = await storePickedImage(pick);
  if (!image) return failure(message);
  // The engine receives the hash and the details of the image, not its bytes.
  return core.runAction("attachNodeImage", {
    nodeId,
    sha256: image.sha256,
    mimeType: image.mimeType,
    sizeBytes: image.byteLength,
    originalName: pick.fileName,
    ...ifGiven({ alt }),
  });
}

export function createTopicOperations(core: Core): TopicActions {
  const { runAction } = core;
  // Runs once, while the set is being made and before its actions can be called.
  offerCutBranch(core);
  return {
    setNodeTitle: (nodeId, title, base) => runAction("setTitle", { nodeId, title, base }),
    // The note stays outside `ifGiven`, which would drop an empty string, so clearing a note still
    // reaches the engine.
    setNodeNote: (nodeId, note, format, base) =>
      runAction("setNote", { nodeId, note, base, ...ifGiven({ format }) }),
    addChild: (parentId) => runAction("addChild", { parentId }),
    addSibling: (nodeId) => runAction("addSibling", { nodeId }),
    deleteNode: (nodeId) => runAction("deleteNode", { nodeId }),
    moveNodeUp: (nodeId) => runAction("moveNodeUp", { nodeId }),
    moveNodeDown: (nodeId) => runAction("moveNodeDown", { nodeId }),
    indentNode: (nodeId) => runAction("indentNode", { nodeId }),
    outdentNode: (nodeId) => runAction("outdentNode", { nodeId }),
    // Tests for `undefined` because `ifGiven` would drop index 0, and with it a move to the first
    // place.
    moveNodeToParent: (nodeId, parentId, index) =>
      runAction("moveNode", { nodeId, parentId, ...(index !== undefined && { index }) }),
    copySubtree: (nodeId) => reportingFailure(() => copySubtree(core, nodeId)),
    cutSubtree: (nodeId) => cutSubtree(core, nodeId),
    pasteSubtree: (parentId) => pasteSubtree(core, parentId),
    duplicateSubtree: (nodeId) => runAction("duplicateSubtree", { nodeId }),
    pasteOutlineText: (parentId, outlineText) =>
      runAction("pasteOutlineText", { parentId, outlineText }),
    batchNodes: (input) => runAction("batchNodes", input),
    setNodeLinks: (nodeId, links) => runAction("setLinks", { nodeId, links }),
    setNodeStyle: (nodeId, style) => runAction("setStyle", { nodeId, style }),
    setNodeStagePrivacy: (nodeId, visibility, privateNote, base) =>
      runAction("setNodeStagePrivacy", { nodeId, visibility, privateNote, base }),
    // Picking and storing happen outside `runAction`, so an error thrown there is turned into a
    // failed outcome here.
    attachNodeImage: (nodeId, alt) => reportingFailure(() => attachNodeImage(core, nodeId, alt)),
    detachNodeImage: (nodeId, assetId) => runAction("detachNodeImage", { nodeId, assetId }),
    setNodeImageLayout: (nodeId, layout) => runAction("setNodeImageLayout", { nodeId, layout }),
    setNodeCanvasOffset: (nodeId, offset) => runAction("setNodeCanvasOffset", { nodeId, offset }),
    // The spec is passed on as given, so an empty value is sent too.
    setNodeLayoutOverride: (nodeId, spec) => runAction("setNodeLayoutOverride", { nodeId, spec }),
  };
}
