/*
 * Draws the logo as vector paths at any size, in light or dark inks chosen by a flag or by the
 * colours around it.
 */
import { palette } from "@velmora/tokens";
import Svg, { Path } from "react-native-svg";
import { BRAND_ART } from "./brandArt";

interface BrandMarkProps {
  size?: number;
  /** Forces the variant. Without it, `color` and `surface` tell which one suits. */
  dark?: boolean;
  color?: string;
  surface?: string;
}

/**
 * Entries must be in capitals, as a surface is upper-cased before the lookup: "#1c2320" finds
 * "#1C2320".
 */
const DARK_SURFACES = [palette.dark.surface, palette.dark.canvas, "#1C2320", "#151A18"];

export function BrandMark({ size = 22, dark, color, surface = "#FFFFFF" }: BrandMarkProps) {
  // With `??`, an explicit `dark={false}` also overrides the guess.
  const onDark =
    dark ??
    (DARK_SURFACES.includes(surface.toUpperCase()) || color?.toUpperCase() === palette.dark.brand);
  const inks = onDark ? BRAND_ART.dark : BRAND_ART.light;
  const { canvas, shapes } = BRAND_ART;
  return (
    <Svg aria-hidden width={size} height={size} viewBox={`0 0 ${canvas} ${canvas}`}>
      {shapes.map(({ ink, d }) => (
        <Path key={ink} d={d} fill={inks[ink]} />
      ))}
    </Svg>
  );
}
