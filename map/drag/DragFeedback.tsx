/*
 * Draws the two signs of a topic drag: a ghost of the topic with a guide at the drop slot, placed
 * in canvas coordinates, and a status pill placed against the edges of its container. Both look
 * topics up in the canvas and keep no state of their own. Decisions such as the slot or a refused
 * target arrive as props through a render, while the finger's movement arrives through shared
 * values.
 */
import type { Point } from "@velmora/format";
import type { MapCanvas, MapThemePaint } from "@velmora/geometry";
import { stripInlineMarkdownText } from "@velmora/markdown";
import { depth } from "@velmora/platform/depth";
import type { PaletteColors } from "@velmora/tokens";
import { CENTERED, DEPTH, font, NativeRichInline, PILL, padding, perPalette } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import Animated, { type SharedValue, useAnimatedStyle } from "react-native-reanimated";
import { shownTitle } from "../topic/topicText";
import { dragHint, type NodeDragState } from "./dragState";

/**
 * Given to the rich text as props and again through the `ghostTitle` style. The two have to agree,
 * so change the size here.
 */
const GHOST_FONT = { fontSize: 15, lineHeight: 21 };

interface FeedbackProps {
  drag: NodeDragState;
  canvas: MapCanvas;
  colors: PaletteColors;
}

interface DragGhostProps extends FeedbackProps {
  paint: MapThemePaint;
  /**
   * The distance from the topic's own place, not a point on the canvas: it is added to the `left`
   * and `top` of the ghost.
   */
  translation: Record<keyof Point, SharedValue<number>>;
}

/** The mark of where the topic would go, and its copy that follows the finger on the UI thread. */
export function DragGhost({ drag, canvas, colors, paint, translation: { x, y } }: DragGhostProps) {
  const styles = stylesOf(colors);
  // The scale stands last so that it does not enlarge the movement: 100 units of translation stay
  // 100, where a scale put first would make them 103.
  const following = useAnimatedStyle(() => ({
    transform: [{ translateX: x.get() }, { translateY: y.get() }, { scale: 1.03 }],
  }));
  const position = canvas.byId.get(drag.nodeId);
  // The canvas may be rebuilt without the topic in mid-drag. This return has to stay below the
  // hook, which must run on every render.
  if (!position) return null;

  // The judge gives no slot with a refused target, so the guide and the red border do not appear
  // together.
  const guide = drag.slot?.guide;
  // A minimum height lets the copy outgrow a low topic, since two title lines of 21 need 42 before
  // padding and border.
  const look = {
    left: position.x,
    top: position.y,
    width: position.width,
    minHeight: position.height,
    backgroundColor: paint.nodeSelectedSurface,
    borderColor: drag.invalidTarget ? colors.danger : colors.brand,
  };
  return (
    <>
      {guide && (
        <View
          testID="jor-drag-guide"
          aria-hidden
          style={[
            styles.guide,
            { left: guide.x, top: guide.y, width: guide.width, height: guide.height },
          ]}
        />
      )}
      <Animated.View testID="jor-drag-ghost" aria-hidden style={[styles.ghost, look, following]}>
        <NativeRichInline
          {...GHOST_FONT}
          text={shownTitle(position.node)}
          numberOfLines={2}
          color={paint.nodeText}
          textAlign="center"
          interactiveLinks={false}
          style={[styles.ghostTitle, { color: paint.nodeText }]}
        />
        {drag.descendantCount > 0 && (
          <View style={styles.count}>
            <Text style={styles.countText}>+{drag.descendantCount}</Text>
          </View>
        )}
      </Animated.View>
    </>
  );
}

interface DragStatusProps extends FeedbackProps {
  canPlaceFreely: boolean;
  topClearance: number;
}

/** The pill over the map that says what letting go would do. */
export function DragStatus({
  drag,
  canvas,
  colors,
  canPlaceFreely,
  topClearance,
}: DragStatusProps) {
  const styles = stylesOf(colors);
  // Without a slot, or with a target that has left the canvas, there is no title and `dragHint`
  // uses its general word. Markup is stripped first so that it does not use up the ten characters
  // shown there.
  const target = drag.slot && canvas.byId.get(drag.slot.targetId)?.node;
  const title = target ? stripInlineMarkdownText(target.title) : undefined;
  const refused = drag.invalidTarget;
  return (
    <View aria-hidden style={[styles.statusRow, { top: Math.max(12, topClearance + 8) }]}>
      <View testID="jor-drag-status" style={[styles.status, refused && styles.refused]}>
        <Text numberOfLines={1} style={[styles.statusText, refused && styles.refusedText]}>
          {dragHint(drag, title, canPlaceFreely)}
        </Text>
      </View>
    </View>
  );
}

/**
 * Touches pass through to the map beneath. `as const` keeps the literal types that the style sheet
 * expects once this is spread.
 */
const OVERLAY = { position: "absolute", pointerEvents: "none" } as const;

const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    guide: {
      ...OVERLAY,
      minWidth: 3,
      minHeight: 3,
      borderRadius: 2,
      backgroundColor: colors.brand,
    },
    ghost: {
      ...OVERLAY,
      ...CENTERED,
      ...depth(8),
      ...padding(12, 6),
      borderRadius: 8,
      borderWidth: 1.5,
      opacity: 0.94,
    },
    ghostTitle: { ...GHOST_FONT, fontWeight: "600", textAlign: "center" },
    count: {
      ...PILL,
      ...padding(6, 1),
      position: "absolute",
      top: -9,
      right: -9,
      backgroundColor: colors.brand,
    },
    countText: { ...font(11, 15, "700"), color: colors.canvas },
    statusRow: { ...OVERLAY, left: 16, right: 16, zIndex: 30, alignItems: "center" },
    status: {
      ...PILL,
      ...DEPTH.control,
      ...padding(14, 7),
      maxWidth: "100%",
      borderWidth: 1,
      borderColor: colors.brand,
      backgroundColor: colors.surface,
    },
    statusText: { ...font(12, 17, "600"), color: colors.textPrimary },
    refused: { borderColor: colors.danger },
    refusedText: { color: colors.danger },
  }),
);
