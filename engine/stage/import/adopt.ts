import type { StageAsset, StageImportMode } from "@velmora/format";
import { registerAsset } from "../commands/contentCommands";
import type { Draft } from "../draft";
import { addRoute, type Storyline } from "../routes";

interface Adoption {
  mode?: StageImportMode;
  title?: string;
  /** The route's name when the user gave none. */
  defaultName: string;
  assets?: StageAsset[];
}

/** Makes imported scenes a new route of the presentation, or all of it. */
export function adoptStoryline(
  draft: Draft,
  storyline: Storyline,
  { mode, title, defaultName, assets = [] }: Adoption,
): Draft {
  const given = title?.trim() || undefined;
  const base =
    mode === "replace" ? { ...draft, ownTitle: given, routes: [], scenes: [], assets: [] } : draft;
  return assets.reduce(registerAsset, addRoute(base, storyline, { name: given ?? defaultName }));
}
