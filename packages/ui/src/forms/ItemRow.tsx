import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { type PresentationFrame, perPalette } from "../theme/frame";
import { font, padding, ROW } from "../theme/parts";

const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    row: {
      ...ROW,
      ...padding(12, 9),
      flexWrap: "wrap",
      gap: 8,
      borderRadius: 10,
      borderWidth: 1,
      borderColor: colors.border,
    },
    marked: { borderColor: colors.brand },
    texts: { flexGrow: 1, flexBasis: 150, minWidth: 0 },
    title: { ...font(14, 20, "600"), color: colors.textPrimary },
    controls: { ...ROW, flexWrap: "wrap", flexShrink: 1, gap: 6 },
  }),
);

interface ItemRowProps {
  frame: PresentationFrame;
  title: string;
  detail: string;
  selectable?: boolean;
  /** Outlined in the brand colour. */
  marked?: boolean;
  testID?: string;
  /** Small buttons or a tag: beside the texts, or below them where they need the room. */
  children?: ReactNode;
}

/** One item of a list inside a card. */
export function ItemRow({
  frame,
  title,
  detail,
  selectable,
  marked,
  testID,
  children,
}: ItemRowProps) {
  const styles = stylesOf(frame.colors);
  return (
    <View testID={testID} style={[styles.row, marked && styles.marked]}>
      <View style={styles.texts}>
        <Text selectable={selectable} numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        <Text style={frame.styles.caption}>{detail}</Text>
      </View>
      {children ? <View style={styles.controls}>{children}</View> : null}
    </View>
  );
}
