/*
 * Carries out the studio's edits and returns them under the names that the panel calls. Most go
 * through `dispatch`, which saves the drafts and then sends a command to the store as a task;
 * selection, pictures, history and writing back to a source node have their own order of steps.
 * State is shared through the store, and since saving a draft can change it, routines that need
 * the saved text read the store again afterwards. Operations that the host may not offer are
 * checked for before use.
 */
import type { StageBlock, StageCommand } from "@velmora/format";
import type { Move } from "../player/position";
import { focusOf } from "../screen/stageState";
import { COMMAND_TASK, required, type StageStore } from "../screen/stageStore";
import { type Drafts, draftText } from "./drafts";

/**
 * Keyed by the busy action. `refused` is the error text when the operation answers without success
 * and without a message; `fallback` is handed to the store's task.
 */
const HISTORY = {
  undo: { operation: "stageUndo", refused: "撤销演说操作失败。", fallback: "撤销演说失败。" },
  redo: { operation: "stageRedo", refused: "重做演说操作失败。", fallback: "重做演说失败。" },
} as const;

/** The studio's edits of the presentation. */
export function createStudioRoutines(
  store: StageStore,
  drafts: Drafts,
  move: (move: Move) => void,
) {
  // A function and not a value, so each call reads the focus from the present state.
  const focus = () => focusOf(store.get());

  // Leaves the drafts alone, for callers that have already saved them. Without applyStageCommand
  // it gives false and starts no task.
  async function send(command: StageCommand): Promise<boolean> {
    return (
      Boolean(store.editing().applyStageCommand) &&
      store.run(COMMAND_TASK, () => store.apply(command))
    );
  }

  /** True when the command took effect. It acts on the text as the user sees it, so that is saved first. */
  async function dispatch(command: StageCommand): Promise<boolean> {
    await drafts.commit();
    return send(command);
  }

  async function selectBlock(blockId: string) {
    // The commit finishes while the earlier block is still the selected one.
    await drafts.commit();
    store.update({ selectedBlockId: blockId });
  }

  function repairBlock({ id, sourceMissing }: StageBlock) {
    // Applies to a block that has lost its source. It is selected before the sheet opens, because
    // placeNode takes the block to rebind from the focus.
    if (!sourceMissing || store.host().readonly) return;
    store.update({ selectedBlockId: id });
    store.showSheet("rebind");
  }

  async function createRoute() {
    const name = store.get().newRouteName.trim();
    // A name of blanks ends here. If the command fails, the name and the open input stay, so the
    // user can try again.
    if (name && (await dispatch({ type: "route.create", name }))) {
      store.update({ newRouteName: "", showNewRouteInput: false });
    }
  }

  async function insertBlankScene() {
    await drafts.commit();
    // Read after the commit, so the route and scenes include the drafts just saved.
    const { route, mainScenes } = store.get().script;
    // A detour keeps the index of the scene that it left.
    const { mainIndex } = focus();
    const anchor = mainScenes[mainIndex];
    // The new scene follows the anchor: after index 2 it is shown at index 3. With no scene at
    // that index, afterSceneId is null and the move goes to 0. Without a route, routeId is left
    // out of the command entirely.
    const place = { ...(route && { routeId: route.id }), afterSceneId: anchor?.id ?? null };
    if (await send({ type: "scene.createBlank", ...place }))
      move({ type: "goTo", index: anchor ? mainIndex + 1 : 0 });
  }

  async function toggleTheme() {
    const { stage, running } = store.get();
    // A press is ignored while any task is running, so quick repeated presses do not queue up
    // several switches.
    if (store.host().readonly || running.length > 0) return;
    // Any theme other than "stage-dark" switches to it, and "stage-dark" switches to "paper".
    const themeId = stage.themeId === "stage-dark" ? "paper" : "stage-dark";
    await dispatch({ type: "theme.set", themeId });
  }

  async function placeNode(nodeId: string) {
    const { scene, block } = focus();
    if (!scene) return;
    const sceneId = scene.id;
    // The open sheet decides what picking a node means. In "rebind", with a block in focus, the
    // node's title becomes that block's source; otherwise the node is placed on the scene's
    // canvas.
    const command: StageCommand =
      store.get().sheet === "rebind" && block
        ? { type: "block.bindSource", sceneId, blockId: block.id, nodeId, field: "title" }
        : { type: "content.place", nodeId, target: { kind: "canvas", sceneId } };
    // The sheet stays open when the command fails, so another node can be picked.
    if (await dispatch(command)) store.showSheet(null);
  }

  async function writeBackToSource() {
    const { scene, block } = focus();
    // Goes on only for a block that is tied to a node whose source still exists, in a document
    // that can be edited.
    if (!scene || !block?.nodeId || block.sourceMissing || store.host().readonly) return;
    const { nodeId } = block;
    const field = block.bindingField === "body" ? "body" : "title";
    await drafts.commitText();
    const text = draftText(store.get(), { sceneId: scene.id, blockId: block.id });
    // Looked up again by id, because `block` was read before the commit and may hold the earlier
    // wording.
    const saved = store
      .get()
      .script.scenesById.get(scene.id)
      ?.blocks.find(({ id }) => id === block.id);
    // The block may stand for a part of the node's text, and only a saved wording is joined to the rest.
    if (saved?.writeBackText !== undefined && saved.text !== text) return;
    await store.run({ ...COMMAND_TASK, busyAction: "source-edit" }, async () => {
      // The node is written before the stage command, so an error in the write stops both the
      // command and the announcement. The node receives writeBackText where the block has one,
      // while the command carries the block's own text.
      const write = store.editing()[field === "body" ? "setNodeNote" : "setNodeTitle"];
      if (write) required(await write(nodeId, saved?.writeBackText ?? text));
      await store.apply({ type: "source.editField", nodeId, field, text });
      store.announce("已将修改写回原脑图节点并同步演说");
    });
  }

  /** Lets the user pick a picture, and puts it on the block that `blockFor` gives. */
  async function placeImage(
    fallback: string,
    blockFor: (sceneId: string) => Promise<string | undefined>,
  ) {
    // Fixed before the picker opens, so the picture goes to this scene even if the user moves on
    // meanwhile.
    const sceneId = focus().scene?.id;
    const { pickAndRegisterStageImage, applyStageCommand } = store.editing();
    if (!sceneId || !pickAndRegisterStageImage || !applyStageCommand) return;
    await drafts.commit();
    await store.run({ busyAction: "image", fallback }, async () => {
      const picked = required(await pickAndRegisterStageImage());
      // Canceling is not an error: the task ends before any asset is registered or block added.
      if (picked.canceled) return;
      const { assetId, name, mimeType } = picked;
      const file = { name, mimeType, cached: true };
      await applyStageCommand({ type: "asset.register", asset: { id: assetId, ...file } });
      // Runs after the picture is registered, so an abandoned pick leaves no empty image block
      // behind. An undefined id ends the task without setting an asset.
      const blockId = await blockFor(sceneId);
      if (!blockId) return;
      await store.apply({ type: "block.setAsset", sceneId, blockId, assetId, ...file });
      store.update({ selectedBlockId: blockId });
    });
  }

  // The id is read from the scenes that the command returns: the last image block without an
  // asset. With a title, a filled image and an empty image, the third is taken. If there is none,
  // the result is undefined.
  async function addEmptyImageBlock(sceneId: string) {
    const { scenes } = await store.apply({
      type: "scene.addIndependent",
      sceneId,
      text: "",
      role: "image",
    });
    const blocks = scenes.find(({ id }) => id === sceneId)?.blocks ?? [];
    return blocks.filter(({ role, assetId }) => role === "image" && !assetId).at(-1)?.id;
  }

  async function stepHistory(busyAction: keyof typeof HISTORY) {
    const { operation, refused, fallback } = HISTORY[busyAction];
    const step = store.editing()[operation];
    if (!step) return;
    // Saved before the step, so undo starts from a state that includes the text just typed.
    await drafts.commit();
    await store.run({ busyAction, fallback }, async () => {
      const result = await step();
      // Throwing keeps a refused step from reaching showStage, so its result does not replace the
      // stage on show.
      if (!result.ok) throw new Error(result.message || refused);
      store.showStage(result.stage);
    });
  }

  return {
    onDispatchCommand: dispatch,
    onSelectBlock: selectBlock,
    onRequestRepairBlock: repairBlock,
    onCreateRoute: createRoute,
    onInsertBlankScene: insertBlankScene,
    onToggleTheme: toggleTheme,
    onSelectNode: placeNode,
    onCommitSourceNodeEdit: writeBackToSource,
    // Inserting and replacing share placeImage and differ in the block alone: here one is added
    // once a picture is chosen, while replacing passes on the id it was given.
    onInsertImageBlock: () => placeImage("插入演说图片失败。", addEmptyImageBlock),
    onReplaceBlockImage: (blockId: string) => placeImage("替换演说图片失败。", async () => blockId),
    onUndo: () => stepHistory("undo"),
    onRedo: () => stepHistory("redo"),
  };
}
