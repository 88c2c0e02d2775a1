import {
  type Core,
  failure,
  type Outcome,
  reportingFailure,
  type TopicActions,
  withoutReply,
} from "@velmora/model";
import { pickLocalImageFile } from "@/device/files";
import { MAX_IMAGE_BYTES, storePickedImage } from "@/device/pickedImage";
import { ifGiven } from "./payload";

/** Picks and stores the image before entering the queue, so that neither holds up other edits. */
async function attachNodeImage(core: Core, nodeId: string, alt: string | undefined): Outcome {
  const message = "图片超过 5MB 上传上限，请压缩后再添加。";
  const pick = await pickLocalImageFile({ maxBytes: MAX_IMAGE_BYTES, message });
  if (pick.status === "canceled") return { ok: true, nodeId };
  if (pick.status !== "picked") return failure(pick.message);

  const image = await storePickedImage(pick);
  if (!image) return failure(message);
  return core.runAction("attachNodeImage", {
    nodeId,
    sha256: image.sha256,
    mimeType: image.mimeType,
    sizeBytes: image.byteLength,
    originalName: pick.fileName,
    ...ifGiven({ alt }),
  });
}

async function copySubtree(core: Core, nodeId: string): Outcome {
  const { ok, message, extras } = await core.requestEngine("copySubtree", { nodeId });
  if (!ok || !extras?.subtree) return failure(message || "复制子树失败。");
  core.setModel({ copiedSubtree: extras.subtree });
  return { ok: true, nodeId };
}

async function cutSubtree(core: Core, nodeId: string): Outcome {
  const result = await core.runDocumentOperation("cutSubtree", { nodeId });
  // A cut whose write failed is on screen and will be saved, so its branch must not be lost.
  const { extras } = (result.ok ? result.reply : core.unsavedReply) ?? {};
  const subtree = extras && "subtree" in extras ? extras.subtree : undefined;
  if (subtree && (result.ok || subtree.rootId === nodeId))
    core.setModel({ copiedSubtree: subtree });
  return result.ok ? withoutReply(result) : result;
}

async function pasteSubtree(core: Core, parentId: string): Outcome {
  const subtree = core.latestModel.copiedSubtree;
  if (!subtree) return failure("剪贴板中还没有已复制的子树。");
  return core.runAction("pasteSubtree", { parentId, subtree });
}

export function createTopicOperations(core: Core): TopicActions {
  const { runAction } = core;
  return {
    setNodeTitle: (nodeId, title, base) => runAction("setTitle", { nodeId, title, base }),
    setNodeNote: (nodeId, note, format, base) =>
      runAction("setNote", { nodeId, note, base, ...ifGiven({ format }) }),
    addChild: (parentId) => runAction("addChild", { parentId }),
    addSibling: (nodeId) => runAction("addSibling", { nodeId }),
    deleteNode: (nodeId) => runAction("deleteNode", { nodeId }),
    moveNodeUp: (nodeId) => runAction("moveNodeUp", { nodeId }),
    moveNodeDown: (nodeId) => runAction("moveNodeDown", { nodeId }),
    indentNode: (nodeId) => runAction("indentNode", { nodeId }),
    outdentNode: (nodeId) => runAction("outdentNode", { nodeId }),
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
    attachNodeImage: (nodeId, alt) => reportingFailure(() => attachNodeImage(core, nodeId, alt)),
    detachNodeImage: (nodeId, assetId) => runAction("detachNodeImage", { nodeId, assetId }),
    setNodeImageLayout: (nodeId, layout) => runAction("setNodeImageLayout", { nodeId, layout }),
    setNodeCanvasOffset: (nodeId, offset) => runAction("setNodeCanvasOffset", { nodeId, offset }),
    setNodeLayoutOverride: (nodeId, spec) => runAction("setNodeLayoutOverride", { nodeId, spec }),
  };
}
