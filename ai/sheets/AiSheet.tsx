/*
 * Frames an AI sheet and shows its content only to a signed-in user; anyone else gets a card that
 * leads to the account dialog. The sign-in state is worked out from the model on each render, so
 * the content returns by itself once the model has a valid account. Alerts and the pending quote
 * come from the request that the calling sheet holds.
 */
import { needsSignIn } from "@velmora/model";
import { Card, Description, LazyOverlayMount, SheetButton, SheetShell } from "@velmora/ui";
import { type ComponentProps, useState } from "react";
import { CloudAccountModal } from "@/cloud/account/CloudAccountModal";
import type { AiRequest, AiSheetProps } from "./useAiRequest";
import type { SheetWording } from "./wording";

interface SignInCardProps {
  sheet: AiSheetProps;
  wording: SheetWording;
  onSignIn: () => void;
}

function SignInCard({ sheet: { frame, model }, wording, onSignIn }: SignInCardProps) {
  // Tells a sign-in that has lapsed from one that was never made; the title, the text and the
  // button label all follow from it.
  const expired = needsSignIn(model);
  return (
    <Card
      frame={frame}
      icon="ai"
      title={expired ? "登录状态已失效，请重新登录云账户" : wording.signInTitle}
    >
      <Description frame={frame}>{expired ? wording.expiredText : wording.signInText}</Description>
      <SheetButton
        frame={frame}
        variant="primary"
        label={expired ? "重新登录云账户" : "前往登录云账户"}
        testID={`${wording.idPrefix}-open-login`}
        onPress={onSignIn}
      />
    </Card>
  );
}

interface AiSheetFrameProps
  extends Pick<
    ComponentProps<typeof SheetShell>,
    "title" | "subtitle" | "testID" | "wideMaxWidth" | "children"
  > {
  sheet: AiSheetProps;
  request: AiRequest;
  wording: SheetWording;
}

/**
 * The frame of both AI sheets. Whoever is not signed in does that in a sheet above it, so that what was
 * filled in is still there afterwards.
 */
export function AiSheet({ sheet, request, wording, children, ...shell }: AiSheetFrameProps) {
  const { visible, frame, reducedMotion, onClose, model, actions } = sheet;
  const { alertText, quote } = request;
  const [accountOpen, setAccountOpen] = useState(false);
  // An account can be present and still need a new sign-in, so both are checked.
  const signedIn = model.cloudAccount !== null && !needsSignIn(model);

  /** What was said of the sign-in may no longer be so. */
  function closeAccount() {
    setAccountOpen(false);
    request.setAlert("");
    request.session.handlers.acknowledgeTrouble?.();
  }

  // The children are unmounted while the card shows, so input that must outlast a sign-in has to
  // be held by the caller, above this component. The account dialog stands beside the shell, not
  // in it, and also needs `visible`, so hiding the sheet hides the dialog too.
  return (
    <>
      <SheetShell
        {...shell}
        {...{ visible, frame, reducedMotion, onClose }}
        messages={{ error: alertText }}
        revealEndFor={quote?.quote.id}
      >
        {signedIn ? (
          children
        ) : (
          <SignInCard sheet={sheet} wording={wording} onSignIn={() => setAccountOpen(true)} />
        )}
      </SheetShell>
      <LazyOverlayMount visible={accountOpen && visible}>
        {() => (
          <CloudAccountModal
            visible={accountOpen && visible}
            {...{ model, actions, frame, reducedMotion }}
            onClose={closeAccount}
          />
        )}
      </LazyOverlayMount>
    </>
  );
}
