import { TOPIC_INSET } from "@velmora/geometry";
import { MAP_LAYOUT } from "@velmora/tokens";
import { useCallback, useState } from "react";
import type { InlineEdit } from "../documentViewInputs";
import { widthForField } from "./topicWidth";

/** The room that the edited topic needs for what has been typed. */
export function useEditBox(editing: InlineEdit | null, viewHeight: number) {
  const editingId = editing?.id;
  const width = editing ? widthForField(editing.text) : 0;
  const [held, setContent] = useState({ editingId, width, height: 0 });
  let content = held.editingId === editingId ? held : { editingId, width, height: 0 };
  // Within one edit the box never narrows again, which would only cost another layout.
  if (width > content.width) content = { ...content, width };
  if (content !== held) setContent(content);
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
    editingWidth: content.width,
    editingHeight: Math.max(
      nodeHeight,
      Math.min(tallest, content.height + 2 * TOPIC_INSET.vertical),
    ),
  };
}
