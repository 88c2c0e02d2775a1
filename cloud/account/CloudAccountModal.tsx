/*
 * Assembles the account sheet and picks its content by whether the model holds a cloud account.
 * The modal sets up the messages, the operation runner, both sets of forms and the device
 * sessions, and bundles the first two with its props into one sheet object that the views and
 * cards share. Cards act through that object and their form, which is how one card can open or
 * refresh another.
 */
import { needsSignIn } from "@velmora/model";
import { SheetShell, useMessages, useOperationRunner } from "@velmora/ui";
import { useEffect } from "react";
import { AccountCard } from "./AccountCard";
import { AccountClosure } from "./AccountClosure";
import { ExpiredSignInCard, PasswordChangeCard } from "./passwordCards";
import { SessionsCard } from "./SessionsCard";
import { SignedOutView } from "./SignedOutView";
import { SignOut } from "./SignOut";
import type { CloudSheetProps } from "./sheetContext";
import { type DeviceSessions, useDeviceSessions } from "./useDeviceSessions";
import { type AccountCardProps, lastOpenCard, useSignedInForms } from "./useSignedInForms";
import { useSignInForms } from "./useSignInForms";

/**
 * An expired sign-in puts its card first but leaves the other cards in place.
 */
function SignedInView({ devices, ...card }: AccountCardProps & { devices: DeviceSessions }) {
  return (
    <>
      {needsSignIn(card.sheet.model) && <ExpiredSignInCard {...card} />}
      <AccountCard {...card} />
      <SessionsCard sheet={card.sheet} devices={devices} />
      {card.form.values.passwordFormOpen && (
        // A new password signs the other devices out.
        <PasswordChangeCard {...card} onChanged={devices.refresh} />
      )}
      <SignOut {...card} />
      <AccountClosure {...card} />
    </>
  );
}

/** Signing in and up, and everything about the account that is signed in. */
export function CloudAccountModal(props: CloudSheetProps) {
  const { visible, model, frame, reducedMotion, onClose } = props;
  const account = model.cloudAccount;
  const messages = useMessages();
  const sheet = { ...props, messages, runner: useOperationRunner(messages) };
  // These hooks run whether or not somebody is signed in, as React needs the same hooks in the
  // same order on each render. The view shown below gets their results as props.
  const signInForms = useSignInForms(sheet);
  const signedInForms = useSignedInForms(sheet);
  const devices = useDeviceSessions(sheet);

  // Taken out so that the effect depends on this function alone, not on the messages object.
  const { clear } = messages;
  // On opening too: an answer may have come after the sheet was closed.
  useEffect(clear, [visible, clear]);

  return (
    <SheetShell
      visible={visible}
      frame={frame}
      reducedMotion={reducedMotion}
      onClose={onClose}
      testID="jor-cloud-account-modal"
      title={account ? "云端账户与同步" : "登录云端工作台"}
      subtitle={account ? account.email : "本机优先保存，登录联网后自动同步"}
      messages={messages}
      revealEndFor={lastOpenCard(signedInForms.values)}
      // Whoever hears further down that the sign-in has expired can renew it there.
      revealTop={needsSignIn(model)}
    >
      {account ? (
        <SignedInView sheet={sheet} account={account} form={signedInForms} devices={devices} />
      ) : (
        <SignedOutView sheet={sheet} forms={signInForms} />
      )}
    </SheetShell>
  );
}
