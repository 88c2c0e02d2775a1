import type { DocumentNode } from "@velmora/format";
import { openLink } from "@velmora/ui";
import type { DocumentViewInputs } from "../documentViewInputs";
import { chipPress, tapInMode } from "../topic/topicTaps";
import type { RelationChip } from "./relationChips";

export type RowHandlers = ReturnType<typeof createRowHandlers>;

/** They read the latest inputs, `busy` among them, so that a running save redraws no row. */
export function createRowHandlers(latest: () => DocumentViewInputs) {
  const unlessBusy =
    (act: (inputs: DocumentViewInputs, node: DocumentNode) => void) => (node: DocumentNode) => {
      if (!latest().busy) act(latest(), node);
    };
  const onRowPress = unlessBusy((inputs, node) => {
    if (tapInMode(inputs, node)) return;
    if (node.id === inputs.selectedId) inputs.onEdit(node);
    else inputs.onSelect(node);
  });
  return {
    onRowPress,
    onRowLongPress: unlessBusy((inputs, node) => inputs.onMore(node)),
    onToggleCollapse: unlessBusy((inputs, node) => inputs.onToggleCollapse?.(node)),
    onOpenNote: chipPress(
      latest,
      onRowPress,
      unlessBusy(({ onOpenNote, onMore }, node) => (onOpenNote ?? onMore)(node)),
    ),
    onOpenLink: chipPress(latest, onRowPress, (_, href: string) => void openLink(href)),
    onRelationPress: chipPress(latest, onRowPress, (_, { relation, otherId }: RelationChip) => {
      const { onRelationPress, onSelectNodeById } = latest();
      if (onRelationPress) onRelationPress(relation);
      else onSelectNodeById?.(otherId);
    }),
  };
}
