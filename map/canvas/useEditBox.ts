import { TOPIC_INSET } from "@velmora/geometry";
import { MAP_LAYOUT } from "@velmora/tokens";
import { useCallback, useState } from "react";
import type { InlineEdit } from "../documentViewInputs";
import { widthForField } from "./topicWidth";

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
  return {
    onHeight,
    editingId,
    editingWidth: widthForField(editing.text),
    editingHeight: Math.max(
      nodeHeight,
      Math.min(tallest, content.height + 2 * TOPIC_INSET.vertical),
    ),
  };
}
