import type { AppActions, AppModel } from "@velmora/model";
import type { Messages, OperationRunner, PresentationFrame } from "@velmora/ui";

export interface CloudSheetProps {
  visible: boolean;
  model: AppModel;
  actions: AppActions;
  frame: PresentationFrame;
  reducedMotion?: boolean;
  onClose: () => void;
}

/** What the forms and cards of the account sheet have in common. */
export interface AccountSheet extends CloudSheetProps {
  messages: Messages;
  runner: OperationRunner;
}

/** Changes when another account signs in, so that nothing of the former one stays on screen. */
export function accountKey({ cloudAccount }: AppModel): string {
  return cloudAccount ? `${cloudAccount.accountId} ${cloudAccount.apiBase}` : "";
}
