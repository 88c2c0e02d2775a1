// What happens to the open map outside its editor: in the engine, in the cloud, and with its sync.
import type { Reaction } from "../state/Editor";
import { isLeftUnopened } from "../state/status";

export const CUT_OFF_NOTICE = "这份脑图已在别处删除，或不再与你共享。你的改动只留在本机。";

/**
 * What is typed over a map that is not open goes nowhere. Somebody may have restored a map that they
 * had deleted, or a new engine refused to open this one, and then the editor goes.
 */
export const reopenMap: Reaction = {
  on: (now) => [isLeftUnopened(now)],
  async run(editor) {
    if (!isLeftUnopened(editor.now)) return;
    const result = await editor.actions.openDocument(editor.now.document.id);
    if (!result.ok) editor.set({ refusal: result.message });
  },
};

/** The open map has lost its cloud copy, and lives on because of what its writer has just ended. */
export function tellOfLostCloudCopy(): Reaction {
  let wasHeld = false;
  return {
    on: (now) => [now.model.cloudHeldIds],
    run(editor) {
      const { takenAway, document, model, notice } = editor.now;
      const isHeld = model.cloudHeldIds?.includes(document.id) === true;
      const isCutOff = wasHeld && !isHeld && !takenAway && model.cloudAccount !== null;
      wasHeld = isHeld;
      if (isCutOff) editor.set({ notice: CUT_OFF_NOTICE });
      // The map may come back to the cloud: its owner restores it, or this user syncs it again.
      else if (isHeld && notice === CUT_OFF_NOTICE) editor.set({ notice: "" });
    },
  };
}

/** The notice of a sync that failed goes when the library's own does. */
export function forgetPastSyncFailure(): Reaction {
  let failure = "";
  return {
    on: ({ model }) => [model.cloudSyncState, model.cloudSyncMessage],
    run(editor) {
      const { model, notice } = editor.now;
      const { cloudSyncState: state, cloudSyncMessage = "" } = model;
      if (state === "error") failure = cloudSyncMessage;
      // The library names the map before the reason.
      else if (state !== "syncing" && notice && failure.endsWith(notice))
        editor.set({ notice: "" });
    },
  };
}
