// The branch that was copied or cut last. It is kept in the model, and one that was cut on the device too:
// it is in no map until it has been pasted.
import { type Core, failure, type Outcome, withoutReply } from "@velmora/model";
import { CLIPBOARD, getOrCreateCutCell } from "@velmora/storage";

function forgetCutBranch(): void {
  const cell = getOrCreateCutCell(CLIPBOARD);
  cell.write(null);
  void cell.flushQuietly();
}

/** Offers what whoever uses the device now has cut and not pasted, and nothing that others have cut. */
export function offerCutBranch(core: Core): void {
  let offered: ReturnType<typeof getOrCreateCutCell> | undefined;
  core.on("modelChanged", async () => {
    const cell = getOrCreateCutCell(CLIPBOARD);
    if (cell === offered) return;
    offered = cell;
    await cell.start();
    const { copiedSubtree } = core.latestModel;
    if (cell !== offered || (copiedSubtree && !copiedSubtree.cutFrom)) return;
    core.setModel({ copiedSubtree: cell.getSnapshot().value });
  });
}

export async function copySubtree(core: Core, nodeId: string): Outcome {
  const { ok, message, extras } = await core.requestEngine("copySubtree", { nodeId });
  if (!ok || !extras?.subtree) return failure(message || "复制子树失败。");
  core.setModel({ copiedSubtree: extras.subtree });
  forgetCutBranch();
  return { ok: true, nodeId };
}

export async function cutSubtree(core: Core, nodeId: string): Outcome {
  const result = await core.runDocumentOperation(
    "cutSubtree",
    { nodeId },
    {
      // Stored first: what is then in the map as well does no harm.
      async beforeCommit({ extras }) {
        const cell = getOrCreateCutCell(CLIPBOARD);
        if (extras) cell.write(extras.subtree);
        await cell.flushQuietly();
      },
    },
  );
  // A cut whose write failed is on screen and will be saved, so its branch must not be lost.
  const { extras } = (result.ok ? result.reply : core.unsavedReply) ?? {};
  const subtree = extras && "subtree" in extras ? extras.subtree : undefined;
  if (subtree && (result.ok || subtree.rootId === nodeId))
    core.setModel({ copiedSubtree: subtree });
  return result.ok ? withoutReply(result) : result;
}

export async function pasteSubtree(core: Core, parentId: string): Outcome {
  const subtree = core.latestModel.copiedSubtree;
  if (!subtree) return failure("剪贴板中还没有已复制的子树。");
  const result = await core.runAction("pasteSubtree", { parentId, subtree });
  if (result.ok && subtree.cutFrom) forgetCutBranch();
  return result;
}

/** A pasted branch that was taken back is in no map again. */
export async function undo(core: Core): Outcome {
  const result = await core.runAction("undo", {});
  const { copiedSubtree } = core.latestModel;
  const cell = getOrCreateCutCell(CLIPBOARD);
  if (result.ok && copiedSubtree?.cutFrom && !cell.getSnapshot().value) {
    cell.write(copiedSubtree);
    await cell.flushQuietly();
  }
  return result;
}
