/** The base metrics that the tree projection and the map views share, in content units. */
export const MAP_LAYOUT = {
  nodeWidth: 168,
  nodeHeight: 48,
  rootNodeHeight: 56,
  parentGap: 48,
  siblingGap: 16,
  padding: 16,
  textInset: 11,
  edgeWidth: 1.5,
  edgePrimaryWidth: 2,
} as const;
