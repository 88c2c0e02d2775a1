import type { DocumentNode } from "@velmora/format";
import type { MapThemePaint } from "@velmora/geometry";
import type { PresentationFrame } from "@velmora/ui";
import type { NodeHandler } from "../documentViewInputs";

interface TopicHandlers {
  onNodePress: NodeHandler;
  onNodeLongPress: NodeHandler;
  onOpenNote: NodeHandler;
  onToggleCollapse: NodeHandler;
  onOpenLink: (node: DocumentNode, href: string) => void;
}

/** What all topics of a map share. It is replaced only when they must all be drawn again. */
export interface TopicContext extends TopicHandlers {
  frame: PresentationFrame;
  paint: MapThemePaint;
  canCollapse: boolean;
  onNodeMeasure: (nodeId: string, signature: string, height: number) => void;
}
