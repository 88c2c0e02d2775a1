/*
 * Draws one topic as shapes: its box, its title, and badges for note, links and markers. contentOf
 * wraps and measures the text at the topic's width, and both the height given to the layout and
 * the final shapes rest on it. The space reserved therefore matches the text drawn, as long as
 * width and paint are the same in both calls.
 */
import { BORDER_STYLE_TRAITS, type DocumentNode } from "@velmora/format";
import {
  inflateRect,
  type MapThemePaint,
  type NodePosition,
  rectCenter,
  roundedRectPath,
  shortLinkLabel,
  TOPIC_INSET,
  topicBox,
  topicTitleLook,
} from "@velmora/geometry";
import { summarizeNoteForBadge } from "@velmora/markdown";
import { palette } from "@velmora/tokens";
import type { Shape } from "../drawing/drawing";
import { layOutText, titleText } from "../drawing/richText";
import { richTextShapes } from "../drawing/richTextShapes";
import { clampText } from "../drawing/wrap";

const BADGE = { fontSize: 12, lineHeight: 17, gap: 4, opacity: 0.72 };

function badgesOf({ note, noteFormat, links = [], markers = [] }: DocumentNode): string[] {
  const [link] = links;
  // Only the first link is named: with three links, +2 follows its label.
  const further = links.length > 1 ? ` +${links.length - 1}` : "";
  return [
    note?.trim() && `备注 ${summarizeNoteForBadge(note, noteFormat)}`,
    link && `↗ ${shortLinkLabel(link)}${further}`,
    markers.slice(0, 2).join("  "),
  ].flatMap((badge) => badge || []);
}

function contentOf({ node, depth, width }: NodePosition, paint: MapThemePaint) {
  const { fontSize: size, lineHeight, color, fontWeight } = topicTitleLook(node, depth, paint);
  const look = {
    size,
    lineHeight,
    color,
    bold: Number(fontWeight) >= 600,
    align: "center",
  } as const;
  const room = width - 2 * TOPIC_INSET.horizontal;
  const title = layOutText(titleText(node.title || "无标题"), look, room);
  const badges = badgesOf(node).flatMap((badge) => clampText(badge, BADGE.fontSize, room));
  // Each badge line takes 4 + 17 = 21, so a title 40 high with two badge lines comes to 82.
  return { title, badges, height: title.height + badges.length * (BADGE.gap + BADGE.lineHeight) };
}

/** Stands in for the height that the screen measures. */
export function topicHeight(position: NodePosition, paint: MapThemePaint): number {
  return contentOf(position, paint).height + 2 * TOPIC_INSET.vertical;
}

function boxShapes(position: NodePosition, paint: MapThemePaint): Shape[] {
  const box = topicBox(position, paint, palette.light, { hasImages: false });
  const { borderWidth, borderColor: stroke, innerRing } = box;
  // On the screen a border lies inside its box; a stroke lies astride its path.
  const outline = (inset: number, radius: number) =>
    roundedRectPath(inflateRect(position, -inset), radius);
  // The path runs half a border inside the box: with a border of 2 it is inset by 1, and the
  // stroke covers the outermost 2 units without reaching beyond the box.
  const shapes: Shape[] = [
    {
      kind: "path",
      d: outline(borderWidth / 2, box.borderRadius),
      fill: box.backgroundColor,
      stroke,
      strokeWidth: borderWidth,
      dash: BORDER_STYLE_TRAITS[box.borderStyle].dash,
    },
  ];
  if (innerRing) {
    // The ring is measured from the border's inner edge: a border of 2 and an inset of 3 put its
    // path 5 units inside the box.
    const d = outline(borderWidth + innerRing.inset, innerRing.borderRadius);
    shapes.push({ kind: "path", d, stroke });
  }
  return shapes;
}

export function topicShapes(position: NodePosition, paint: MapThemePaint): Shape[] {
  const { title, badges, height } = contentOf(position, paint);
  const { x, y } = rectCenter(position);
  // Centring leaves the vertical inset above and below when the box has the height from
  // topicHeight, and shares out the rest evenly if the box is taller.
  const top = y - height / 2;
  const line = { kind: "text", x, align: "center", color: title.look.color } as const;
  // A badge's y is the middle of its line. Below a title 40 high, the first lies at top + 40 + 21
  // - 8.5 = top + 52.5, that is, the gap of 4 and half a line below the title.
  return [
    ...boxShapes(position, paint),
    ...richTextShapes(title, x - title.width / 2, top),
    ...badges.map((text, index) => ({
      ...line,
      text,
      y: top + title.height + (index + 1) * (BADGE.gap + BADGE.lineHeight) - BADGE.lineHeight / 2,
      size: BADGE.fontSize,
      opacity: BADGE.opacity,
    })),
  ];
}
