/*
 * Keeps rendered formulas, failed ones included, under their display mode and trimmed source, and
 * drops the least recently used beyond the limit.
 */
import { type LatexSvg, renderLatexToSvg } from "./latex";

const MAX_CACHED_FORMULAS = 2048;

/** In order of last use, the oldest first. */
const cache = new Map<string, LatexSvg>();

export function renderMobileLatexSvg(source: string, display: boolean): LatexSvg | undefined {
  const tex = source.trim();
  if (!tex) return undefined;
  const key = `${display ? "D" : "I"}:${tex}`;
  const formula = cache.get(key) ?? renderLatexToSvg(tex, display);
  // A Map keeps insertion order, so only deleting first moves a hit to the end.
  cache.delete(key);
  cache.set(key, formula);
  const oldest = cache.keys().next().value;
  if (oldest && cache.size > MAX_CACHED_FORMULAS) cache.delete(oldest);
  return formula;
}
