// Who changed which route last. Devices write apart and the cloud keeps one text, so a draft says
// which edits it knows of. No clock is involved: an edit is named by the engine that made it.
import { NEVER_EDITED, NonEmptyText, orAbsent } from "@velmora/format";
import * as v from "valibot";

const Count = v.pipe(v.number(), v.integer(), v.minValue(0));

const EditSchema = v.object({
  by: NonEmptyText,
  number: Count,
  /** The id that the route had then. One edit can change several. */
  routeId: NonEmptyText,
  /** Written without sight of another route in this draft. */
  apart: orAbsent(v.literal(true)),
});

export const EditsSchema = v.object({
  /** For each engine, the number of its last edit that this draft took into account. */
  known: v.record(v.string(), Count),
  /** The last edit of each route. A talk that was only built has none. */
  routes: v.record(v.string(), EditSchema),
});

export type Edit = v.InferOutput<typeof EditSchema>;
/** An edit of a whole talk. */
export type EditName = Pick<Edit, "by" | "number">;
export type Edits = v.InferOutput<typeof EditsSchema>;

export const NO_EDITS: Edits = { known: {}, routes: {} };

/** Earlier versions kept only the time. Of their drafts with one id, the later is taken to know the other. */
export function earlierEdits(draft: {
  id: string;
  updatedAt: string;
  routes: { id: string }[];
}): Edits {
  const number = Date.parse(draft.updatedAt);
  if (!(number > Date.parse(NEVER_EDITED))) return NO_EDITS;
  const by = draft.id;
  return {
    known: { [by]: number },
    routes: Object.fromEntries(draft.routes.map(({ id }) => [id, { by, number, routeId: id }])),
  };
}
