/*
 * Reads and writes the record of edits that a draft carries: which edit last touched each route,
 * and which edits the draft already contains. `noteEdit` compares a draft before and after a
 * change and makes the new record. The other exports only read it, to tell whether a talk was
 * written in and whether one draft holds all the edits of another.
 */
import { isRecord, ownValue } from "@velmora/format";
import type { Draft, DraftRoute } from "./draft";
import type { Edit, EditName, Edits } from "./edits";
import { sceneIdsOf } from "./routes";

export const editOf = ({ edits }: Draft, { id }: DraftRoute) => ownValue(edits.routes, id);

export const isWritten = ({ edits }: Draft) => Object.keys(edits.routes).length > 0;

/**
 * Numbers count up per name, so the highest one stands for all before it: with 3 known, 2 is known
 * and 4 is not. A name never met counts as -1.
 */
export function knows({ edits }: Draft, { by, number }: EditName): boolean {
  return (ownValue(edits.known, by) ?? -1) >= number;
}

export function knowsAll(draft: Draft, other: Draft): boolean {
  return Object.entries(other.edits.known).every(([by, number]) => knows(draft, { by, number }));
}

/** Most parts of an edited draft are still the very objects of the draft before. */
function isSame(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (Array.isArray(a) && Array.isArray(b))
    return a.length === b.length && a.every((item, index) => isSame(item, b[index]));
  if (!isRecord(a) || !isRecord(b)) return false;
  // Keys of both sides are compared, so a missing field equals one set to undefined.
  return Object.keys({ ...a, ...b }).every((name) => isSame(a[name], b[name]));
}

/** Notes an edit on the routes that it changed. The look of a talk is not its content. */
export function noteEdit(before: Draft, after: Draft, edit: EditName): Edits {
  const scenesOf = ({ scenes }: Draft) => new Map(scenes.map((scene) => [scene.id, scene]));
  const earlier = scenesOf(before);
  const later = scenesOf(after);
  const isUntouched = (route: DraftRoute) =>
    before.routes.some((other) => isSame(other, route)) &&
    sceneIdsOf(route).every((id) => isSame(earlier.get(id), later.get(id)));

  const untouched = new Set(after.routes.filter(isUntouched));
  // Both counts matter: if one of two routes is deleted, the other is untouched, but 1 is not 2,
  // and the deletion is noted.
  if (untouched.size === before.routes.length && untouched.size === after.routes.length)
    return before.edits;
  // An untouched route keeps its earlier edit. One that had none yet is put under this edit too.
  const routes = after.routes.map((route): [string, Edit] => [
    route.id,
    (untouched.has(route) && editOf(before, route)) || { ...edit, routeId: route.id },
  ]);
  return {
    known: { ...before.edits.known, [edit.by]: edit.number },
    routes: Object.fromEntries(routes),
  };
}
