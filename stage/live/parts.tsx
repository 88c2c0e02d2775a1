import type { StageThemePalette } from "@velmora/format";
import { PILL } from "@velmora/ui";
import type { ReactNode } from "react";
import { StyleSheet, Text, View } from "react-native";
import { stageStyles } from "../controls/themeStyles";
import type { OptionTally } from "./interaction";

// The pieces of the presenter's and the audience's sheets.

interface Themed {
  theme: StageThemePalette;
}

interface LiveCardProps extends Themed {
  title: string;
  /** Stands beside the title. */
  action?: ReactNode;
  children: ReactNode;
}

export function LiveCard({ theme, title, action, children }: LiveCardProps) {
  const { card, row, fill, heading } = stageStyles(theme);
  return (
    <View style={card}>
      <View style={row}>
        <Text style={[heading, fill]}>{title}</Text>
        {action}
      </View>
      {children}
    </View>
  );
}

export function OptionResult({ theme, tally }: Themed & { tally: OptionTally }) {
  const { row, fill, body, hint, figures } = stageStyles(theme);
  return (
    <View style={styles.option}>
      <View style={row}>
        <Text style={[body, fill]}>{tally.option}</Text>
        <Text style={[hint, figures]}>{tally.result}</Text>
      </View>
      <View style={[styles.bar, { backgroundColor: theme.border }]}>
        <View style={[styles.bar, { width: `${tally.percent}%`, backgroundColor: theme.accent }]} />
      </View>
    </View>
  );
}

interface QuestionRowProps extends Themed {
  text: string;
  status: string;
  taken: boolean;
  children?: ReactNode;
}

export function QuestionRow({ theme, text, status, taken, children }: QuestionRowProps) {
  const { inset, row, fill, body, label, accent } = stageStyles(theme);
  return (
    <View style={[inset, styles.option]}>
      <Text style={body}>{text}</Text>
      <View style={row}>
        <Text style={[label, fill, taken && accent]}>{status}</Text>
        {children}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  option: { gap: 6 },
  bar: { ...PILL, height: 6, overflow: "hidden" },
});
