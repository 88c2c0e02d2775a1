import { parseJson } from "@velmora/format";
import {
  LoroDoc,
  type LoroEventBatch,
  type LoroMap,
  LoroText,
  type LoroTree,
  type PeerID,
  type TreeID,
} from "loro-crdt";
import { orDamaged, refuse, refuseGap, refuseOtherHistory } from "../refuse";
import { makeRoom } from "./equalPositions";
import { type Fields, isTextField, TEXT_FIELDS, textOf } from "./fields";
import { discard, withHandle } from "./handles";
import { type Stamp, stampOf } from "./origins";
import { readSpeakerNote } from "./privacy";
import { TextWriter } from "./text";
import {
  hasSeveralWordings,
  latestWordings,
  mergedWording,
  newPeerId,
  notesNone,
  noteWording,
} from "./wordings";

/** The document's own fields. As a parent, it stands for the top of the tree. */
export const META = "meta";
const TREE = "tree";

/** Names a sheet, topic, relation or group in the tree, on every device and for good. */
export type ItemKey = TreeID;
export type Key = ItemKey | typeof META;

/** Where an item stands among its siblings, and the operation that put it there. */
export interface Placement {
  position: string;
  stamp: Stamp;
}

/**
 * Random bytes in a new position. Without them two devices that add at one place get equal
 * positions, and Loro later makes room between those by a move that overrides anybody else's.
 */
const POSITION_JITTER = 3;

const treeParent = (parent: Key) => (parent === META ? undefined : parent);

type StoredFields = Record<string, unknown>;

/** An item as Loro gives it in plain data. */
interface StoredItem {
  id: ItemKey;
  meta: StoredFields;
  children: StoredItem[];
}

function decodeFields(stored: StoredFields): Fields {
  const fields: [name: string, value: unknown][] = [];
  for (const name of Object.keys(stored)) {
    const text = stored[name];
    if (typeof text !== "string" || text === "") continue;
    fields.push([name, isTextField(name) ? text : parseJson(text)]);
  }
  return Object.fromEntries(fields);
}

/** It is asked of every item as a document opens, so it makes no lists. */
function hasObjects(stored: StoredFields, least: number): boolean {
  let count = 0;
  for (const name in stored) {
    const value = stored[name];
    if (typeof value === "object") count += Array.isArray(value) ? value.length : 1;
  }
  return count >= least;
}

/**
 * One Loro document, seen as a tree of items with fields. What has been read is mirrored in plain
 * data, and a write or a merge drops only the part of the mirror that it touches.
 */
export class Replica {
  readonly doc = new LoroDoc();
  private readonly tree: LoroTree;
  private readonly mirroredFields = new Map<Key, Fields>();
  private readonly mirroredChildren = new Map<Key, ItemKey[]>();
  /** Read from several wordings. Any later change of an earlier build can alter how they merge. */
  private readonly mergedFields = new Set<Key>();
  /** Created since the last commit, so nobody else can be adding below them. */
  private readonly unshared = new Set<Key>();

  constructor() {
    this.doc.setPeerId(newPeerId());
    this.doc.setRecordTimestamp(true);
    this.tree = this.doc.getTree(TREE);
  }

  /** Loads a snapshot and the updates that follow it. */
  static load(blobs: readonly Uint8Array[]): Replica {
    const replica = new Replica();
    try {
      replica.importAll(blobs);
      return replica;
    } catch (failure) {
      replica.free();
      throw failure;
    }
  }

  /** Loads a snapshot that will be read throughout, which in one go takes a third of the time. */
  static loadMirrored(snapshot: Uint8Array): Replica {
    const replica = Replica.load([snapshot]);
    try {
      replica.mirrorAll();
      return replica;
    } catch {
      // The damage may lie in a deleted branch, where reading item by item never gets.
      replica.free();
      return Replica.load([snapshot]);
    }
  }

  /** Grows with every local write and every merge that brings something. */
  get revision(): number {
    return this.doc.opCount() + this.doc.getPendingTxnLength();
  }

  /** The same object until the item's fields change. */
  fields(key: Key): Fields {
    let fields = this.mirroredFields.get(key);
    if (!fields) {
      fields = this.readFields(
        key,
        this.withMap(key, (map) => map.toJSON()),
      );
      this.mirroredFields.set(key, fields);
    }
    return fields;
  }

