import { palette } from "@velmora/tokens";

/** The logo on its square canvas: a sprig that branches like a map, on a wave, under an amber sun. */
export const BRAND_ART = {
  canvas: 512,
  shapes: [
    { ink: "leaf", d: "M246 318C150 326 70 268 62 166C166 160 244 220 246 318Z" },
    { ink: "main", d: "M250 330C226 180 300 66 452 46C472 204 400 314 250 330Z" },
    {
      ink: "wave",
      d: "M52 404C116 346 190 352 262 382C334 412 396 408 460 366C420 462 330 480 244 444C176 416 116 394 52 404Z",
    },
    { ink: "accent", d: "M150 76a42 42 0 1 0 84 0a42 42 0 1 0-84 0Z" },
  ],
  light: { main: palette.light.brand, leaf: "#8CA653", wave: "#A8BF64", accent: "#ECB64C" },
  dark: { main: "#F7F6EC", leaf: "#C1D584", wave: "#A8BF64", accent: "#ECB64C" },
} as const;
