/*
 * Builds the exported player, one HTML page with all scenes, its style and its script. Main scenes
 * come first and side scenes after them, each as a hidden section whose data attributes tell the
 * script what to show at which step. Cards name their picture by its position in a list written as
 * JSON near the end of the page. The two exports share all of this and differ in what that list
 * holds: data addresses for the single file, paths for the zipped package.
 */
import {
  buildAssetDataUri,
  bytesToBase64,
  filterVisibleCanvasBlocks,
  getSceneStepCount,
  hasBullet,
  headingStyleOf,
  relationItemsOf,
  type StageBlock,
  type StageScene,
  shareOfFreeCanvas,
  stageBlockType,
  usesFreeCanvas,
  utf8Bytes,
} from "@velmora/format";
import { parseMarkdownBlocks } from "@velmora/markdown";
import { type Zippable, zipSync } from "fflate";
import { escapeXml } from "../../files/xml";
import { headingOf, markdownOf, plainHeadingOf, relationLine } from "./blockText";
import { colorsOf, type SceneColors } from "./colors";
import { type ExportJob, MISSING_PICTURE, type Picture } from "./job";
import { inlineHtml, markdownHtml, tag } from "./markdownHtml";
import { columnsOf, PAGE } from "./pages";
import { PLAYER_SCRIPT, PLAYER_STYLE } from "./playerPage";

/**
 * Everything is refused except inline style and script, and images from the page's own place, from
 * data addresses or from disk. A new kind of resource in the player needs an entry here.
 */
const POLICY =
  "default-src 'none'; img-src 'self' data: file:; style-src 'unsafe-inline'; script-src 'unsafe-inline'";
/**
 * Turns sizes into rem, so 24 becomes 1.5rem and follows the root size that the player derives
 * from the window.
 */
const BASE_FONT_SIZE = 16;

const percent = (share: number) => `${(share * 100).toFixed(1)}%`;

interface Writer {
  colors: SceneColors;
  /** The ids of the pictures, in the order of their sources. */
  pictureIds: string[];
}

function card(
  block: StageBlock,
  { colors, pictureIds }: Writer,
  { number = 0, position = "" } = {},
): string {
  const { fontSize, lineHeight, fontWeight } = stageBlockType(block);
  const style = [
    `color:${colors.textOf(block)}`,
    `font-size:${fontSize / BASE_FONT_SIZE}rem`,
    `line-height:${lineHeight / BASE_FONT_SIZE}rem`,
    `text-align:${block.align}`,
    ...(fontWeight === "500" ? [] : [`font-weight:${fontWeight}`]),
    `--rule:${colors.ruleOf(block)}`,
    position,
  ];
  // A block whose picture isn't in the list gets -1. The test below is for 0 or more, since 0 is
  // the first picture.
  const picture = pictureIds.indexOf(block.assetId ?? "");
  const text = markdownHtml(markdownOf(block), colors.textOf(block));
  // With neither picture nor text, an image block shows the missing-picture text, and any other
  // holds a space that keeps its card one line high.
  const content =
    picture >= 0
      ? tag("img", { "data-picture": picture, alt: block.text || "演说插图" }) + text
      : text || (block.role === "image" ? MISSING_PICTURE : "&nbsp;");
  // The script finds cards by data-appear, so this one falls back to 0, while missing emphasis and
  // focus steps are left off. A number of 0 means none; 3 is shown as "03" and takes the place of
  // the bullet.
  return tag(
    "div",
    {
      class: `card ${block.role}${!number && hasBullet(block) ? " listed" : ""}`,
      style: style.join(";"),
      "data-appear": block.appearAt ?? 0,
      "data-emphasize": block.emphasizeAt,
      "data-focus": block.focusAt,
    },
    number ? tag("b", { class: "number" }, String(number).padStart(2, "0")) : "",
    tag("div", {}, content),
  );
}

function relationPanel(scene: StageScene, { theme }: SceneColors): string {
  const relations = scene.layout === "relation" ? relationItemsOf(scene) : [];
  if (relations.length === 0) return "";
  const rows = relations.map((relation) =>
    tag("p", {}, inlineHtml(relationLine(relation), theme.ink)),
  );
  // The panel has no data-appear, so the steps neither hide nor dim it.
  return tag(
    "div",
    { class: "card relations" },
    tag("div", {}, tag("h3", {}, `关联对照 (${relations.length})`), ...rows),
  );
}

function body(scene: StageScene, writer: Writer): string {
  const blocks = filterVisibleCanvasBlocks(scene);
  // The same test as in the page layout, so the player and the PDF agree on which scenes use the
  // free canvas.
  if (usesFreeCanvas(scene.layout, blocks)) {
    const cards = blocks.map((block) => {
      const { left, top, width } = shareOfFreeCanvas(block);
      return card(block, writer, {
        position: `left:${percent(left)};top:${percent(top)};width:${percent(width)}`,
      });
    });
    return tag("div", { class: "canvas" }, ...cards);
  }
  // The widths serve as flex weights, not as lengths: at a ratio of 0.6 the columns weigh 768 and
  // 512. The gap is 0 here because the stylesheet adds its own.
  const columns = columnsOf(scene, { x: 0, y: 0, ...PAGE }, 0).map(({ area, blocks }) => {
    const cards = blocks.map((block, index) =>
      card(block, writer, { number: scene.layout === "sequence" ? index + 1 : 0 }),
    );
    return tag(
      "div",
      { class: "column", style: `flex:${Math.round(area.width)}` },
      ...cards,
      relationPanel(scene, writer.colors),
    );
  });
  return tag("div", { class: "columns" }, ...columns);
}

