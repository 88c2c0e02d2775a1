/*
 * Turns the topics chosen for drawing into map items, combining layout, selection, drag,
 * collaborators and editing into props for each one. Shared values are narrowed to the topic they
 * concern, so a change of selection or drag alters the props of few items.
 */
import type { NodePosition } from "@velmora/geometry";
import { groupCollaboratorsByNode } from "@velmora/model";
import { useMemo } from "react";
import type { DocumentViewInputs } from "../documentViewInputs";
import type { NodeDragState } from "../drag/dragState";
import { MapNodeItem } from "../topic/MapNodeItem";
import type { TopicContext } from "../topic/topicContext";
import { signatureOf } from "./measuredHeights";
import type { SheetLayout } from "./useSheetLayout";

interface TopicLayerProps {
  inputs: DocumentViewInputs;
  layout: SheetLayout;
  topics: readonly NodePosition[];
  drag: NodeDragState | null;
  context: TopicContext;
  onFocusEdit: () => void;
}

/** Gives each drawn topic what concerns it and nothing else, so that the others stay as they are. */
export function TopicLayer({
  inputs,
  layout,
  topics,
  drag,
  context,
  onFocusEdit,
}: TopicLayerProps) {
  const { editing, composedElsewhere, setEditing, frame, busy, nodeInputRef, collaborators } =
    inputs;
  const { projection, edited, signatureInputs, onEditHeight: onHeight } = layout;
  // Grouped once per collaborator list, so that dragging or selecting does not build new groups
  // and hand every topic a changed value.
  const peers = useMemo(() => groupCollaboratorsByNode(collaborators), [collaborators]);
  // A new object on each render, which is harmless because it goes to the topic being edited and
  // the others receive undefined.
  const field = {
    setEditing,
    composedElsewhere,
    frame,
    busy,
    nodeInputRef,
    onFocus: onFocusEdit,
    onHeight,
  };
  // Set only when the drop would land inside a topic; for any other zone no topic is marked as the
  // new parent.
  const dropParentId = drag?.slot?.zone === "inside" ? drag.slot.targetId : undefined;

  return topics.map((placed) => {
    // The topic being edited is drawn from the layout's own `edited` position, matched by node
    // object and not by id. Everything below, the signature included, must read `position` and not
    // `placed`, or a reported height would be filed under a width that the topic was not drawn
    // with.
    const position = placed.node === edited?.node ? edited : placed;
    const { node, meta } = position;
    const { id } = node;
    return (
      <MapNodeItem
        key={id}
        node={node}
        depth={position.depth}
        x={position.x}
        y={position.y}
        width={position.width}
        height={position.height}
        tableCell={meta?.tableCell}
        tableHeader={meta?.tableHeader}
        signature={signatureOf(position, signatureInputs)}
        isSelected={id === inputs.selectedId}
        isMultiSelected={inputs.multiSelectIds?.has(id) ?? false}
        isHighlighted={inputs.highlightedNodeIds?.has(id) ?? false}
        isConnectingSource={id === inputs.connectingFromId}
        isDraggingSource={id === drag?.nodeId && drag.moved}
        isDropInside={id === dropParentId}
        isCollapsed={inputs.collapsedIds.has(id)}
        hiddenCount={projection.hiddenCounts.get(id) ?? 0}
        assetDataUris={node.assetIds?.length ? inputs.assetDataUris : undefined}
        collaboratorsOnNode={peers.get(id)}
        editor={id === editing?.id ? { ...field, editing } : undefined}
        context={context}
      />
    );
  });
}
