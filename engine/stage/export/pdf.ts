import { roundedRectPath } from "@velmora/geometry";
import { ALIGNMENT, type Shape } from "../../drawing/drawing";
import { unpackFont } from "../../drawing/font";
import { writePdf } from "../../drawing/pdf";
import type { PageItem, TextItem } from "./cards";
import type { ExportJob } from "./job";
import { PAGE, type Page, ScenePages } from "./pages";
import { lineCountOf, wrapRuns } from "./paragraphs";

function textShapes({
  x,
  y,
  width,
  paragraphs,
  size,
  lineHeight,
  color,
  align,
  bold,
}: TextItem): Shape[] {
  let top = y;
  return paragraphs.flatMap((cells) => {
    const cellWidth = width / cells.length;
    const shapes = cells.flatMap((cell, column) =>
      wrapRuns(cell, size, cellWidth).map(
        (runs, line): Shape => ({
          kind: "text",
          text: runs.map(({ text }) => text).join(""),
          x: x + cellWidth * (column + ALIGNMENT[align]),
          y: top + lineHeight * (line + 0.5),
          align,
          size,
          color,
          // A drawing's line has one weight.
          bold: bold || runs.every((run) => run.bold),
        }),
      ),
    );
    top += lineCountOf(cells, size, width) * lineHeight;
    return shapes;
  });
}

function shapesOf(item: PageItem): Shape[] {
  if (item.kind === "text") return textShapes(item);
  const { x, y, width, height } = item;
  if (item.kind === "picture")
    return [{ ...item.picture, kind: "image", x, y, width, height, fit: "contain" }];
  const { fill, stroke, strokeWidth, radius } = item;
  return [{ kind: "path", d: roundedRectPath(item, radius), fill, stroke, strokeWidth }];
}

/** The main line, with the pages that `pagesOf` takes from each scene. */
export async function writeStagePdf(job: ExportJob, pagesOf: (scene: ScenePages) => Page[]) {
  const font = unpackFont(job.request.fontGzBase64);
  const { mainScenes } = job.route;
  if (job.sideScenes.length > 0) job.omissions.add("PDF 只包含主线，补充幕和备选幕没有导出。");
  if (mainScenes.some(({ speakerNotes }) => speakerNotes.trim()))
    job.omissions.add("PDF 不包含讲者备注。");

  const pictures = await job.rasterPictures(mainScenes);
  const pages = mainScenes.flatMap((scene) => pagesOf(new ScenePages(scene, job, pictures)));
  const drawings = pages.map(({ background, items }) => ({
    ...PAGE,
    background,
    shapes: items.flatMap(shapesOf),
  }));
  return writePdf(drawings, job.stage.title, font);
}
