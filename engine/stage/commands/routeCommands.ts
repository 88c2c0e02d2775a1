/*
 * Creates, renames, duplicates, deletes and activates routes. Scenes live in the draft while a
 * route holds just their ids, in lists for the main line, detours and spares. Duplicating
 * therefore has to copy scenes, and deleting has to settle what happens to those that no other
 * route names.
 */
import { reject } from "../reject";
import { addRoute, sceneIdsOf, scenesIn, withoutDoubles, withoutRepeats } from "../routes";
import { activeRouteOf, type CommandFamily, editRoute, routeIn } from "./editing";
import { copyScene } from "./reshaping";

const PLACES = ["sceneIds", "detourSceneIds", "exploreSceneIds"] as const;

/**
 * A name of nothing but spaces trims to an empty string and is refused.
 */
const routeName = (name: string) => name.trim() || reject("请输入路线名称。");

export const ROUTE_COMMANDS: CommandFamily<"route"> = {
  "route.activate": (draft, { routeId }) => ({
    ...draft,
    activeRouteId: routeIn(draft, routeId).id,
  }),

  "route.create": (draft, { name }) => addRoute(draft, { main: [] }, { name: routeName(name) }),

  "route.rename": (draft, { routeId, name, audience, targetMinutes }) =>
    editRoute(draft, routeIn(draft, routeId), {
      name: routeName(name),
      audience: audience.trim(),
      targetMinutes,
    }),

  // Linked copies: the wording stays shared, but cutting the new route down leaves the old one whole.
  "route.duplicate": (draft, { routeId, name }) => {
    // Audience and target time are passed on as route details, while the three lists of ids are
    // turned into copied scenes.
    const { audience, targetMinutes, ...route } = routeIn(draft, routeId);
    const copies = (ids: string[]) =>
      scenesIn(draft, ids).map((scene) => copyScene(scene, "linked"));
    return addRoute(
      draft,
      {
        main: copies(route.sceneIds),
        detours: copies(route.detourSceneIds),
        spares: copies(route.exploreSceneIds),
      },
      { name: routeName(name), audience, targetMinutes },
    );
  },

  // What only this route tells becomes spare scenes of the route shown next. Viewers can browse those,
  // so hidden slides stay detours.
  "route.delete": (draft, { routeId }) => {
    const route = routeIn(draft, routeId);
    // The last route is refused before anything is worked out, since a stored draft needs at least
    // one.
    const routes = draft.routes.filter((other) => other !== route);
    if (routes.length === 0) reject("演说至少需要保留一条路线。");
    // A scene that another route names in any of its lists is left as it is. If the deleted route
    // holds s1, s2 and s3 and another holds s2, only s1 and s3 are orphans.
    const inUse = new Set(routes.flatMap(sceneIdsOf));
    const orphanIds = sceneIdsOf(route).filter((id) => !inUse.has(id));
    const rest = draft.scenes.filter(({ id }) => !orphanIds.includes(id));
    const unlinked = withoutRepeats(scenesIn(draft, orphanIds), rest);
    // Compares list by list: main-line orphans with what the remaining routes tell on their main
    // lines, detours with detours, spares with spares.
    const own = PLACES.flatMap((place) => {
      const told = scenesIn(
        draft,
        routes.flatMap((other) => other[place]),
      );
      const scenes = unlinked.filter(({ id }) => route[place].includes(id));
      return withoutDoubles(scenes, told);
    });
    // hiddenSlide is true or absent, so it is made a boolean before the comparison.
    const idsWhere = (isHidden: boolean) =>
      own.filter(({ hiddenSlide }) => Boolean(hiddenSlide) === isHidden).map(({ id }) => id);
    // Asked with the deleted route already gone, so the orphans and the active id go to a route
    // that remains.
    const heir = activeRouteOf({ ...draft, routes });
    return editRoute(
      { ...draft, routes, activeRouteId: heir.id, scenes: [...rest, ...own] },
      heir,
      {
        detourSceneIds: [...heir.detourSceneIds, ...idsWhere(true)],
        exploreSceneIds: [...heir.exploreSceneIds, ...idsWhere(false)],
      },
    );
  },
};
