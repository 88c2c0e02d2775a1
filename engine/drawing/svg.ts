/*
 * Writes a drawing as the text of an SVG document. Shapes are turned into elements one by one, and
 * a group does the same for the shapes inside it. The element helper drops undefined attributes,
 * rounds numbers and escapes strings, so the code above it can state an attribute's absence simply
 * as undefined.
 */
import { buildAssetDataUri, bytesToBase64 } from "@velmora/format";
import { escapeXml } from "../files/xml";
import { directionOf } from "./advance";
import {
  baselineOf,
  type Drawing,
  FONT_FAMILIES,
  inkOf,
  MONO_FAMILIES,
  type Shape,
  strokeOf,
} from "./drawing";

/** "start" is on the right of a text that is read from there. */
const ANCHORS = {
  ltr: { left: undefined, center: "middle", right: "end" },
  rtl: { left: "end", center: "middle", right: undefined },
};

const round = (value: number) => Math.round(value * 100) / 100;
/**
 * A missing opacity counts as 1, which is SVG's own default and need not be written.
 */
const unlessOpaque = (opacity = 1) => (opacity < 1 ? opacity : undefined);

/**
 * Content goes in as it is, because it may hold finished elements; the caller must escape plain
 * text first. Without content the element closes itself.
 */
function element(
  name: string,
  attributes: Record<string, string | number | undefined>,
  content?: string,
): string {
  const written = Object.entries(attributes).map(([key, value]) => {
    if (value === undefined) return "";
    return ` ${key}="${typeof value === "number" ? round(value) : escapeXml(value)}"`;
  });
  return `<${name}${written.join("")}${content === undefined ? "/>" : `>${content}</${name}>`}`;
}

export function writeShape(shape: Shape): string {
  if (shape.kind === "group") {
    // Four significant digits, since two decimals would spoil a small scale: 0.01234 would become
    // 0.01.
    const scaled = shape.scale ? ` scale(${shape.scale.toPrecision(4)})` : "";
    // Rounded here because the helper rounds only attributes that are numbers, and this one is a
    // string.
    const transform = `translate(${round(shape.x)} ${round(shape.y)})${scaled}`;
    return element("g", { transform }, `\n${shape.shapes.map(writeShape).join("\n")}\n`);
  }
  if (shape.kind === "image") {
    const { x, y, width, height, bytes, mimeType, fit } = shape;
    return element("image", {
      ...{ x, y, width, height },
      href: buildAssetDataUri(mimeType, bytesToBase64(bytes)),
      preserveAspectRatio: fit === "cover" ? "xMidYMid slice" : undefined,
    });
  }
  if (shape.kind === "text") {
    const ink = inkOf(shape.color, shape.opacity);
    // The direction also decides the anchor: left-aligned text that is read from the right has its
    // end at x, so it needs "end".
    const direction = directionOf(shape.text);
    const attributes = {
      x: shape.x,
      y: baselineOf(shape),
      "font-size": shape.size,
      "font-weight": shape.bold ? 600 : undefined,
      "font-style": shape.italic ? "italic" : undefined,
      "font-family": shape.mono ? MONO_FAMILIES : undefined,
      textLength: shape.width,
      lengthAdjust: shape.width ? "spacingAndGlyphs" : undefined,
      "xml:space": shape.text.includes("  ") ? "preserve" : undefined,
      direction: direction === "rtl" ? direction : undefined,
      "text-anchor": ANCHORS[direction][shape.align],
      fill: ink?.color ?? "none",
      "fill-opacity": unlessOpaque(ink?.opacity),
    };
    return element("text", attributes, escapeXml(shape.text));
  }
  const fill = inkOf(shape.fill, shape.fillOpacity);
  const stroke = strokeOf(shape);
  // Numbers inside the path data with three or more decimals are cut to two, so 10.12345 becomes
  // 10.12. The sign stays outside the match.
  return element("path", {
    d: shape.d.replace(/\d+\.\d{3,}(?:e-?\d+)?/g, (number) => String(round(Number(number)))),
    fill: fill?.color ?? "none",
    "fill-opacity": unlessOpaque(fill?.opacity),
    stroke: stroke?.color,
    "stroke-opacity": unlessOpaque(stroke?.opacity),
    "stroke-width": stroke?.width,
    "stroke-dasharray": stroke?.dash.join(" ") || undefined,
  });
}

/**
 * SVG paints in document order, so the background has to come before the shapes.
 */
export function writeSvg({ width, height, background, shapes }: Drawing, title: string): string {
  const content = [
    element("title", {}, escapeXml(title)),
    element("rect", { width, height, fill: background }),
    ...shapes.map(writeShape),
  ];
  // The font and the round line ends are inherited from here, which is why a text names a family
  // only when it is monospaced.
  const attributes = {
    xmlns: "http://www.w3.org/2000/svg",
    width,
    height,
    viewBox: `0 0 ${round(width)} ${round(height)}`,
    "font-family": FONT_FAMILIES,
    "stroke-linecap": "round",
    "stroke-linejoin": "round",
  };
  return `${element("svg", attributes, `\n${content.join("\n")}\n`)}\n`;
}
