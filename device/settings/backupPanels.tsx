/*
 * Holds the three panels of the storage tab that take typed input: encrypted export, decryption
 * and pasted restore. They keep no state of their own; each keystroke goes to the settings store,
 * and the buttons call the store's operations, which read the input back from there. Decryption
 * also reports to the sheet's owner, who may hold the same pending backup.
 */
import {
  ButtonRow,
  Card,
  Description,
  SheetButton,
  sheetStyles,
  TextField,
  VERBATIM,
} from "@velmora/ui";
import { exportPasswordFault } from "./SettingsStore";
import type { TabProps } from "./settingsProps";

/**
 * Each name is a key of SettingsState, which lets one helper read the field and write it back
 * under the same key.
 */
type PasswordName = "exportPassword" | "exportConfirmation" | "decryptPassword";

/**
 * Password fields share these props, so masking cannot be forgotten on one of them.
 */
function passwordField({ frame, state, store }: TabProps, name: PasswordName) {
  return {
    ...VERBATIM,
    frame,
    secureTextEntry: true,
    value: state[name],
    onChangeText: (text: string) => store.set({ [name]: text }),
  };
}

export function EncryptedExport(props: TabProps) {
  // Collapsing the panel hides the typed passwords but leaves them in the store, so opening it
  // again shows them. They are erased by a successful export or by closing the sheet.
  const { frame, actions, state, store } = props;
  const open = state.encryptedOpen;
  return (
    <>
      <SheetButton
        frame={frame}
        icon="lock"
        testID="jor-settings-backup-encrypted-toggle"
        label={
          open
            ? "收起加密备份导出（.velmora-backup）"
            : "口令加密导出（.velmora-backup，可与网页端互通）"
        }
        onPress={() => store.set({ encryptedOpen: !open, error: "" })}
      />
      {open && (
        <Card frame={frame} testID="jor-settings-backup-encrypted-panel">
          <Description frame={frame}>
            {
              "使用 PBKDF2-SHA256 与 AES-256-GCM 本地加密，导出 `.velmora-backup` 文件（口令至少 12 位，遗忘无法找回）。"
            }
          </Description>
          <TextField
            {...passwordField(props, "exportPassword")}
            testID="jor-settings-backup-export-password"
            placeholder="设置加密口令（至少 12 位）"
          />
          <TextField
            {...passwordField(props, "exportConfirmation")}
            testID="jor-settings-backup-export-confirm"
            placeholder="再次输入口令以确认"
          />
          <SheetButton
            frame={frame}
            variant="primary"
            testID="jor-settings-backup-export-encrypted"
            label="生成并导出加密备份"
            disabled={state.busy || exportPasswordFault(state) !== undefined}
            onPress={() => store.exportEncrypted(actions)}
          />
        </Card>
      )}
    </>
  );
}

export function DecryptPanel(props: TabProps) {
  const { frame, actions, state, store, onClearPendingEncryptedBackup } = props;
  // Both copies have to go. If the owner kept its pending backup, the next opening would pass it
  // to show again and the panel would return. Calling without an argument means that the backup
  // was given up.
  const cancel = () => {
    store.cancelDecryption();
    onClearPendingEncryptedBackup?.();
  };
  // The password is not trimmed, so a single space counts as input; spaces may be part of a
  // password.
  const ready = !state.busy && state.decryptPassword !== "";
  const decrypt = async () => {
    // Reads the notice from the store because the state of this render dates from before the
    // restore. A failed attempt skips the callback, and the owner keeps the backup for another
    // try.
    if (await store.decrypt(actions)) onClearPendingEncryptedBackup?.(store.state.get().notice);
  };
  // Submitting from the keyboard does not pass through the button, so the field tests ready
  // itself; otherwise Enter could submit an empty password.
  return (
    <Card
      frame={frame}
      tone="warning"
      testID="jor-settings-backup-decrypt-panel"
      title="解密并恢复 .velmora-backup 备份"
    >
      <Description frame={frame}>请输入导出该备份时设置的加密口令：</Description>
      <TextField
        {...passwordField(props, "decryptPassword")}
        testID="jor-settings-backup-decrypt-password"
        placeholder="输入备份口令…"
        onSubmitEditing={() => ready && void decrypt()}
      />
      <ButtonRow>
        <SheetButton frame={frame} grow label="取消" disabled={state.busy} onPress={cancel} />
        <SheetButton
          frame={frame}
          grow
          variant="primary"
          testID="jor-settings-backup-decrypt-submit"
          label="解密并合并恢复"
          disabled={!ready}
          onPress={decrypt}
        />
      </ButtonRow>
    </Card>
  );
}

/**
 * The text is stored as typed and trimmed just for the emptiness test here and again in
 * restorePasted, so the field does not change under the user's cursor.
 */
export function PastePanel({ frame, actions, state, store }: TabProps) {
  return (
    <>
      <TextField
        {...VERBATIM}
        frame={frame}
        multiline
        style={sheetStyles.tallInput}
        testID="jor-settings-backup-json-input"
        placeholder="粘贴导出的 velmora-backup-*.json / Web 设备备份 JSON 内容…"
        value={state.pastedText}
        onChangeText={(pastedText) => store.set({ pastedText })}
      />
      <SheetButton
        frame={frame}
        variant="primary"
        testID="jor-settings-backup-json-submit"
        label="确认合并恢复备份"
        disabled={state.busy || state.pastedText.trim() === ""}
        onPress={() => store.restorePasted(actions)}
      />
    </>
  );
}
