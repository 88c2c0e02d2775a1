/*
 * Draws a scene as a heading above a body, inside a frame that carries the camera zoom while
 * playing. The canvas looks up the camera key for the current step and hands it to the heading
 * too, which in the studio prints the zoom as text while the frame stays unscaled. The body gets
 * the canvas props as they came. In the studio a press on the heading selects the block found as
 * the hoisted title; while playing the heading takes no presses of its own.
 */
import {
  cameraKeyAt,
  findHoistedTitleBlock,
  headingStyleOf,
  headingTextOf,
  resolveStageBlockColor,
  type StageCameraKey,
  UNTITLED_SCENE,
} from "@velmora/format";
import { Pressable } from "@velmora/platform/Pressable";
import { FILL_ROW, font, NativeRichInline, PILL, padding, ROW, UiIcon } from "@velmora/ui";
import { memo, useMemo } from "react";
import { StyleSheet, Text, View } from "react-native";
import { outlined, perTheme, stageStyles, warningWash } from "../controls/themeStyles";
import { alignmentOf } from "./BlockContent";
import { dotted, sceneLayoutLabelZh } from "./labels";
import { SceneBody } from "./SceneBody";
import type { StageCanvasProps } from "./sceneProps";

/** Draws one scene, for the studio, the presenter or the audience. */
export const StageCanvasNative = memo(function StageCanvasNative(props: StageCanvasProps) {
  const { scene, theme, mode, currentStep } = props;
  const zoomed = useMemo(() => {
    // A key whose scale is exactly 1 counts as no zoom: its x and y are dropped with it, and the
    // studio hint leaves the zoom out.
    const key = cameraKeyAt(scene.camera, currentStep);
    return key?.scale === 1 ? undefined : key;
  }, [scene.camera, currentStep]);
  const styles = stylesOf(theme);

  return (
    <View style={[styles.frame, mode === "play" && zoomed && cameraStyle(zoomed)]}>
      {mode === "studio" && scene.layoutPlan?.overflow && (
        <View testID="jor-stage-overflow-banner" style={styles.overflow}>
          <UiIcon name="warning" size={16} color={theme.warning} />
          <Text style={styles.overflowText}>
            {`当前幕内容较满（${scene.blocks.length} 块），可在工作台快速拆幕或将补充信息收进讲者备注`}
          </Text>
        </View>
      )}
      <SceneHeading {...props} zoomed={zoomed} />
      <SceneBody canvas={props} />
    </View>
  );
});

/**
 * Camera offsets count double, so x 10 shifts the frame by 20. The shifts stand before the scale
 * in the list, which keeps them from being multiplied by it: at scale 1.5 the shift is still 20.
 */
function cameraStyle({ x, y, scale }: StageCameraKey) {
  return { transform: [{ translateX: 2 * x }, { translateY: 2 * y }, { scale }] };
}

function SceneHeading({
  scene,
  theme,
  mode,
  zoomed,
  ...props
}: StageCanvasProps & { zoomed?: StageCameraKey }) {
  // Null when the scene has no such block. The studio heading is then disabled and loses its
  // button role.
  const hoisted = useMemo(() => findHoistedTitleBlock(scene), [scene]);
  const styles = stylesOf(theme);
  const look = useMemo(() => headingStyleOf(scene), [scene]);
  const { textAlign, alignSelf } = alignmentOf(look.align);
  const color = resolveStageBlockColor(look.color, theme) ?? theme.ink;
  // The scene's own scale multiplies size and line height alike, so 25 on 33 at scale 1.2 becomes
  // 30 on 39.6 and the proportion holds.
  const [size, lineHeight] = props.compactLandscape ? [20, 27] : [25, 33];
  const type = { ...font(size * look.scale, lineHeight * look.scale), color, textAlign };
  // Shared by both modes, so the title looks the same while editing and playing. A heading without
  // text shows the untitled placeholder.
  const lines = (
    <>
      {scene.chapter ? <Text style={[styles.chapter, { textAlign }]}>{scene.chapter}</Text> : null}
      <View testID="jor-stage-scene-title" role="heading">
        <NativeRichInline
          {...type}
          text={headingTextOf(scene) || UNTITLED_SCENE}
          interactiveLinks={false}
          style={[styles.title, type]}
        />
      </View>
    </>
  );
  // This return must stay below the hooks above, which have to run in the same order in either
  // mode.
  if (mode === "play") {
    return (
      <View style={styles.heading}>
        {lines}
        <View style={[styles.rule, { alignSelf }]} />
      </View>
    );
  }

  const { chosen, hint } = stageStyles(theme);
  // The null check comes first because a scene without a hoisted block has no id to compare.
  const selected = hoisted !== null && hoisted.id === props.selectedBlockId;
  return (
    <Pressable
      role={hoisted ? "button" : undefined}
      disabled={!hoisted}
      onPress={() => hoisted && props.onSelectBlock?.(hoisted.id)}
      style={[styles.heading, styles.selectable, selected && chosen]}
    >
      {lines}
      <Text style={hint}>
        {dotted(
          sceneLayoutLabelZh(scene.layout),
          scene.themeId && "单幕独立主题",
          zoomed && `镜头缩放 ${zoomed.scale.toFixed(1)}×`,
        )}
      </Text>
    </Pressable>
  );
}

const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    frame: { gap: 14 },
    overflow: {
      ...ROW,
      ...padding(12, 10),
      ...outlined(warningWash(0.12), theme.warning),
      borderRadius: 12,
      gap: 8,
    },
    overflowText: { ...FILL_ROW, ...font(12, 18, "600"), color: theme.warning },
    heading: { gap: 4 },
    selectable: { ...padding(14, 10), ...outlined("transparent", "transparent"), borderRadius: 14 },
    chapter: { ...font(11, 16, "700"), letterSpacing: 1.2, color: theme.accent },
    title: { fontWeight: "700", letterSpacing: -0.4 },
    rule: { ...PILL, width: 36, height: 3, marginVertical: 4, backgroundColor: theme.apricot },
  }),
);
