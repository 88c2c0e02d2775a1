import type { DocumentNode } from "@velmora/format";
import { openLink } from "@velmora/ui";
import type { DocumentViewInputs } from "../documentViewInputs";
import { DOUBLE_TAP_MS } from "../tapGate";
import { chipPress, tapInMode } from "../topic/topicTaps";
import type { RelationChip } from "./relationChips";

/** Two presses closer than this are on one place. A title and the note under it are two. */
const SAME_PLACE = 12;

export type RowHandlers = ReturnType<typeof createRowHandlers>;

/** They read the latest inputs, `busy` among them, so that a running save redraws no row. */
export function createRowHandlers(latest: () => DocumentViewInputs) {
  const unlessBusy =
    (act: (inputs: DocumentViewInputs, node: DocumentNode) => void) => (node: DocumentNode) => {
      if (!latest().busy) act(latest(), node);
    };
  const pickRow = unlessBusy(tapInMode);
  let last: { node: DocumentNode; at: number; y: number } | undefined;
  /** The topic that a tap there would now be the second to. */
  function tappedAt(y: number): DocumentNode | undefined {
    if (!last || Date.now() - last.at >= DOUBLE_TAP_MS) return;
    return Math.abs(y - last.y) < SAME_PLACE ? last.node : undefined;
  }

  function tapRow(node: DocumentNode, y: number) {
    const inputs = latest();
    if (inputs.busy) return;
    last = { node, at: Date.now(), y };
    if (node.id === inputs.selectedId) inputs.onEdit(node);
    else inputs.onSelect(node);
  }

  /** The rows may move between two taps, and bring a part of another under the second. */
  const partPress = <Rest extends unknown[]>(act: (node: DocumentNode, ...rest: Rest) => void) =>
    chipPress(latest, pickRow, (node: DocumentNode, y: number, ...rest: Rest) => {
      const first = tappedAt(y);
      if (first) tapRow(first, y);
      else act(node, ...rest);
    });

  return {
    onRowPress(pressed: DocumentNode, y: number) {
      const inputs = latest();
      if (inputs.busy || tapInMode(inputs, pressed)) return;
      tapRow(tappedAt(y) ?? pressed, y);
    },
    onRowLongPress: unlessBusy((inputs, node) => inputs.onMore(node)),
    onToggleCollapse: unlessBusy((inputs, node) => inputs.onToggleCollapse?.(node)),
    onOpenNote: partPress(
      unlessBusy(({ onOpenNote, onMore }, node) => (onOpenNote ?? onMore)(node)),
    ),
    onOpenLink: partPress((_, href: string) => void openLink(href)),
    onRelationPress: partPress((_, { relation, otherId }: RelationChip) => {
      const { onRelationPress, onSelectNodeById } = latest();
      if (onRelationPress) onRelationPress(relation);
      else onSelectNodeById?.(otherId);
    }),
  };
}
