import {
  buildMapCanvas,
  type MapCanvas,
  type MapThemePaint,
  projectTree,
  resolveDocumentPaint,
  sheetDirection,
  type TreeProjection,
  type TreeRow,
} from "@velmora/geometry";
import { useMemo } from "react";
import { useWindowDimensions } from "react-native";
import type { DocumentViewInputs } from "../documentViewInputs";
import type { ViewSize } from "../useViewSize";
import { type Measurements, type SignatureInputs, validHeights } from "./measuredHeights";
import { widthForExtras } from "./topicWidth";
import { useEditBox } from "./useEditBox";

export interface SheetLayout {
  paint: MapThemePaint;
  projection: TreeProjection;
  canvas: MapCanvas;
  signatureInputs: SignatureInputs;
  onEditHeight: (contentHeight: number) => void;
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
  const { width: viewportWidth, height } = size ?? screen;
  const { onHeight, editingId, editingWidth, editingHeight } = useEditBox(inputs.editing, height);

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
  const sizing = useMemo(() => {
    const leastWidthOf = (row: TreeRow) =>
      editingWidth && row.node.id === editingId
        ? editingWidth
        : widthForExtras(row, collapsedIds.has(row.node.id));
    return { editingId, editingHeight, leastWidthOf };
  }, [editingId, editingWidth, editingHeight, collapsedIds]);
  const projection = useMemo(() => {
    const normalHeights = validHeights(nodes, measurements, signatureInputs);
    return projectTree(nodes, rootId, { ...sheet, ...signatureInputs, ...sizing, normalHeights });
  }, [nodes, rootId, sheet, signatureInputs, sizing, measurements]);
  const canvas = useMemo(
    () => buildMapCanvas(projection, relations, layout),
    [projection, relations, layout],
  );
  return { paint, projection, canvas, signatureInputs, onEditHeight: onHeight };
}
