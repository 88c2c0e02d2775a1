// Earlier versions linked the titles of scenes that continue one another, so that renaming one renamed
// all. They also kept the linked copies of a deleted route as spare scenes.
import { isTitle, linkKeyOf } from "./blocks";
import type { Draft, DraftScene } from "./draft";
import { sceneIdsOf, scenesIn, withoutRepeats } from "./routes";
import { bodyOf } from "./scenes";

/** Linked copies of a scene begin with linked blocks, and go on sharing their title. */
function withOwnTitle(scene: DraftScene): DraftScene {
  const [first] = bodyOf(scene);
  if (!first) return scene;
  const blocks = scene.blocks.map((block) =>
    isTitle(block) ? { ...block, linkId: `${linkKeyOf(block)}:${linkKeyOf(first)}` } : block,
  );
  return { ...scene, blocks };
}

export function separateScenes(draft: Draft): Draft {
  if (draft.separateTitles) return draft;
  const routes = draft.routes.map((route) => {
    const told = scenesIn(draft, [...route.sceneIds, ...route.detourSceneIds]);
    const spares = withoutRepeats(scenesIn(draft, route.exploreSceneIds), told);
    return { ...route, exploreSceneIds: spares.map(({ id }) => id) };
  });
  const [before, after] = [draft.routes, routes].map((all) => new Set(all.flatMap(sceneIdsOf)));
  const isRepeat = ({ id }: DraftScene) => before?.has(id) && !after?.has(id);
  const scenes = draft.scenes.filter((scene) => !isRepeat(scene)).map(withOwnTitle);
  return { ...draft, routes, scenes, separateTitles: true };
}
