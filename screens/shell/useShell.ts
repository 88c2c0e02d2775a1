/*
 * Creates one Shell for the mounted component and returns two sets of props, one for the hosted
 * screens and one for the editor. The Shell's state is read as an external store, so a change
 * there renders the caller again and flows into both sets. The hosted set carries actions wrapped
 * by navigatingActions, the editor's set the actions as they came in.
 */
import type { AppActions } from "@velmora/model";
import { useKeyboardVisible, usePresentationFrame, useReducedMotionPreference } from "@velmora/ui";
import { useEffect, useLayoutEffect, useMemo, useState, useSyncExternalStore } from "react";
import type { LiveModel } from "../document/state/Editor";
import { InboundQueue } from "./InboundQueue";
import { navigatingActions } from "./navigatingActions";
import { Shell } from "./Shell";

export interface PresentationProps {
  liveModel: LiveModel;
  actions: AppActions;
  qaGestureProbe: boolean;
}

/** What both shells stand on, sorted by the screen that gets it. */
export function useShell(props: PresentationProps, navigateToDocument: () => void) {
  const { liveModel, actions, qaGestureProbe } = props;
  // Later values of liveModel and navigateToDocument do not reach this Shell, because the
  // initializer runs only on mount.
  const [shell] = useState(() => new Shell(liveModel, actions, navigateToDocument));
  // Layout effects run before passive ones, so the Shell holds the new actions before the passive
  // effects of the same commit run.
  useLayoutEffect(() => {
    shell.actions = actions;
  }, [shell, actions]);
  // What listen() returns becomes the effect's cleanup.
  useEffect(() => new InboundQueue(shell).listen(), [shell]);
  useEffect(() => () => shell.routes.dispose(), [shell]);

  const state = useSyncExternalStore(shell.state.subscribe, shell.state.get);
  const shellActions = useMemo(() => navigatingActions(shell, actions), [shell, actions]);
  const { frame } = usePresentationFrame();
  const reducedMotion = useReducedMotionPreference();
  const keyboardVisible = useKeyboardVisible();

  return {
    /** For the library and the sheets above it, whose operations navigate. */
    hosted: { shell, state, liveModel, actions: shellActions, frame, reducedMotion },
    /** For the editor, which gets the root's table. */
    editor: {
      liveModel,
      actions,
      frame,
      reducedMotion,
      keyboardVisible,
      qaGestureProbe,
      outsideNotice: state.editorNotice,
      onConsumeNotice: shell.consumeEditorNotice,
      initialSelectNodeId: state.initialSelectNodeId,
      onConsumeInitialSelect: shell.consumeInitialSelect,
      onRefusal: shell.notify,
    },
  };
}

export type HostedProps = ReturnType<typeof useShell>["hosted"];
