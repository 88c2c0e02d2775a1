import type { MapThemeTokens } from "./themeTokens";

export interface MapThemePreset {
  id: string;
  name: string;
  pitch: string;
  tokens: MapThemeTokens;
}

export interface MethodBranch {
  title: string;
  role?: string;
  children?: MethodBranch[];
}

/** The branch structure of a map, from which new maps can be started. */
export interface MethodSkeleton {
  rootTitle: string;
  rootRole?: string;
  branches: MethodBranch[];
}

export interface OfficialMethod {
  id: string;
  title: string;
  /** The occasion that the method serves; the gallery groups by it. */
  momentLabel?: string;
  promise: string;
  how?: string[];
  branches: MethodBranch[];
}

export interface CatalogMeta {
  mapThemes: MapThemePreset[];
  officialMethods: OfficialMethod[];
}
