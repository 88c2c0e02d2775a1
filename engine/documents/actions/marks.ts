// Relations, boundaries and summaries.
import {
  BOUNDARY_SHAPES,
  type BoundaryInput,
  type BoundaryPatch,
  CURVE_EXTENSION,
  checkRelationCurve,
  RGB_COLOR_PATTERN,
  readRelationCurve,
  reverseRelationCurve,
} from "@velmora/format";
import * as v from "valibot";
import { editing } from "../../handler";
import { findTopic } from "../content";
import { extensionField } from "../crdt/fields";
import { type GroupKind, groupFields, relationFields, runFields } from "../crdt/items";
import type { SheetEditor } from "../editing/SheetEditor";
import { newId } from "../ids";
import { refuse } from "../refuse";
import { id, optionalText, ruled } from "./payloads";

/**
 * The field name under which a curve is written. Reading goes through data.extensions with
 * CURVE_EXTENSION itself, as reverseRelation does.
 */
const CURVE = extensionField(CURVE_EXTENSION);
const GROUP_NAMES = { boundary: "外框", summary: "概要" };

const relationId = id;
const shape = v.optional(v.picklist(BOUNDARY_SHAPES));
/**
 * Shared by boundaries and summaries. The two ends may come in either order, and parentId is only
 * a claim that checkRun compares with the real parent.
 */
const newGroup = { parentId: v.nullish(id), startNodeId: id, endNodeId: id, title: optionalText };
/**
 * Leaving out a member keeps what is stored, while a null colour or an empty title clears it;
 * updateGroup tells these apart.
 */
const groupPatch = {
  title: optionalText,
  startNodeId: v.optional(id),
  endNodeId: v.optional(id),
  color: v.nullish(ruled(v.pipe(v.string(), v.regex(RGB_COLOR_PATTERN)), "颜色必须是 #RRGGBB。")),
};

/**
 * Checks neither the ends nor duplicates, and gives each call a new id. createRelation does those
 * checks before it comes here.
 */
export function addRelation(
  { transaction, sheet }: SheetEditor,
  relation: { from: string; to: string; label?: string },
): void {
  transaction.create(sheet.key, relationFields({ id: newId("relation"), ...relation }));
}

function findRelation({ sheet }: SheetEditor, wanted: string) {
  return (
    sheet.relations.find(({ data }) => data.id === wanted) ??
    refuse("COMMAND_REJECTED", "找不到这条关系线，它可能已被删除。")
  );
}

/**
 * The kind must match as well as the id, so a summary's id given to deleteBoundary is refused.
 */
function findGroup({ sheet }: SheetEditor, kind: GroupKind, wanted: string) {
  return (
    sheet.groups.find((group) => group.kind === kind && group.data.id === wanted) ??
    refuse("COMMAND_REJECTED", `找不到这个${GROUP_NAMES[kind]}，它可能已被删除。`)
  );
}

/** A run of siblings, in their order. */
function checkRun({ sheet }: SheetEditor, kind: GroupKind, run: BoundaryInput) {
  const [start, end] = [findTopic(sheet, run.startNodeId), findTopic(sheet, run.endNodeId)];
  // Two siblings share the same parent object. The root has none, so a run from the root to itself
  // passes, unless a parentId was sent with it.
  if (start.parent !== end.parent || (run.parentId && run.parentId !== start.parent?.id)) {
    refuse("INVALID_PLACEMENT", `${GROUP_NAMES[kind]}只能包含同一主题下相邻的分支。`);
  }
  // Only the root gets this far without a parent. A boundary may enclose it, a summary may not.
  if (kind === "summary" && !start.parent) refuse("ROOT_IMMUTABLE", "中心主题不能添加概要。");
  // Puts the ends in sibling order, whichever was named first. With orders 4 and 2, first is 2 and
  // last is 4, and slice(2, 5) yields three members. This relies on order being the index among
  // the parent's children.
  const [first, last] = start.order <= end.order ? [start, end] : [end, start];
  // The root never leaves its boundary.
  const members = start.parent?.children.slice(first.order, last.order + 1) ?? [];
  // For the root memberIds is empty, as there is no parent to take siblings from.
  return { startNodeId: first.id, endNodeId: last.id, memberIds: members.map(({ id }) => id) };
}

function createGroup(editor: SheetEditor, kind: GroupKind, input: BoundaryInput): string {
  // The checked run is spread after the input, so its ordered ends replace those that were sent.
  const group = { ...input, ...checkRun(editor, kind, input), id: newId(kind) };
  editor.transaction.create(editor.sheet.key, groupFields(kind, group));
  return group.id;
}

