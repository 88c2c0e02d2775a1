/*
 * Builds the sheet model from a replica's keyed items, among which deleted and undone ones are
 * still found. Relations and groups are sifted first, since the ids at their ends decide which
 * undone topics must stay. The topic tree is walked next, and only then are relations and groups
 * resolved against the topics found. Keys of flagged items that are shown all the same are
 * collected for the caller.
 */
import { BASE_DIRECTIONS, isOneOf, readGroups } from "@velmora/format";
import { flatten, type Group, type Relation, type Sheet, type Topic } from "../content";
import { cached, type Fields, fingerprint, gather, REMOVED, textOf, WITHDRAWN } from "./fields";
import {
  endsOf,
  GROUP_KINDS,
  GROUP_LISTS,
  type GroupKind,
  listedMembers,
  readTopicData,
} from "./items";
import type { ItemKey, Replica } from "./Replica";

/** False for a deleted item, and for an undone insertion that nobody else has written to. */
function stands(fields: Fields): boolean {
  if (REMOVED in fields) return false;
  // An undone insertion counts as gone only while its flag equals the fingerprint of its present
  // fields. Once a write changes that fingerprint, the item stands again.
  return !(WITHDRAWN in fields) || fields[WITHDRAWN] !== fingerprint(fields);
}

/** Two devices can insert the same id at once. The later item then goes by a longer one. */
export function distinctId(fields: Fields, key: ItemKey, taken: { has(id: string): boolean }) {
  const id = textOf(fields.id);
  // A second item with id a and key k goes by a~k, and one without an id gets the longer form too.
  // Callers must add each result to `taken` before asking again.
  return id && !taken.has(id) ? id : `${id}~${key}`;
}

export const topicDataOf = cached(readTopicData);

/** An undone insertion stays for as long as something that stands hangs below it or names it. */
function isNeeded(replica: Replica, key: ItemKey, namedIds: ReadonlySet<string>): boolean {
  if (REMOVED in replica.fields(key)) return false;
  const isPresent = (item: ItemKey) => !(REMOVED in replica.fields(item));
  // Deleted children are filtered out before anything below them is read, so what stands beneath
  // them keeps nothing alive.
  return flatten(key, (item) => replica.children(item).filter(isPresent)).some((item) => {
    const fields = replica.fields(item);
    return stands(fields) || namedIds.has(textOf(fields.id));
  });
}

function readTopics(replica: Replica, rootKey: ItemKey, namedIds: ReadonlySet<string>) {
  const topics = new Map<string, Topic>();
  const hidden = new Map<string, { key: ItemKey; parent: Topic }>();
  const revived: ItemKey[] = [];

  const add = (key: ItemKey, fields: Fields, parent?: Topic): Topic => {
    const id = distinctId(fields, key, topics);
    const order = parent?.children.length ?? 0;
    const topic: Topic = { key, id, parent, order, children: [], data: topicDataOf(fields) };
    if (WITHDRAWN in fields) revived.push(key);
    parent?.children.push(topic);
    topics.set(id, topic);
    const keys = replica.children(key);
    if (keys.length > 0) path.push({ parent: topic, keys, next: 0 });
    return topic;
  };

  /** The topics whose children are being read. A tree may be too deep for recursion. */
  const path: { parent: Topic; keys: readonly ItemKey[]; next: number }[] = [];
  // The root is added without a test, so it is shown even if it is flagged.
  const root = add(rootKey, replica.fields(rootKey));
  // `next` keeps the place at each level. A topic just added puts its own children on top, so they
  // are read before its siblings.
  for (let level = path.at(-1); level; level = path.at(-1)) {
    const { parent, keys } = level;
    const key = keys[level.next++];
    if (!key) {
      path.pop();
      continue;
    }
    const fields = replica.fields(key);
    // Nothing below a hidden topic is read, so its descendants land in neither map.
    if (stands(fields) || isNeeded(replica, key, namedIds)) add(key, fields, parent);
    else hidden.set(textOf(fields.id), { key, parent });
  }
  return { root, topics, hidden, revived };
}

type Topics = ReturnType<typeof readTopics>;

