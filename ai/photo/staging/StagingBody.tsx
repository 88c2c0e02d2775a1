/*
 * Lays out the screen on which photos are chosen, priced and sent for generation, and on which the
 * user waits for the result. StagingBody owns the photo picker and the open state of the settings,
 * and hands the picker on so that the add buttons, the photo strip and the start button agree on
 * whether a pick is running. The flow's stage decides between the editing controls and the
 * progress card, while the photos themselves stay visible in both. Everything else is derived from
 * the flow on each render.
 */
import type { PhotoMindmapSession } from "@velmora/model";
import {
  AlertLine,
  BusyRow,
  ButtonRow,
  Card,
  EmptyBox,
  FILL_ROW,
  padding,
  ROW,
  SheetButton,
  toneWash,
  UiIcon,
} from "@velmora/ui";
import { useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { hasNativePhotoCapture } from "@/device/files";
import { Warnings } from "../../sheets/Warnings";
import type { FlowProps } from "../flowProps";
import { PhotoStrip } from "./PhotoStrip";
import { SettingsCard } from "./SettingsCard";
import { usePhotoPicker } from "./usePhotoPicker";

type PickerProps = FlowProps & { picker: ReturnType<typeof usePhotoPicker> };

/**
 * Shows in append mode alone, because there the result lands under an existing node and the user
 * should see which one before paying.
 */
function AppendBanner({ flow: { target }, frame: { colors, styles } }: FlowProps) {
  if (target.mode !== "append") return null;
  return (
    <View style={[own.banner, toneWash(colors, "accent")]}>
      <UiIcon name="relation" size={16} color={colors.brand} />
      <Text numberOfLines={2} style={[styles.secondary, FILL_ROW, { color: colors.brand }]}>
        生成后的内容将作为子分支追加到「{target.parentTitle}」下方。
      </Text>
    </View>
  );
}

function AddButtons({ flow, frame, picker }: PickerProps) {
  // Both buttons share these properties, so a running pick or a full set of photos disables the
  // camera and the gallery together.
  const button = { frame, grow: true, disabled: !picker.canAdd };
  return (
    <ButtonRow>
      {hasNativePhotoCapture() && (
        <SheetButton
          {...button}
          icon="image"
          label="拍照添加"
          testID="photo-stage-capture-btn"
          onPress={picker.capture}
        />
      )}
      <SheetButton
        {...button}
        icon="add"
        label={flow.stagedPhotos.length === 0 ? "从相册选 1–5 张图" : "继续添加图片"}
        accessibilityLabel="从相册选图"
        testID="photo-stage-pick-btn"
        onPress={picker.pick}
      />
    </ButtonRow>
  );
}

/**
 * Takes the place of the start button outside the staging stage. The flow's own message wins, and
 * the fixed text fills in when that message is empty.
 */
function Progress({ flow, actions, frame }: FlowProps) {
  return (
    <Card frame={frame} testID="photo-generating-box">
      <BusyRow frame={frame} text={flow.busyMessage || "正在识别图片内容并生成脑图…"} />
      <SheetButton
        frame={frame}
        label="取消生成（保留已选照片）"
        testID="photo-generating-cancel-btn"
        onPress={actions.cancelPhotoMindmapGeneration}
      />
    </Card>
  );
}

/**
 * The order of the checks matters, as several of these fields can be set at once. Work in progress
 * hides everything else, and an open quote comes before an old error: with a quote of 12 points
 * the label is 确认 12 点并开始生成 even if errorMessage is still set. Without a quote, an error turns the
 * label into a retry.
 */
function mainLabelOf({ busyMessage, pendingQuote, errorMessage }: PhotoMindmapSession): string {
  if (busyMessage) return busyMessage;
  if (pendingQuote) return `确认 ${pendingQuote.pricePoints} 点并开始生成`;
  return errorMessage ? "保留照片重试生成" : "获取点数报价并生成脑图";
}

/**
 * One button and one action serve both asking for a quote and confirming it. What changes is the
 * pending quote, which adds the price card and its warnings above the button and puts the price in
 * the label.
 */
function Start({ flow, actions, frame, run, picker }: PickerProps) {
  const quote = flow.pendingQuote;
  return (
    <>
      {quote && (
        <Card
          frame={frame}
          tone="accent"
          title={`预计消耗 ${quote.pricePoints} 点`}
          testID="photo-quote-confirm-card"
        >
          <Warnings frame={frame} texts={quote.warnings} />
        </Card>
      )}
      <SheetButton
        frame={frame}
        variant="primary"
        icon="ai"
        label={mainLabelOf(flow)}
        testID="photo-stage-generate-btn"
        busy={Boolean(flow.busyMessage)}
        disabled={flow.stagedPhotos.length === 0 || picker.picking}
        onPress={() => run(actions.runPhotoMindmapGeneration)}
      />
    </>
  );
}

/** Choosing the photos, and the wait while they are read. */
export function StagingBody(props: FlowProps) {
  const { flow, frame, error, signInButton } = props;
  const picker = usePhotoPicker(props);
  // Held here and not in the card, which is unmounted outside the staging stage. The card
  // therefore comes back open or closed as the user left it.
  const [settingsOpen, setSettingsOpen] = useState(false);
  // Keeps the last button clear of the system's bottom edge, with a floor for devices that report
  // no inset: an inset of 34 gives 54, an inset of 0 gives 36.
  const paddingBottom = Math.max(useSafeAreaInsets().bottom, 16) + 20;
  const staging = flow.stage === "staging";
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[own.content, { paddingBottom }]}
    >
      <AppendBanner {...props} />
      {staging && <AddButtons {...props} picker={picker} />}
      {flow.stagedPhotos.length > 0 ? (
        <PhotoStrip {...props} picking={picker.picking} />
      ) : (
        <EmptyBox
          frame={frame}
          icon="image"
          title="支持板书、教材习题、试卷、PPT 或手写笔记拍照识图"
          message="可连拍或一次性选取最多 5 张图片合并为一份连贯脑图；若局部反光或手写涂改被遮挡，将标出 [被遮挡] 供核对。"
        />
      )}
      {staging && (
        <SettingsCard
          {...props}
          open={settingsOpen}
          onToggle={() => setSettingsOpen(!settingsOpen)}
        />
      )}
      <AlertLine frame={frame} text={error} testID="photo-stage-error" />
      {signInButton}
      {staging ? <Start {...props} picker={picker} /> : <Progress {...props} />}
    </ScrollView>
  );
}

const own = StyleSheet.create({
  // Just wide enough for five photos.
  content: { width: "100%", maxWidth: 812, alignSelf: "center", padding: 16, gap: 14 },
  banner: { ...ROW, ...padding(12, 9), borderRadius: 10, gap: 8 },
});
