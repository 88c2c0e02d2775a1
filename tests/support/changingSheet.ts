/*
 * Produces a random but repeatable run of sheet states, as the edits of a user or a merge would
 * leave them. Each edit takes the current sheet and returns only the fields it replaces, which the
 * generator at the end spreads over a copy. Untouched fields and nodes therefore keep their object
 * identity from one state to the next, and no earlier state is mutated. Frequent small edits and
 * rare drastic ones stand in two tables, from which each step picks.
 */
import {
  CURVE_SIDES,
  type DocumentNode,
  type DocumentRelation,
  LINE_SHAPES,
} from "@velmora/format";
import {
  childrenByParent,
  type ProjectTreeOptions,
  widthForExtras,
  withDescendants,
} from "@velmora/geometry";
import type { SeededRandom } from "./random";
import { ALL_LAYOUTS, randomGroups } from "./randomSheet";

/** All that a map is drawn from. An edit replaces what it changes and keeps the rest. */
export interface EditedSheet extends ProjectTreeOptions {
  nodes: DocumentNode[];
  rootId: string;
  relations: DocumentRelation[];
}

/**
 * An empty result changes nothing, while a key that is present with undefined clears that field.
 */
type Edit = (sheet: EditedSheet, random: SeededRandom) => Partial<EditedSheet>;

const titleFrom = (random: SeededRandom) => "题".repeat(random.pick([1, 5, 6, 9, 14, 50]));
const idFrom = (random: SeededRandom) => `x${random.int(0, 2 ** 30)}`;

const maybe = <T>(random: SeededRandom, value: T) => (random.chance(0.7) ? value : undefined);

function changing(patch: (random: SeededRandom) => Partial<DocumentNode>): Edit {
  return ({ nodes }, random) => {
    const target = random.pick(nodes);
    return { nodes: nodes.map((node) => (node === target ? { ...node, ...patch(random) } : node)) };
  };
}

/**
 * The place ignores the tree, so a node can be listed ahead of its own parent.
 */
function inserted(nodes: DocumentNode[], node: DocumentNode, random: SeededRandom) {
  const at = random.int(0, nodes.length);
  return [...nodes.slice(0, at), node, ...nodes.slice(at)];
}

function pickBranch({ nodes }: EditedSheet, random: SeededRandom) {
  const top = random.pick(nodes);
  const ids = withDescendants([top.id], childrenByParent(nodes));
  return { top, others: nodes.filter(({ id }) => !ids.has(id)) };
}

/**
 * Both ends can be the same node, since the siblings include the starting node itself.
 */
export function randomRelation(nodes: DocumentNode[], random: SeededRandom): DocumentRelation {
  const from = random.pick(nodes);
  const siblings = nodes.filter(({ parentId }) => parentId === from.parentId);
  return {
    id: idFrom(random),
    from: from.id,
    to: random.pick(random.chance(0.5) ? siblings : nodes).id,
    label: random.chance(0.5) ? titleFrom(random) : undefined,
    curve: random.chance(0.15) ? { fromSide: random.pick(CURVE_SIDES) } : undefined,
  };
}

const rename = changing((random) => ({ title: titleFrom(random) }));

const add: Edit = ({ nodes }, random) => {
  const node = { id: idFrom(random), parentId: random.pick(nodes).id, title: titleFrom(random) };
  return { nodes: inserted(nodes, node, random) };
};

