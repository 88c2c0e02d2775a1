import { TOPIC_INSET, widthForField } from "@velmora/geometry";
import { MAP_LAYOUT } from "@velmora/tokens";
import { useCallback, useMemo, useState } from "react";
import type { InlineEdit } from "../documentViewInputs";

const nodeHeight: number = MAP_LAYOUT.nodeHeight;

/** The room that the edited topic needs for what has been typed. More than the view has free is scrolled. */
export function useEditBox(editing: InlineEdit | null, freeHeight: number, fontScale: number) {
  const editingId = editing?.id;
  const width = editing ? widthForField(editing.text, fontScale) : 0;
  const [held, setContent] = useState({ editingId, width, height: nodeHeight });
  let content = held.editingId === editingId ? held : { editingId, width, height: nodeHeight };
  // Within one edit the box never narrows again, which would only cost another layout.
  if (width > content.width) content = { ...content, width };
  if (content !== held) setContent(content);
  const onHeight = useCallback((contentHeight: number) => {
    const height = Math.max(nodeHeight, contentHeight + 2 * TOPIC_INSET.vertical);
    setContent((last) => (last.height === height ? last : { ...last, height }));
  }, []);

  const height = Math.max(nodeHeight, Math.min(content.height, freeHeight));
  const field = useMemo(
    () => (editingId ? { id: editingId, width: content.width, height } : undefined),
    [editingId, content.width, height],
  );
  return { onHeight, field };
}
