/*
 * Lays out the editor's top bar: the back button and the document's title on the left, the tools
 * on the right. The window decides which tools appear: two islands on wide screens, otherwise a
 * fit button and the view switch. The header's props are passed down whole, so the parts read
 * their own flags and callbacks from them. The tools sit in an `Aside` that is told when a node is
 * being edited.
 */
import { memo } from "react";
import { StyleSheet, View } from "react-native";
import { IconButton } from "../controls/buttons";
import { Aside } from "../motion/Frozen";
import { ROW } from "../theme/parts";
import { touches } from "../theme/touches";
import { useLayoutMetrics } from "../theme/useLayoutMetrics";
import { HeaderDocument } from "./HeaderDocument";
import { DocumentIsland, EditingIsland, ROOMY_WIDTH } from "./HeaderIslands";
import type { EditorHeaderProps } from "./headerProps";
import { ViewSegmentedControl } from "./ViewSegmentedControl";

/** The editor's top bar. It floats over the map, and its gaps let touches through. */
export const EditorHeader = memo(function EditorHeader(props: EditorHeaderProps) {
  const { frame, busy, editing = false, onBack } = props;
  const { width, height, isWideScreen } = useLayoutMetrics();
  // Height matters only while editing: a window 459 high is compact then, one of 460 is not, and
  // without editing neither is.
  const compact = editing && height < 460;
  // Both choices are module-level components, so their identity is stable between renders.
  // Crossing the wide-screen limit changes the element type, and React then remounts the tools and
  // drops any state inside them.
  const Tools = isWideScreen ? WideTools : PhoneTools;
  return (
    <View
      style={[
        frame.styles.editorHeader,
        compact && frame.styles.editorHeaderCompact,
        isWideScreen && own.wide,
        touches["box-none"],
      ]}
    >
      <View style={[own.left, touches["box-none"]]}>
        <IconButton
          frame={frame}
          name="back"
          label="返回文档"
          testID="jor-back"
          floating
          compact={compact || (isWideScreen && width < ROOMY_WIDTH)}
          disabled={busy}
          onPress={onBack}
        />
        <HeaderDocument {...props} compact={compact} />
      </View>
      <Aside when={editing}>
        <Tools {...props} />
      </Aside>
    </View>
  );
});

function PhoneTools(props: EditorHeaderProps) {
  const { frame, view, busy, onFit, onLocate } = props;
  // Outside the map view the fit button goes away, and with it the long press that locates the
  // current node. The view switch drops its text below a width of 372: 371 shows icons, 372 shows
  // words.
  const { width } = useLayoutMetrics();
  return (
    <View style={[own.right, touches["box-none"]]}>
      {view === "map" && (
        <IconButton
          frame={frame}
          name="fit"
          size={19}
          floating
          label="适配脑图"
          hint="轻点查看整图，长按定位当前节点"
          testID="jor-fit-map"
          disabled={busy}
          onPress={onFit}
          onLongPress={onLocate}
        />
      )}
      <ViewSegmentedControl {...props} iconOnly={width < 372} />
    </View>
  );
}

function WideTools(props: EditorHeaderProps) {
  return (
    <>
      <EditingIsland {...props} />
      <DocumentIsland {...props} />
    </>
  );
}

const own = StyleSheet.create({
  wide: { justifyContent: "space-between" },
  left: { ...ROW, flexShrink: 1, minWidth: 0, gap: 8 },
  right: { ...ROW, marginLeft: "auto", gap: 8 },
});
