/*
 * Lays out the studio panel: a read-only notice, the notes card, the tab row and the content of
 * the chosen tab. The screen supplies document state and callbacks through `panel`, and
 * usePanelState adds the panel's own drafts, which are handed on as `local`. Content is mounted
 * for the chosen tab alone, so a draft that must survive a change of tab has to live in that hook,
 * called here above the tabs. The notes card stands outside the tabs and does not depend on which
 * one is chosen.
 */
import { CENTERED, font, HAIRLINE } from "@velmora/ui";
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { StageTap } from "../../controls/StageButton";
import { perTheme, stageStyles } from "../../controls/themeStyles";
import { CanvasTab } from "./CanvasTab";
import { PublishTab } from "./PublishTab";
import type { PanelPart, StudioPanelProps } from "./panelProps";
import { usePanelState } from "./panelState";
import { ControlRow, PanelCard, PanelInput } from "./parts";
import { RouteCard } from "./RouteCard";
import { SceneCard } from "./SceneCard";

/**
 * `as const` keeps the ids as literals, and the tab state takes its type from them. A new entry
 * also needs its own branch in the render below, or its tab opens onto nothing.
 */
const TABS = [
  { id: "routes", label: "路线" },
  { id: "canvas", label: "画面与内容" },
  { id: "publish", label: "发布与导出" },
] as const;

export function StageStudioPanel(panel: StudioPanelProps) {
  const [tab, setTab] = useState<(typeof TABS)[number]["id"]>("routes");
  const local = usePanelState(panel);
  const { theme, currentScene } = panel;
  const { inset, hint, accent } = stageStyles(theme);
  const styles = stylesOf(theme);
  return (
    <View style={styles.panel}>
      {panel.readonly && (
        <Text style={[inset, hint]}>
          当前文档为只读状态，仅可浏览、导出与切换视图，无法修改演说稿。
        </Text>
      )}
      {panel.showNotes && currentScene && <NotesCard key={currentScene.id} panel={panel} />}
      <View role="tablist" style={styles.tabs}>
        {TABS.map(({ id, label }) => (
          <StageTap
            key={id}
            theme={theme}
            role="tab"
            testID={`jor-stage-studio-tab-${id}`}
            selected={id === tab}
            onPress={() => setTab(id)}
            style={[styles.tab, id === tab && styles.underlined]}
          >
            <Text style={[styles.tabLabel, id === tab && accent]}>{label}</Text>
          </StageTap>
        ))}
      </View>
      {tab === "routes" && <RouteCard panel={panel} local={local} />}
      {tab === "routes" && <SceneCard panel={panel} local={local} />}
      {tab === "canvas" && currentScene && <CanvasTab panel={panel} scene={currentScene} />}
      {tab === "publish" && <PublishTab panel={panel} local={local} />}
    </View>
  );
}

/**
 * The draft belongs to the screen; leaving the field and pressing the button run the same commit.
 * StageStudioPanel keys this card by scene id, so a change of scene mounts a new input instead of
 * reusing the one that had the focus.
 */
function NotesCard({ panel }: PanelPart) {
  const aside = <Text style={stageStyles(panel.theme).hint}>默认不随分享页公开</Text>;
  return (
    <PanelCard
      panel={panel}
      title="讲者私密备注"
      aside={aside}
      testID="jor-stage-studio-notes-card"
    >
      <PanelInput
        panel={panel}
        ref={panel.notesInputRef}
        tall={88}
        testID="jor-stage-notes-input"
        placeholder="记录本幕演说提词、口播节奏与关键数据提示…"
        value={panel.notesDraft}
        onChangeText={panel.onChangeNotesDraft}
        onLeave={panel.onCommitNotesDraft}
      />
      <ControlRow
        panel={panel}
        controls={[
          {
            label: "保存讲者备注",
            testID: "jor-stage-notes-save",
            look: "primary",
            run: panel.onCommitNotesDraft,
          },
        ]}
      />
    </PanelCard>
  );
}

/**
 * An unselected tab already has a transparent border of 2, which `underlined` merely recolours, so
 * selecting a tab does not shift its label.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    panel: { gap: 12 },
    tabs: { flexDirection: "row", borderBottomWidth: HAIRLINE, borderBottomColor: theme.border },
    tab: {
      ...CENTERED,
      flex: 1,
      minHeight: 44,
      borderBottomWidth: 2,
      borderBottomColor: "transparent",
    },
    underlined: { borderBottomColor: theme.accent },
    tabLabel: { ...font(14, 20, "600"), color: theme.muted },
  }),
);
