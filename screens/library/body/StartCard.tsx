/*
 * Draws one way of starting a map as a pressable card with an icon, a title, a description and an
 * optional badge. What it shows comes from `option`; the remaining props go straight to the
 * pressable.
 */
import { DesignTokens } from "@velmora/tokens";
import {
  FILL_ROW,
  font,
  type PresentationFrame,
  padding,
  ROW,
  sheetStyles,
  surfaces,
  Tag,
  Tappable,
  UiIcon,
  type UiIconName,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";

export interface StartOption {
  /** Also the card's test identifier. */
  id: string;
  icon: UiIconName;
  title: string;
  desc: string;
  /**
   * Adds a tag after the title and gives the card a brand-coloured border. An empty string counts
   * as no badge.
   */
  badge?: string;
}

interface StartCardProps {
  option: StartOption;
  frame: PresentationFrame;
  disabled?: boolean;
  onPress: () => void;
}

/** One way to start a map. */
export function StartCard({
  option: { id, icon, title, desc, badge },
  ...control
}: StartCardProps) {
  // `control` is spread onto the pressable, so a prop added to StartCardProps outside `option` is
  // passed on as well.
  const { colors, styles } = control.frame;
  const { card, inset } = surfaces(colors);
  return (
    <Tappable
      {...control}
      label={title}
      testID={id}
      style={[own.card, card, badge ? { borderColor: colors.brand } : null]}
    >
      <View style={[sheetStyles.entryGlyph, inset]}>
        <UiIcon name={icon} size={20} color={colors.brand} />
      </View>
      <View style={own.texts}>
        <View style={own.titleRow}>
          <Text numberOfLines={1} style={[styles.rowTitle, own.title]}>
            {title}
          </Text>
          {badge ? <Tag frame={control.frame}>{badge}</Tag> : null}
        </View>
        <Text numberOfLines={2} style={styles.caption}>
          {desc}
        </Text>
      </View>
      <UiIcon name="chevron-right" size={17} color={colors.brand} />
    </Tappable>
  );
}

/**
 * The title may shrink, so a long one is cut to its single line instead of pushing the badge out
 * of the row.
 */
const own = StyleSheet.create({
  card: { ...ROW, ...padding(14, 12), gap: 12, borderRadius: DesignTokens.radius.popover },
  texts: { ...FILL_ROW, gap: 2 },
  titleRow: { ...ROW, gap: 8 },
  title: { ...font(15, 22, "600"), flexShrink: 1 },
});
