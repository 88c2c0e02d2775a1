import {
  type EngineDocument,
  type LayoutSpec,
  legacyDirectionToSpec,
  type StructureCatalogEntry,
  structureMeta,
} from "@velmora/format";

export function sheetLayoutOf({ layoutSpec, layout }: EngineDocument): LayoutSpec {
  return layoutSpec ?? legacyDirectionToSpec(layout ?? "right");
}

/** The layout after choosing a structure: it keeps the current direction where it can. */
export function withStructure({ direction }: LayoutSpec, entry: StructureCatalogEntry): LayoutSpec {
  const kept = entry.directions.includes(direction);
  return { structure: entry.structure, direction: kept ? direction : entry.defaultDirection };
}

/** The directions to choose among: none for a structure that has only one. */
export function directionChoices({ structure }: LayoutSpec) {
  const { directions, directionLabels } = structureMeta(structure);
  if (directions.length < 2) return [];
  return directions.map((direction) => ({
    label: directionLabels[direction]?.zh ?? direction,
    spec: { structure, direction },
  }));
}
