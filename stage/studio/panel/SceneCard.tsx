/*
 * Draws the card that lists the active scenes as chips and, when there is a current scene, the
 * settings of that scene underneath. Most edits leave here as Control objects that carry a
 * command, which ControlButton passes to the panel's dispatcher; choosing a chip or adding a blank
 * scene calls a panel callback instead. The chapter field is a draft kept in `local`, so typing
 * leaves the scene as it is until the save button sends the command.
 */
import type { StageScene } from "@velmora/format";
import { View } from "react-native";
import { stageStyles } from "../../controls/themeStyles";
import { plainTitle } from "../../scene/labels";
import type { Control } from "./control";
import type { TabProps } from "./panelState";
import { ChipStrip, ControlButton, ControlRow, PanelCard, PanelInput, RepairCard } from "./parts";
import { sceneActions, sceneSettings } from "./sceneControls";

export function SceneCard({ panel, local }: TabProps) {
  const { activeScenes, currentScene } = panel;
  const addBlank = {
    label: "+ 空白幕",
    testID: "jor-stage-add-blank-scene",
    run: panel.onInsertBlankScene,
  };
  // Indexes run from 0 and labels from 1, so index 2 reads "3. …". In a detour no chip is
  // selected, because canSwitchMainIndex then marks the place to return to and not the scene on
  // show.
  const chips = activeScenes.map<Control>((scene, index) => ({
    label: `${index + 1}. ${plainTitle(scene)}`,
    maxLabelWidth: 132,
    testID: `jor-stage-studio-scene-tab-${index}`,
    selected: !panel.inDetour && index === panel.canSwitchMainIndex,
    unlocked: true,
    // Choosing a scene is navigation and not an edit, so `unlocked` keeps the chips usable while
    // the panel is busy or read-only.
    run: () => panel.onSelectMainScene(index),
  }));
  return (
    <PanelCard
      panel={panel}
      title={`分镜序列（${activeScenes.length} 幕）`}
      aside={<ControlButton panel={panel} control={addBlank} />}
    >
      <ChipStrip panel={panel} controls={chips} />
      {currentScene && <SceneSettings panel={panel} local={local} scene={currentScene} />}
    </PanelCard>
  );
}

function SceneSettings({
  panel,
  local: { chapter, setChapter },
  scene,
}: TabProps & { scene: StageScene }) {
  const { row, fill } = stageStyles(panel.theme);
  const { repairs, layouts, themes, ratios, transitions } = sceneSettings(scene);
  // The draft is trimmed as it is sent: " Part 1 " goes out as "Part 1", and a field of blanks as
  // an empty string.
  const saveChapter: Control = {
    label: "保存章节",
    testID: "jor-stage-scene-chapter-save",
    command: { type: "scene.setChapter", sceneId: scene.id, chapter: chapter.trim() },
  };
  return (
    <>
      {scene.layoutPlan?.overflow && (
        <RepairCard
          panel={panel}
          tone="warning"
          text={`当前幕内容过多（${scene.blocks.length} 块）`}
          controls={repairs}
        />
      )}
      <ControlRow panel={panel} label="版式与单幕主题" controls={layouts} />
      <ControlRow panel={panel} controls={themes} />
      {(scene.layout === "contrast" || scene.layout === "evidence") && (
        <ControlRow panel={panel} label="栏宽比：" controls={ratios} />
      )}
      <View style={row}>
        <PanelInput
          panel={panel}
          testID="jor-stage-scene-chapter-input"
          placeholder="章节名（可选，如「第一部分 · 问题定义」）"
          value={chapter}
          onChangeText={setChapter}
          style={fill}
        />
        <ControlButton panel={panel} control={saveChapter} />
      </View>
      <ControlRow panel={panel} label="转场：" controls={transitions} />
      <ControlRow panel={panel} divided controls={sceneActions(scene, panel)} />
    </>
  );
}
