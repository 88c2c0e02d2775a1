/*
 * Describes a whole document as the portable format carries it, from the sheets with their topics
 * and relations down to the asset list, and derives the types from the schemas. Ids that point
 * elsewhere, such as `rootId` or a relation's `from` and `to`, are only known to be non-empty, so
 * a parsed document may still point to topics it doesn't have. Unknown keys are dropped at these
 * levels, but inside a topic they make the parse fail.
 */
import * as v from "valibot";
import { ASSET_ID_PATTERN, FORMAT_NAME } from "./constants";
import { FormatNodeSchema } from "./formatNode";
import { isRecord } from "./guards";
import { BASE_DIRECTIONS } from "./layoutSpec";

const id = v.pipe(v.string(), v.minLength(1));
const extensions = v.optional(v.custom<Record<string, unknown>>(isRecord));

export const PortableAssetSchema = v.object({
  id: v.pipe(v.string(), v.regex(ASSET_ID_PATTERN)),
  mimeType: v.string(),
  sizeBytes: v.optional(v.number()),
  originalName: v.optional(v.string()),
  alt: v.optional(v.string()),
});

export const PortableRelationSchema = v.object({
  id,
  from: id,
  to: id,
  label: v.optional(v.string()),
  extensions,
});

/**
 * Only `layout` is forgiving: a missing or unknown value, such as "up", becomes "right", while any
 * other bad field fails the document. Absent relations become a fresh empty array for each sheet,
 * so sheets don't share one.
 */
const PortableSheetSchema = v.object({
  id,
  title: v.string(),
  rootId: id,
  layout: v.fallback(v.picklist(BASE_DIRECTIONS), "right"),
  nodes: v.array(FormatNodeSchema),
  relations: v.optional(v.array(PortableRelationSchema), () => []),
  extensions,
});

/** The shape alone. The engine also checks the version, and that each sheet's topics form a tree. */
export const PortableDocumentSchema = v.object({
  format: v.literal(FORMAT_NAME),
  formatVersion: v.string(),
  documentId: id,
  title: v.string(),
  theme: v.optional(
    v.object({ id: v.optional(id), tokens: v.optional(v.record(v.string(), v.string())) }),
  ),
  sheets: v.pipe(v.array(PortableSheetSchema), v.minLength(1)),
  assets: v.optional(v.array(PortableAssetSchema), () => []),
  extensions,
});

/** A whole document as plain JSON, without its history: see docs/format.md. */
export type PortableDocument = v.InferOutput<typeof PortableDocumentSchema>;
export type PortableSheet = v.InferOutput<typeof PortableSheetSchema>;
export type PortableRelation = v.InferOutput<typeof PortableRelationSchema>;
export type PortableAsset = v.InferOutput<typeof PortableAssetSchema>;
