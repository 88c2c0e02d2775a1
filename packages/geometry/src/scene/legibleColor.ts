/** As WCAG asks of large text. With less, a chosen colour does not stay as it is. */
const LEAST_CONTRAST = 3;
/** As it asks of any text. */
const GOOD_CONTRAST = 4.5;

const HEX_COLOR = /^#?([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i;

/** Red, green and blue, from 0 to 255. An alpha pair is ignored. */
export function channelsOf(color: string | undefined): number[] | undefined {
  const digits = HEX_COLOR.exec(color?.trim() ?? "")?.[1];
  if (!digits) return undefined;
  const hex = digits.length === 3 ? digits.replace(/./g, "$&$&") : digits;
  return [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
}

function luminanceOf(channels: readonly number[]): number {
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => {
    const share = channel / 255;
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
}

function contrast(a: readonly number[], b: readonly number[]): number {
  const ratio = (luminanceOf(a) + 0.05) / (luminanceOf(b) + 0.05);
  return Math.max(ratio, 1 / ratio);
}

/**
 * A text colour as it can be read on the ground, also when that is selected. One that can be read as it
 * is stays. Another is made as light as it was dark, with its own hue, and then as much more as it takes.
 */
export function legibleColor(
  color: string,
  { ground, selected }: { ground: string; selected: string },
): string {
  const [own, resting, marked] = [color, ground, selected].map(channelsOf);
  if (!own || !resting || !marked) return color;
  if (contrast(own, resting) >= LEAST_CONTRAST) return color;
  const contrastOf = (channels: readonly number[]) =>
    Math.min(contrast(channels, resting), contrast(channels, marked));

  const turn = 255 - Math.max(...own) - Math.min(...own);
  const turned = own.map((channel) => channel + turn);
  const start = contrastOf(turned) > contrastOf(own) ? turned : own;
  const ink = contrastOf([255, 255, 255]) > contrastOf([0, 0, 0]) ? 255 : 0;
  const mixed = (share: number) => start.map((c) => Math.round(c + (ink - c) * share));
  let share = 0;
  while (share < 1 && contrastOf(mixed(share)) < GOOD_CONTRAST) share += 0.125;
  return `#${mixed(share)
    .map((channel) => channel.toString(16).padStart(2, "0"))
    .join("")}`;
}
