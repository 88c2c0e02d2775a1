/*
 * Draws one tappable sheet row: the leading node, a one-line title above an optional detail, then
 * the trailing node. Props that do not describe the layout pass through to StageTap, and the row
 * also reads theme and selected from them to style itself.
 */
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { StageTap, type StageTapProps } from "../controls/StageButton";
import { StageTitle } from "../controls/StageTitle";
import { stageStyles } from "../controls/themeStyles";

interface ListRowProps extends StageTapProps {
  /** Markdown. */
  title: string;
  detail?: string;
  /**
   * A cap on the detail text, 1 unless the caller passes more. It has no effect without a detail.
   */
  detailLines?: number;
  leading?: ReactNode;
  trailing?: ReactNode;
}

export function ListRow({
  title,
  detail,
  detailLines = 1,
  leading,
  trailing,
  ...tap
}: ListRowProps) {
  const { inset, row, chosen, fill, body, bold, accent, hint } = stageStyles(tap.theme);
  return (
    <StageTap {...tap} style={[inset, row, styles.row, tap.selected && chosen]}>
      {leading}
      <View style={fill}>
        <StageTitle text={title} numberOfLines={1} style={[body, tap.selected && [bold, accent]]} />
        {detail ? (
          <Text numberOfLines={detailLines} style={hint}>
            {detail}
          </Text>
        ) : null}
      </View>
      {trailing}
    </StageTap>
  );
}

const styles = StyleSheet.create({ row: { minHeight: 48, paddingVertical: 8, gap: 12 } });
