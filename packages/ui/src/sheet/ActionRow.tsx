/*
 * Draws the rows of a menu and the groups that hold them. A group passes the frame and the busy
 * state to its rows and tells the last one that it is last. Each row turns its item into a
 * tappable surface with an icon, a label and an optional hint.
 */
import { StyleSheet, Text, View } from "react-native";
import { Tappable } from "../controls/Tappable";
import type { UiIconName } from "../icons/glyphs";
import { UiIcon } from "../icons/UiIcon";
import type { PresentationFrame } from "../theme/frame";
import { FILL_ROW, font, ROW } from "../theme/parts";

export interface ActionRowItem {
  /** Also the row's test identifier. */
  id: string;
  label: string;
  icon: UiIconName;
  hint?: string;
  /**
   * Colours the icon and the label, and also marks the row as destructive.
   */
  danger?: boolean;
  /** Removes something, although it is not drawn as a danger. */
  destructive?: boolean;
  /**
   * Either this or the menu's own flag is enough to disable the row.
   */
  disabled?: boolean;
  onPress: () => void;
}

interface ActionRowProps {
  item: ActionRowItem;
  frame: PresentationFrame;
  /** The whole menu is busy. */
  disabled?: boolean;
  /**
   * Drops the bottom border, as no row follows that it could separate.
   */
  last?: boolean;
}

/**
 * In each style list the later entry wins, so the row's own styles have to follow the frame's, and
 * the danger style comes last to keep its colour.
 */
export function ActionRow({ item, frame, disabled, last }: ActionRowProps) {
  const { colors, styles } = frame;
  return (
    <Tappable
      frame={frame}
      label={item.label}
      testID={item.id}
      disabled={disabled || item.disabled}
      destructive={item.danger || item.destructive}
      onPress={item.onPress}
      style={[styles.actionRow, last && own.last]}
    >
      <View style={own.content}>
        <UiIcon
          name={item.icon}
          size={20}
          color={item.danger ? colors.danger : colors.textSecondary}
        />
        <Text numberOfLines={1} style={[styles.body, own.label, item.danger && styles.dangerText]}>
          {item.label}
        </Text>
        {item.hint ? <Text style={styles.caption}>{item.hint}</Text> : null}
      </View>
    </Tappable>
  );
}

/** One rounded group of a menu. An empty group draws nothing. */
export function ActionGroup({
  items,
  frame,
  disabled,
}: Pick<ActionRowProps, "frame" | "disabled"> & { items: readonly ActionRowItem[] }) {
  if (items.length === 0) return null;
  // The ids serve as keys, so they must be unique within a group.
  return (
    <View style={frame.styles.sheetGroup}>
      {items.map((item, index) => (
        <ActionRow
          key={item.id}
          item={item}
          frame={frame}
          disabled={disabled}
          last={index === items.length - 1}
        />
      ))}
    </View>
  );
}

const own = StyleSheet.create({
  last: { borderBottomWidth: 0 },
  content: { ...ROW, gap: 12 },
  label: { ...FILL_ROW, ...font(15, 22), marginLeft: 1 },
});
