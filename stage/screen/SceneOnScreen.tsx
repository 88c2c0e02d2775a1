/*
 * Puts the current scene on the canvas within an animated entrance, or shows a card when the route
 * has no scene. Both the canvas and the card get their editing callbacks from the session's
 * studio, while mode and step come from the shared position in the state. The window classes are
 * read here and passed down as props.
 */
import type { StageThemePalette, StageTransition } from "@velmora/format";
import { AnimatedStageScene, padding, type SceneEntrance, UiIcon } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { StageButton } from "../controls/StageButton";
import { stageStyles } from "../controls/themeStyles";
import { StageCanvasNative } from "../scene/StageCanvasNative";
import { useStageWindow } from "../scene/useStageWindow";
import type { ScreenPart } from "./screenProps";

/**
 * The offsets a scene starts from; focus has none. The Record type makes a newly added transition
 * a type error until it gets an entry here.
 */
const ENTRANCES: Record<StageTransition, SceneEntrance> = {
  focus: {},
  expand: { scale: 0.9 },
  emphasize: { offsetY: 28 },
  gather: { scale: 1.08 },
};

export function SceneOnScreen({
  owner,
  session: { studio },
  state,
  theme,
  scene,
  ...part
}: ScreenPart & { onPressBlockText?(): void }) {
  // Read before the early return, so the hook also runs when there is no scene.
  const { isNarrowPortrait, compactLandscape } = useStageWindow();
  if (!scene)
    return (
      <EmptyRouteCard
        theme={theme}
        readonly={owner.readonly}
        onAddScene={studio.onInsertBlankScene}
      />
    );
  // A scene without a transition enters as focus. The canvas is told the scene is not published,
  // so pictures may come from file addresses on this device, which resolveBlockImageUri refuses
  // for published scenes.
  return (
    <AnimatedStageScene
      sceneIndex={part.mainIndex}
      entrance={ENTRANCES[scene.transition ?? "focus"]}
      previewsEntrance={state.position.mode === "studio"}
      reducedMotion={owner.reducedMotion}
    >
      <StageCanvasNative
        scene={scene}
        theme={theme}
        mode={state.position.mode}
        currentStep={state.position.step}
        selectedBlockId={part.block?.id}
        isNarrowPortrait={isNarrowPortrait}
        compactLandscape={compactLandscape}
        assetDataUris={owner.assetDataUris}
        published={false}
        onSelectBlock={studio.onSelectBlock}
        onRequestRepairBlock={studio.onRequestRepairBlock}
        onPressBlockText={part.onPressBlockText}
      />
    </AnimatedStageScene>
  );
}

/**
 * A readonly owner gets a text about switching routes and no add button; others are offered a
 * first blank scene.
 */
function EmptyRouteCard({
  theme,
  readonly,
  onAddScene,
}: {
  theme: StageThemePalette;
  /**
   * Left undefined it counts as editable, and the add button appears.
   */
  readonly?: boolean;
  onAddScene(): void;
}) {
  const { card, heading, hint, centered } = stageStyles(theme);
  return (
    <View testID="jor-stage-empty-route" style={[card, styles.empty]}>
      <UiIcon name="stage" size={26} color={theme.accent} />
      <Text style={heading}>当前演说路线尚无分镜</Text>
      <Text style={[hint, centered]}>
        {readonly
          ? "可在右上角提纲或总览切换其他演说路线。"
          : "可先创建第一幕空白页，或切换至「编排」模式粘贴大纲生成演说分镜。"}
      </Text>
      {!readonly && (
        <StageButton
          theme={theme}
          look="primary"
          label="+ 添加空白幕"
          testID="jor-stage-empty-add-scene"
          onPress={onAddScene}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ empty: { ...padding(24, 36), alignItems: "center" } });
