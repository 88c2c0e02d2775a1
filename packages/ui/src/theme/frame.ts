import type { PaletteColors } from "@velmora/tokens";
import { baseStyles } from "./baseStyles";
import { chromeStyles } from "./chromeStyles";
import { documentStyles } from "./documentStyles";
import { libraryStyles } from "./libraryStyles";
import { panelStyles } from "./panelStyles";

export function makeStyles(colors: PaletteColors) {
  return {
    ...baseStyles(colors),
    ...libraryStyles(colors),
    ...chromeStyles(colors),
    ...documentStyles(colors),
    ...panelStyles(colors),
  };
}

export type SharedStyles = Readonly<ReturnType<typeof makeStyles>>;

/** What every screen and control draws with. */
export interface PresentationFrame {
  readonly colors: PaletteColors;
  readonly styles: SharedStyles;
}

/** Turns a builder of coloured styles into one that runs once for each colour set. */
export function perPalette<T, Colors extends object = PaletteColors>(
  build: (colors: Colors) => T,
): (colors: Colors) => T {
  const built = new WeakMap<Colors, T>();
  return (colors) => {
    const value = built.get(colors) ?? build(colors);
    built.set(colors, value);
    return value;
  };
}

/** The one frame of a colour set, so memoised views may compare frames by identity. */
export const frameFor = perPalette<PresentationFrame>((colors) => ({
  colors,
  styles: makeStyles(colors),
}));
