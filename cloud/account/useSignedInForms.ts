import type { AccountClosureStatus, CloudAccountInfo } from "@velmora/model";
import { type Form, useForm } from "@velmora/ui";
import { useEffect } from "react";
import { type AccountSheet, accountKey } from "./sheetContext";

const EMPTY = {
  reauthPassword: "",
  passwordFormOpen: false,
  currentPassword: "",
  newPassword: "",
  signOutOpen: false,
  closureOpen: false,
  closureEmail: "",
  closurePassword: "",
  acknowledged: false,
};

type SignedInFields = typeof EMPTY & { closureStatus?: AccountClosureStatus };

/** What each card of a signed-in account is given. */
export interface AccountCardProps {
  sheet: AccountSheet;
  account: CloudAccountInfo;
  form: Form<SignedInFields>;
}

/** Held by the sheet, because its cards are built anew at every opening. */
export function useSignedInForms({ visible, model }: AccountSheet) {
  const form = useForm<SignedInFields>(EMPTY, accountKey(model));
  const { set } = form;
  useEffect(() => {
    if (!visible) set({ signOutOpen: false, closureOpen: false });
  }, [visible, set]);
  return form;
}

/** These cards open at the sheet's end, where they would stay below the fold. */
export function lastOpenCard(fields: SignedInFields): string | undefined {
  if (fields.closureOpen) return fields.closureStatus ? "closure with status" : "closure";
  if (fields.signOutOpen) return "sign-out";
  return fields.passwordFormOpen ? "password" : undefined;
}
