/*
 * Lays pressable views over the boundaries and summaries of a map at the places the canvas has
 * computed. A boundary gets four strips around its edges and, if it has a title, a title card; a
 * summary gets one box. Presses go to the caller's handlers with the group's id, and the selection
 * comes back in as a prop that changes a card's border. Nothing is kept in state here.
 */
import type { DocumentGroup, GroupRef } from "@velmora/format";
import {
  type BoundaryGeometry,
  groupCardLook,
  groupColor,
  isSelectedGroup,
  type MapCanvas,
  type MapThemePaint,
} from "@velmora/geometry";
import { Pressable } from "@velmora/platform/Pressable";
import { CENTERED, font } from "@velmora/ui";
import { memo } from "react";
import { StyleSheet, Text } from "react-native";

type GroupHandler = ((groupId: string) => void) | undefined;

/**
 * Across an edge, `outside` and `inside` add up to `thickness`: 6 beyond the line and 8 within it.
 * Change the three together, or the strips no longer sit astride the edges.
 */
const STRIP = { thickness: 14, outside: 6, inside: 8 };

/** Strips along the edges take the presses, which leaves the inside to the topics. */
function BoundaryStrips({
  boundary,
  onPress,
}: {
  boundary: BoundaryGeometry;
  onPress: () => void;
}) {
  const { id, title, rect } = boundary;
  const { thickness, outside, inside } = STRIP;
  // Both horizontal strips share this and add their own `top`.
  const across = { left: rect.x, width: rect.width, height: thickness };
  // Starts where the top strip ends. For a rect at y 50 with height 80, the top strip covers 44 to
  // 58, the sides 58 to 124 and the bottom 122 to 136. A rect lower than a strip is thick would
  // give a negative height, hence the floor of 0.
  const upright = {
    top: rect.y + inside,
    width: thickness,
    height: Math.max(0, rect.height - thickness),
  };
  // These three repeat the action of the top strip, so they are hidden from screen readers and
  // skipped by focus; otherwise one boundary would be announced four times.
  const unspoken = Object.entries({
    bottom: { ...across, top: rect.y + rect.height - inside },
    left: { ...upright, left: Math.max(0, rect.x - outside) },
    right: { ...upright, left: rect.x + rect.width - inside },
  });
  return (
    <>
      <Pressable
        testID={`jor-boundary-hit-${id}`}
        role="button"
        aria-label={title ? `编辑外框：${title}` : "编辑外框"}
        onPress={onPress}
        style={[styles.strip, across, { top: Math.max(0, rect.y - outside) }]}
      />
      {unspoken.map(([side, place]) => (
        <Pressable
          key={side}
          aria-hidden
          focusable={false}
          onPress={onPress}
          style={[styles.strip, place]}
        />
      ))}
    </>
  );
}

interface GroupControlsProps {
  canvas: MapCanvas;
  paint: MapThemePaint;
  selectedGroup: GroupRef | null | undefined;
  onPressBoundary: GroupHandler;
  onPressSummary: GroupHandler;
}

/** What can be pressed of the boundaries and summaries. Their lines belong to the vector layer. */
export const GroupControls = memo(function GroupControls(props: GroupControlsProps) {
  const { canvas, paint, selectedGroup, onPressBoundary, onPressSummary } = props;
  const { surface, text } = groupCardLook(paint);
  const card = (kind: GroupRef["kind"], { id, color }: DocumentGroup) => {
    const selected = isSelectedGroup(selectedGroup, kind, id);
    return {
      backgroundColor: surface,
      borderWidth: selected ? 2 : 1,
      borderColor: groupColor(color, selected, paint),
    };
  };

  // Without a handler there are no strips at all, and presses reach whatever lies beneath. The
  // title cards stay visible in that case, merely disabled.
  const strips = canvas.boundaries.map(
    (boundary) =>
      onPressBoundary && (
        <BoundaryStrips
          key={boundary.id}
          boundary={boundary}
          onPress={() => onPressBoundary(boundary.id)}
        />
      ),
  );
  const titles = canvas.boundaries.map((boundary) => {
    const { id, title, titleRect } = boundary;
    // An untitled boundary has no card and is reached through its strips.
    if (!title || !titleRect) return null;
    // The title text follows the boundary's own colour, while the card's surface comes from the
    // look without one.
    const color = groupCardLook(paint, boundary.color).text;
    // The measured width is a minimum, so a longer title can widen its card; a summary box keeps
    // its width and may grow in height instead.
    const { x: left, y: top, width: minWidth, height } = titleRect;
    return (
      <Pressable
        key={id}
        testID={`jor-boundary-title-${id}`}
        role="button"
        aria-label={`外框：${title}`}
        disabled={!onPressBoundary}
        onPress={() => onPressBoundary?.(id)}
        style={[styles.title, card("boundary", boundary), { left, top, minWidth, height }]}
      >
        <Text numberOfLines={1} style={[styles.titleText, { color }]}>
          {title}
        </Text>
      </Pressable>
    );
  });
  const boxes = canvas.summaries.map((summary) => {
    // Unlike a boundary, a summary without a title still gets its box, since that is its one place
    // to press.
    const { id, title = "", boxRect } = summary;
    const { x: left, y: top, width, height: minHeight } = boxRect;
    return (
      <Pressable
        key={id}
        testID={`jor-summary-box-${id}`}
        role="button"
        aria-label={`概要：${title}`}
        disabled={!onPressSummary}
        onPress={() => onPressSummary?.(id)}
        style={[styles.summary, card("summary", summary), { left, top, width, minHeight }]}
      >
        <Text numberOfLines={4} style={[styles.summaryText, { color: text }]}>
          {title}
        </Text>
      </Pressable>
    );
  });
  // Later siblings lie on top: where they overlap, a title card takes the press before a strip,
  // and a summary box before both.
  return (
    <>
      {strips}
      {titles}
      {boxes}
    </>
  );
});

const styles = StyleSheet.create({
  strip: { position: "absolute" },
  title: {
    ...CENTERED,
    position: "absolute",
    maxWidth: 280,
    paddingHorizontal: 7,
    borderRadius: 6,
  },
  titleText: font(12, 16, "600"),
  summary: { ...CENTERED, position: "absolute", paddingHorizontal: 8, borderRadius: 8 },
  summaryText: { ...font(12, 17, "500"), textAlign: "center" },
});
