export * from "./boxes";
export * from "./connector";
export * from "./cubic";
export * from "./editing/dropSlots";
export * from "./editing/treeEditing";
export * from "./groupRanges";

export { resolvedCanvasOffset } from "./layout/offsets";
export { boundsOfRects, moveRect, moveSegments, segmentBox, unionOf } from "./layout/rects";
export type * from "./layout/types";
export * from "./projection/elbowBars";
export * from "./projection/nodeSize";
export * from "./projection/projectTree";

export type * from "./projection/types";
export * from "./projection/visibleTree";
export * from "./relations/arrowhead";
export * from "./relations/label";
export * from "./relations/route";
export * from "./relations/sheetRouting";
export * from "./shapes";
export * from "./siblings";
export * from "./textAdvance";
export * from "./themePaint";
export * from "./viewportGeometry";
