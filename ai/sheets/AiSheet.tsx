import { needsSignIn } from "@velmora/model";
import { Card, Description, SheetButton, SheetShell } from "@velmora/ui";
import type { ComponentProps } from "react";
import type { AiRequest, AiSheetProps } from "./useAiRequest";
import type { SheetWording } from "./wording";

function SignInCard({ sheet, wording }: { sheet: AiSheetProps; wording: SheetWording }) {
  const { frame } = sheet;
  const expired = needsSignIn(sheet.model);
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
        onPress={() => {
          sheet.onClose();
          sheet.onOpenAccount();
        }}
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

/** The frame of both AI sheets. Its content is for those who are signed in. */
export function AiSheet({ sheet, request, wording, children, ...shell }: AiSheetFrameProps) {
  const { visible, frame, reducedMotion, onClose, model } = sheet;
  const { alertText, quote } = request;
  const signedIn = model.cloudAccount !== null && !needsSignIn(model);
  return (
    <SheetShell
      {...shell}
      {...{ visible, frame, reducedMotion, onClose }}
      messages={{ error: alertText, notice: "" }}
      revealEndFor={quote?.quote.id}
    >
      {signedIn ? children : <SignInCard sheet={sheet} wording={wording} />}
    </SheetShell>
  );
}
