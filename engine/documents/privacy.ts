// Which topics are private, also among those that have left the map: a talk may still hold their words.
import { isRecord, STAGE_EXTENSION } from "@velmora/format";
import { type DocumentContent, flatten, type Sheet, type Topic } from "./content";
import { type Fields, REMOVED, textOf, WITHDRAWN } from "./crdt/fields";
import type { TopicData } from "./crdt/items";
import { type ItemKey, META, type Replica } from "./crdt/Replica";
import { topicDataOf } from "./crdt/readSheet";
import type { Change } from "./editing/Transaction";

/** On a pasted topic: the ids that it had each time it was cut. */
export const FORMER_IDS = "formerIds";

/**
 * Whether a hidden branch left a private place. Without it, the place is judged as it is now.
 * It is a field of the document, since writing to an undone insertion would bring that back.
 */
export const leftPrivateField = (key: string) => `leftPrivate:${key}`;

export function isMarkedPrivate({ extensions }: TopicData): boolean {
  const privacy = extensions?.[STAGE_EXTENSION];
  return isRecord(privacy) && privacy.visibility === "private";
}

/** By its own mark, or by one above it. */
export function isPrivate(topic: Topic): boolean {
  for (let above: Topic | undefined = topic; above; above = above.parent) {
    if (isMarkedPrivate(above.data)) return true;
  }
  return false;
}

const hasLeft = (fields: Fields) => REMOVED in fields || WITHDRAWN in fields;

export function formerIdsOf(fields: Fields): string[] {
  const ids = fields[FORMER_IDS];
  return Array.isArray(ids) ? ids.map(textOf) : [];
}

/** The branches that were deleted below the topic keep the privacy that they have had so far. */
function settleBelow(replica: Replica, top: Topic): void {
  for (const topic of flatten(top, ({ children }) => children)) {
    const stored = replica.children(topic.key);
    if (stored.length === topic.children.length) continue;
    const shown = new Set(topic.children.map(({ key }) => key));
    for (const key of stored) {
      const field = leftPrivateField(key);
      if (shown.has(key) || !hasLeft(replica.fields(key)) || field in replica.fields(META))
        continue;
      replica.set(META, field, isPrivate(topic));
    }
  }
}

/** Call it after a step has written to the items, with the content from before that step. */
export function recordDepartures(
  replica: Replica,
  before: DocumentContent,
  changes: readonly Change[],
): void {
  const moved = new Set(changes.flatMap((change) => ("field" in change ? [] : [change.key])));
  const keys = new Set(changes.flatMap(({ key }) => (key === META ? [] : [key])));
  const isMarkedNow = (key: ItemKey) => isMarkedPrivate(topicDataOf(replica.fields(key)));
  for (const key of keys) {
    for (const { topics } of before.sheets) {
      const topic = topics.get(textOf(replica.fields(key).id));
      if (topic?.key !== key) continue;
      const { parent, data } = topic;
      if (hasLeft(replica.fields(key))) {
        const leavesWithParent = parent && hasLeft(replica.fields(parent.key));
        const value = (!leavesWithParent && isPrivate(topic)) || undefined;
        const field = leftPrivateField(key);
        if (replica.fields(META)[field] !== value) replica.set(META, field, value);
      } else if (moved.has(key) || isMarkedNow(key) !== isMarkedPrivate(data)) {
        if (replica.lineOf(key).some(isMarkedNow) !== isPrivate(topic)) settleBelow(replica, topic);
      }
    }
  }
}

/**
 * The ids that the sheet no longer shows, of topics that left it private or were pasted into privacy.
 * When the sheet itself is gone, those of every private topic.
 */
export function readDepartedPrivateIds(replica: Replica, sheet?: Sheet): Set<string> {
  const meta = replica.fields(META);
  const ids = new Set<string>();
  for (const sheetKey of replica.children(META)) {
    const queue = replica
      .children(sheetKey)
      .slice(0, 1)
      .map((key) => ({ key, inherited: false }));
    for (const { key, inherited } of queue) {
      const fields = replica.fields(key);
      const recorded = hasLeft(fields) ? meta[leftPrivateField(key)] : undefined;
      const isSecret = Boolean(recorded ?? inherited) || isMarkedPrivate(topicDataOf(fields));
      if (isSecret) {
        if (!sheet || sheetKey === sheet.key) ids.add(textOf(fields.id));
        for (const id of formerIdsOf(fields)) ids.add(id);
      }
      for (const child of replica.children(key)) queue.push({ key: child, inherited: isSecret });
    }
  }
  return new Set([...ids].filter((id) => !sheet?.topics.has(id)));
}

/** Pasting a cut branch gives it new ids. Maps each id that has gone from the sheet to the one in its place. */
export function readSuccessors(replica: Replica, { topics }: Sheet): Map<string, string> {
  const successors = new Map<string, string>();
  const queue = [...replica.children(META)];
  for (const key of queue) {
    for (const child of replica.children(key)) queue.push(child);
    const fields = replica.fields(key);
    const formerIds = formerIdsOf(fields);
    if (formerIds.length === 0) continue;
    // An undo can bring back any of them. The latest counts.
    const ids = [textOf(fields.id), ...formerIds.reverse()];
    const shown = ids.find((id) => topics.has(id));
    for (const id of ids)
      if (shown && !topics.has(id) && !successors.has(id)) successors.set(id, shown);
  }
  return successors;
}
