/*
 * Draws the row of shortcuts used while a node's title is edited: add a child, add a sibling, open
 * the note, and finish. Two independent measures shape it. The width, corrected for the font
 * scale, decides wording and padding, and `useCompactHeight` decides between the normal and the
 * compact styles. The bar keeps no state of its own and reports presses through its callbacks.
 */
import { memo } from "react";
import { StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { Tappable } from "../controls/Tappable";
import { UiIcon } from "../icons/UiIcon";
import { useCompactHeight } from "../system/keyboard";
import type { PresentationFrame } from "../theme/frame";
import { useLayoutMetrics } from "../theme/useLayoutMetrics";

interface KeyboardEditingBarProps {
  frame: PresentationFrame;
  busy?: boolean;
  readonly?: boolean;
  canAddSibling?: boolean;
  hasNote?: boolean;
  onAddChild: () => void;
  onAddSibling: () => void;
  onOpenNote: () => void;
  onDone: () => void;
}

/** The chips above the keyboard while a node's title is edited. */
export const KeyboardEditingBar = memo(function KeyboardEditingBar(props: KeyboardEditingBarProps) {
  const { frame, busy, readonly, canAddSibling, hasNote } = props;
  const { colors, styles } = frame;
  const { width, isWideScreen } = useLayoutMetrics();
  const compact = useCompactHeight();
  // Width in units of unscaled text: larger type leaves less room, just as a smaller window does.
  // A width of 390 at scale 1 leaves 390, so nothing shrinks; at scale 1.1 it leaves about 355,
  // which is both tight and narrow.
  const room = width / useWindowDimensions().fontScale;
  // Narrow always implies tight, since 356 is below 384. Between the two, as with 412 at scale 1.1
  // (about 375), only the padding shrinks and the words stay.
  const narrow = room < 356;
  // With their full padding the four would not fit, and "完成" would break in two.
  const tight = room < 384;
  // Blocks adding nodes. The note and done buttons check `busy` alone, so a readonly node can
  // still show its note and the user can still leave the bar.
  const locked = busy || readonly;
  // Shared by the four buttons. The tight padding comes last in the list so that it wins over the
  // chip styles. The done button passes its own `style` after the spread, which replaces this list
  // entirely, and so it has to repeat `own.tight`.
  const chip = {
    frame,
    hitSlop: 4,
    style: [styles.keyboardChip, compact && styles.keyboardChipCompact, tight && own.tight],
  };

  return (
    <View
      role="toolbar"
      aria-label="编辑快捷操作"
      style={[styles.keyboardBar, compact && styles.keyboardBarCompact, isWideScreen && own.wide]}
    >
      <Tappable
        {...chip}
        testID="jor-keyboard-add-child"
        label="保存并添加子节点"
        disabled={locked}
        onPress={props.onAddChild}
      >
        <UiIcon name="add" size={16} color={colors.brand} />
        <Text style={styles.keyboardChipLabel}>{narrow ? "下级" : "子节点"}</Text>
      </Tappable>
      <Tappable
        {...chip}
        testID="jor-keyboard-add-sibling"
        label="保存并添加同级节点"
        disabled={locked || !canAddSibling}
        onPress={props.onAddSibling}
      >
        <UiIcon name="sibling" size={16} color={colors.textSecondary} />
        <Text style={styles.keyboardChipLabel}>同级</Text>
      </Tappable>
      <Tappable
        {...chip}
        testID="jor-keyboard-note"
        label="保存并编辑备注"
        disabled={busy}
        onPress={props.onOpenNote}
      >
        <UiIcon name="note" size={15} color={colors.textSecondary} />
        {!narrow && <Text style={styles.keyboardChipLabel}>备注</Text>}
        {hasNote && <View style={styles.keyboardNoteDot} />}
      </Tappable>
      <Tappable
        {...chip}
        filled
        testID="jor-node-done"
        label="完成"
        disabled={busy}
        onPress={props.onDone}
        style={[
          styles.keyboardDoneButton,
          compact && styles.keyboardDoneButtonCompact,
          own.done,
          tight && own.tight,
        ]}
      >
        <UiIcon name="check" size={16} color={colors.canvas} />
        <Text numberOfLines={1} style={styles.keyboardDoneLabel}>
          完成
        </Text>
      </Tappable>
    </View>
  );
});

/**
 * The automatic margin pushes the done button to the far end, away from the other three. On wide
 * screens the bar stops growing at 540 and is centred.
 */
const own = StyleSheet.create({
  wide: { width: "100%", maxWidth: 540, alignSelf: "center" },
  tight: { paddingHorizontal: 9 },
  done: { marginLeft: "auto", flexShrink: 1 },
});
