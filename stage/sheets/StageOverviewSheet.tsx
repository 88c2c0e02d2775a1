/*
 * Shows the scenes as a grid of cards: the main line first, then the detours of the route and the
 * pool of spare scenes. Main cards are chosen by position, the other two groups by id, and
 * sceneChoices closes the sheet after either. The side groups share one rendering path driven by a
 * small table, and all groups draw their scenes through SceneCard.
 */
import type { StageScene } from "@velmora/format";
import { StyleSheet, Text, View } from "react-native";
import { StageTap, type StageTapProps } from "../controls/StageButton";
import { SheetScroller, StageSheetFrame } from "../controls/StageSheetFrame";
import { StageTitle } from "../controls/StageTitle";
import { stageStyles } from "../controls/themeStyles";
import { dotted, richTitle, sceneLayoutLabelZh } from "../scene/labels";
import { type SceneChoiceProps, sceneChoices } from "./sceneChoice";

export function StageOverviewSheet(props: SceneChoiceProps & { exploreScenes: StageScene[] }) {
  const { theme, activeScenes, currentSceneId } = props;
  // Spare scenes use the detour handler as well, so pressing one calls onEnterDetourScene with its
  // id.
  const choose = sceneChoices(props);
  // One entry for each side group. The heading doubles as the React key and must differ between
  // entries; tag and accented reach the card through the spread. Groups without scenes are
  // dropped, so no heading appears with a count of 0.
  const asides = [
    {
      scenes: props.detourScenes,
      heading: "当前路线补充幕",
      tag: "补充幕",
      untitled: "补充幕",
      accented: true,
    },
    {
      scenes: props.exploreScenes,
      heading: "备选分镜池",
      tag: "备选分镜",
      untitled: "备选幕",
      accented: false,
    },
  ].filter(({ scenes }) => scenes.length > 0);

  return (
    <StageSheetFrame
      {...props}
      title={`演说总览（主线 ${activeScenes.length} 幕）`}
      closeLabel="关闭演说总览"
      heightShare={0.82}
      testID="jor-stage-overview-sheet"
    >
      <SheetScroller maxHeight={440}>
        <View style={styles.grid}>
          {activeScenes.map((scene, index) => (
            <SceneCard
              key={scene.id}
              theme={theme}
              tag={dotted(`第 ${index + 1} 幕`, sceneLayoutLabelZh(scene.layout))}
              title={richTitle(scene)}
              detail={dotted(`${scene.blocks.length} 块`, scene.speakerNotes.trim() && "含备注")}
              selected={scene.id === currentSceneId}
              onPress={choose.main(index)}
            />
          ))}
        </View>
        {asides.map(({ scenes, heading, untitled, ...card }) => (
          <View key={heading} style={styles.grid}>
            <Text
              style={[stageStyles(theme).label, styles.heading]}
            >{`${heading}（${scenes.length}）`}</Text>
            {scenes.map((scene) => (
              <SceneCard
                key={scene.id}
                {...card}
                theme={theme}
                title={richTitle(scene, untitled)}
                onPress={choose.detour(scene.id)}
              />
            ))}
          </View>
        ))}
      </SheetScroller>
    </StageSheetFrame>
  );
}

/**
 * The tag is the small line above the title. Setting accented colours it even when the card is not
 * selected.
 */
interface SceneCardProps extends StageTapProps {
  tag: string;
  title: string;
  detail?: string;
  accented?: boolean;
}

/**
 * Takes its own four props and forwards the rest to StageTap, so selected both reaches the tap
 * target and styles the card here. An empty detail draws no line at all.
 */
function SceneCard({ tag, title, detail, accented, ...tap }: SceneCardProps) {
  const { inset, chosen, label, accent, heading, hint } = stageStyles(tap.theme);
  return (
    <StageTap {...tap} style={[inset, styles.card, tap.selected && chosen]}>
      <Text style={[label, (accented || tap.selected) && accent]}>{tag}</Text>
      <StageTitle text={title} numberOfLines={2} style={heading} />
      {detail ? <Text style={hint}>{detail}</Text> : null}
    </StageTap>
  );
}

/**
 * Two cards of 48% leave 4% of the width for the gap of 10, so they share a line once the grid is
 * at least 250 wide; below that they wrap into one column. The heading takes the full width, which
 * pushes its cards onto the next line.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: "row", flexWrap: "wrap", justifyContent: "space-between", gap: 10 },
  heading: { width: "100%", marginTop: 8 },
  card: { width: "48%", minHeight: 84, gap: 2 },
});
