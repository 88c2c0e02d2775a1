/*
 * Lays out the export mode of the dialog: option selectors, then a description of the resulting
 * file with warnings about what the format cannot carry, then the buttons. The preview supplies
 * the finished payload, its omissions and its readiness, so pressing the main button sends a file
 * that has already been built. The dialog supplies the actions, the messages and the runner.
 */
import type { ExportFormat } from "@velmora/format";
import { needsSignIn } from "@velmora/model";
import { Card, Description, FILL_ROW, SheetButton, sheetStyles, UiIcon } from "@velmora/ui";
import { Text, View } from "react-native";
import type { ExportAndShareDialog } from "./dialogContext";
import { FormatChoice, MarkdownChoices, ScopeChoice } from "./ExportChoices";
import type { ExportPreview } from "./useExportPreview";

/**
 * Like the label table of the chips, this must cover each export format, or the code does not
 * compile.
 */
const EXPORT_FORMAT_DESCRIPTIONS: Record<ExportFormat, string> = {
  tessun: "澜栖脑图原生无损归档包，完整保留多图页、样式、备注、链接与关系线。",
  pdf: "适合直接打印与归档传阅的高清矢量导图文件。",
  png: "高清晰度栅格图片，适合直接保存相册、微信分享或幻灯插图。",
  markdown: "通用纯文本标题与列表大纲，适合放入笔记或代码仓库阅读。",
  opml: "标准大纲交换格式，适合在幕布、Workflowy、OmniOutliner 等工具间迁移。",
  svg: "可无限放大的静态矢量图，适合插入文档或排版展示。",
  json: "公开结构 JSON 数据，适合脚本读取或跨版本数据查验。",
};

interface ExportPaneProps {
  dialog: ExportAndShareDialog;
  preview: ExportPreview;
}

/**
 * Until a payload exists, its file name is replaced by a progress text. Long names are shortened
 * in the middle, which keeps the extension readable.
 */
function PreviewCards({
  dialog: { frame },
  preview: { payload, omissions, format },
}: ExportPaneProps) {
  return (
    <>
      <Card frame={frame}>
        <View style={sheetStyles.cardHeader}>
          <UiIcon name="document" size={18} color={frame.colors.brand} />
          <Text numberOfLines={1} ellipsizeMode="middle" style={[frame.styles.rowTitle, FILL_ROW]}>
            {payload?.fileName ?? "正在生成导出文件…"}
          </Text>
        </View>
        <Description frame={frame}>{EXPORT_FORMAT_DESCRIPTIONS[format]}</Description>
        <Text style={frame.styles.caption}>导出会生成独立文件副本，不会改变云端同步关系。</Text>
      </Card>
      {omissions.length > 0 && (
        <Card
          frame={frame}
          testID="jor-export-omissions-card"
          tone="warning"
          icon="warning"
          title="格式转换提示（导出前请确认）"
        >
          <Description frame={frame}>{omissions.map((text) => `· ${text}`).join("\n")}</Description>
        </Card>
      )}
    </>
  );
}

function ExportButtons({
  dialog,
  preview: { payload, omissions, isReady, building },
}: ExportPaneProps) {
  const { frame, model, actions, messages, runner, documentId } = dialog;
  // Busy covers both a preview that is still being built and an operation in the shared runner, so
  // work started elsewhere in the dialog also disables these buttons.
  const busy = building || runner.busy;
  // When something will be lost in conversion, the label itself asks the user to acknowledge it;
  // there is no separate confirmation step.
  const readyLabel = omissions.length > 0 ? "知晓转换范围并导出文件" : "导出并保存文件";

  async function shareFile(): Promise<void> {
    // The payload can be absent while the preview is being built. This test also narrows its type
    // for the call below.
    if (!payload) return;
    // Clears the former outcome first, so an old error does not stand beside a new notice.
    messages.clear();
    const result = await actions.shareExportPayload(payload);
    if (result.ok) messages.setNotice(result.message ?? "");
    else messages.setError(result.message);
  }

  async function downloadBackup(): Promise<void> {
    // attempt may yield no result, hence the optional access below. This download asks for the
    // cloud's copy by document id and does not depend on the format or scope chosen above.
    const result = await runner.attempt(() => actions.downloadCloudDocumentBackup(documentId));
    if (result?.message) messages.setNotice(result.message);
  }

  // The cloud button needs an account whose sign-in is still valid; with an expired one it is left
  // out and not merely disabled.
  return (
    <>
      <SheetButton
        frame={frame}
        variant="primary"
        icon="download"
        testID="jor-export-share-system"
        label={busy ? "正在准备文件…" : readyLabel}
        disabled={busy || !isReady}
        onPress={shareFile}
      />
      {model.cloudAccount && !needsSignIn(model) && (
        <SheetButton
          frame={frame}
          icon="download"
          testID="jor-export-cloud-backup"
          label="下载云端备份 JSON"
          disabled={busy}
          onPress={downloadBackup}
        />
      )}
    </>
  );
}

/**
 * Markdown options appear for that format alone, and the scope selector needs an editor context,
 * without which there is no current sheet or branch to refer to.
 */
export function ExportPane(props: ExportPaneProps) {
  const { dialog, preview } = props;
  const choice = { frame: dialog.frame, preview };
  return (
    <>
      <FormatChoice {...choice} />
      {preview.format === "markdown" && <MarkdownChoices {...choice} />}
      {dialog.hasEditorContext && <ScopeChoice {...choice} />}
      <PreviewCards {...props} />
      <ExportButtons {...props} />
    </>
  );
}
