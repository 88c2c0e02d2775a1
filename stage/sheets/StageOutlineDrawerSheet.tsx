/*
 * Lists the scenes of the talk in order, followed by the detour scenes, and jumps to the one that
 * is pressed. Both groups get their press handlers from sceneChoices, which also closes the sheet
 * after the jump. Main scenes are numbered and can be marked as current, whereas detour rows carry
 * a link icon and no mark.
 */
import { UiIcon } from "@velmora/ui";
import { Text } from "react-native";
import { SheetScroller, StageSheetFrame } from "../controls/StageSheetFrame";
import { stageStyles } from "../controls/themeStyles";
import { dotted, richTitle, sceneLayoutLabelZh, twoDigits } from "../scene/labels";
import { ListRow } from "./ListRow";
import { type SceneChoiceProps, sceneChoices } from "./sceneChoice";

export function StageOutlineDrawerSheet(props: SceneChoiceProps) {
  // Without a currentSceneId no main row is marked, as the comparison with each scene's id fails.
  const { theme, activeScenes, detourScenes, currentSceneId } = props;
  const { inset, hint, label, centered, figures, accent } = stageStyles(theme);
  // Main scenes are chosen by position and detours by id. The map below must therefore run over
  // activeScenes unfiltered and in its own order, or a row would open another scene. The position
  // counts from 0 and the visible number from 1, so the third row shows number 3 and passes 2.
  const choose = sceneChoices(props);
  return (
    <StageSheetFrame
      {...props}
      title={`演说提纲（${activeScenes.length} 幕）`}
      closeLabel="关闭演说提纲"
      closeTestID="jor-stage-outline-close"
      heightShare={0.8}
      testID="jor-stage-outline-drawer"
    >
      <SheetScroller maxHeight={420} testID="jor-stage-outline-list">
        {activeScenes.length === 0 && <Text style={[inset, hint, centered]}>当前路线尚无分镜</Text>}
        {activeScenes.map((scene, index) => (
          <ListRow
            key={scene.id}
            theme={theme}
            title={richTitle(scene)}
            detail={dotted(sceneLayoutLabelZh(scene.layout), `${scene.blocks.length} 块`)}
            leading={
              <Text style={[label, figures, scene.id === currentSceneId && accent]}>
                {twoDigits(index + 1)}
              </Text>
            }
            testID={`jor-stage-scene-${index}`}
            selected={scene.id === currentSceneId}
            onPress={choose.main(index)}
          />
        ))}
        {detourScenes.length > 0 && (
          <Text style={label}>{`补充支线（${detourScenes.length}）`}</Text>
        )}
        {detourScenes.map((scene) => (
          <ListRow
            key={scene.id}
            theme={theme}
            title={richTitle(scene, "补充幕")}
            leading={<UiIcon name="link" size={16} color={theme.accent} />}
            onPress={choose.detour(scene.id)}
          />
        ))}
      </SheetScroller>
    </StageSheetFrame>
  );
}
