/*
 * Turns a document, the view's size and the measured topic heights into what the map draws: the
 * paint, a projection of the tree, the canvas built from it and the box of the topic being edited.
 * Data runs one way, from the checked heights through the projector to the canvas builder, and
 * each step is memoized on its own inputs. With up to 1000 topics the edit field takes part in the
 * layout; above that its box is enlarged afterwards, over its neighbours.
 */
import {
  createCanvasBuilder,
  createProjector,
  type MapCanvas,
  type MapThemePaint,
  type NodePosition,
  resolveDocumentPaint,
  sheetDirection,
  type TreeProjection,
  type TreeRow,
  usableArea,
  widthForExtras,
} from "@velmora/geometry";
import { MAP_LAYOUT } from "@velmora/tokens";
import { useCallback, useMemo, useState } from "react";
import { useWindowDimensions } from "react-native";
import type { DocumentViewInputs } from "../documentViewInputs";
import type { ViewSize } from "../useViewSize";
import { type Measurements, type SignatureInputs, validHeights } from "./measuredHeights";
import { useEditBox } from "./useEditBox";

/** On a larger sheet, making room for the field would make typing stutter: it covers its neighbours. */
const MAX_TOPICS_TO_MAKE_ROOM = 1000;

export interface SheetLayout {
  paint: MapThemePaint;
  projection: TreeProjection;
  canvas: MapCanvas;
  /** The box of the topic being edited. */
  edited: NodePosition | undefined;
  signatureInputs: SignatureInputs;
  onEditHeight: (contentHeight: number) => void;
}

/**
 * Keeps the placed x and y, so the box grows to the right and downwards. A topic of 120 by 40 with
 * a field of 200 by 36 becomes 200 by 40.
 */
function grownTo({ width, height }: ViewSize, box: NodePosition): NodePosition {
  return { ...box, width: Math.max(box.width, width), height: Math.max(box.height, height) };
}

/** Lays the sheet out: one projection for each change of what it shows, and none for any other. */
export function useSheetLayout(
  inputs: DocumentViewInputs,
  size: ViewSize | null,
  measurements: Measurements,
): SheetLayout {
  const { document, mapThemes, frame, collapsedIds, assetDataUris } = inputs;
  const { nodes, rootId, relations, groups, layoutSpec, assets, theme } = document;
  const screen = useWindowDimensions();
  const { fontScale } = screen;
  const { width: viewportWidth } = size ?? screen;
  const chrome = { top: inputs.topClearance, bottom: inputs.bottomClearance };
  const { height: freeHeight } = usableArea(size ?? screen, chrome, MAP_LAYOUT.padding);
  const { onHeight, field } = useEditBox(inputs.editing, freeHeight, fontScale);
  // Exactly 1000 topics still make room. Above that `room` stays undefined, so typing changes
  // nothing that the projection depends on.
  const floating = nodes.length > MAX_TOPICS_TO_MAKE_ROOM;
  const room = floating ? undefined : field;

  const paint = useMemo(
    () => resolveDocumentPaint(theme, mapThemes, frame.colors),
    [theme, mapThemes, frame.colors],
  );
  const { lineShape } = paint;
  const layout = sheetDirection(document);
  const signatureInputs = useMemo(
    () => ({ collapsedIds, assetDataUris, fontScale }),
    [collapsedIds, assetDataUris, fontScale],
  );
  const sheet = useMemo(
    () => ({ layout, layoutSpec, groups, lineShape, assets, viewportWidth }),
    [layout, layoutSpec, groups, lineShape, assets, viewportWidth],
  );
  const leastWidthOf = useCallback(
    (row: TreeRow, collapsed: boolean) => widthForExtras(row, collapsed, fontScale),
    [fontScale],
  );
  const sizing = useMemo(
    () => ({
      editingId: room?.id,
      editingWidth: room?.width,
      editingHeight: room?.height,
      leastWidthOf,
    }),
    [room, leastWidthOf],
  );
  // The lazy initializer keeps one projector and one canvas builder for the life of the component.
  // Calling the factories in the render would give the memos below new dependencies each time.
  const [project] = useState(createProjector);
  const [buildCanvas] = useState(createCanvasBuilder);
  const projection = useMemo(() => {
    const normalHeights = validHeights(nodes, measurements, signatureInputs);
    return project(nodes, rootId, { ...sheet, ...signatureInputs, ...sizing, normalHeights });
  }, [project, nodes, rootId, sheet, signatureInputs, sizing, measurements]);
  const canvas = useMemo(
    () => buildCanvas(projection, relations, layout),
    [buildCanvas, projection, relations, layout],
  );
  // On a sheet that makes room, the placed box already comes from a layout that was given the
  // field's size. With no edit, or an id that is not on the canvas, this is undefined.
  const edited = useMemo(() => {
    const placed = field && canvas.byId.get(field.id);
    return placed && floating ? grownTo(field, placed) : placed;
  }, [canvas, field, floating]);
  return { paint, projection, canvas, edited, signatureInputs, onEditHeight: onHeight };
}
