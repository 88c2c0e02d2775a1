// One sheet's talk in two drafts: the device's own, and one from the cloud or a backup.
import { ownValue } from "@velmora/format";
import { newId } from "../documents/ids";
import { editOf, knows, knowsAll } from "./authorship";
import type { Draft, DraftRoute, DraftScene } from "./draft";
import type { Edit, Edits } from "./edits";
import { wholeNotesOf } from "./notes";
import { mapSceneLists, sceneIdsOf } from "./routes";
import { contentOf } from "./scenes";

interface Part {
  route: DraftRoute;
  scenes: DraftScene[];
  edit: Edit | undefined;
}

interface Joined {
  draft: Draft;
  /** It has something that the other draft lacks. */
  isAhead: boolean;
  /** A version from elsewhere has come beside the author's own. */
  hasNews: boolean;
}

const isSameEdit = (a?: Edit, b?: Edit) =>
  a !== undefined && a.by === b?.by && a.number === b.number && a.routeId === b.routeId;

const timeOf = ({ updatedAt }: Draft) => Date.parse(updatedAt) || 0;

const timeAfter = (...drafts: Draft[]) =>
  new Date(Math.max(...drafts.map(timeOf)) + 1).toISOString();

function partsOf(draft: Draft): Part[] {
  const scenes = new Map(draft.scenes.map((scene) => [scene.id, scene]));
  return draft.routes.map((route) => ({
    route,
    scenes: sceneIdsOf(route).flatMap((id) => scenes.get(id) ?? []),
    edit: editOf(draft, route),
  }));
}

/** Written parts that the other draft has too, or has never seen. What it saw and lacks was replaced there. */
function survivorsOf(parts: Part[], other: Draft, otherParts: Part[]): Part[] {
  return parts.filter(
    ({ edit }) =>
      edit &&
      (!knows(other, edit) || otherParts.some((candidate) => isSameEdit(candidate.edit, edit))),
  );
}

/** What its author would miss, were only the other of two parts kept. */
function wordsOf({ route, scenes }: Part): string {
  const withheld = scenes.flatMap(({ withheldBlocks }) => withheldBlocks.map(({ text }) => text));
  return JSON.stringify([route.name, contentOf(scenes), scenes.map(wholeNotesOf), withheld]);
}

/** Both versions may have grown out of one, and then share ids. */
function withFreeIds(parts: Part[], beside: Part[]): Part[] {
  const blocksOf = (scene: DraftScene) => [...scene.blocks, ...scene.withheldBlocks];
  const taken = new Set(
    beside.flatMap(({ route, scenes }) => [
      route.id,
      ...scenes.map(({ id }) => id),
      ...scenes.flatMap(blocksOf).flatMap(({ id, linkId }) => [id, linkId]),
    ]),
  );
  const replacements = new Map<string, string>();
  const free = (kind: "route" | "scene" | "block", id: string) => {
    if (!taken.has(id)) return id;
    const replacement = replacements.get(id) ?? newId(kind);
    replacements.set(id, replacement);
    return replacement;
  };
  const freeBlock = (block: DraftScene["blocks"][number]) => ({
    ...block,
    id: free("block", block.id),
    linkId: block.linkId && free("block", block.linkId),
  });
  return parts.map(({ route, scenes, edit }) => ({
    route: {
      ...mapSceneLists(route, (ids) => ids.map((id) => free("scene", id))),
      id: free("route", route.id),
    },
    scenes: scenes.map((scene) => ({
      ...scene,
      id: free("scene", scene.id),
      blocks: scene.blocks.map(freeBlock),
      withheldBlocks: scene.withheldBlocks.map(freeBlock),
    })),
    edit,
  }));
}

function withFreeNames(parts: Part[], beside: Part[]): Part[] {
  const taken = new Set(beside.map(({ route }) => route.name));
  return parts.map((part) => {
    let { name } = part.route;
    const plainName = name.replace(/（另一版本 ?\d*）$/, "");
    for (let count = 1; taken.has(name); count++)
      name = `${plainName}（另一版本${count > 1 ? ` ${count}` : ""}）`;
    taken.add(name);
    return { ...part, route: { ...part.route, name } };
  });
}

const writtenApart = (part: Part): Part =>
  part.edit ? { ...part, edit: { ...part.edit, apart: true } } : part;

/** Every edit that either draft takes into account. */
function knownTo(mine: Draft, theirs: Draft): Edits["known"] {
  const known = { ...mine.edits.known };
  for (const [by, number] of Object.entries(theirs.edits.known))
    known[by] = Math.max(number, ownValue(known, by) ?? 0);
  return known;
}

/** The author's draft with these parts, and with the pictures and the knowledge of both. */
function withParts(mine: Draft, parts: Part[], theirs: Draft): Draft {
  const shown = parts.find(({ route }) => route.id === mine.activeRouteId) ?? parts[0];
  const edits = parts.flatMap(({ route, edit }): [string, Edit][] =>
    edit ? [[route.id, edit]] : [],
  );
  return {
    ...mine,
    routes: parts.map(({ route }) => route),
    activeRouteId: shown?.route.id ?? "",
    scenes: parts.flatMap(({ scenes }) => scenes),
    assets: [
      ...mine.assets,
      ...theirs.assets.filter(({ id }) => !mine.assets.some((asset) => asset.id === id)),
    ],
    edits: { known: knownTo(mine, theirs), routes: Object.fromEntries(edits) },
    formerIds: { ...theirs.formerIds, ...mine.formerIds },
  };
}

/**
 * Whatever was written with sight of the other version replaces it. Routes that were written apart
 * stay side by side, and the author's own stays on screen. A talk that was only built gives way.
 */
export function joinDrafts(mine: Draft, theirs: Draft): Joined {
  const [myTime, theirTime] = [timeOf(mine), timeOf(theirs)];
  const isKnownThere = knowsAll(theirs, mine);
  if (knowsAll(mine, theirs)) {
    if (!isKnownThere) {
      const draft = myTime > theirTime ? mine : { ...mine, updatedAt: timeAfter(theirs) };
      return { draft, isAhead: true, hasNews: false };
    }
    if (myTime >= theirTime) return { draft: mine, isAhead: myTime > theirTime, hasNews: false };
  }

  const [ownParts, otherParts] = [partsOf(mine), partsOf(theirs)];
  const kept = survivorsOf(ownParts, theirs, otherParts);
  const isUntold = ({ edit }: Part) =>
    edit?.apart && !ownParts.some((own) => own.edit?.apart && isSameEdit(own.edit, edit));
  if (isKnownThere && (kept.length === 0 || !otherParts.some(isUntold)))
    return { draft: theirs, isAhead: false, hasNews: false };

  const updatedAt = isKnownThere ? theirs.updatedAt : timeAfter(mine, theirs);
  if (kept.length === 0) {
    const edits = { ...theirs.edits, known: knownTo(mine, theirs) };
    return { draft: { ...theirs, updatedAt, edits }, isAhead: true, hasNews: false };
  }

  const added = survivorsOf(otherParts, mine, ownParts).filter(
    (part) =>
      !kept.some((own) => isSameEdit(own.edit, part.edit) || wordsOf(own) === wordsOf(part)),
  );
  const hasNews = added.length > 0;
  const parts = hasNews
    ? [...kept, ...withFreeNames(withFreeIds(added, kept), kept)].map(writtenApart)
    : kept;
  const draft = { ...withParts(mine, parts, theirs), updatedAt };
  return { draft, isAhead: !isKnownThere, hasNews };
}
