/*
 * Shows the photo session from model.aiState as a full-screen stage and picks its body by the
 * session's stage: the review once a draft is there, otherwise the staging body. Both bodies
 * receive the same bundle of props, so operations started from either report to one error. When an
 * error shows and signing in could help, a button beside it opens the cloud account sheet. The
 * session itself is changed through actions, while the screen keeps just its own error, the attach
 * switch and whether that sheet is open.
 */
import {
  type AppActions,
  type AppModel,
  needsSignIn,
  type Outcome,
  type PhotoMindmapSession,
} from "@velmora/model";
import {
  AnimatedFullscreenStage,
  type PresentationFrame,
  SheetButton,
  useKeyboardInset,
  useLatched,
  useOperationRunner,
} from "@velmora/ui";
import { useEffect, useState } from "react";
import { View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { CloudAccountModal } from "@/cloud/account/CloudAccountModal";
import { dropInputs, storeInputs } from "../operations/photo/interruption";
import { FlowHeader } from "./FlowHeader";
import { ReviewBody } from "./review/ReviewBody";
import { StagingBody } from "./staging/StagingBody";

interface PhotoMindmapModalProps {
  model: AppModel;
  actions: AppActions;
  frame: PresentationFrame;
  reducedMotion: boolean;
}

/**
 * A needed sign-in is tested first, so it asks for a renewed login even while model.cloudAccount
 * is set. With an account and no such need the result is undefined, and no button is built.
 */
function signInLabelOf(model: AppModel): string | undefined {
  if (needsSignIn(model)) return "重新登录云账户";
  return model.cloudAccount ? undefined : "前往登录云账户";
}

interface FlowScreenProps extends PhotoMindmapModalProps {
  flow: PhotoMindmapSession;
  onClose: () => void;
}

function FlowScreen({ model, flow, actions, frame, reducedMotion, onClose }: FlowScreenProps) {
  const { top, left, right } = useSafeAreaInsets();
  const paddingBottom = useKeyboardInset();
  const { error, setError, report } = useOperationRunner();
  // Kept here and not in ReviewBody, which is remounted for each draft: the user's choice thus
  // carries over to the next draft of the same target.
  const [attachPhotos, setAttachPhotos] = useState(true);
  const [accountOpen, setAccountOpen] = useState(false);

  function run(operation: () => Outcome) {
    setError("");
    void report(operation());
  }

  /** The photos stay behind the sheet. */
  function closeAccount() {
    setAccountOpen(false);
    // The screen's own error outranks the flow's in shownError, so it must go for the flow's
    // current message to be seen.
    setError("");
    actions.updatePhotoMindmapOptions({});
  }

  // The system may end our process while the user looks for the password elsewhere.
  useEffect(() => {
    // The cleanup runs when the sheet closes, when the screen unmounts, and also before the effect
    // repeats for a changed flow, so what is stored follows the session as it stands now.
    if (!accountOpen) return;
    void storeInputs(flow);
    return dropInputs;
  }, [accountOpen, flow]);

  // Uses || because the cleared error is an empty string, which ?? would let hide the flow's
  // message.
  const shownError = error || flow.errorMessage;
  const signInLabel = signInLabelOf(model);
  const signInButton =
    shownError && signInLabel ? (
      <SheetButton
        frame={frame}
        label={signInLabel}
        testID="photo-stage-open-login"
        onPress={() => setAccountOpen(true)}
      />
    ) : null;
  const body = { flow, actions, frame, error: shownError, signInButton, setError, run };
  // Both the stage and the data are needed. A session in the review stage that has no review yet
  // falls through to the staging body.
  const review = flow.stage === "review" ? flow.review : null;
  return (
    <View
      style={{ flex: 1, paddingTop: top, paddingLeft: left, paddingRight: right, paddingBottom }}
    >
      <FlowHeader {...body} onClose={onClose} />
      {review ? (
        <ReviewBody
          key={review.draft.draftId}
          {...body}
          review={review}
          mapThemes={model.mapThemes}
          reducedMotion={reducedMotion}
          attachPhotos={attachPhotos}
          onAttachPhotosChange={setAttachPhotos}
        />
      ) : (
        <StagingBody {...body} />
      )}
      <CloudAccountModal
        visible={accountOpen}
        {...{ model, actions, frame, reducedMotion }}
        onClose={closeAccount}
      />
    </View>
  );
}

/** Turns photos into a map or into branches: choosing them, the wait, and checking the result. */
export function PhotoMindmapModal(props: PhotoMindmapModalProps) {
  const { model, actions, frame, reducedMotion } = props;
  const { photoSession } = model.aiState;
  // A session that exists but is not active counts as closed.
  const visible = photoSession?.active === true;
  const flow = useLatched(visible ? photoSession : null);

  // Serves the header's button and the stage's own close request alike. While a task runs it asks
  // for a cancellation and leaves closePhotoMindmapFlow uncalled.
  function close() {
    // Stopping a task keeps the photos.
    if (flow?.stage === "generating") void actions.cancelPhotoMindmapGeneration();
    else actions.closePhotoMindmapFlow();
  }

  // The key names the target, such as "new" or "append:n7". Another target therefore mounts a
  // fresh FlowScreen, with the attach switch on again and the account sheet shut.
  return (
    <AnimatedFullscreenStage
      visible={visible}
      onRequestClose={close}
      backgroundColor={frame.colors.canvas}
      reducedMotion={reducedMotion}
      label="拍照 / 选图转脑图"
      testID="jor-photo-mindmap-modal"
    >
      {flow && (
        <FlowScreen
          key={flow.target.mode === "new" ? "new" : `append:${flow.target.parentNodeId}`}
          {...props}
          flow={flow}
          onClose={close}
        />
      )}
    </AnimatedFullscreenStage>
  );
}
