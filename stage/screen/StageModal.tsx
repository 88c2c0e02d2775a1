/*
 * Opens a stage full screen and ties one long-lived session to the React tree. StageModal
 * remembers the stage to show, ShownStage creates the session and subscribes to its store and
 * cast, and the resulting state goes to the screen and the sheets as one bundle of props. Props
 * flow into the session through layout effects, and changes come back through the two
 * subscriptions.
 */
import { resolveScenePalette, type StagePayload } from "@velmora/format";
import { getOrCreateStageTextsCell } from "@velmora/storage";
import { AnimatedFullscreenStage } from "@velmora/ui";
import {
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import { Keyboard } from "react-native";
import { StageScreen } from "./StageScreen";
import { StageSheets } from "./StageSheets";
import type { ScreenPart, StageModalProps } from "./screenProps";
import { createStageSession, type StageSession } from "./stageSession";
import { focusOf } from "./stageState";

/** The full-screen presentation of one sheet: playing it, and editing it in the studio. */
export function StageModal(props: StageModalProps) {
  const { visible, stage } = props;
  // The last stage stays on screen while the screen fades away.
  const [remembered, setRemembered] = useState(stage);
  // Setting state while rendering is fine here because the condition is false on the next pass. A
  // stage that arrives while hidden is not taken over until the modal is visible.
  if (visible && stage !== remembered) setRemembered(stage);
  return remembered && <ShownStage owner={props} stage={remembered} />;
}

function useStageSession(owner: StageModalProps, stage: StagePayload) {
  const latest = useRef(owner);
  // Runs after every render and is declared ahead of the effects below, so that receive and hide
  // already find the latest owner.
  useLayoutEffect(() => {
    latest.current = owner;
  });
  // The initialiser runs once per mount. Later stages reach the session through receive, and the
  // callback reads the ref at call time, so the session does not keep the props of the first
  // render.
  const [session] = useState(() =>
    createStageSession(stage, () => ({
      dismissKeyboard: () => Keyboard.dismiss(),
      ...latest.current,
    })),
  );
  useLayoutEffect(
    () => (owner.visible ? session.receive(stage) : session.hide()),
    [session, stage, owner.visible],
  );
  // Returns hide as the cleanup, so unmounting while still visible hides the session too.
  useLayoutEffect(() => session.hide, [session]);
  // What hold returns serves as the cleanup, run when the document id changes or the component
  // unmounts.
  useLayoutEffect(() => getOrCreateStageTextsCell(stage.documentId).hold(), [stage.documentId]);
  useImperativeHandle(
    owner.ref,
    () => ({ dismiss: session.dismiss, hasOpenSheet: () => session.store.get().sheet !== null }),
    [session],
  );
  return session;
}

function useRenewedSignIn({ signedIn }: StageModalProps, session: StageSession): void {
  // Also runs on mount, where it does nothing unless the user is signed in and a cast link exists.
  useEffect(() => {
    if (signedIn && session.cast.link()) void session.live.onSignedInAgain();
  }, [signedIn, session]);
}

function ShownStage({ owner, stage }: { owner: StageModalProps; stage: StagePayload }) {
  const session = useStageSession(owner, stage);
  useRenewedSignIn(owner, session);
  const state = useSyncExternalStore(session.store.subscribe, session.store.get);
  const cast = useSyncExternalStore(session.cast.subscribe, session.cast.get);
  const focus = focusOf(state);
  // The palette depends on the stage and the focused scene, so moving to another scene can
  // recolour the whole screen.
  const theme = useMemo(
    () => resolveScenePalette(state.stage, focus.scene),
    [state.stage, focus.scene],
  );
  const part: ScreenPart = { ...focus, owner, session, state, cast, theme };

  return (
    <>
      <AnimatedFullscreenStage
        visible={owner.visible}
        onRequestClose={session.close}
        backgroundColor={theme.background}
        reducedMotion={owner.reducedMotion}
        label="演说"
        testID="jor-stage-modal"
      >
        <StageScreen {...part} />
      </AnimatedFullscreenStage>
      <StageSheets {...part} />
    </>
  );
}
