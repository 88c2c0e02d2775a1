/*
 * Draws the bar above the stage: closing, the two modes, a slot that depends on the mode, and the
 * tools. The slot holds the rehearsal clock in play and undo with redo in the studio, or nothing
 * in a read-only studio. Presses go to the session or its store, and the bar is drawn again from
 * the state that results. The clock is the exception, as it has a store of its own to which
 * RehearsalTimer subscribes.
 */
import { AnimatedChromePresence, HAIRLINE, PILL, ROW } from "@velmora/ui";
import { useSyncExternalStore } from "react";
import { StyleSheet, View } from "react-native";
import { StageButton, StageIconButton } from "../controls/StageButton";
import { perTheme } from "../controls/themeStyles";
import { describeRehearsal } from "../player/rehearsal";
import { useStageWindow } from "../scene/useStageWindow";
import type { ScreenPart } from "./screenProps";

/**
 * The id goes to switchMode and into the key and testID, so "studio" gives jor-stage-mode-studio.
 * "as const" keeps the ids literal, as switchMode takes no plain string.
 */
const MODES = [
  ["play", "演说"],
  ["studio", "编排"],
] as const;

/** Below this width the tools get a row of their own. */
const ONE_ROW_WIDTH = 740;

export function TopBar(part: ScreenPart) {
  const { owner, session, theme, state } = part;
  const { mode } = state.position;
  const { width, compactLandscape } = useStageWindow();
  const styles = stylesOf(theme);
  // A width of 740 still fits one row; at 739 the tools move below.
  const oneRow = width >= ONE_ROW_WIDTH;
  // Hiding the chrome counts in play only, so the studio cannot lose its way out. Pressing the
  // mode that is already on does nothing, because switchMode returns early.
  return (
    <AnimatedChromePresence
      visible={mode === "studio" || state.chromeVisible}
      offsetY={-10}
      reducedMotion={owner.reducedMotion}
      style={styles.bar}
    >
      <View style={[styles.row, { minHeight: compactLandscape ? 46 : 54 }]}>
        <StageIconButton
          theme={theme}
          icon="close"
          accessibilityLabel="退出舞台演说"
          testID="jor-stage-close"
          onPress={session.close}
        />
        <View style={styles.modes}>
          {MODES.map(([id, label]) => (
            <StageButton
              key={id}
              theme={theme}
              label={label}
              testID={`jor-stage-mode-${id}`}
              look={id === mode ? "primary" : "quiet"}
              selected={id === mode}
              onPress={() => session.switchMode(id)}
            />
          ))}
        </View>
        {mode === "play" ? <RehearsalTimer {...part} /> : !owner.readonly && <History {...part} />}
        {oneRow && <Tools {...part} />}
      </View>
      {!oneRow && (
        <View style={[styles.row, styles.toolRow]}>
          <Tools {...part} />
        </View>
      )}
    </AnimatedChromePresence>
  );
}

function RehearsalTimer({ session: { rehearsal }, state, theme }: ScreenPart) {
  // The clock is not part of StageState, so its changes reach this component through the
  // subscription and not through the props.
  const { running, seconds } = useSyncExternalStore(rehearsal.subscribe, rehearsal.get);
  const { text, overTime } = describeRehearsal(seconds, state.script.route?.targetMinutes);
  // Being over time outranks running: a running clock past its target is "warning", a running one
  // within it "tinted", a paused one within it "plain". The reset button stays for a paused clock,
  // as it depends on the seconds alone.
  const onTime = running ? "tinted" : "plain";
  return (
    <>
      <StageButton
        theme={theme}
        icon="clock"
        label={text}
        accessibilityLabel={running ? "暂停彩排计时" : "开始彩排计时"}
        testID="jor-stage-rehearsal-timer"
        look={overTime ? "warning" : onTime}
        onPress={rehearsal.toggle}
        style={stylesOf(theme).timer}
      />
      {seconds > 0 && (
        <StageIconButton
          theme={theme}
          icon="reset"
          accessibilityLabel="清零彩排计时"
          testID="jor-stage-rehearsal-reset"
          onPress={rehearsal.reset}
        />
      )}
    </>
  );
}