  /** In order, deleted ones included. */
  children(parent: Key): readonly ItemKey[] {
    let children = this.mirroredChildren.get(parent);
    if (!children) {
      const nodes =
        parent === META ? this.tree.roots() : withHandle(this.node(parent), (n) => n.children());
      children = (nodes ?? []).map((node) => withHandle(node, ({ id }) => id));
      this.mirroredChildren.set(parent, children);
    }
    return children;
  }

  parent(key: ItemKey): Key {
    const parent = withHandle(this.node(key), (node) => node.parent());
    return parent ? withHandle(parent, ({ id }) => id) : META;
  }

  /** The item and everything above it, nearest first. */
  lineOf(key: Key): ItemKey[] {
    const line: ItemKey[] = [];
    for (let at = key; at !== META; at = this.parent(at)) line.push(at);
    return line;
  }

  placement(key: ItemKey): Placement {
    return withHandle(this.node(key), (node) => ({
      position: node.fractionalIndex() ?? "",
      stamp: stampOf(node.getLastMoveId() ?? node.creationId()),
    }));
  }

  /** Who last set or unset a field that is no text. */
  lastWriter(key: Key, name: string): PeerID | undefined {
    return this.withMap(key, (map) => map.getLastEditor(name));
  }

  create(parent: Key, fields: Fields, index = this.children(parent).length): ItemKey {
    this.ensureRoom(parent, this.children(parent), index);
    this.tree.enableFractionalIndex(this.unshared.has(parent) ? 0 : POSITION_JITTER);
    const key = withHandle(this.tree.createNode(treeParent(parent), index), ({ id }) => id);
    this.mirroredChildren.get(parent)?.splice(index, 0, key);
    this.mirroredChildren.set(key, []);
    this.unshared.add(key);
    this.withMap(key, (map) => {
      for (const [name, value] of Object.entries(fields)) {
        if (value === undefined) continue;
        if (!isTextField(name)) map.set(name, JSON.stringify(value));
        else if (value) {
          withHandle(map.setContainer(name, new LoroText()), (text) =>
            text.insert(0, String(value)),
          );
        }
      }
    });
    return key;
  }

  /** `index` counts the children without the moved item. */
  move(key: ItemKey, parent: Key, index: number): void {
    this.ensureRoom(
      parent,
      this.children(parent).filter((sibling) => sibling !== key),
      index,
    );
    const oldSiblings = this.mirroredChildren.get(this.parent(key));
    this.tree.enableFractionalIndex(POSITION_JITTER);
    this.tree.move(key, treeParent(parent), index);
    oldSiblings?.splice(oldSiblings.indexOf(key), 1);
    this.mirroredChildren.get(parent)?.splice(index, 0, key);
  }

  /** Sets a field that is no text. Undefined unsets it. */
  set(key: Key, name: string, value: unknown): void {
    this.mirroredFields.delete(key);
    this.withMap(key, (map) =>
      value === undefined ? map.delete(name) : map.set(name, JSON.stringify(value)),
    );
  }

  editText<T>(key: Key, name: string, edit: (writer: TextWriter) => T): T {
    const fields = this.fields(key);
    const shown = textOf(fields[name]);
    this.mirroredFields.delete(key);
    return this.withMap(key, (map) => {
      // Two devices that start the same text at once must end up writing into one container.
      const stored = map.get(name);
      const text = stored instanceof LoroText ? stored : map.ensureMergeableText(name);
      return withHandle(text, () => {
        const merged = text.toString();
        const isRepaired = merged !== shown;
        if (isRepaired) new TextWriter(this.doc, text).write(shown);
        const writer = new TextWriter(this.doc, text, isRepaired);
        const result = edit(writer);
        const written = text.toString();
        // The first edit of a speaker note begins with the one that the topic was created with.
        const before = name === "speakerNote" ? readSpeakerNote(fields) : shown;
        if (isRepaired || written !== merged) {
          const change = { from: before, to: written, splices: writer.splices };
          noteWording(this.doc, map, name, text.id, change);
        }
        return result;
      });
    });
  }

