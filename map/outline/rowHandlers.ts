import type { DocumentNode } from "@velmora/format";
import { openLink } from "@velmora/ui";
import type { DocumentViewInputs } from "../documentViewInputs";
import { DOUBLE_TAP_MS } from "../tapGate";
import { chipPress, tapInMode } from "../topic/topicTaps";
import type { RelationChip } from "./relationChips";

/** Two presses closer than this are on one place. */
const SAME_PLACE = 24;

export type RowHandlers = ReturnType<typeof createRowHandlers>;

/** They read the latest inputs, `busy` among them, so that a running save redraws no row. */
export function createRowHandlers(latest: () => DocumentViewInputs) {
  const unlessBusy =
    (act: (inputs: DocumentViewInputs, node: DocumentNode) => void) => (node: DocumentNode) => {
      if (!latest().busy) act(latest(), node);
    };
  const pickRow = unlessBusy(tapInMode);
  let last: { node: DocumentNode; at: number; y: number } | undefined;
  return {
    onRowPress(pressed: DocumentNode, y: number) {
      const inputs = latest();
      if (inputs.busy || tapInMode(inputs, pressed)) return;
      // A row that was half in view has moved by the second tap, and left another in its place.
      const isSecond =
        last && Date.now() - last.at < DOUBLE_TAP_MS && Math.abs(y - last.y) < SAME_PLACE;
      const node = last && isSecond ? last.node : pressed;
      last = { node, at: Date.now(), y };
      if (node.id === inputs.selectedId) inputs.onEdit(node);
      else inputs.onSelect(node);
    },
    onRowLongPress: unlessBusy((inputs, node) => inputs.onMore(node)),
    onToggleCollapse: unlessBusy((inputs, node) => inputs.onToggleCollapse?.(node)),
    onOpenNote: chipPress(
      latest,
      pickRow,
      unlessBusy(({ onOpenNote, onMore }, node) => (onOpenNote ?? onMore)(node)),
    ),
    onOpenLink: chipPress(latest, pickRow, (_, href: string) => void openLink(href)),
    onRelationPress: chipPress(latest, pickRow, (_, { relation, otherId }: RelationChip) => {
      const { onRelationPress, onSelectNodeById } = latest();
      if (onRelationPress) onRelationPress(relation);
      else onSelectNodeById?.(otherId);
    }),
  };
}
