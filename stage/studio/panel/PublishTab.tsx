/*
 * Builds the card for undoing and redoing, importing, rebuilding and exporting the talk. The three
 * rows are plain tables of controls that call the panel's handlers. The only state used is the
 * PPTX mode, held by the parent, which marks a mode button and also decides how the import runs
 * and whether it asks first.
 */
import type { Control } from "./control";
import type { TabProps } from "./panelState";
import { ControlRow, PanelCard } from "./parts";

/**
 * Pairs of mode and label. The const assertion keeps the modes as literals, so setPptxMode accepts
 * them.
 */
const PPTX_MODES = [
  ["route", "PPTX：新路线"],
  ["replace", "PPTX：替换演说"],
] as const;

/**
 * Attached to the import button only in replace mode; adding a new route asks nothing.
 */
const CONFIRM_REPLACING = {
  title: "替换当前演说稿",
  description: "将以导入的 PPTX 幻灯片替换整份演说稿，现有路线与手工调改将被覆盖。",
  confirmLabel: "确认替换导入",
};

const CONFIRM_REBUILDING = {
  title: "按导图重新编排演说",
  description:
    "将依据当前脑图结构重新生成演说分镜，已手工调改的分镜与路线可能会被替换，确定继续吗？",
  confirmLabel: "确认重建演说",
};

export function PublishTab({ panel, local: { pptxMode, setPptxMode } }: TabProps) {
  const { stage } = panel;
  const modes = PPTX_MODES.map<Control>(([mode, label]) => ({
    label,
    testID: `jor-stage-pptx-mode-${mode}`,
    selected: mode === pptxMode,
    run: () => setPptxMode(mode),
  }));
  // Object.entries keeps the order in which these keys are written, so moving a row here moves it
  // on screen. The keys also serve as React keys, and each row but the first gets a divider.
  const rows: Record<string, Control[]> = {
    history: [
      {
        label: "撤销演说",
        testID: "jor-stage-undo-btn",
        disabled: !stage.canUndo,
        run: panel.onUndo,
      },
      {
        label: "重做演说",
        testID: "jor-stage-redo-btn",
        disabled: !stage.canRedo,
        run: panel.onRedo,
      },
      {
        label: "粘贴大纲生成",
        testID: "jor-stage-open-import-btn",
        run: panel.onOpenImport,
      },
    ],
    pptx: [
      ...modes,
      {
        label: "导入 PPTX",
        testID: "jor-stage-import-pptx-btn",
        confirm: pptxMode === "replace" ? CONFIRM_REPLACING : undefined,
        // Passes the mode of the current render, the same one that selected the confirmation
        // above.
        run: () => panel.onImportPptx(pptxMode),
      },
    ],
    whole: [
      {
        label: "按导图重建",
        testID: "jor-stage-recreate-btn",
        confirm: CONFIRM_REBUILDING,
        run: panel.onRecreateStage,
      },
      {
        label: "导出演说",
        testID: "jor-stage-open-export-btn",
        look: "primary",
        unlocked: true,
        disabled: panel.busy,
        run: panel.onOpenExport,
      },
    ],
  };
  return (
    <PanelCard panel={panel} title="导入、导出与演说撤销">
      {Object.entries(rows).map(([name, controls], index) => (
        <ControlRow key={name} panel={panel} divided={index > 0} controls={controls} />
      ))}
    </PanelCard>
  );
}
