import { newId } from "../documents/ids";
import { linkKeyOf } from "./blocks";
import type { Draft, DraftRoute, DraftScene } from "./draft";
import { wholeNotesOf } from "./notes";

/** The scenes of a route that is yet to be made. */
export interface Storyline {
  main: DraftScene[];
  detours?: DraftScene[];
  spares?: DraftScene[];
}

const idsOf = (scenes: DraftScene[]) => scenes.map(({ id }) => id);

export const sceneIdsOf = (route: DraftRoute) => [
  ...route.sceneIds,
  ...route.detourSceneIds,
  ...route.exploreSceneIds,
];

export function scenesIn({ scenes }: Draft, ids: string[]): DraftScene[] {
  const byId = new Map(scenes.map((scene) => [scene.id, scene]));
  return ids.flatMap((id) => byId.get(id) ?? []);
}

export const hiddenSlideIdsOf = ({ scenes }: Draft) =>
  new Set(idsOf(scenes.filter(({ hiddenSlide }) => hiddenSlide)));

/** Leaves out the linked copies that have no word and no picture of their own. */
export function withoutRepeats(scenes: DraftScene[], others: DraftScene[]): DraftScene[] {
  const contentOf = (scene: DraftScene) => ({
    keys: new Set([...scene.blocks, ...scene.withheldBlocks].map(linkKeyOf)),
    notes: wholeNotesOf(scene),
    chapter: scene.chapter,
  });
  const told = others.map(contentOf);
  return scenes.filter((scene) => {
    const own = contentOf(scene);
    const isRepeat = told.some(
      ({ keys, notes, chapter }) =>
        notes.includes(own.notes) &&
        chapter === own.chapter &&
        [...own.keys].every((key) => keys.has(key)),
    );
    if (!isRepeat) told.push(own);
    return !isRepeat;
  });
}

/** All of a scene but its notes, whatever ids it and its blocks were given. */
function designOf(scene: DraftScene): string {
  const withoutIds = (key: string, value: unknown) =>
    key === "id" || key === "linkId" ? undefined : value;
  return JSON.stringify({ ...scene, speakerNotes: "", quotes: [] }, withoutIds);
}

/** Versions of one talk that were written apart share most of their scenes, under other ids. */
export function withoutDoubles(scenes: DraftScene[], others: DraftScene[]): DraftScene[] {
  const told = others.map((scene) => ({ design: designOf(scene), notes: wholeNotesOf(scene) }));
  return scenes.filter((scene) => {
    const [design, notes] = [designOf(scene), wholeNotesOf(scene)];
    return !told.some((other) => other.design === design && other.notes.includes(notes));
  });
}

/** Changes the main line, the detours and the spare scenes alike. */
export function mapSceneLists(route: DraftRoute, change: (ids: string[]) => string[]): DraftRoute {
  return {
    ...route,
    sceneIds: change(route.sceneIds),
    detourSceneIds: change(route.detourSceneIds),
    exploreSceneIds: change(route.exploreSceneIds),
  };
}

/** Adds a route of new scenes and makes it the active one. */
export function addRoute(
  draft: Draft,
  { main, detours = [], spares = [] }: Storyline,
  settings: Pick<DraftRoute, "name"> & Partial<Pick<DraftRoute, "audience" | "targetMinutes">>,
): Draft {
  const route: DraftRoute = {
    id: newId("route"),
    audience: "",
    targetMinutes: null,
    ...settings,
    sceneIds: idsOf(main),
    detourSceneIds: idsOf(detours),
    exploreSceneIds: idsOf(spares),
  };
  return {
    ...draft,
    routes: [...draft.routes, route],
    activeRouteId: route.id,
    scenes: [...draft.scenes, ...main, ...detours, ...spares],
  };
}
