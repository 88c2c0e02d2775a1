/** The colour roles of the interface. Every value is opaque, written "#RRGGBB". */
export interface PaletteColors {
  readonly canvas: string;
  readonly surface: string;
  readonly surfaceRaised: string;
  readonly surfaceHover: string;
  readonly surfacePressed: string;
  readonly textPrimary: string;
  readonly textSecondary: string;
  readonly border: string;
  readonly brand: string;
  readonly brandHover: string;
  readonly focus: string;
  readonly selected: string;
  readonly danger: string;
  readonly warning: string;
}

export const palette: { readonly light: PaletteColors; readonly dark: PaletteColors } = {
  light: {
    canvas: "#FAF7EE",
    surface: "#FFFFFF",
    surfaceRaised: "#F2F1E4",
    surfaceHover: "#EAEBD7",
    surfacePressed: "#DFE2C8",
    textPrimary: "#232D1B",
    textSecondary: "#59664E",
    border: "#E2E5D2",
    brand: "#536D32",
    brandHover: "#384F23",
    focus: "#536D32",
    selected: "#EFF0DE",
    danger: "#B43D3D",
    warning: "#9A631A",
  },
  dark: {
    canvas: "#172114",
    surface: "#1F2D1B",
    surfaceRaised: "#26391F",
    surfaceHover: "#2E4426",
    surfacePressed: "#37502E",
    textPrimary: "#F5F4EB",
    textSecondary: "#B3BFAA",
    border: "#384A31",
    brand: "#A8BF64",
    brandHover: "#BED27E",
    focus: "#C1D584",
    selected: "#2E4325",
    danger: "#FF8A86",
    warning: "#ECB64C",
  },
};

/** The dark set is known by its canvas, so no other set may use that colour. */
export function isDarkColors(colors: Pick<PaletteColors, "canvas">): boolean {
  return colors.canvas === palette.dark.canvas;
}

/** Whether a "#RRGGBB" colour needs light ink. Anything else counts as light. */
export function isDarkColor(color: string): boolean {
  const digits = color.replace("#", "").trim();
  if (digits.length !== 6) return false;
  const channel = (at: number) => Number.parseInt(digits.slice(at, at + 2), 16);
  return (299 * channel(0) + 587 * channel(2) + 114 * channel(4)) / 1000 < 128;
}
