/*
 * Builds the two tool groups of the wide header, one for editing the map and one for the document.
 * Both call `useIsland`, which turns the window's metrics and the busy and readonly flags into
 * shared styles and button props. As the window narrows, buttons first lose their text and then
 * some of them disappear. The view switch sits in the editing island on expanded layouts and in
 * the document island on medium ones.
 */
import { StyleSheet, View } from "react-native";
import { HeaderToolButton } from "../controls/buttons";
import { useLayoutMetrics } from "../theme/useLayoutMetrics";
import type { EditorHeaderProps } from "./headerProps";
import { NODE_TOOLS } from "./nodeTools";
import { ViewSegmentedControl } from "./ViewSegmentedControl";

/** Below this window width the islands drop their lesser tools. */
export const ROOMY_WIDTH = 720;

/**
 * A hook, so each island must call it unconditionally at its top. It returns the layout metrics as
 * well, which spares the islands a second call.
 */
function useIsland({ frame, busy, readonly }: EditorHeaderProps) {
  const metrics = useLayoutMetrics();
  // 720 itself is roomy, 719 is not. Without the room, the sheets, theme and stage buttons are
  // left out.
  const roomy = metrics.width >= ROOMY_WIDTH;
  // Up to a tablet held upright, every pixel that the tools give up goes to the title.
  const tight = !metrics.isExpanded;
  // On expanded layouts this is `false`, which React Native ignores as a style.
  const style = tight && own.tightTool;
  return {
    ...metrics,
    roomy,
    islandStyle: [frame.styles.headerIsland, tight && own.tightIsland],
    tool: { frame, style, disabled: busy },
    // For tools that change the map. An undefined `possible` disables the button just like
    // `false`, so a caller that forgets `canUndo` gets a dead button, not an unguarded one. Tools
    // with no condition of their own pass `true` and depend on busy and readonly alone.
    editTool: (possible: boolean | undefined) => ({
      frame,
      style,
      disabled: busy || readonly || !possible,
    }),
    // Gives the visible text from a certain width on and undefined below it. With 1120 and "属性", a
    // window of 1119 shows the icon alone, and the tool keeps its `accessibilityLabel`.
    labelFrom: (leastWidth: number, label: string) =>
      metrics.width >= leastWidth ? label : undefined,
  };
}

/** The tools of a wide header that work on the map and its nodes. */
export function EditingIsland(props: EditorHeaderProps) {
  // The add button gets its text from 960 on expanded layouts but already from 800 otherwise,
  // because the view switch then takes no room in this island. The AI tool is removed on a
  // readonly map, whereas the other editing tools stay visible and are disabled.
  const { width, isExpanded, roomy, islandStyle, tool, editTool, labelFrom } = useIsland(props);
  // One element used in several places, which is fine because React elements are immutable
  // descriptions.
  const divider = <View style={props.frame.styles.toolbarDivider} />;
  return (
    <View style={islandStyle}>
      {isExpanded && <ViewSegmentedControl {...props} inline iconOnly={width < 960} />}
      {isExpanded && divider}
      <HeaderToolButton {...NODE_TOOLS.undo} {...editTool(props.canUndo)} onPress={props.onUndo} />
      <HeaderToolButton {...NODE_TOOLS.redo} {...editTool(props.canRedo)} onPress={props.onRedo} />
      {divider}
      <HeaderToolButton {...NODE_TOOLS.edit} {...editTool(true)} onPress={props.onEditNode} />
      <HeaderToolButton
        {...NODE_TOOLS.addChild}
        {...editTool(true)}
        primary
        label={labelFrom(isExpanded ? 960 : 800, "子节点")}
        onPress={props.onAddChild}
      />
      {props.onAddSibling && (
        <HeaderToolButton
          {...NODE_TOOLS.addSibling}
          {...editTool(props.canAddSibling)}
          onPress={props.onAddSibling}
        />
      )}
      <HeaderToolButton {...NODE_TOOLS.more} {...tool} onPress={props.onNodeMore} />
      {divider}
      {roomy && (
        <HeaderToolButton
          {...tool}
          testID="jor-header-sheets"
          icon="sheets"
          label={labelFrom(1240, "布局")}
          accessibilityLabel="图页与布局方向"
          onPress={props.onOpenSheets}
        />
      )}
      {roomy && (
        <HeaderToolButton
          {...tool}
          testID="jor-header-theme"
          icon="palette"
          label={labelFrom(1240, "主题")}
          accessibilityLabel="图面主题"
          onPress={props.onOpenTheme}
        />
      )}
      <HeaderToolButton
        {...tool}
        testID="jor-header-inspector"
        icon="sliders"
        label={labelFrom(1120, "属性")}
        accessibilityLabel="节点属性与备注"
        active={props.inspectorOpen}
        onPress={props.onToggleInspector}
      />
      {!props.readonly && isExpanded && (
        <HeaderToolButton
          {...editTool(true)}
          testID="jor-header-ai"
          icon="ai"
          label={labelFrom(1240, "AI")}
          accessibilityLabel="AI 分支助手"
          onPress={props.onOpenAi}
        />
      )}
    </View>
  );
}

/** The tools of a wide header that work on the document as a whole. */
export function DocumentIsland(props: EditorHeaderProps) {
  // None of these tools looks at `readonly`, so finding, presenting and sharing stay available on
  // a readonly map. The view switch turns to icons below 760 here, against 960 in the editing
  // island.
  const { width, isMedium, isExpanded, roomy, islandStyle, tool, labelFrom } = useIsland(props);
  return (
    <View style={islandStyle}>
      <HeaderToolButton
        {...tool}
        testID="jor-header-find"
        icon="search"
        accessibilityLabel="页内查找节点"
        active={props.findOpen}
        onPress={props.onOpenFind}
      />
      {isMedium && <ViewSegmentedControl {...props} inline iconOnly={width < 760} />}
      {roomy && (
        <HeaderToolButton
          {...tool}
          testID="jor-header-stage"
          icon="stage"
          label={labelFrom(1120, "演示")}
          accessibilityLabel="进入舞台演示"
          onPress={props.onOpenStage}
        />
      )}
      {isExpanded && (
        <HeaderToolButton
          {...tool}
          testID="jor-header-export"
          icon="share"
          label={labelFrom(1240, "分享")}
          accessibilityLabel="分享与协作"
          onPress={props.onOpenExport}
        />
      )}
    </View>
  );
}

/**
 * Applied when the layout is not expanded. The tool style travels inside `tool` and `editTool`, so
 * a `style` written after either spread would replace it.
 */
const own = StyleSheet.create({
  tightIsland: { gap: 0, paddingHorizontal: 3 },
  tightTool: { minWidth: 34 },
});
