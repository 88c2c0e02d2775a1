/*
 * Holds the state of the settings sheet in one observable and runs the backup operations against
 * it. Components read the state and write input through set, while exports, restores and other
 * tasks pass through runTask, which sets the busy flag, clears old messages and stores the
 * outcome. An encrypted backup turns into an envelope that waits in the state until decrypt
 * succeeds, the user cancels or the sheet closes.
 */
import { createObservable } from "@velmora/format";
import { type BackupActions, failure, type RestoreResult, reportingFailure } from "@velmora/model";
import type { SettingsTab } from "@velmora/ui";
import { isEncryptedBackupEnvelope, MIN_BACKUP_PASSWORD_LENGTH } from "../backup/formats";
import { passwordRequired } from "../backup/restoreBackup";

export interface SettingsState {
  tab: SettingsTab;
  busy: boolean;
  notice: string;
  error: string;
  pasteOpen: boolean;
  pastedText: string;
  encryptedOpen: boolean;
  exportPassword: string;
  exportConfirmation: string;
  /** An encrypted backup that waits for its password. */
  envelope: string | null;
  decryptPassword: string;
}

/**
 * These patches group the fields that are reset together. The initial state and hide both use
 * them, so a password field added to NO_EXPORT or NO_ENVELOPE is also erased on closing.
 */
const NO_MESSAGES = { notice: "", error: "" };
const NO_EXPORT = { encryptedOpen: false, exportPassword: "", exportConfirmation: "" };
const NO_ENVELOPE = { envelope: null, decryptPassword: "" };
const NO_PASTE = { pasteOpen: false, pastedText: "" };

/** What keeps the typed export password from being used, if anything. */
export function exportPasswordFault(state: SettingsState): string | undefined {
  // Length is tested before equality: a short password reports its length even if the confirmation
  // differs too. The message spells out the number, so it has to change together with the
  // constant.
  if (state.exportPassword.length < MIN_BACKUP_PASSWORD_LENGTH) return "口令至少需要 12 个字符。";
  if (state.exportPassword !== state.exportConfirmation) return "两次输入的口令不一致。";
  return undefined;
}

/** The state of the settings sheet, and the operations that it runs one at a time. */
export class SettingsStore {
  readonly state = createObservable<SettingsState>({
    tab: "general",
    busy: false,
    ...NO_MESSAGES,
    ...NO_EXPORT,
    ...NO_ENVELOPE,
    ...NO_PASTE,
  });

  set(patch: Partial<SettingsState>): void {
    // Merges into the latest state and stores a new object, so fields missing from the patch keep
    // their values.
    this.state.set({ ...this.state.get(), ...patch });
  }

  show(tab: SettingsTab, envelope?: string | null): void {
    // A missing or empty envelope leaves the stored one untouched; it does not clear it.
    this.set(envelope ? { tab, envelope } : { tab });
  }

  /** No password outlives the sheet. The pasted text, which is a chore to fetch again, does. */
  hide(): void {
    // The busy flag is left alone, because a task still running resets it when it ends.
    this.set({ ...NO_MESSAGES, ...NO_EXPORT, ...NO_ENVELOPE, pasteOpen: false });
  }

  /**
   * An arrow property, so it can be handed over as a bare callback and still find its store.
   */
  readonly clearMessages = (): void => this.set(NO_MESSAGES);

  /** Shows the task's outcome and tells whether it succeeded. Does nothing while another runs. */
  async runTask(task: () => Promise<RestoreResult>, onSuccess?: Partial<SettingsState>) {
    // The check and the set below run without an await between them, so two quick presses cannot
    // both start a task.
    if (this.state.get().busy) return false;
    this.set({ busy: true, ...NO_MESSAGES });
    const result = await reportingFailure(task);
    // The success patch is spread last, so it takes effect in the same update that shows the
    // notice and frees the sheet.
    if (result.ok) this.set({ busy: false, notice: result.message ?? "", ...onSuccess });
    else {
      // A restore that needs a password hands back its backup text, which becomes the envelope and
      // makes the password panel appear. For other failures this is false, and spreading false
      // adds nothing.
      const waiting = "requiresPassword" in result && { envelope: result.pendingEncryptedJson };
      this.set({ busy: false, error: result.message || "操作未完成。", ...waiting });
    }
    return result.ok;
  }

  exportEncrypted(actions: BackupActions): Promise<boolean> {
    const state = this.state.get();
    const fault = exportPasswordFault(state);
    const password = state.exportPassword;
    // A password fault is returned as a failed task, so it reaches the error line the same way as
    // a failed export. The fields are cleared on success alone, and a failed export keeps them.
    return this.runTask(
      async () => (fault ? failure(fault) : actions.exportDeviceBackup({ password })),
      NO_EXPORT,
    );
  }

  async decrypt(actions: BackupActions): Promise<boolean> {
    // Both values are read before the task starts, so typing during the restore does not affect
    // it.
    const { envelope, decryptPassword: password } = this.state.get();
    if (envelope === null) return false;
    return this.runTask(() => actions.restoreDeviceBackupFromJson(envelope, { password }), {
      ...NO_ENVELOPE,
      ...NO_PASTE,
    });
  }

  cancelDecryption(): void {
    // Drops the error as well, since a request for a password makes no sense once the envelope is
    // gone.
    this.set({ ...NO_ENVELOPE, error: "" });
  }

  restorePasted(actions: BackupActions): Promise<boolean> {
    const { pastedText, decryptPassword } = this.state.get();
    const text = pastedText.trim();
    return this.runTask(async () => {
      if (decryptPassword || !isEncryptedBackupEnvelope(text)) {
        return actions.restoreDeviceBackupFromJson(text);
      }
      // Done inside the task, so the paste field stays open if runTask refuses because another
      // task is running. The step then ends as a failure on purpose: that stores the envelope and
      // skips NO_PASTE, so the pasted text is kept until decryption succeeds.
      this.set({ pasteOpen: false });
      return passwordRequired(text, "检测到口令加密备份，请在上方输入解密口令。");
    }, NO_PASTE);
  }
}