/** Deleted topics keep their place among their siblings, so a run shrinks to those that remain. */
function readRun(replica: Replica, { topics, hidden }: Topics, group: Fields): Topic[] {
  const ends = endsOf(group);
  const listed = listedMembers(group);
  const places = (listed ?? ends).flatMap((id) => topics.get(id) ?? hidden.get(id) ?? []);
  const count = (parent?: Topic) => places.filter((place) => place.parent === parent).length;
  // The parent with the most places wins, and a tie goes to the one met first. The root topic has
  // no parent, and sorting puts undefined last, so any real parent comes before it.
  const [home] = places.map(({ parent }) => parent).sort((a, b) => count(b) - count(a));
  if (!listed && (!home || count(home) < 2)) {
    return ends.flatMap((id) => topics.get(id) ?? []).slice(0, 1);
  }
  if (!home) return [];
  const siblings = replica.children(home.key);
  const indices = places.flatMap(({ parent, key }) =>
    parent === home ? siblings.indexOf(key) : [],
  );
  // Hidden and deleted siblings count here: among a, b, c, d, with b hidden and the ends b and d,
  // the indices are 1 and 3, and c and d remain. Unlisted siblings between listed members are
  // taken in as well.
  const run = new Set(siblings.slice(Math.min(...indices), Math.max(...indices) + 1));
  return home.children.filter(({ key }) => run.has(key));
}

function readGroupData(kind: GroupKind, id: string, fields: Fields, members: Topic[]) {
  const group = {
    id,
    parentId: members[0]?.parent?.id ?? null,
    startNodeId: members[0]?.id,
    endNodeId: members.at(-1)?.id,
    title: textOf(fields.label),
    ...(fields.color !== undefined && { color: fields.color }),
    ...(fields.shape !== undefined && { shape: fields.shape }),
  };
  // Start and end come from the members shown, not from the stored ends. If the reader returns no
  // group, the caller leaves it out.
  return readGroups({ [GROUP_LISTS[kind]]: [group] })[GROUP_LISTS[kind]][0];
}

function readMarks(replica: Replica, keys: ItemKey[], topics: Topics) {
  const relations: Relation[] = [];
  const groups: Group[] = [];
  const ids = new Map<unknown, Set<string>>();
  for (const key of keys) {
    const fields = replica.fields(key);
    const { kind } = fields;
    // Ids need to differ only within a kind. They are taken before the mark is checked, so one
    // left out below still uses up its id.
    const taken = ids.get(kind) ?? new Set();
    const id = distinctId(fields, key, taken);
    ids.set(kind, taken.add(id));

    const [from, to] = endsOf(fields);
    if (isOneOf(GROUP_KINDS, kind)) {
      const members = readRun(replica, topics, fields);
      const data = readGroupData(kind, id, fields, members);
      if (data) groups.push({ key, kind, data, members });
    } else if (from !== to && topics.topics.has(from) && topics.topics.has(to)) {
      const label = textOf(fields.label);
      const extensions = gather("ext", fields);
      const data = { id, from, to, ...(label && { label }), ...(extensions && { extensions }) };
      relations.push({ key, data });
    }
  }
  return { relations, groups };
}

/** A sheet's first child is its root topic; its relations and groups follow. */
export function readSheet(replica: Replica, key: ItemKey, id: string) {
  const [rootKey, ...markKeys] = replica.children(key);
  if (!rootKey) return undefined;
  const marks = markKeys.filter((mark) => stands(replica.fields(mark)));
  const namedIds = new Set(marks.flatMap((mark) => endsOf(replica.fields(mark))));
  const topics = readTopics(replica, rootKey, namedIds);

  const fields = replica.fields(key);
  const sheet: Sheet = {
    key,
    id,
    title: textOf(fields.name),
    layout: isOneOf(BASE_DIRECTIONS, fields.layout) ? fields.layout : "right",
    extensions: gather("ext", fields),
    root: topics.root,
    topics: topics.topics,
    ...readMarks(replica, marks, topics),
  };
  // The marks tested here already stand, so only the sheet itself can match as deleted.
  const isFlagged = (item: ItemKey) =>
    REMOVED in replica.fields(item) || WITHDRAWN in replica.fields(item);
  return { sheet, revived: [...[key, ...marks].filter(isFlagged), ...topics.revived] };
}

export function isSheetShown(replica: Replica, key: ItemKey): boolean {
  // No ids are passed, so an undone sheet stays only for something below it that stands.
  return stands(replica.fields(key)) || isNeeded(replica, key, new Set());
}
