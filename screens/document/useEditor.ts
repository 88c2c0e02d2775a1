/*
 * Ties one editor to the React life of a screen. The editor, its handlers and its paced snapshots
 * are each created once in a state initialiser, and later settings reach the editor through
 * configure. The component redraws from the snapshots, while hardware keys go straight to the
 * editor.
 */
import type { EngineDocument } from "@velmora/format";
import { isTyping } from "@velmora/platform/focus";
import { claimHardwareKeys, subscribeHardwareKeys } from "@velmora/platform/hardwareKeys";
import {
  getAppPreferencesSnapshot,
  getOrCreateFieldsCell,
  getOrCreateJournalCell,
  getOrCreateViewCell,
} from "@velmora/storage";
import { useOverlayCounter } from "@velmora/ui";
import { useEffect, useLayoutEffect, useState, useSyncExternalStore } from "react";
import { Keyboard } from "react-native";
import { triggerSelectionFeedback } from "@/device/haptics";
import { handleHardwareShortcut } from "./commands/keys";
import { startEditor } from "./commands/reactions";
import { createHandlers } from "./handlers";
import { Editor, type EditorHost, type LiveModel } from "./state/Editor";
import { createPacedSnapshots } from "./state/pacing";
import type { EditorSettings } from "./state/snapshot";
import { mayNeedKeys } from "./state/status";

function deviceHost(
  liveModel: LiveModel,
  documentId: string,
  countOverlays: () => number,
): EditorHost {
  return {
    liveModel,
    view: getOrCreateViewCell(documentId),
    journal: getOrCreateJournalCell(documentId),
    fields: getOrCreateFieldsCell(documentId),
    dismissKeyboard: () => Keyboard.dismiss(),
    giveSelectionFeedback() {
      // Read at each call, so a changed preference counts from the next selection on.
      const { hapticsEnabled, motionMode } = getAppPreferencesSnapshot();
      triggerSelectionFeedback(hapticsEnabled, motionMode);
    },
    isTextInputFocused: isTyping,
    countOverlays,
  };
}

/** The editor of one document, running for as long as its screen is mounted. */
export function useEditor(
  liveModel: LiveModel,
  document: EngineDocument,
  settings: EditorSettings,
) {
  const countOverlays = useOverlayCounter();
  // The initialiser takes the arguments of the first render. Another document or model passed
  // later does not reach this editor; that needs a new mount.
  const [editor] = useState(
    () => new Editor(deviceHost(liveModel, document.id, countOverlays), document, settings),
  );
  const [handlers] = useState(() => createHandlers(editor));
  const { actions, canDockInspector, reducedMotion } = settings;
  // Layout effects run in the order they are declared, so on mount the settings are in place
  // before startEditor runs. The fields are listed one by one, so that a new settings object with
  // equal values does not configure again.
  useLayoutEffect(
    () => editor.configure({ actions, canDockInspector, reducedMotion }),
    [editor, actions, canDockInspector, reducedMotion],
  );
  useLayoutEffect(() => startEditor(editor), [editor]);
  const [snapshots] = useState(() => createPacedSnapshots(editor));
  const now = useSyncExternalStore(snapshots.subscribe, snapshots.get);

  useEffect(() => subscribeHardwareKeys((key) => handleHardwareShortcut(editor, key)), [editor]);
  const keysAreFree = !mayNeedKeys(now);
  // The dependency is the flag and not the snapshot, so the claim is made on mount or when the
  // flag turns true, not with every change of the editor.
  useEffect(() => {
    if (keysAreFree) claimHardwareKeys();
  }, [keysAreFree]);

  return { editor, now, handlers };
}
