/*
 * Asks for a name and harvests the current map page as a reusable method. Each opening refills the
 * field with defaultTitle. Confirming, by button or keyboard, runs the action and closes the sheet
 * only when it succeeded; otherwise the sheet stays open with the typed name still in it.
 */
import { SheetButton, SheetShell, TextField, useOperationRunner } from "@velmora/ui";
import { useEffect, useState } from "react";
import { Keyboard } from "react-native";
import type { DialogProps } from "./dialogProps";

export function HarvestMethodModal({
  defaultTitle,
  actions,
  ...shell
}: DialogProps & { defaultTitle: string }) {
  const { frame, visible } = shell;
  const { busy, error, setError, runOp } = useOperationRunner();
  const [name, setName] = useState(defaultTitle);

  // The name is state that can outlive a close, so it is reset when the sheet becomes visible and
  // not only at mount.
  useEffect(() => {
    if (!visible) return;
    setName(defaultTitle);
    setError("");
  }, [visible, defaultTitle, setError]);

  async function confirm() {
    // A name of nothing but spaces trims to "" and falls back to defaultTitle.
    if (!(await runOp(() => actions.harvestCurrentAsMethod(name.trim() || defaultTitle)))) return;
    Keyboard.dismiss();
    shell.onClose();
  }

  return (
    <SheetShell
      {...shell}
      title="收成思考方法"
      subtitle="提取当前图页的前两级分支作为可复用模板"
      wideMaxWidth={480}
      testID="jor-harvest-method-modal"
      messages={{ error }}
    >
      <TextField
        frame={frame}
        testID="jor-harvest-title-input"
        placeholder="输入方法名称，例如：产品复盘四步法"
        autoFocus
        returnKeyType="done"
        value={name}
        onChangeText={setName}
        onSubmitEditing={confirm}
      />
      <SheetButton
        frame={frame}
        variant="primary"
        icon="method"
        label="收成思考方法"
        testID="jor-harvest-confirm"
        busy={busy}
        onPress={confirm}
      />
    </SheetShell>
  );
}
