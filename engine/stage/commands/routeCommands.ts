import { reject } from "../reject";
import { addRoute, hiddenSlideIdsOf, sceneIdsOf } from "../routes";
import { activeRouteOf, type CommandFamily, editRoute, routeIn } from "./editing";
import { copyScene } from "./reshaping";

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
    const { audience, targetMinutes, ...route } = routeIn(draft, routeId);
    const scenes = new Map(draft.scenes.map((scene) => [scene.id, scene]));
    const copies = (ids: string[]) =>
      ids.flatMap((id) => scenes.get(id) ?? []).map((scene) => copyScene(scene, "linked"));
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

  // Scenes that no other route has become spare scenes of the route shown next. Viewers can browse
  // those, so hidden slides stay detours.
  "route.delete": (draft, { routeId }) => {
    const route = routeIn(draft, routeId);
    const routes = draft.routes.filter((other) => other !== route);
    if (routes.length === 0) reject("演说至少需要保留一条路线。");
    const inUse = new Set(routes.flatMap(sceneIdsOf));
    const orphans = sceneIdsOf(route).filter((id) => !inUse.has(id));
    const hidden = hiddenSlideIdsOf(draft);
    const heir = activeRouteOf({ ...draft, routes });
    return editRoute({ ...draft, routes, activeRouteId: heir.id }, heir, {
      detourSceneIds: [...heir.detourSceneIds, ...orphans.filter((id) => hidden.has(id))],
      exploreSceneIds: [...heir.exploreSceneIds, ...orphans.filter((id) => !hidden.has(id))],
    });
  },
};
