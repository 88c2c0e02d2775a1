/*
 * Draws a pressable card with a title, a text cut at two lines and an optional picture before
 * them. Whether it is selected is the owner's decision, and that one flag sets the surface, the
 * title's colour and the check mark together.
 */
import { type ControlProps, font, sheetStyles, surfaces, Tappable, UiIcon } from "@velmora/ui";
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "./dialogStyles";

interface ChoiceCardProps extends ControlProps {
  title: string;
  text: string;
  selected: boolean;
  /** Stands left of the texts. */
  picture?: ReactNode;
}

/** One of several described choices, such as a structure or a theme. */
export function ChoiceCard({ title, text, selected, picture, style, ...control }: ChoiceCardProps) {
  // The frame is only read here and stays in control, so the Tappable receives it with the other
  // props.
  const { colors, styles } = control.frame;
  // The caller's style comes last and wins over the card's own.
  return (
    <Tappable
      {...control}
      aria-selected={selected}
      style={[sheetStyles.card, own.card, surfaces(colors)[selected ? "active" : "card"], style]}
    >
      {picture}
      <View style={[dialogStyles.fill, own.texts]}>
        <View style={dialogStyles.row}>
          <Text style={[own.title, { color: selected ? colors.brand : colors.textPrimary }]}>
            {title}
          </Text>
          {selected && <UiIcon name="check" size={16} color={colors.brand} />}
        </View>
        <Text numberOfLines={2} style={styles.caption}>
          {text}
        </Text>
      </View>
    </Tappable>
  );
}

const own = StyleSheet.create({
  card: { flexDirection: "row", padding: 12, gap: 12 },
  texts: { gap: 3 },
  title: { ...font(15, 21, "600"), flex: 1 },
});
