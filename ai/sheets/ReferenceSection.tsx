/*
 * Lets the user attach one reference, as a picked file or as pasted text, and then upload it to be
 * parsed. The section shows the picker and the paste field, and below them a card once there is a
 * file. That card offers the upload until a parsed source exists, and then shows its report
 * instead. No state is held here: values and actions come from `reference`, and whether work is
 * under way comes from `request`.
 */
import {
  Card,
  CheckRow,
  Description,
  FILL_ROW,
  ROW,
  SectionLabel,
  SheetButton,
  TextField,
  UiIcon,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { hasNativeFilePicker } from "@/device/files";
import type { AiSource } from "../service/answers";
import type { TaskPartProps } from "./taskParts";
import type { ReferenceSource } from "./useReferenceSource";
import { Warnings } from "./Warnings";

type SectionProps = TaskPartProps & { reference: ReferenceSource };

/**
 * A null `totalPages` leaves the page part out. With 1200 characters, 8 of 10 pages readable and
 * 15 blocks it gives "已解析：1200 字符 · 8/10 页可读 · 15 段"; without pages it gives "已解析：1200 字符 · 15 段".
 */
function summaryOf({ report, blocks }: AiSource): string {
  const { characters, totalPages, readablePages } = report;
  const pages = totalPages === null ? "" : ` · ${readablePages.length}/${totalPages} 页可读`;
  return `已解析：${characters} 字符${pages} · ${blocks.length} 段`;
}

function SourceReport({
  request: { frame },
  wording,
  reference,
  source,
}: SectionProps & { source: AiSource }) {
  // The unread pages and the status are judged apart: pages are listed whenever there are some,
  // while the box to accept a partial source depends on the status alone.
  const { status, unreadablePages, warnings } = source.report;
  return (
    <View testID={`${wording.idPrefix}-source-report`} style={own.report}>
      <Description frame={frame} tone="accent">
        {summaryOf(source)}
      </Description>
      {unreadablePages.length > 0 && (
        <Description frame={frame} tone="danger">
          未读取页：{unreadablePages.join("、")}
        </Description>
      )}
      <Warnings frame={frame} texts={warnings} />
      {status === "partial" && (
        <CheckRow
          frame={frame}
          label={wording.acknowledgePartial}
          testID={`${wording.idPrefix}-acknowledge-partial`}
          value={reference.acknowledgePartial}
          onChange={reference.setAcknowledgePartial}
        />
      )}
    </View>
  );
}

/**
 * `section` keeps all props but the name, so that they can be handed on whole to the report.
 * Uploading needs the consent ticked and no other work under way.
 */
function AttachedFile({ name, ...section }: SectionProps & { name: string }) {
  const { request, wording, reference } = section;
  const { frame } = request;
  // Read from the shared session, not from `reference`; it sets both the label and the busy state
  // of the upload button.
  const { uploadingSource } = request.session;
  return (
    <Card frame={frame}>
      <View style={own.row}>
        <UiIcon name="document" size={18} color={frame.colors.brand} />
        <Text numberOfLines={1} style={[frame.styles.rowTitle, FILL_ROW]}>
          {name}
        </Text>
        <SheetButton
          small
          frame={frame}
          variant="link"
          destructive
          label="移除"
          testID={`${wording.idPrefix}-remove-source`}
          onPress={reference.remove}
        />
      </View>
      <CheckRow
        frame={frame}
        label={wording.consent}
        testID={`${wording.idPrefix}-upload-consent`}
        value={reference.consent}
        onChange={reference.setConsent}
      />
      {reference.uploaded ? (
        <SourceReport {...section} source={reference.uploaded.source} />
      ) : (
        <SheetButton
          frame={frame}
          icon="cloud-upload"
          label={uploadingSource ? "正在上传并解析资料…" : "上传并解析资料"}
          testID={`${wording.idPrefix}-upload-source`}
          busy={uploadingSource}
          disabled={!reference.consent || request.occupied}
          onPress={reference.uploadAttachedSource}
        />
      )}
    </Card>
  );
}

/**
 * The picker button needs a native file picker, but the paste field is there without one. Text of
 * blanks alone, such as three spaces, brings up no attach button, and an empty notice takes no
 * room. Picking and attaching are both held back while the request is occupied.
 */
export function ReferenceSection(section: SectionProps) {
  const { request, reference } = section;
  const { frame, occupied } = request;
  const { idPrefix } = section.wording;
  const { file, notice, pasteText } = reference;
  return (
    <View style={own.section}>
      <View style={[own.row, own.heading]}>
        <SectionLabel frame={frame}>参考资料（每次限 1 份，可选，{file ? 1 : 0}/1）</SectionLabel>
        {hasNativeFilePicker() && (
          <SheetButton
            small
            frame={frame}
            label={file ? "更换资料文件" : "+ 选择资料文件"}
            testID={`${idPrefix}-pick-source`}
            disabled={occupied}
            onPress={reference.pick}
          />
        )}
      </View>
      <TextField
        multiline
        frame={frame}
        placeholder="或直接粘贴参考文本（附加为「粘贴文本.txt」）"
        testID={`${idPrefix}-paste-ref-input`}
        value={pasteText}
        onChangeText={reference.setPasteText}
        style={own.paste}
      />
      {pasteText.trim() !== "" && (
        <SheetButton
          frame={frame}
          label="附加为参考文本"
          testID={`${idPrefix}-paste-ref-attach`}
          disabled={occupied}
          onPress={reference.attachPastedText}
        />
      )}
      {notice !== "" && (
        <Description frame={frame} tone="warning" testID={`${idPrefix}-source-notice`}>
          {notice}
        </Description>
      )}
      {file && <AttachedFile {...section} name={file.name} />}
    </View>
  );
}

/**
 * Stands below the components that use it, which works because they read it only as they render,
 * after the module has loaded. `heading` is laid over `row`, and `paste` keeps the text field
 * between 56 and 160 high.
 */
const own = StyleSheet.create({
  section: { gap: 8 },
  row: { ...ROW, gap: 8 },
  heading: { flexWrap: "wrap", justifyContent: "space-between" },
  paste: { minHeight: 56, maxHeight: 160 },
  report: { gap: 4 },
});
