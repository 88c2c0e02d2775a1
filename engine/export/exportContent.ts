/*
 * Turns a stored document into one export payload: text or base64 bytes, with a file name, a MIME
 * type and notices of what was left out. The action narrows the document to the requested scope,
 * picks the exporter for the format and counts the foreseeable losses before the writer runs. The
 * writer gets that same omissions array in its job and may add to it, so the array is complete
 * only once the writer has finished. The picture formats share one route that turns sheets into
 * drawings, while the others write from the portable document directly.
 */
import {
  base64ToBytes,
  bytesToBase64,
  EXPORT_FORMATS,
  type ExportContentPayload,
  type ExportFormat,
  GROUPS_EXTENSION,
  LAYOUT_EXTENSION,
  type PortableDocument,
  readGroups,
  resolveEffectiveDocumentTitle,
  resolveSheetLayout,
} from "@velmora/format";
import * as v from "valibot";
import { type DocumentContent, findSheet } from "../documents/content";
import { showDocument } from "../documents/views";
import { pixelScale, writePng } from "../drawing/canvas";
import type { Drawing } from "../drawing/drawing";
import { unpackFont } from "../drawing/font";
import { pageScale, writePdf } from "../drawing/pdf";
import { writeSvg } from "../drawing/svg";
import { writePackage } from "../files/documentPackage";
import { fileNameFor } from "../files/fileName";
import { reading } from "../handler";
import { drawSheet, stackDrawings } from "./mapDrawing";
import { writeMarkdown } from "./markdown";
import { describeOmissions, type Omission } from "./omissions";
import { writeOpml } from "./opml";
import { narrowToScope } from "./scope";

interface Job {
  request: ExportContentPayload;
  /** Narrowed to the request's scope. */
  document: PortableDocument;
  /**
   * Not narrowed to the scope: drawSheets filters it by the topics of the narrowed document.
   */
  content: DocumentContent;
  /** What the writer itself finds that it must leave out. */
  omissions: string[];
}

interface Exporter {
  extension: string;
  mimeType: string;
  /**
   * Kinds to count up front. What depends on the request, or shows only while writing, is pushed
   * into the job's omissions instead.
   */
  omits: Omission[];
  write(job: Job): string | Uint8Array | Promise<Uint8Array>;
}

const OUTLINE_OMITS: Omission[] = ["images", "relations", "groups", "styles", "markers"];
const PICTURE_OMITS: Omission[] = [
  "images",
  "fullNotes",
  "links",
  "brokenFormulas",
  "privateNotes",
];
/** Below this many pixels per unit, a topic's title is hard to read. */
const LEGIBLE_SCALE = 0.7;
/** Below this many points per unit, few PDF readers can enlarge it enough. */
const LEGIBLE_PAGE_SCALE = 0.1;

/** The export gets no image bytes, so no room is kept for images either. */
function drawSheets({ document, content, omissions }: Job): Drawing[] {
  const drawings = document.sheets.map(({ id, title, rootId, nodes, layout, extensions }) => {
    const shown = showDocument(document.documentId, content, findSheet(content, id));
    // The shown sheet may hold topics outside the scope, so it is cut down to the ids that the
    // narrowed sheet kept.
    const inScope = new Set(nodes.map((node) => node.id));
    // The spread comes first so that the scope's root, topics, groups and layout replace those of
    // the shown sheet. The root loses its parentId because, in a branch export, its parent has
    // just been filtered out.
    const sheet = {
      ...shown,
      rootId,
      nodes: shown.nodes
        .filter((node) => inScope.has(node.id))
        .map((node) => (node.id === rootId ? { ...node, parentId: undefined } : node)),
      groups: readGroups(extensions?.[GROUPS_EXTENSION]),
      layoutSpec: resolveSheetLayout(extensions?.[LAYOUT_EXTENSION], layout),
    };
    // A single sheet needs no heading; with several, each drawing carries its sheet's title to
    // tell them apart.
    return drawSheet(sheet, document.sheets.length > 1 ? title : undefined);
  });
  // How many labels are cut is known only after layout, so this cannot be one of the kinds listed
  // in omits.
  const shortened = drawings.reduce((sum, { shortenedLabels }) => sum + shortenedLabels, 0);
  if (shortened > 0) omissions.push(`${shortened} 处较长的关系线名称或概要只显示开头。`);
  return drawings;
}

function writeLossless({ document, request, omissions }: Job): Uint8Array {
  const images = new Map<string, Uint8Array>();
  for (const { id } of document.assets) {
    const bytesBase64 = request.assetsMap?.[id]?.bytesBase64;
    if (bytesBase64) images.set(id, base64ToBytes(bytesBase64));
  }
  // An image without bytes in the request does not stop the export: with 5 assets and 3 found, the
  // package is written and 2 are reported as missing.
  const missing = document.assets.length - images.size;
  if (missing > 0) omissions.push(`${missing} 张图片未能从本机读取，未包含在文件中。`);
  return writePackage(document, images);
}

