/*
 * Defines what a stored topic may hold, and derives the static types from the same schemas, so
 * that check and type can't drift apart. The objects are strict: an unknown key makes the topic
 * fail, and further data has to go under `extensions`. That bag is accepted as any record, so its
 * contents get checked only when a reader such as `readCanvasOffset` asks for them.
 */
import * as v from "valibot";
import { ASSET_ID_PATTERN, CANVAS_EXTENSION, LINK_PATTERN, NODE_COLOR_PATTERN } from "./constants";
import { isFiniteNumber, isRecord } from "./guards";

const businessId = v.pipe(v.string(), v.minLength(1));
const assetId = v.pipe(v.string(), v.regex(ASSET_ID_PATTERN));
const nodeColor = v.pipe(v.string(), v.regex(NODE_COLOR_PATTERN));
const note = v.strictObject({ format: v.picklist(["plain", "markdown"]), text: v.string() });
const link = v.strictObject({
  href: v.pipe(v.string(), v.regex(LINK_PATTERN)),
  label: v.optional(v.string()),
});
const nodeStyle = v.strictObject({
  color: v.optional(nodeColor),
  backgroundColor: v.optional(nodeColor),
  fontWeight: v.optional(v.picklist(["normal", "bold"])),
  shape: v.optional(v.picklist(["rect", "roundrect", "pill"])),
});

/**
 * A set drops repeats, so a smaller set betrays one: `["a", "b", "a"]` has three items but a set
 * of two, and the list is refused.
 */
function distinctList(item: v.GenericSchema<string>) {
  return v.pipe(
    v.array(item),
    v.check((items) => new Set(items).size === items.length, "unique"),
  );
}

export const FormatNodeSchema = v.strictObject({
  id: businessId,
  title: v.string(),
  children: distinctList(businessId),
  note: v.optional(note),
  links: v.optional(v.array(link)),
  assetIds: v.optional(distinctList(assetId)),
  style: v.optional(nodeStyle),
  extensions: v.optional(v.custom<Record<string, unknown>>(isRecord)),
});

export { link as NodeLinkSchema, nodeStyle as NodeStyleSchema };

/** A topic as the portable format stores it. */
export type FormatNode = v.InferOutput<typeof FormatNodeSchema>;
export type NodeLink = v.InferOutput<typeof link>;
export type NodeStyle = v.InferOutput<typeof nodeStyle>;
export type NoteFormat = v.InferOutput<typeof note>["format"];

/** A node's free offset. An extension that breaks its rule counts as absent. */
export function readCanvasOffset(extensions: FormatNode["extensions"]) {
  const offset = extensions?.[CANVAS_EXTENSION];
  // The offset counts only as a pair: with a good `x` and a missing or infinite `y`, both are
  // ignored.
  if (!isRecord(offset) || !isFiniteNumber(offset.x) || !isFiniteNumber(offset.y)) return undefined;
  return { x: offset.x, y: offset.y };
}
