/*
 * Writes the main scenes as a PDF. Each scene is laid out, the caller picks which of its pages to
 * take, and every page becomes one drawing of shapes. Page items are converted by kind, with
 * tables calling the same conversion for their cells. The order of the shapes is the order of
 * painting: waves first, then the scene.
 */
import { SLIDE } from "@velmora/format";
import { roundedRectPath } from "@velmora/geometry";
import type { Drawing, Shape } from "../../drawing/drawing";
import { unpackFont } from "../../drawing/font";
import { writeOutline } from "../../drawing/outline";
import { writePdf } from "../../drawing/pdf";
import { richTextShapes } from "../../drawing/richTextShapes";
import type { PageItem, TableItem } from "./items";
import type { ExportJob } from "./job";
import { backdropOutlines, PAGE, type Page, ScenePages } from "./pages";

function tableShapes(table: TableItem): Shape[] {
  const { x, y, width, height, rows, padding } = table;
  const header = roundedRectPath({ x, y, width, height: rows[0]?.height ?? 0 }, 0);
  // One path holds the outline, a line above each row after the first, and a line left of each
  // column after the first. Cell positions are those of the text, so the padding is taken off
  // again: a cell at y 50 with 6 of padding puts the line at 44.
  const rules = [
    roundedRectPath(table, 0),
    ...rows
      .slice(1)
      .map(({ cells: [cell] }) => `M ${x} ${(cell?.y ?? 0) - padding.down} h ${width}`),
    ...(rows[0]?.cells.slice(1) ?? []).map(
      (cell) => `M ${cell.x - padding.across} ${y} v ${height}`,
    ),
  ];
  // The header's fill goes first so that it covers neither the rules nor the text.
  return [
    { kind: "path", d: header, fill: table.headerFill },
    { kind: "path", d: rules.join(" "), stroke: table.border },
    ...rows.flatMap(({ cells }) => cells.flatMap(shapesOf)),
  ];
}

function shapesOf(item: PageItem): Shape[] {
  const { x, y, width, height } = item;
  if (item.kind === "text") return richTextShapes(item.text, x, y);
  if (item.kind === "table") return tableShapes(item);
  if (item.kind === "picture")
    return [{ ...item.picture, kind: "image", x, y, width, height, fit: "contain" }];
  const { fill, stroke, strokeWidth, radius } = item;
  return [{ kind: "path", d: roundedRectPath(item, radius), fill, stroke, strokeWidth }];
}

function drawingOf({ x, y, zoom, theme, items }: Page): Drawing {
  const waves = backdropOutlines().map(
    (outline): Shape => ({
      kind: "path",
      d: writeOutline(outline),
      fill: theme.accent,
      fillOpacity: SLIDE.waves.opacity,
    }),
  );
  // Items are still in unzoomed layout units; this group scales and moves them together. The waves
  // stay outside it because they are already in page units.
  const scene: Shape = { kind: "group", x, y, scale: zoom, shapes: items.flatMap(shapesOf) };
  return { ...PAGE, background: theme.background, shapes: [...waves, scene] };
}

/** The main line, with the pages that `pagesOf` takes from each scene. */
export async function writeStagePdf(job: ExportJob, pagesOf: (scene: ScenePages) => Page[]) {
  const font = unpackFont(job.request.fontGzBase64);
  const { mainScenes } = job.route;
  if (job.sideScenes.length > 0) job.omissions.add("PDF 只包含主线，补充幕和备选幕没有导出。");
  // Notes made up of whitespace don't count as left out.
  if (mainScenes.some(({ speakerNotes }) => speakerNotes.trim()))
    job.omissions.add("PDF 不包含讲者备注。");

  // The layout is given the sized pictures, so they must be ready before any scene is laid out.
  const pictures = await job.rasterPictures(mainScenes);
  const pages = mainScenes.flatMap((scene) => pagesOf(new ScenePages(scene, job, pictures)));
  return writePdf(pages.map(drawingOf), job.stage.title, font);
}