function heading(scene: StageScene, colors: SceneColors): string {
  const { align, scale } = headingStyleOf(scene);
  // These are the side margins of the short line under the heading. Start gives 0 and auto, which
  // holds it at the left; end swaps them; anything else gives auto twice and centres it.
  const rule = `--ruleStart:${align === "start" ? 0 : "auto"};--ruleEnd:${align === "end" ? 0 : "auto"}`;
  return tag(
    "header",
    { style: `text-align:${align};${rule}` },
    scene.chapter ? tag("p", { class: "chapter" }, escapeXml(scene.chapter)) : "",
    tag(
      "h2",
      { style: `color:${colors.heading};--scale:${scale}` },
      inlineHtml(headingOf(scene), colors.heading),
    ),
  );
}

function section(scene: StageScene, isSide: boolean, job: ExportJob, pictureIds: string[]): string {
  const colors = colorsOf(job.stage, scene);
  // The theme is written as custom properties, which the script sets on the body when it shows
  // this section.
  const theme = Object.entries(colors.theme)
    .map(([name, color]) => `--${name}:${color}`)
    .join(";");
  const notes = markdownHtml(parseMarkdownBlocks(scene.speakerNotes), colors.theme.ink);
  // Each section starts hidden until the script opens one. The script counts the sections without
  // data-side to know where the main line ends. Empty notes write no aside.
  return tag(
    "section",
    {
      class: scene.transition,
      hidden: "",
      "data-theme": theme,
      "data-last-step": getSceneStepCount(scene),
      "data-side": isSide ? 1 : null,
    },
    heading(scene, colors),
    body(scene, { colors, pictureIds }),
    notes && tag("aside", {}, notes),
  );
}

/** `sourceOf` says where the page finds each picture. */
function writePlayer(
  job: ExportJob,
  sourceOf: (picture: Picture, index: number) => string,
): string {
  const mainCount = job.route.mainScenes.length;
  const scenes = [...job.route.mainScenes, ...job.sideScenes];
  const pictures = job.pictures(scenes);
  // Ids here and sources below both follow the order of the same map, which is what makes a card's
  // index point at its own picture.
  const pictureIds = [...pictures.keys()];
  // The value is the scene's position in the joined list, which the script uses as its index. Main
  // scenes are numbered from 1; the others get a label instead.
  const options = scenes.map((scene, value) =>
    tag(
      "option",
      { value },
      `${value < mainCount ? `${value + 1}.` : "补充："} ${escapeXml(plainHeadingOf(scene))}`,
    ),
  );
  // The player's script comes last in the body, because it looks up the sections, buttons and
  // picture list as soon as it runs.
  return [
    '<!doctype html><html lang="zh-CN"><head><meta charset="utf-8">',
    '<meta name="viewport" content="width=device-width,initial-scale=1">',
    `<meta http-equiv="Content-Security-Policy" content="${POLICY}">`,
    tag("title", {}, escapeXml(job.stage.title)),
    tag("style", {}, PLAYER_STYLE),
    '</head><body><main id="stage">',
    ...scenes.map((scene, index) => section(scene, index >= mainCount, job, pictureIds)),
    "</main><nav>",
    tag("button", { id: "previous" }, "上一步"),
    tag("span", { id: "counter", "aria-live": "polite" }),
    tag("button", { id: "next" }, "下一步"),
    tag("select", { id: "scenes", "aria-label": "演说提纲" }, ...options),
    tag("button", { id: "notes" }, "讲者备注"),
    tag("button", { id: "fullscreen" }, "全屏"),
    "</nav>",
    // Only data addresses and file names of our own making, so nothing here can end the element.
    tag(
      "script",
      { id: "pictures", type: "application/json" },
      JSON.stringify([...pictures.values()].map(sourceOf)),
    ),
    tag("script", {}, PLAYER_SCRIPT),
    "</body></html>\n",
  ].join("\n");
}

export function writeSingleFilePlayer(job: ExportJob): string {
  return writePlayer(job, ({ mimeType, bytes }) =>
    buildAssetDataUri(mimeType, bytesToBase64(bytes)),
  );
}

export function writeOfflinePackage(job: ExportJob): Uint8Array {
  const files: Zippable = {};
  // Asking for each path also fills the file list, so the page has to be written before the
  // archive is zipped.
  const page = writePlayer(job, ({ mimeType, bytes }, index) => {
    // The extension is the run of word characters after the slash: image/svg+xml gives svg, and
    // image/x-icon is first shortened to give ico. The first picture, if a PNG, becomes
    // assets/1.png.
    const path = `assets/${index + 1}.${/\/(\w+)/.exec(mimeType.replace("x-icon", "ico"))?.[1]}`;
    // Pictures are compressed already.
    files[path] = [bytes, { level: 0 }];
    return path;
  });
  return zipSync({ "index.html": utf8Bytes(page), ...files });
}
