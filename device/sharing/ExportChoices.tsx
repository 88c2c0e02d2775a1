/*
 * Provides the selectors for an export: format, Markdown structure and scope. They hold no state;
 * the current values come from the preview, and each press hands the preview's choose a patch with
 * the single option that changed. Which selectors appear is decided by the pane that uses them.
 */
import { EXPORT_FORMATS, type ExportFormat } from "@velmora/format";
import { Chip, ChipRow, type PresentationFrame, SectionLabel, SegmentedControl } from "@velmora/ui";
import type { ExportPreview } from "./useExportPreview";

/**
 * Typed as a Record over ExportFormat, so a format added to that type fails to compile until it
 * has a label here.
 */
const FORMAT_LABELS: Record<ExportFormat, string> = {
  tessun: ".tessun 无损包",
  pdf: "PDF 文档",
  png: "PNG 图片",
  markdown: "Markdown",
  opml: "OPML",
  svg: "SVG 矢量图",
  json: "JSON",
};

/**
 * The ids go to choose unchanged, and "as const" keeps them narrow enough to match the preview's
 * option types.
 */
const MARKDOWN_MODES = [
  { id: "headings", label: "标题层级模式" },
  { id: "list", label: "缩进列表模式" },
] as const;

const SCOPES = [
  { id: "document", label: "整份脑图" },
  { id: "sheet", label: "当前图页" },
  { id: "subtree", label: "所选分支" },
] as const;

interface ChoiceProps {
  frame: PresentationFrame;
  preview: ExportPreview;
}

/**
 * The chips follow the order of EXPORT_FORMATS, so reordering the label table has no effect on the
 * screen.
 */
export function FormatChoice({ frame, preview }: ChoiceProps) {
  return (
    <>
      <SectionLabel frame={frame}>选择导出格式</SectionLabel>
      <ChipRow>
        {EXPORT_FORMATS.map((format) => (
          <Chip
            key={format}
            frame={frame}
            testID={`jor-export-format-${format}`}
            label={FORMAT_LABELS[format]}
            selected={format === preview.format}
            onPress={() => preview.choose({ format })}
          />
        ))}
      </ChipRow>
    </>
  );
}

export function MarkdownChoices({ frame, preview }: ChoiceProps) {
  // choose is taken off the preview and called on its own, so it must not depend on being called
  // as a method.
  const { markdownMode, includeNotes, choose } = preview;
  // The two structure chips exclude each other, while the notes chip is an independent checkbox.
  // The tick is part of its visible text alone; the fixed accessibility label keeps a screen
  // reader from reading the tick, and the selected state carries that information instead.
  return (
    <>
      <SectionLabel frame={frame}>Markdown 结构选项</SectionLabel>
      <ChipRow>
        {MARKDOWN_MODES.map(({ id, label }) => (
          <Chip
            key={id}
            frame={frame}
            testID={`jor-export-md-mode-${id}`}
            label={label}
            selected={id === markdownMode}
            onPress={() => choose({ markdownMode: id })}
          />
        ))}
        <Chip
          frame={frame}
          role="checkbox"
          testID="jor-export-md-include-notes"
          label={includeNotes ? "✓ 包含节点备注" : "包含节点备注"}
          accessibilityLabel="包含节点备注"
          selected={includeNotes}
          onPress={() => choose({ includeNotes: !includeNotes })}
        />
      </ChipRow>
    </>
  );
}

/**
 * Lists the three scopes without checking whether a branch is selected; the preview receives the
 * choice as it is.
 */
export function ScopeChoice({ frame, preview }: ChoiceProps) {
  return (
    <>
      <SectionLabel frame={frame}>导出范围</SectionLabel>
      <SegmentedControl
        frame={frame}
        options={SCOPES}
        value={preview.scope}
        onChange={(scope) => preview.choose({ scope })}
        testIDPrefix="jor-export-scope-"
      />
    </>
  );
}