function writeImage(job: Job) {
  const drawing = stackDrawings(drawSheets(job));
  // The scale is asked of the whole stack, since that is what gets rendered. A scale of 0.5 adds
  // the notice, exactly 0.7 does not.
  if (pixelScale(drawing) < LEGIBLE_SCALE) {
    job.omissions.push("脑图很大，图片已整体缩小，文字可能难以辨认；建议改用 PDF 或按分支导出。");
  }
  return writePng(drawing, unpackFont(job.request.fontGzBase64));
}

function writePages(job: Job) {
  // The sheets stay separate here instead of being stacked, so each is judged by its own size, and
  // one page below the limit is enough for the notice.
  const pages = drawSheets(job);
  if (pages.some((page) => pageScale(page) < LEGIBLE_PAGE_SCALE)) {
    job.omissions.push("脑图很大，页面已整体缩小，文字放大后可能仍难以辨认；建议按分支导出。");
  }
  return writePdf(pages, job.document.title, unpackFont(job.request.fontGzBase64));
}

/**
 * The Record type demands an entry for each ExportFormat, so a format added there does not compile
 * until it has a writer here.
 */
const EXPORTERS: Record<ExportFormat, Exporter> = {
  tessun: { extension: "tessun", mimeType: "application/zip", omits: [], write: writeLossless },
  json: {
    extension: "json",
    mimeType: "application/json",
    omits: ["imageFiles"],
    // The bytes in assetsMap are not used here, which is why imageFiles stands in omits.
    write: ({ document }) => `${JSON.stringify(document, null, 2)}\n`,
  },
  markdown: {
    extension: "md",
    mimeType: "text/markdown",
    omits: [...OUTLINE_OMITS, "privateNotes"],
    write({ document, request, omissions }) {
      // Notes are lost only if the request turns them off, so they cannot stand in the fixed list.
      // An absent includeNotes keeps them, hence the comparison with false.
      if (request.includeNotes === false) omissions.push(...describeOmissions(document, ["notes"]));
      return writeMarkdown(document, request);
    },
  },
  opml: {
    extension: "opml",
    mimeType: "text/x-opml",
    omits: [...OUTLINE_OMITS, "linkLabels", "privateNotes"],
    write: ({ document }) => writeOpml(document),
  },
  svg: {
    extension: "svg",
    mimeType: "image/svg+xml",
    omits: PICTURE_OMITS,
    write: (job) => writeSvg(stackDrawings(drawSheets(job)), job.document.title),
  },
  png: { extension: "png", mimeType: "image/png", omits: PICTURE_OMITS, write: writeImage },
  pdf: { extension: "pdf", mimeType: "application/pdf", omits: PICTURE_OMITS, write: writePages },
};

const optionalText = v.optional(v.string());

export const exportActions = {
  exportContent: reading(
    {
      id: optionalText,
      format: v.picklist(EXPORT_FORMATS),
      scope: v.picklist(["document", "sheet", "subtree"]),
      sheetId: optionalText,
      nodeId: optionalText,
      markdownMode: v.optional(v.picklist(["headings", "list"])),
      includeNotes: v.optional(v.boolean()),
      fontGzBase64: optionalText,
      assetsMap: v.optional(
        v.record(v.string(), v.object({ bytesBase64: v.string(), mimeType: v.string() })),
      ),
    },
    async (library, request) => {
      const id = request.id ?? library.open().id;
      const { content, summary } = library.get(id);
      // The sheet on display is a default only for the open document. For any other document the
      // id stays undefined, and narrowToScope takes the first sheet.
      const shownSheetId = id === library.openId ? library.open().sheet.id : undefined;
      const sheetId = request.sheetId ?? shownSheetId;
      // sheetId has to follow the spread, or an undefined one in the request would undo the
      // default.
      const document = narrowToScope(library.portable(id), { ...request, sheetId });

      const { extension, mimeType, omits, write } = EXPORTERS[request.format];
      // Counts in the narrowed document, so a branch export reports only what the branch itself
      // loses.
      const omissions = describeOmissions(document, omits);
      const written = await write({ request, document, content, omissions });
      const title = resolveEffectiveDocumentTitle(document.title, summary.rootTitle);
      // The payload holds either text or bytesBase64, not both. Without omissions the field is
      // absent altogether, as spreading false adds nothing.
      const exportPayload = {
        format: request.format,
        fileName: fileNameFor(title, extension),
        mimeType,
        ...(typeof written === "string"
          ? { text: written }
          : { bytesBase64: bytesToBase64(written) }),
        ...(omissions.length > 0 && { omissions }),
      };
      return { extras: { exportPayload } };
    },
  ),
};
