import { TOPIC_INSET, textAdvance } from "@velmora/geometry";
import { MAP_LAYOUT } from "@velmora/tokens";
import { useCallback, useState } from "react";
import type { InlineEdit } from "../documentViewInputs";

const FONT_SIZE = 16;
/** The box widens in steps, so that the map is not laid out again at every key. */
const WIDTH_STEP = 56;
const MIN_WIDTH = 3 * WIDTH_STEP;
const MAX_WIDTH = 5 * WIDTH_STEP;

/** The room that the edited topic needs for what has been typed. */
export function useEditBox(editing: InlineEdit | null, viewHeight: number) {
  const editingId = editing?.id;
  const [content, setContent] = useState({ editingId, height: 0 });
  if (content.editingId !== editingId) setContent({ editingId, height: 0 });
  const onHeight = useCallback(
    (height: number) => setContent((last) => (last.height === height ? last : { ...last, height })),
    [],
  );
  if (!editing) return { onHeight };

  const { nodeHeight, padding } = MAP_LAYOUT;
  const tallest = viewHeight - 2 * padding;
  const wanted = textAdvance(editing.text, FONT_SIZE) + FONT_SIZE + 2 * TOPIC_INSET.horizontal;
  const stepped = Math.ceil(wanted / WIDTH_STEP) * WIDTH_STEP;
  return {
    onHeight,
    editingId,
    editingWidth: Math.max(MIN_WIDTH, Math.min(MAX_WIDTH, stepped)),
    editingHeight: Math.max(
      nodeHeight,
      Math.min(tallest, content.height + 2 * TOPIC_INSET.vertical),
    ),
  };
}
