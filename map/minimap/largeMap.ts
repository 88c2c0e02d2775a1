const NATIVE_LARGE_MAP_NODE_THRESHOLD = 40;
const NATIVE_LARGE_MAP_SPAN_NODE_THRESHOLD = 18;
const NATIVE_LARGE_MAP_SPAN_WIDTH = 2200;
const NATIVE_LARGE_MAP_SPAN_HEIGHT = 1600;

/** Whether a map is large enough for the minimap to open by itself. */
export function isLargeNativeMap(map: {
  nodeCount: number;
  contentWidth: number;
  contentHeight: number;
}): boolean {
  const sprawls =
    map.contentWidth >= NATIVE_LARGE_MAP_SPAN_WIDTH ||
    map.contentHeight >= NATIVE_LARGE_MAP_SPAN_HEIGHT;
  return (
    map.nodeCount >=
    (sprawls ? NATIVE_LARGE_MAP_SPAN_NODE_THRESHOLD : NATIVE_LARGE_MAP_NODE_THRESHOLD)
  );
}
