import type { DocumentNode } from "@velmora/format";
import type { MapCanvas, NodePosition } from "@velmora/geometry";
import { MAP_LAYOUT } from "@velmora/tokens";

/** The height that a topic's content took while it had this signature. */
export interface NormalMeasurement {
  signature: string;
  height: number;
}

export type Measurements = ReadonlyMap<string, NormalMeasurement>;

/** What, besides the topic itself, can change its height. */
export interface SignatureInputs {
  collapsedIds: ReadonlySet<string>;
  assetDataUris: Readonly<Record<string, string>> | undefined;
  fontScale: number;
}

/** More of a note than its chip can show. */
const NOTE_SAMPLE = 200;

function describeContent(node: DocumentNode, inputs: SignatureInputs): string {
  return JSON.stringify([
    node.title,
    node.note?.slice(0, NOTE_SAMPLE),
    node.links,
    node.markers,
    node.stageVisibility,
    node.hasAiData,
    node.assetIds?.map((id) => Boolean(inputs.assetDataUris?.[id])),
    node.imageLayout,
    node.style?.fontWeight,
    inputs.collapsedIds.has(node.id),
    inputs.fontScale,
  ]);
}

/** Every layout asks again about all topics that were ever measured. */
const described = new WeakMap<DocumentNode, { inputs: SignatureInputs; text: string }>();

function contentSignature(node: DocumentNode, inputs: SignatureInputs): string {
  const known = described.get(node);
  if (known?.inputs === inputs) return known.text;
  const text = describeContent(node, inputs);
  described.set(node, { inputs, text });
  return text;
}

/** Changes whenever the topic's natural height may have. */
export function signatureOf({ node, depth, width }: NodePosition, inputs: SignatureInputs): string {
  return `${contentSignature(node, inputs)}${Math.min(depth, 2)}:${width}`;
}

/**
 * The measured heights of the topics whose content is still what was measured. A width is known
 * only after projecting: a topic that gets another is measured again, and keeps its height till then.
 */
export function validHeights(
  nodes: readonly DocumentNode[],
  measurements: Measurements,
  inputs: SignatureInputs,
): Map<string, number> {
  const heights = new Map<string, number>();
  if (measurements.size === 0) return heights;
  for (const node of nodes) {
    const entry = measurements.get(node.id);
    if (entry?.signature.startsWith(contentSignature(node, inputs))) {
      heights.set(node.id, entry.height);
    }
  }
  return heights;
}

/** For one signature a height only grows, so that a topic cannot flip between two layouts. */
function nextNormalMeasurement(
  previous: NormalMeasurement | undefined,
  signature: string,
  measured: number,
  pixelRatio: number,
): NormalMeasurement | undefined {
  if (!Number.isFinite(measured) || measured <= 0) return previous;
  const scale = Math.max(1, pixelRatio);
  const height = Math.max(MAP_LAYOUT.nodeHeight, Math.ceil(measured * scale) / scale);
  const known = previous?.signature === signature && height <= previous.height;
  return known ? previous : { signature, height };
}

function leastHeightAt(depth: number): number {
  return depth === 0 ? MAP_LAYOUT.rootNodeHeight : MAP_LAYOUT.nodeHeight;
}

interface Placed {
  byId: MapCanvas["byId"];
  /** A large map is laid out again only for a topic that lacks room, not for one with some to spare. */
  large: boolean;
}

/** Takes in the reports that change the layout. Without any, the measurements keep their identity. */
export function withReports(
  measurements: Measurements,
  reports: Measurements,
  { byId, large }: Placed,
  pixelRatio: number,
): Measurements {
  const changes: [string, NormalMeasurement][] = [];
  for (const [id, { signature, height }] of reports) {
    const [previous, position] = [measurements.get(id), byId.get(id)];
    const next = nextNormalMeasurement(previous, signature, height, pixelRatio);
    if (!position || !next || next === previous) continue;
    const lack = Math.max(next.height, leastHeightAt(position.depth)) - position.height;
    if (large ? lack > 0 : lack !== 0) changes.push([id, next]);
  }
  return changes.length > 0 ? new Map([...measurements, ...changes]) : measurements;
}
