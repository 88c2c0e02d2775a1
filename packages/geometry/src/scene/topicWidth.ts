import type { TreeRow } from "../layout/types";
import { textAdvance } from "../textAdvance";
import { shortLinkLabel, TOPIC_INSET, topicFont } from "./topicLook";

const MAX_WIDTH = 280;
const SIDES = 2 * TOPIC_INSET.horizontal;
const COUNT_PILL = 48;
const LINK_CHIP = { fontSize: 12, icon: 26, count: 20 };
const FIELD_FONT_SIZE = 16;
/** The field widens in steps, so that the map is not laid out again at every key. */
const FIELD_STEP = 56;

/** The width that a topic wants for what its estimate leaves out: its count pill and its link. */
export function widthForExtras({ node, depth }: TreeRow, collapsed: boolean): number {
  const { title, links } = node;
  const withPill = collapsed ? textAdvance(title, topicFont(depth).fontSize) + COUNT_PILL : 0;
  const { fontSize, icon, count } = LINK_CHIP;
  const link = links?.[0]
    ? icon + textAdvance(shortLinkLabel(links[0]), fontSize) + (links.length > 1 ? count : 0)
    : 0;
  return Math.min(MAX_WIDTH, Math.ceil(Math.max(withPill, link) + SIDES));
}

/** The width of the edited topic, with room for the next character. */
export function widthForField(text: string): number {
  const wanted = textAdvance(text, FIELD_FONT_SIZE) + FIELD_FONT_SIZE + SIDES;
  return Math.min(MAX_WIDTH, Math.max(3, Math.ceil(wanted / FIELD_STEP)) * FIELD_STEP);
}
