/*
 * Takes an outline as text and turns it into children of one topic. Opening clears the field;
 * submitting pastes, awaits onApplied and closes only if the operation succeeded. When the dialog
 * is hidden or unmounted, the text left in the field goes to onHidden.
 */
import { type Outcome, reportingFailure } from "@velmora/model";
import { SheetButton, SheetShell, sheetStyles, TextField, useOperationRunner } from "@velmora/ui";
import { useEffect, useEffectEvent, useState } from "react";
import { Keyboard } from "react-native";
import type { DialogProps } from "./dialogProps";

interface OutlinePasteModalProps extends DialogProps {
  /** The topic that receives the children. */
  nodeId: string | null;
  /** Awaited before the dialog closes. */
  onApplied?: () => unknown;
  /** Is given what stood in the field when the dialog went. */
  onHidden?: (text: string) => void;
}

export function OutlinePasteModal({
  nodeId,
  onApplied,
  onHidden,
  actions,
  ...shell
}: OutlinePasteModalProps) {
  const { frame, visible } = shell;
  const { busy, error, setError, runOp } = useOperationRunner();
  const [text, setText] = useState("");

  // An effect event reads the latest text without being a dependency. Were text a dependency of
  // the effect below, each keystroke would run it again and empty the field.
  const reportHidden = useEffectEvent(() => onHidden?.(text));
  useEffect(() => {
    if (!visible) return;
    setText("");
    setError("");
    // Registered only while visible, so a dialog that was never shown reports nothing. A
    // successful paste does not clear the text, so it is reported then too.
    return () => reportHidden();
  }, [visible, setError]);

  const pasteUnder = (parentId: string): Outcome =>
    reportingFailure(async () => {
      const result = await actions.pasteOutlineText(parentId, text);
      // Part of the operation, so the dialog cannot close before onApplied has settled. What
      // onApplied resolves to is ignored; the paste's own result is returned.
      if (result.ok) await onApplied?.();
      return result;
    });

  async function submit() {
    if (!nodeId || !(await runOp(() => pasteUnder(nodeId)))) return;
    Keyboard.dismiss();
    shell.onClose();
  }

  return (
    <SheetShell
      {...shell}
      title="从大纲文本粘贴子节点"
      subtitle="按缩进识别层级（支持 Markdown 列表或 Tab 缩进）"
      wideMaxWidth={500}
      testID="jor-outline-paste-modal"
      messages={{ error }}
    >
      <TextField
        frame={frame}
        testID="jor-outline-paste-input"
        accessibilityLabel="大纲文本"
        placeholder={"- 子主题 A\n  - 细项 1\n- 子主题 B"}
        autoFocus
        multiline
        value={text}
        onChangeText={setText}
        style={sheetStyles.tallInput}
      />
      <SheetButton
        frame={frame}
        variant="primary"
        label={busy ? "正在生成…" : "生成为子节点"}
        testID="jor-outline-paste-submit"
        busy={busy}
        disabled={!nodeId || !text.trim()}
        onPress={submit}
      />
    </SheetShell>
  );
}
