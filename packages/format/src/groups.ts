/*
 * Reads the boundaries and summaries of a sheet from untrusted data. Each list goes through its
 * own schema entry by entry, so one bad entry costs only itself. Whether the start and end topics
 * exist, or share the parent, is not checked here, so callers can't rely on it.
 */
import * as v from "valibot";
import { RGB_COLOR_PATTERN } from "./constants";
import { isRecord } from "./guards";

export const BOUNDARY_SHAPES = ["rounded", "dashed", "brackets"] as const;
export type BoundaryShape = (typeof BOUNDARY_SHAPES)[number];

/** A boundary or a summary over a run of siblings. */
export interface DocumentGroup {
  id: string;
  /** Null only for a boundary around the root alone. */
  parentId: string | null;
  startNodeId: string;
  endNodeId: string;
  title?: string;
  color?: string;
  /** Boundaries only. */
  shape?: BoundaryShape;
}

export interface DocumentGroups {
  boundaries: DocumentGroup[];
  summaries: DocumentGroup[];
}

export interface GroupRef {
  kind: "boundary" | "summary";
  id: string;
}

const id = v.pipe(v.string(), v.minLength(1));
const run = {
  id,
  startNodeId: id,
  endNodeId: id,
  color: v.optional(v.pipe(v.string(), v.regex(RGB_COLOR_PATTERN))),
};

/**
 * An empty title is removed, so that "no title" has one form: `title: ""` comes out without the
 * key.
 */
const BoundarySchema = v.pipe(
  v.object({
    ...run,
    parentId: v.nullable(id),
    title: v.optional(v.string()),
    shape: v.optional(v.picklist(BOUNDARY_SHAPES)),
  }),
  v.transform(({ title, ...boundary }) => (title ? { ...boundary, title } : boundary)),
);
/**
 * A summary needs a parent and a title, though the title may be empty. A `shape` on it is not
 * refused but left out of the output.
 */
const SummarySchema = v.object({ ...run, parentId: id, title: v.string() });

/**
 * Anything but an array reads as an empty list. The map keeps the order in which ids first
 * appeared.
 */
function readList(schema: v.GenericSchema<unknown, DocumentGroup>, list: unknown) {
  const groups = new Map<string, DocumentGroup>();
  for (const entry of Array.isArray(list) ? list : []) {
    const { success, output } = v.safeParse(schema, entry);
    // Only a valid entry takes its id, so a broken one doesn't shadow a later valid one with the
    // same id.
    if (success && !groups.has(output.id)) groups.set(output.id, output);
  }
  return [...groups.values()];
}

/** Drops entries that break the rules, and all but the first of each id. */
export function readGroups(value: unknown): DocumentGroups {
  const lists = isRecord(value) ? value : {};
  return {
    boundaries: readList(BoundarySchema, lists.boundaries),
    summaries: readList(SummarySchema, lists.summaries),
  };
}
