/*
 * Lets the user pick an export format and decide whether speaker notes go along, then hands both
 * to onExport in one call. The two choices are local state, and nothing reaches the caller until
 * the submit button is pressed. The caller reports progress through busy, which disables the
 * format rows, the notes switch and the submit button together. The remaining props, such as
 * visible and errorText, pass straight to the sheet frame.
 */
import type { StageExportFormat } from "@velmora/format";
import { circle, PILL, UiIcon } from "@velmora/ui";
import { useState } from "react";
import { Text, View } from "react-native";
import { StageButton } from "../controls/StageButton";
import { SheetScroller, StageSheetFrame, type StageSheetProps } from "../controls/StageSheetFrame";
import { stageStyles } from "../controls/themeStyles";
import { ListRow } from "./ListRow";

/**
 * The order here is the order on screen. Each format value also serves as the row's React key and
 * as the end of its testID, so it must stay unique.
 */
const STAGE_EXPORT_FORMATS: { format: StageExportFormat; label: string; hint: string }[] = [
  {
    format: "pptx-editable",
    label: "PPTX 可编辑稿",
    hint: "标准文本框与备注，可在 PowerPoint 中改写",
  },
  { format: "pptx-appearance", label: "PPTX 视觉保真稿", hint: "保留分步展开卡片样式的幻灯片" },
  { format: "pdf-final", label: "PDF 终态版", hint: "每幕输出一页完整画面" },
  { format: "pdf-steps", label: "PDF 逐步演进版", hint: "按演说步数拆分每一页动画状态" },
  { format: "html", label: "HTML 单文件播放器", hint: "零依赖浏览器打开即可全屏演示" },
  { format: "offline-zip", label: "离线演示包 (ZIP)", hint: "包含独立 HTML 播放器与图片资源" },
  { format: "stage-json", label: "Stage 数据文件 (JSON)", hint: "保留完整路线、分镜与绑定信息" },
];

interface StageExportSheetProps extends StageSheetProps {
  visible: boolean;
  busy: boolean;
  errorText: string;
  /**
   * This sheet sends audienceBuild as the opposite of includeNotes: with the switch off the choice
   * is includeNotes false and audienceBuild true, and turning it on flips both.
   */
  onExport(choice: {
    format: StageExportFormat;
    audienceBuild: boolean;
    includeNotes: boolean;
  }): void;
}

export function StageExportSheet({ busy, onExport, ...sheet }: StageExportSheetProps) {
  // Starting with a format already selected means that submit has a valid one even if no row was
  // pressed.
  const [chosen, setChosen] = useState<StageExportFormat>("html");
  // Starts off, so notes are included only after the user turns the switch on.
  const [includeNotes, setIncludeNotes] = useState(false);
  const { theme } = sheet;
  // The switch is drawn by hand: the knob moves because alignItems changes from one end to the
  // other. PILL is spread first so that the values below it win. The const assertion keeps the
  // alignment as literal types, which the style prop requires instead of a plain string.
  const track = {
    ...PILL,
    width: 44,
    padding: 3,
    alignItems: includeNotes ? "flex-end" : "flex-start",
    backgroundColor: includeNotes ? theme.accent : theme.disabledFg,
  } as const;

  return (
    <StageSheetFrame
      {...sheet}
      title="导出演说文稿"
      closeLabel="关闭导出面板"
      testID="jor-stage-export-sheet"
    >
      <SheetScroller maxHeight={360}>
        <Text style={stageStyles(theme).label}>选择导出格式</Text>
        {STAGE_EXPORT_FORMATS.map(({ format, label, hint }) => (
          <ListRow
            key={format}
            theme={theme}
            title={label}
            detail={hint}
            testID={`jor-stage-export-format-${format}`}
            selected={format === chosen}
            disabled={busy}
            onPress={() => setChosen(format)}
            trailing={format === chosen && <UiIcon name="check" size={18} color={theme.accent} />}
          />
        ))}
      </SheetScroller>
      {/* Outside the list, so that nobody exports the notes without seeing it. */}
      <ListRow
        theme={theme}
        role="switch"
        title="包含讲者备注"
        detail="默认关闭；开启后将把每幕提词备注写入导出的 HTML/PPTX 讲稿"
        detailLines={2}
        testID="jor-stage-export-include-notes"
        selected={includeNotes}
        disabled={busy}
        onPress={() => setIncludeNotes(!includeNotes)}
        trailing={
          <View style={track}>
            <View style={[circle(20), { backgroundColor: theme.surface }]} />
          </View>
        }
      />
      <StageButton
        theme={theme}
        look="primary"
        label={busy ? "正在生成分享文件…" : "导出并调用系统分享"}
        testID="jor-stage-export-submit"
        spinning={busy}
        disabled={busy}
        onPress={() => onExport({ format: chosen, includeNotes, audienceBuild: !includeNotes })}
      />
    </StageSheetFrame>
  );
}