function updateGroup(editor: SheetEditor, kind: GroupKind, groupId: string, patch: BoundaryPatch) {
  const { key, data } = findGroup(editor, kind, groupId);
  const { title, color, shape, startNodeId = data.startNodeId, endNodeId = data.endNodeId } = patch;
  // Runs for every patch, even one that changes only the title, with the stored ends standing in
  // for those not given. Moving one end is therefore checked against the other.
  const run = checkRun(editor, kind, { startNodeId, endNodeId });
  // Compared after ordering, so naming the stored ends the other way round does not rewrite the
  // run.
  const isSameRun = run.startNodeId === data.startNodeId && run.endNodeId === data.endNodeId;
  // Only members that were given reach the update. An empty title or a null colour is written as
  // undefined, whereas an absent one is left out altogether.
  editor.transaction.update(key, {
    ...(!isSameRun && runFields(run)),
    ...(title !== undefined && { label: title || undefined }),
    ...(color !== undefined && { color: color ?? undefined }),
    ...(shape && { shape }),
  });
}

export const markActions = {
  createRelation: editing({ from: id, to: id, label: optionalText }, (editor, relation) => {
    // Compares the topics found, so a relation from a topic to itself is refused before anything
    // is written.
    if (findTopic(editor.sheet, relation.from) === findTopic(editor.sheet, relation.to)) {
      refuse("INVALID_PLACEMENT", "关系线需要连接两个不同的主题。");
    }
    // Sent again after a double tap, or after a write that failed.
    const { from, to, label = "" } = relation;
    // Direction and label both count: A to B does not match B to A, nor the same pair under
    // another label. A missing label equals an empty one.
    const isThere = editor.sheet.relations.some(
      ({ data }) => data.from === from && data.to === to && (data.label ?? "") === label,
    );
    if (!isThere) addRelation(editor, relation);
  }),

  setRelationLabel: editing({ relationId, label: v.string() }, (editor, { relationId, label }) =>
    editor.transaction.update(findRelation(editor, relationId).key, { label: label || undefined }),
  ),

  setRelationCurve: editing({ relationId, curve: v.unknown() }, (editor, { relationId, curve }) => {
    // Null skips the check, as it is not a curve to be judged. For any other value the fault found
    // is itself the sentence of the refusal.
    const fault = curve === null ? undefined : checkRelationCurve(curve);
    if (fault) refuse("COMMAND_REJECTED", fault);
    const { key } = findRelation(editor, relationId);
    editor.transaction.update(key, { [CURVE]: readRelationCurve(curve) });
  }),

  reverseRelation: editing({ relationId }, (editor, { relationId }) => {
    const { key, data } = findRelation(editor, relationId);
    const curve = readRelationCurve(data.extensions?.[CURVE_EXTENSION]);
    // Ends and curve change in one update, since the curve is stored relative to the direction of
    // the relation. Without a readable curve the field is written as undefined.
    editor.transaction.update(key, {
      ends: [data.to, data.from],
      [CURVE]: curve && reverseRelationCurve(curve),
    });
  }),

  deleteRelation: editing({ relationId }, (editor, { relationId }) =>
    editor.transaction.remove(findRelation(editor, relationId).key),
  ),

  createBoundary: editing({ ...newGroup, shape }, (editor, input) => ({
    extras: { createdBoundaryId: createGroup(editor, "boundary", input) },
  })),

  updateBoundary: editing({ boundaryId: id, ...groupPatch, shape }, (editor, patch) =>
    updateGroup(editor, "boundary", patch.boundaryId, patch),
  ),

  deleteBoundary: editing({ boundaryId: id }, (editor, { boundaryId }) =>
    editor.transaction.remove(findGroup(editor, "boundary", boundaryId).key),
  ),

  createSummary: editing(
    { ...newGroup, title: v.optional(v.string(), "概要") },
    (editor, input) => ({
      extras: { createdSummaryId: createGroup(editor, "summary", input) },
    }),
  ),

  updateSummary: editing({ summaryId: id, ...groupPatch }, (editor, patch) =>
    updateGroup(editor, "summary", patch.summaryId, patch),
  ),

  deleteSummary: editing({ summaryId: id }, (editor, { summaryId }) =>
    editor.transaction.remove(findGroup(editor, "summary", summaryId).key),
  ),
};
