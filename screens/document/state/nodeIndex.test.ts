/*
 * Replays 200 random edits on a list of 600 topics and keeps the index made after each, beside a
 * plain map of what it should hold.
 */
import type { DocumentNode } from "@velmora/format";
import { expect, test } from "vitest";
import { seededRandom } from "@/tests/support/random";
import { createNodeIndexer } from "./nodeIndex";

test("every index answers for its own version, whatever edits follow", () => {
  const random = seededRandom(1);
  const ids = Array.from({ length: 800 }, (_, i) => `n${i}`);
  const indexOf = createNodeIndexer();
  let nodes: DocumentNode[] = ids.slice(200).map((id) => ({ id, title: "" }));

  const versions = ids.slice(0, 200).map((id) => {
    const [picked, place] = [random.pick(nodes), nodes.indexOf(random.pick(nodes))];
    const others = nodes.filter((node) => node !== picked);
    // Insert, retitle, move or delete; `place` still fits `others`, which is just one shorter.
    nodes = random.pick([
      nodes.toSpliced(place, 0, { id, title: "" }),
      nodes.map((node) => (node === picked ? { ...node, title: id } : node)),
      others.toSpliced(place, 0, picked),
      others,
    ]);
    return { expected: new Map(nodes.map((node) => [node.id, node])), index: indexOf(nodes) };
  });

  // Lookups start only after the last edit, so an index that later edits had altered would fail
  // here.
  for (const { expected, index } of versions) {
    const isWrong = (id: string) =>
      index.get(id) !== expected.get(id) || index.has(id) !== expected.has(id);
    expect(ids.filter(isWrong)).toEqual([]);
  }
});
