import type { DocumentNode, DocumentRelation } from "@velmora/format";
import type { DocumentViewInputs } from "./documentViewInputs";
import type { TapGate } from "./tapGate";
import { chipPress, tapInMode } from "./topic/topicTaps";

/**
 * The handlers of everything that can be pressed on the map. They read the latest inputs, `busy`
 * among them, so that neither a new callback nor a running save redraws a topic.
 */
export function createMapPresses(
  latest: () => DocumentViewInputs,
  gate: TapGate,
  openLink: (href: string) => unknown,
) {
  const tap =
    <Target>(act: (inputs: DocumentViewInputs, target: Target) => void) =>
    (target: Target) => {
      if (!latest().busy && gate.allowsTap()) act(latest(), target);
    };

  const onNodePress = tap<DocumentNode>((inputs, node) => {
    if (tapInMode(inputs, node)) return;
    // Who only reads has no second tap to wait for.
    if (!inputs.document.readonly && gate.isSecondTap(node.id)) inputs.onEdit(node);
    else inputs.onSelect(node);
  });

  return {
    onNodePress,
    onNodeLongPress(node: DocumentNode) {
      if (!latest().busy && gate.allowsLongPress()) latest().onMore(node);
    },
    onOpenNote: chipPress(
      latest,
      onNodePress,
      tap<DocumentNode>(({ onOpenNote, onMore }, node) => (onOpenNote ?? onMore)(node)),
    ),
    onToggleCollapse: tap<DocumentNode>((inputs, node) => inputs.onToggleCollapse?.(node)),
    onOpenLink: chipPress(latest, onNodePress, (_, href: string) => {
      if (gate.allowsTap()) openLink(href);
    }),
    onRelationPress: tap<DocumentRelation>((inputs, relation) =>
      inputs.onRelationPress?.(relation),
    ),
    onPressBoundary: tap<string>((inputs, id) => inputs.onPressBoundary?.(id)),
    onPressSummary: tap<string>((inputs, id) => inputs.onPressSummary?.(id)),
  };
}
