import { EXPORT_FORMATS, type ExportFormat } from "@velmora/format";
import { Chip, ChipRow, type PresentationFrame, SectionLabel, SegmentedControl } from "@velmora/ui";
import type { ExportPreview } from "./useExportPreview";

export const FORMAT_WORDING: Record<ExportFormat, { label: string; description: string }> = {
  tessun: {
    label: ".tessun 无损包",
    description: "澜栖脑图原生无损归档包，完整保留多图页、样式、备注、链接与关系线。",
  },
  pdf: { label: "PDF 文档", description: "适合直接打印与归档传阅的高清矢量导图文件。" },
  png: {
    label: "PNG 图片",
    description: "高清晰度栅格图片，适合直接保存相册、微信分享或幻灯插图。",
  },
  markdown: {
    label: "Markdown",
    description: "通用纯文本标题与列表大纲，适合放入笔记或代码仓库阅读。",
  },
  opml: {
    label: "OPML",
    description: "标准大纲交换格式，适合在幕布、Workflowy、OmniOutliner 等工具间迁移。",
  },
  svg: { label: "SVG 矢量图", description: "可无限放大的静态矢量图，适合插入文档或排版展示。" },
  json: { label: "JSON", description: "公开结构 JSON 数据，适合脚本读取或跨版本数据查验。" },
};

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
            label={FORMAT_WORDING[format].label}
            selected={format === preview.format}
            onPress={() => preview.choose({ format })}
          />
        ))}
      </ChipRow>
    </>
  );
}

export function MarkdownChoices({ frame, preview }: ChoiceProps) {
  const { markdownMode, includeNotes, choose } = preview;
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
