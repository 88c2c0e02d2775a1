import type { TreeRow } from "../layout/types";
import { textAdvance } from "../textAdvance";
import { shortLinkLabel, TOPIC_INSET, topicFont } from "./topicLook";

/** The most that a title is given, save in a table. */
export const MAX_TITLE_WIDTH = 280;
const SIDES = 2 * TOPIC_INSET.horizontal;
const COUNT_PILL = 48;
/** What the estimate, too, gives a title beyond its text. */
const TITLE_SLACK = 2;
const LINK_CHIP = { fontSize: 12, icon: 26, count: 20 };
const FIELD_FONT_SIZE = 16;
/** The field widens in steps, so that the map is not laid out again at every key. */
const FIELD_STEP = 56;

/**
 * The width that a topic wants for what its estimate leaves out: the system's font scale, its count
 * pill and its link.
 */
export function widthForExtras(
  { node, depth }: TreeRow,
  collapsed: boolean,
  fontScale = 1,
): number {
  const { title, links } = node;
  // At the usual scale the estimate is enough for a title alone.
  const text =
    collapsed || fontScale !== 1
      ? textAdvance(title, topicFont(depth).fontSize) + (collapsed ? COUNT_PILL : TITLE_SLACK)
      : 0;
  const { fontSize, icon, count } = LINK_CHIP;
  const link = links?.[0]
    ? icon + textAdvance(shortLinkLabel(links[0]), fontSize) + (links.length > 1 ? count : 0)
    : 0;
  return Math.min(MAX_TITLE_WIDTH, Math.ceil(fontScale * Math.max(text, link) + SIDES));
}

/** The width of the edited topic, with room for the next character. */
export function widthForField(text: string, fontScale: number): number {
  const wanted = fontScale * (textAdvance(text, FIELD_FONT_SIZE) + FIELD_FONT_SIZE) + SIDES;
  return Math.min(MAX_TITLE_WIDTH, Math.max(3, Math.ceil(wanted / FIELD_STEP)) * FIELD_STEP);
}
