// Loro takes in whatever has a fitting checksum. Some of that it cannot read back from its own
// snapshot, and some makes it panic at a later edit. So what was received is checked before it stays.
import { type ContainerID, type JsonOp, LoroText, type VersionVector } from "loro-crdt";
import { refuseDamaged } from "../refuse";
import { isTextField, sameValue } from "./fields";
import { withHandle } from "./handles";
import { type Key, META, Replica } from "./Replica";

/** Loro finds a place beside a position only if that holds its end mark, the byte 0x80. */
const POSITION = /^(?:..)*?80/;

/** By the mode in Loro's header, which spares decoding the blob. */
const isUpdate = (blob: Uint8Array) => blob[21] === 4;

function contentOf({ doc }: Replica, id: ContainerID): unknown {
  const container = doc.getContainerById(id);
  return container && withHandle(container, (it) => ("toJSON" in it ? it.toJSON() : undefined));
}

function holdsText({ doc }: Replica, id: ContainerID, name: string): boolean {
  const stored = withHandle(doc.getMap(id), (map) => map.get(name));
  if (stored instanceof LoroText) stored.free();
  return stored === undefined || stored instanceof LoroText;
}

function readsBack(ops: readonly JsonOp[], replica: Replica, copy: Replica): boolean {
  const containers = new Set<ContainerID>();
  const parents = new Set<Key>();
  for (const { container, content } of ops) {
    if ("target" in content) {
      // Nothing ever leaves the tree, so every operation on it gives a position.
      if (!("fractional_index" in content) || !POSITION.test(content.fractional_index))
        return false;
      parents.add(content.parent ?? META);
    } else containers.add(container);
    if ("key" in content && isTextField(content.key) && !holdsText(copy, container, content.key)) {
      return false;
    }
  }
  return (
    [...containers].every((id) => sameValue(contentOf(replica, id), contentOf(copy, id))) &&
    [...parents].every((key) => sameValue(replica.children(key), copy.children(key)))
  );
}

/**
 * Refuses unless all that the replica has received since the version reads back from its snapshot.
 * Loro decodes on demand, so a small update to a large map costs little.
 */
export function checkReceived(replica: Replica, since: VersionVector, snapshot: Uint8Array): void {
  const copy = Replica.load([snapshot]);
  try {
    const { changes } = copy.doc.exportJsonUpdates(since, undefined, false);
    const ops = changes.flatMap((change) => change.ops);
    if (!readsBack(ops, replica, copy)) refuseDamaged();
  } finally {
    copy.free();
  }
}

/** Loads a snapshot from outside, and the updates that follow it. */
export function loadReceived(snapshot: Uint8Array, updates: readonly Uint8Array[]): Replica {
  // A whole history may come as one update, which lacks a snapshot's inner checksums.
  const [start, rest] = isUpdate(snapshot) ? [[], [snapshot, ...updates]] : [[snapshot], updates];
  const replica = Replica.load(start);
  try {
    // Damage in the history would otherwise show only when a merge comes to need that part.
    replica.doc.export({ mode: "update" });
    if (rest.length > 0) {
      const since = replica.doc.oplogVersion();
      replica.merge(rest);
      checkReceived(replica, since, replica.doc.export({ mode: "snapshot" }));
    }
    return replica;
  } catch (failure) {
    replica.free();
    throw failure;
  }
}

/** Whether Loro still works. A panic normally spoils only the document that it happened in. */
export function canStillMerge(): boolean {
  const replicas: Replica[] = [];
  try {
    const [writer, reader] = [new Replica(), new Replica()];
    replicas.push(writer, reader);
    reader.fields(META);
    writer.set(META, "name", "probe");
    reader.merge([writer.doc.export({ mode: "snapshot" })]);
    return reader.fields(META).name === "probe";
  } catch {
    return false;
  } finally {
    for (const replica of replicas) replica.free();
  }
}
