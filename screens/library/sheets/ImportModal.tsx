/*
 * Takes a mind map in from a device file, pasted text, a file link or a share link. ImportModal
 * creates one form with useImportForm and passes it down; the panels are plain views over that
 * form and keep no state. form.mode picks the panel, and each panel's button ends in the same
 * form.submit. When the form holds a report, the tabs and panel give way to a card that lists the
 * conversion warnings and leads into the imported map.
 */
import type { ImportReport, MarkdownMode } from "@velmora/format";
import { BUILD_SETTINGS } from "@velmora/platform/buildSettings";
import {
  Card,
  Chip,
  ChipRow,
  Description,
  type PresentationFrame,
  SectionLabel,
  SegmentedControl,
  SheetButton,
  SheetShell,
  sheetStyles,
  TextField,
  VERBATIM,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import type { LibrarySheetProps } from "./sheetProps";
import { type ImportMode, useImportForm } from "./useImportForm";

/**
 * The form type is derived from the hook itself, so a change to what useImportForm returns is
 * checked in each panel.
 */
interface PanelProps {
  frame: PresentationFrame;
  form: ReturnType<typeof useImportForm>;
}

/**
 * The array order is the order of the tabs. The ids double as keys of PANELS, so a new mode needs
 * an entry in both places.
 */
const MODES: { id: ImportMode; label: string }[] = [
  { id: "file", label: "本机文件" },
  { id: "text", label: "粘贴文本" },
  { id: "url", label: "文件链接" },
  { id: "share", label: "分享链接" },
];

/**
 * "auto" is added to the parser's own modes as a choice of the form, and stands first in the row.
 */
const MARKDOWN_MODES: { key: MarkdownMode | "auto"; label: string }[] = [
  { key: "auto", label: "自动识别" },
  { key: "headings", label: "按标题层级" },
  { key: "list", label: "按列表缩进" },
];

const TEXT_EXAMPLE =
  "# 中心主题\n## 一级分支\n- 子节点 A\n- 子节点 B\n\n或粘贴 OPML / FreeMind XML / Tessun JSON";

/**
 * Strips one trailing "/api" from the configured base, so a base of host/api gives the hint
 * host/#share=... in the share field. The pattern is anchored at the end: a base that ends in
 * "/api/" or has "/api" in the middle is kept whole.
 */
const SHARE_EXAMPLE = `${BUILD_SETTINGS.cloudApiBase.replace(/\/api$/, "")}/#share=...`;

/**
 * Shared by the file and text panels. The selection lives in the form, so a mode chosen on one tab
 * is still chosen on the other. The chips lock while an import is running.
 */
function MarkdownModeChips({ frame, form }: PanelProps) {
  return (
    <View style={own.labelled}>
      <SectionLabel frame={frame}>Markdown 解析模式</SectionLabel>
      <ChipRow>
        {MARKDOWN_MODES.map(({ key, label }) => (
          <Chip
            key={key}
            frame={frame}
            label={label}
            testID={`jor-import-md-mode-${key}`}
            selected={form.markdownMode === key}
            disabled={form.busy}
            onPress={() => form.setMarkdownMode(key)}
          />
        ))}
      </ChipRow>
    </View>
  );
}

/**
 * While the form is busy the progress text replaces whatever label was given, so the share panel's
 * own wording shows just at rest.
 */
function SubmitButton({ frame, form, label = "导入脑图" }: PanelProps & { label?: string }) {
  return (
    <SheetButton
      frame={frame}
      variant="primary"
      label={form.busy ? "正在导入…" : label}
      testID="jor-import-submit"
      busy={form.busy}
      onPress={form.submit}
    />
  );
}

/**
 * Has its own button because choosing and importing are one step here: form.submit runs without
 * any field filled in beforehand, and the busy label speaks of reading and parsing.
 */
function FilePanel({ frame, form }: PanelProps) {
  return (
    <Card frame={frame} icon="folder" title="从系统「文件」选择脑图" style={own.fileCard}>
      <Description frame={frame}>
        {"支持直接读取 iCloud Drive、本机存储或第三方应用保存的 "}
        <Text style={own.bold}>.tessun、.xmind、.md、.opml、.mm、.json</Text>
        {" 文件（单文件上限 32MB），导入后自动保存为本机脑图。"}
      </Description>
      <MarkdownModeChips frame={frame} form={form} />
      <SheetButton
        frame={frame}
        variant="primary"
        icon="import"
        label={form.busy ? "正在读取并解析…" : "选择本机文件"}
        testID="jor-import-pick-file"
        busy={form.busy}
        onPress={form.submit}
      />
    </Card>
  );
}

/**
 * Pasted text has no file name, so the first field lets the user supply one as a hint to the
 * format, such as notes.md. The draft's field props are spread first, and the props written after
 * them would win on a clash.
 */
function TextPanel({ frame, form }: PanelProps) {
  return (
    <>
      <Description frame={frame}>
        {
          "粘贴纯文本大纲与结构（支持 Markdown / OPML / FreeMind XML / JSON；二进制 .xmind 与 .tessun 请切至「本机文件」导入）："
        }
      </Description>
      <TextField
        {...VERBATIM}
        frame={frame}
        placeholder="格式提示文件名，如 notes.md / tree.opml / map.mm / doc.json"
        testID="jor-import-filename"
        value={form.fileName}
        onChangeText={form.setFileName}
      />
      <TextField
        {...form.drafts.text.field}
        multiline
        frame={frame}
        accessibilityLabel="粘贴文本"
        placeholder={TEXT_EXAMPLE}
        testID="jor-import-text-input"
        style={sheetStyles.tallInput}
      />
      <MarkdownModeChips frame={frame} form={form} />
      <SubmitButton frame={frame} form={form} />
    </>
  );
}

/**
 * VERBATIM is spread after the draft's field props, so its settings take precedence over any of
 * the same name. SharePanel keeps the same order.
 */
function UrlPanel({ frame, form }: PanelProps) {
  return (
    <>
      <Description frame={frame}>
        输入可直接下载的脑图文件地址（支持 .xmind、.tessun、.md、.opml、.mm、.json）：
      </Description>
      <TextField
        {...form.drafts.url.field}
        {...VERBATIM}
        frame={frame}
        keyboardType="url"
        accessibilityLabel="文件链接"
        placeholder="https://example.com/map.xmind"
        testID="jor-import-url-input"
      />
      <SubmitButton frame={frame} form={form} />
    </>
  );
}

function SharePanel({ frame, form }: PanelProps) {
  return (
    <>
      <Description frame={frame}>
        粘贴澜栖脑图只读分享链接或分享口令，将以独立副本保存到本机：
      </Description>
      <TextField
        {...form.drafts.share.field}
        {...VERBATIM}
        frame={frame}
        accessibilityLabel="分享链接"
        placeholder={SHARE_EXAMPLE}
        testID="jor-import-share-input"
      />
      <SubmitButton frame={frame} form={form} label="打开分享副本" />
    </>
  );
}

/**
 * Switching modes swaps one component type for another, so React unmounts the old panel. Anything
 * that must outlive a tab change therefore belongs in the form, not in a panel.
 */
const PANELS = { file: FilePanel, text: TextPanel, url: UrlPanel, share: SharePanel };

/**
 * Comes after the import has produced its counts, as a stop before the map opens: the user goes on
 * through form.enterImportedMap. Each warning becomes one bulleted line, so two warnings a and b
 * read "· a" and "· b" on separate lines.
 */
function ReportCard({ frame, form, report }: PanelProps & { report: ImportReport }) {
  return (
    <Card
      frame={frame}
      tone="warning"
      title={`已导入 ${report.nodeCount} 个节点（${report.sheetCount} 张图页）`}
      testID="jor-import-report-card"
    >
      <Description frame={frame}>以下格式细节在转换时有调整，请确认后进入脑图：</Description>
      <Description frame={frame} tone="warning">
        {report.warnings.map((warning) => `· ${warning}`).join("\n")}
      </Description>
      <SheetButton
        frame={frame}
        variant="primary"
        label="进入脑图"
        testID="jor-import-confirm-open"
        onPress={form.enterImportedMap}
      />
    </Card>
  );
}

/**
 * Sits above the panels as the owner of the form, so drafts, busy flag, error and report are
 * common to all four modes.
 */
export function ImportModal(props: LibrarySheetProps) {
  const { visible, frame, reducedMotion, onClose } = props;
  const form = useImportForm(props);
  // The capital letter matters: JSX treats a lowercase name as a built-in element, not as a
  // variable holding a component.
  const Panel = PANELS[form.mode];
  // The file tab is filtered out when form.canPickFile is false. A report takes the place of both
  // the tabs and the panel, so no second import can be started from here while it is on show.
  return (
    <SheetShell
      {...{ visible, frame, reducedMotion, onClose }}
      title="导入外部脑图"
      subtitle={
        form.mode === "share"
          ? "粘贴分享链接，保存为本机独立副本"
          : "支持 .tessun · .xmind · Markdown · OPML"
      }
      testID="jor-import-modal"
      messages={{ error: form.error }}
    >
      {form.report ? (
        <ReportCard frame={frame} form={form} report={form.report} />
      ) : (
        <>
          <SegmentedControl
            frame={frame}
            options={MODES.filter(({ id }) => id !== "file" || form.canPickFile)}
            value={form.mode}
            onChange={form.selectMode}
            testIDPrefix="jor-import-tab-"
          />
          <Panel frame={frame} form={form} />
        </>
      )}
    </SheetShell>
  );
}

const own = StyleSheet.create({
  labelled: { gap: 6 },
  fileCard: { gap: 12 },
  bold: { fontWeight: "600" },
});
