/*
 * Draws the phone's node toolbar: undo and redo, then edit, add sibling, add child and more.
 * Names, icons and test ids come from `NODE_TOOLS`, which the wide header shares, so the same
 * action reads alike in both places. The bar measures its own width after layout and shortens the
 * add button when space is short or the system font is large. Presses go straight to the callbacks
 * in the props.
 */
import { memo, useState } from "react";
import { Text, useWindowDimensions, View } from "react-native";
import { IconButton } from "../controls/buttons";
import { Tappable } from "../controls/Tappable";
import { UiIcon } from "../icons/UiIcon";
import type { PresentationFrame } from "../theme/frame";
import { NODE_TOOLS } from "./nodeTools";

interface EditorToolbarProps {
  frame: PresentationFrame;
  busy?: boolean;
  readonly?: boolean;
  canUndo?: boolean;
  canRedo?: boolean;
  canAddSibling?: boolean;
  onAdd: () => void;
  /**
   * Without this callback the sibling button is not drawn at all, while a missing or false
   * `canAddSibling` only disables it.
   */
  onAddSibling?: () => void;
  /** A long press on the add button. */
  onAddMore?: () => void;
  onUndo: () => void;
  onRedo: () => void;
  onEdit: () => void;
  onMore: () => void;
}

/** The floating node toolbar at the bottom of a phone. */
export const EditorToolbar = memo(function EditorToolbar(props: EditorToolbarProps) {
  const { frame, busy, readonly, onAddSibling, onAddMore } = props;
  const { colors, styles } = frame;
  const { width, fontScale } = useWindowDimensions();
  // A guess for the first render, wide enough to show the add button's text. `onLayout` replaces
  // it with the measured width.
  const [barWidth, setBarWidth] = useState(360);
  // A bar 343 wide is compact and one of 344 is not. A font scale above 1.25 makes it compact at
  // any width, since the text grows while the bar does not. The add button then loses its visible
  // text but keeps its accessibility label.
  const compact = barWidth < 344 || fontScale > 1.25;
  // Guards the tools that change the map. The more button checks `busy` alone, so its menu can
  // still be opened on a readonly map.
  const locked = busy || readonly;

  // A plain function that returns elements, not a component: defined inside the render, a
  // component would get a new identity each time and be remounted.
  const button = (tool: keyof typeof NODE_TOOLS, onPress: () => void, disabled?: boolean) => {
    const { testID, icon, accessibilityLabel } = NODE_TOOLS[tool];
    return (
      <IconButton
        frame={frame}
        testID={testID}
        name={icon}
        size={20}
        label={accessibilityLabel}
        disabled={disabled}
        onPress={onPress}
        style={SQUEEZABLE}
      />
    );
  };

  return (
    <View
      role="toolbar"
      aria-label="当前节点操作"
      onLayout={({ nativeEvent }) => setBarWidth(nativeEvent.layout.width)}
      style={[styles.editorToolbar, width > 560 && styles.editorToolbarWide]}
    >
      {button("undo", props.onUndo, locked || !props.canUndo)}
      {button("redo", props.onRedo, locked || !props.canRedo)}
      <View style={styles.toolbarDivider} />
      <View style={styles.toolbarSpace} />
      {button("edit", props.onEdit, locked)}
      {onAddSibling && button("addSibling", onAddSibling, locked || !props.canAddSibling)}
      <Tappable
        frame={frame}
        filled
        testID={NODE_TOOLS.addChild.testID}
        label={NODE_TOOLS.addChild.accessibilityLabel}
        accessibilityHint={onAddMore && "长按选择添加子节点或同级节点"}
        disabled={locked}
        onPress={props.onAdd}
        onLongPress={onAddMore}
        style={[styles.addButton, compact && styles.addButtonCompact]}
      >
        <UiIcon name="add" size={19} color={colors.canvas} />
        {!compact && <Text style={styles.addLabel}>子节点</Text>}
      </Tappable>
      {button("more", props.onMore, busy)}
    </View>
  );
});

const SQUEEZABLE = { flexShrink: 1 };