function History({ session: { studio }, state: { stage, running }, theme }: ScreenPart) {
  // Any operation under way blocks both buttons, an export too. Tasks may overlap and each removes
  // just its own entry: with "export" and "command" running, the end of the command still leaves
  // the bar busy.
  const busy = running.length > 0;
  return (
    <>
      <StageIconButton
        theme={theme}
        icon="undo"
        accessibilityLabel="撤销演说"
        testID="jor-stage-topbar-undo"
        disabled={busy || !stage.canUndo}
        onPress={studio.onUndo}
      />

      <StageIconButton
        theme={theme}
        icon="redo"
        accessibilityLabel="重做演说"
        testID="jor-stage-topbar-redo"
        disabled={busy || !stage.canRedo}
        onPress={studio.onRedo}
      />
    </>
  );
}

function Tools({ owner, session, state, cast, scene, theme }: ScreenPart) {
  const { store } = session;
  const { showNotes } = state;
  // Taken from the stage and not from the theme prop, which is the palette of the scene on screen.
  // The icon shows where a press leads: a sun while the stage is dark.
  const isDark = state.stage.themeId === "stage-dark";
  // Read before closing, so the node shown in the map is the one that was on screen at the press.
  // Without a node, or an owner that can show it, there is no locate button.
  const nodeId = scene?.focusNodeId;
  // Notes can be toggled on a read-only stage, since that changes the screen alone, while the
  // theme belongs to the stage. In the live button the icon follows the connection, but label and
  // look follow the publication: a cast that lost its connection still reads "投屏中", with the plain
  // cloud.
  return (
    <>
      {nodeId && owner.onSelectFocusNode ? (
        <StageIconButton
          theme={theme}
          icon="locate"
          accessibilityLabel="定位到脑图对应节点"
          testID="jor-stage-locate-node"
          onPress={() => session.close().then(() => owner.onSelectFocusNode?.(nodeId))}
        />
      ) : null}
      <StageIconButton
        theme={theme}
        icon="note"
        accessibilityLabel={showNotes ? "隐藏讲者备注" : "显示讲者备注"}
        testID="jor-stage-toggle-notes"
        selected={showNotes}
        onPress={() => store.update({ showNotes: !showNotes })}
      />
      <StageIconButton
        theme={theme}
        icon={isDark ? "sun" : "moon"}
        accessibilityLabel={isDark ? "切换到暖纸亮色舞台" : "切换到暗夜剧场舞台"}
        testID="jor-stage-theme-toggle"
        disabled={owner.readonly || state.running.length > 0}
        onPress={session.studio.onToggleTheme}
      />
      <StageIconButton
        theme={theme}
        icon="outline"
        accessibilityLabel="打开演说提纲"
        testID="jor-stage-outline-toggle"
        onPress={() => store.showSheet("outline")}
      />
      <StageIconButton
        theme={theme}
        icon="sheets"
        accessibilityLabel="打开演说总览网格"
        testID="jor-stage-overview-toggle"
        onPress={() => store.showSheet("overview")}
      />
      <StageButton
        theme={theme}
        icon={cast.liveConnected ? "cloud-check" : "cloud"}
        label={cast.livePubId ? "投屏中" : "投屏"}
        accessibilityLabel={cast.livePubId ? "管理在线投屏" : "开启在线投屏"}
        testID="jor-stage-live-btn"
        look={cast.livePubId ? "tinted" : "plain"}
        onPress={() => store.showSheet("live")}
      />
    </>
  );
}

/**
 * The auto margin takes up the free width, which keeps the modes on the left and pushes what
 * follows to the right edge. React Native views do not shrink by default, so the timer asks for it
 * to give way in a narrow row.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    bar: { paddingHorizontal: 10, borderBottomWidth: HAIRLINE, borderBottomColor: theme.border },
    row: { ...ROW, gap: 4 },
    toolRow: { justifyContent: "space-around", paddingVertical: 4 },
    modes: { ...ROW, ...PILL, marginRight: "auto", backgroundColor: theme.surfaceAlt },
    timer: { flexShrink: 1, paddingHorizontal: 12 },
  }),
);
