import type { PaletteColors } from "@velmora/tokens";

const ROLES = {
  muted: "textSecondary",
  accent: "brand",
  warning: "warning",
  danger: "danger",
} as const;

export type Tone = keyof typeof ROLES;

export const toneColor = (colors: PaletteColors, tone: Tone) => colors[ROLES[tone]];

/** A faint fill and outline in a tone's colour, for text in that colour to stand on. */
export function toneWash(colors: PaletteColors, tone: Tone) {
  const color = toneColor(colors, tone);
  return { backgroundColor: `${color}14`, borderColor: `${color}47` };
}
