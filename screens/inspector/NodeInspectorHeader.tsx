/*
 * Builds the sheet's header from the state of the inspector: the topic in the subtitle, cancel on
 * the left and done on the right. A read-only topic has nothing to save, so it gets no done action
 * and the left one reads as close.
 */
import { stripInlineMarkdownText } from "@velmora/markdown";
import { type PresentationFrame, SheetHeader } from "@velmora/ui";
import { memo } from "react";
import { testIds } from "./testIds";

interface NodeInspectorHeaderProps {
  frame: PresentationFrame;
  busy: boolean;
  readonly: boolean;
  compact?: boolean;
  canCancel?: boolean;
  nodeTitle?: string;
  /** When absent, the topic's role is not named. */
  isRoot?: boolean;
  suppressTestIds?: boolean;
  onCancel: () => void;
  onDone: () => void;
}

export const NodeInspectorHeader = memo(function NodeInspectorHeader({
  frame,
  busy,
  readonly,
  compact,
  canCancel = true,
  nodeTitle = "",
  isRoot,
  suppressTestIds,
  onCancel,
  onDone,
}: NodeInspectorHeaderProps) {
  const testId = testIds(suppressTestIds);
  // False when isRoot is absent, and the filter below drops it along with an empty title. A root
  // titled "Plan" gives "中心主题 · Plan"; without isRoot it gives just "Plan".
  const role = isRoot !== undefined && (isRoot ? "中心主题" : "分支节点");
  // Disabled while busy, so a second press cannot start another save.
  const done = {
    label: busy ? "保存中" : "完成",
    testID: testId("jor-sheet-done"),
    disabled: busy,
    onPress: onDone,
  };
  return (
    <SheetHeader
      frame={frame}
      title="节点备注与属性"
      subtitle={[role, stripInlineMarkdownText(nodeTitle).trim()].filter(Boolean).join(" · ")}
      compact={compact}
      leftAction={{
        label: readonly ? "关闭" : "取消",
        testID: testId("jor-sheet-cancel"),
        disabled: busy || !canCancel,
        onPress: onCancel,
      }}
      rightAction={readonly ? undefined : done}
    />
  );
});
