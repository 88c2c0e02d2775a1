import type { DocumentNode, EngineDocument } from "@velmora/format";
import type { DocumentViewInputs } from "@/map/documentViewInputs";

/** What a test shows in the map or the outline. */
export interface ViewScene
  extends Pick<
    DocumentViewInputs,
    | "document"
    | "assetDataUris"
    | "collaborators"
    | "initialViewport"
    | "minimapOpen"
    | "connectingFromId"
  > {
  view?: "outline";
  collapsed?: string[];
  selectedId?: string | null;
}

/** A sheet whose root is the first of the topics. */
export function sheetOf(nodes: DocumentNode[], rest?: Partial<EngineDocument>): EngineDocument {
  return {
    id: "map",
    title: "脑图",
    rootId: nodes[0]?.id ?? "",
    nodes,
    sheets: [],
    activeSheetId: "sheet",
    assets: [],
    readonly: false,
    canUndo: false,
    canRedo: false,
    ...rest,
  };
}

/** Topics named by their paths: "a1" is a child of "a", and "a" of "root". */
export function topicsAt(...paths: string[]): DocumentNode[] {
  const topics = paths.map((id) => ({ id, parentId: id.slice(0, -1) || "root", title: id }));
  return [{ id: "root", title: "root" }, ...topics];
}

/** Topics "n0", "n1" and so on, with eight children to a parent. */
export function manyTopics(count: number): DocumentNode[] {
  return Array.from({ length: count }, (_, index) => ({
    id: `n${index}`,
    parentId: index === 0 ? undefined : `n${Math.floor((index - 1) / 8)}`,
    title: `第 ${index} 个主题`,
  }));
}
