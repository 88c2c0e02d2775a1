/*
 * Draws the top bar of the photo flow, whose title, subtitle and right-hand control follow the
 * stage of the session. While staging and generating, the right side shows the photo count; in
 * review it becomes a button that leads back to the photos or out of the flow.
 */
import type { PhotoMindmapSession } from "@velmora/model";
import { FILL_ROW, IconButton, ROW, SheetButton, surfaces, Tag } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import type { FlowProps } from "./flowProps";

/**
 * The count in review comes from the review itself and not from the staged photos, which may be
 * gone by then. A missing review counts as 0.
 */
function subtitleOf({ stage, stagedPhotos, review }: PhotoMindmapSession): string {
  switch (stage) {
    case "staging":
      return `已选 ${stagedPhotos.length} / 5 张 · 长边自动压缩至 ≤1600px`;
    case "generating":
      return "正在直读识别图片公式与逻辑层级";
    case "review":
      return `核对识图结果 · ${review?.photos.length ?? 0} 张原图 · 可联动点击节点定位出处`;
  }
}

export function FlowHeader({ flow, actions, frame, onClose }: FlowProps & { onClose: () => void }) {
  const { stage, target, stagedPhotos, review } = flow;
  const baseTitle =
    target.mode === "append" ? `补充到「${target.parentTitle}」` : "拍照 / 选图转脑图";
  // Without staged photos there is nothing to go back to, so the review button closes the flow
  // instead.
  const canRetake = stagedPhotos.length > 0;
  return (
    <View style={[own.header, surfaces(frame.colors).separator]}>
      <IconButton
        frame={frame}
        name="close"
        label={stage === "generating" ? "停止并返回" : "关闭"}
        testID="photo-modal-close"
        onPress={onClose}
      />
      <View style={FILL_ROW}>
        <Text role="heading" numberOfLines={1} style={frame.styles.title}>
          {(stage === "review" && review?.draft.title) || baseTitle}
        </Text>
        <Text numberOfLines={1} style={frame.styles.caption}>
          {subtitleOf(flow)}
        </Text>
      </View>
      {stage === "review" ? (
        <SheetButton
          small
          frame={frame}
          label={canRetake ? "重拍/调图" : "退出"}
          accessibilityLabel={canRetake ? "重拍或调图" : "退出"}
          testID="photo-review-back-stage"
          onPress={canRetake ? actions.returnToPhotoStaging : actions.closePhotoMindmapFlow}
        />
      ) : (
        <Tag frame={frame}>{stagedPhotos.length}/5</Tag>
      )}
    </View>
  );
}

const own = StyleSheet.create({
  header: { ...ROW, minHeight: 58, paddingLeft: 6, paddingRight: 14, gap: 6 },
});
