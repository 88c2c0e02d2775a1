import type { LatexSvg } from "@velmora/markdown";

const EX_PER_EM = 0.52;
const MIN_EDGE = 8;

const edge = (length: number) => Math.max(MIN_EDGE, Math.round(length * 10) / 10);

export function formulaSize(
  { widthEx, heightEx }: Pick<LatexSvg, "widthEx" | "heightEx">,
  fontSize: number,
  maxWidth = Number.POSITIVE_INFINITY,
) {
  const ex = EX_PER_EM * fontSize;
  const [width, height] = [edge(widthEx * ex), edge(heightEx * ex)];
  return width > maxWidth
    ? { width: maxWidth, height: edge((height * maxWidth) / width) }
    : { width, height };
}