  /** Loro decodes its tree at the first look into it, and its first snapshot is the dearest. */
  warmUp(): void {
    for (const sheet of this.children(META)) this.parent(sheet);
    this.doc.export({ mode: "snapshot" });
  }

  commit(): void {
    this.doc.commit();
    this.unshared.clear();
  }

  /** After a refusal the replica may hold part of the blobs, and must be thrown away. */
  merge(blobs: readonly Uint8Array[]): void {
    const known = this.doc.oplogVersion().toJSON();
    const unsubscribe = this.doc.subscribe((batch) => this.dropChanged(batch));
    try {
      this.importAll(blobs);
    } finally {
      unsubscribe();
    }
    const version = this.doc.oplogVersion().toJSON();
    if ([...version].some(([peer, end]) => notesNone(peer) && end !== known.get(peer))) {
      for (const key of this.mergedFields) this.mirroredFields.delete(key);
      this.mergedFields.clear();
    }
    if (known.size === 0) return;
    // Loro merges foreign histories without complaint. They show as a second beginning.
    for (const peer of version.keys()) {
      if (!known.has(peer) && this.doc.getChangeAt({ peer, counter: 0 }).deps.length === 0) {
        refuseOtherHistory();
      }
    }
  }

  free(): void {
    discard(this.tree);
    discard(this.doc);
  }

  private readFields(key: Key, stored: StoredFields): Fields {
    if (!hasObjects(stored, 2)) return decodeFields(stored);
    const merged = TEXT_FIELDS.flatMap((name) => {
      if (!hasSeveralWordings(stored, name)) return [];
      this.mergedFields.add(key);
      const text = this.mergeWordings(key, name);
      return text === undefined ? [] : [[name, text]];
    });
    return decodeFields({ ...stored, ...Object.fromEntries(merged) });
  }

  private mergeWordings(key: Key, name: string): string | undefined {
    return this.withMap(key, (map) => {
      const text = map.get(name);
      if (!(text instanceof LoroText)) return undefined;
      return withHandle(text, () => mergedWording(this.doc, text, latestWordings(map, name)));
    });
  }

  private ensureRoom(parent: Key, siblings: readonly ItemKey[], index: number): void {
    const [left, right] = [siblings[index - 1], siblings[index]];
    if (!left || !right || this.placement(left).position !== this.placement(right).position) return;
    this.doc.commit();
    makeRoom(this.doc, this.tree, treeParent(parent), this.children(parent).indexOf(right));
  }

  private importAll(blobs: readonly Uint8Array[]): void {
    const awaited = blobs.flatMap((blob) => [
      ...(orDamaged(() => this.doc.import(blob)).pending ?? []),
    ]);
    const version = this.doc.oplogVersion();
    if (awaited.some(([peer, { end }]) => (version.get(peer) ?? 0) < end)) refuseGap();
  }

  private mirrorAll(): void {
    const items: StoredItem[] = this.doc.toJSON()[TREE];
    const keysOf = (siblings: StoredItem[]) => siblings.map(({ id }) => id);
    this.mirroredChildren.set(META, keysOf(items));
    for (const { id, meta, children } of items) {
      this.mirroredFields.set(id, this.readFields(id, meta));
      this.mirroredChildren.set(id, keysOf(children));
      for (const child of children) items.push(child);
    }
  }

  private dropChanged({ events }: LoroEventBatch): void {
    for (const { diff, path } of events) {
      if (diff.type !== "tree") {
        this.mirroredFields.delete(path[0] === META ? META : (path[1] as ItemKey));
        continue;
      }
      for (const change of diff.diff) {
        if ("parent" in change) this.mirroredChildren.delete(change.parent ?? META);
        if ("oldParent" in change) this.mirroredChildren.delete(change.oldParent ?? META);
      }
    }
  }

  private node(key: ItemKey) {
    return this.tree.getNodeByID(key) ?? refuse("FORMAT_INVALID", "文档结构已损坏，无法读取。");
  }

  private withMap<T>(key: Key, use: (map: LoroMap) => T): T {
    const map = key === META ? this.doc.getMap(META) : withHandle(this.node(key), (n) => n.data);
    return withHandle(map, use);
  }
}