const EVERYDAY: Record<string, Edit> = {
  rename,
  add,
  // Keeps the sheet from running empty: of 10 nodes more than 7 must remain, so a branch of 3
  // stays. Relations, folds and groups are not pruned and may still name removed nodes.
  remove(sheet, random) {
    const { others } = pickBranch(sheet, random);
    return others.length > sheet.nodes.length * 0.7 ? { nodes: others } : {};
  },
  // The new parent comes from outside the branch, as one within it would close a cycle. Only the
  // top node is relisted; its descendants follow through their parentId.
  move(sheet, random) {
    const { top, others } = pickBranch(sheet, random);
    if (others.length === 0 || !top.parentId) return {};
    // Without an order of their own, siblings stand as they are listed.
    const moved = random.chance(0.5) ? top : { ...top, parentId: random.pick(others).id };
    return {
      nodes: inserted(
        sheet.nodes.filter((node) => node !== top),
        moved,
        random,
      ),
    };
  },
  // Toggles one id. With three or more folded the pick is among those, so it unfolds one and folds
  // don't pile up.
  fold({ nodes, collapsedIds }, random) {
    const ids = new Set(collapsedIds);
    const id = random.pick(ids.size > 2 ? [...ids] : nodes.slice(1).map(({ id }) => id));
    if (!ids.delete(id)) ids.add(id);
    return { collapsedIds: ids };
  },
  // Heights come in thirds, from 48 up to 200, so that fractions such as 145 / 3 occur. About a
  // tenth of the earlier measurements are forgotten.
  measure({ nodes, normalHeights = new Map() }, random) {
    const kept = [...normalHeights].filter(() => random.chance(0.9));
    return { normalHeights: new Map(kept).set(random.pick(nodes).id, random.int(144, 600) / 3) };
  },
  type: ({ nodes, editingId }, random) => ({
    editingId: random.pick([null, editingId ?? null, random.pick(nodes).id]),
    editingWidth: random.pick([168, 280]),
    editingHeight: random.pick([48, 90]),
  }),
  drag: changing((random) => ({
    canvasOffset: maybe(random, { x: random.int(-300, 300), y: random.int(-300, 300) }),
  })),
  restructure: changing((random) => ({
    layoutOverride: maybe(random, random.pick(ALL_LAYOUTS)),
  })),
  picture: changing(() => ({ assetIds: ["image"] })),
  // Half of the picks keep the earlier summaries beside otherwise fresh groups.
  group({ nodes, groups }, random) {
    const fresh = randomGroups(random, nodes);
    const summaries = groups?.summaries ?? fresh.summaries;
    return { groups: maybe(random, random.pick([fresh, { ...fresh, summaries }])) };
  },
  relate: ({ nodes, relations }, random) => ({
    relations: [...relations.filter(() => random.chance(0.9)), randomRelation(nodes, random)],
  }),
};

const RARE: Record<string, Edit> = {
  // The key matches the asset id that the picture edit gives to a node.
  load: (_, random) => ({ assetDataUris: maybe(random, { image: "data:" }) }),
  reshape: (_, random) => ({ lineShape: random.pick(LINE_SHAPES) }),
  widen: (_, random) => ({ leastWidthOf: maybe(random, widthForExtras) }),
  turn: (_, random) => ({ viewportWidth: random.pick([0, 320, 390]) }),
  switch: (_, random) => ({ layoutSpec: maybe(random, random.pick(ALL_LAYOUTS)) }),
  foldAll: ({ nodes, rootId }) => ({
    viewportWidth: 390,
    collapsedIds: new Set(nodes.flatMap(({ id, parentId }) => (parentId === rootId ? id : []))),
  }),
  focus: ({ nodes }, random) => ({ rootId: random.pick(nodes).id }),
  // The parent may be an id that no node has, the node itself or one of its descendants, so
  // orphans and cycles arise.
  damage(sheet, random) {
    const parentId = random.pick(["gone", random.pick(sheet.nodes).id]);
    return changing(() => ({ parentId }))(sheet, random);
  },
};

/** The states that a sheet goes through, each with the name of what was done to it. */
export function* changingSheet(first: EditedSheet, random: SeededRandom, count: number) {
  let sheet = first;
  yield { name: "open", sheet };
  for (let step = 0; step < count; step++) {
    const before = sheet;
    const isRare = random.chance(0.1);
    const [name, edit] = random.pick(Object.entries(isRare ? RARE : EVERYDAY));
    sheet = { ...sheet, ...edit(sheet, random) };
    // Several changes at once, as a merge brings them.
    if (random.chance(0.15)) sheet = { ...sheet, ...random.pick([rename, add])(sheet, random) };
    yield { name, sheet };
    // Rare edits are mostly undone, so that their damage seldom shapes the rest of the run. An
    // undo yields the very object from before the step, which also drops a merged second change.
    if (random.chance(isRare ? 0.8 : 0.1)) {
      sheet = before;
      yield { name: `undo ${name}`, sheet };
    }
  }
}
