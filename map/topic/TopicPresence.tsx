/*
 * Shows who else is on a topic as a short row of coloured pills with initials. The first two
 * collaborators get a pill each, and any others are summed up in one count. The row takes no
 * touches, so presses reach the topic beneath, and it is hidden from accessibility services.
 */
import { collaboratorColor, collaboratorInitials, type PresenceRecord } from "@velmora/model";
import { isDarkColors, type PaletteColors } from "@velmora/tokens";
import { CENTERED, font, perPalette, ROW } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";

/**
 * With five peers, two pills are followed by "+3"; with exactly two there is no count.
 */
const NAMED = 2;

interface TopicPresenceProps {
  nodeId: string;
  peers: readonly PresenceRecord[];
  colors: PaletteColors;
}

/** The initials of the collaborators on a topic, astride its top edge. */
export function TopicPresence({ nodeId, peers, colors }: TopicPresenceProps) {
  const styles = stylesOf(colors);
  const dark = isDarkColors(colors);
  return (
    <View testID={`jor-node-presence-${nodeId}`} aria-hidden style={styles.row}>
      {peers.slice(0, NAMED).map(({ sessionId, colorIndex, displayName }) => (
        <View
          key={sessionId}
          style={[styles.pill, { backgroundColor: collaboratorColor(colorIndex, dark) }]}
        >
          <Text numberOfLines={1} style={styles.initials}>
            {collaboratorInitials(displayName)}
          </Text>
        </View>
      ))}
      {peers.length > NAMED && (
        <View style={[styles.pill, styles.more]}>
          <Text style={styles.moreText}>+{peers.length - NAMED}</Text>
        </View>
      )}
    </View>
  );
}

/**
 * The styles depend on the palette because the pills are outlined in the canvas colour. `more`
 * follows `pill` in the style list, so its fill and thinner border win.
 */
const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    row: { ...ROW, position: "absolute", top: -11, right: 6, gap: 3, pointerEvents: "none" },
    pill: {
      ...CENTERED,
      height: 18,
      minWidth: 18,
      maxWidth: 68,
      paddingHorizontal: 5,
      borderRadius: 9,
      borderWidth: 1.5,
      borderColor: colors.canvas,
    },
    initials: { ...font(10, 13, "700"), color: colors.canvas },
    more: { backgroundColor: colors.surfaceRaised, borderWidth: 1, borderColor: colors.border },
    moreText: {
      ...font(10, 13, "600"),
      color: colors.textSecondary,
      fontVariant: ["tabular-nums"],
    },
  }),
);
