import {
  base64ToBytes,
  ownValue,
  resolveActiveRoute,
  type StageBlock,
  type StageExportRequest,
  type StageScene,
} from "@velmora/format";
import type { InlineSegment } from "@velmora/markdown";
import { fitPicture, rasterise } from "../../drawing/canvas";
import { type Formula, formulaDrawing } from "../../drawing/formula";
import { sniffImageType } from "../../files/images";
import type { Draft } from "../draft";
import { assetIdsOf } from "../publication";
import type { StageView } from "../view";
import { withLinearFormulas } from "./blockText";

/** Sharp on a full slide, and small enough to be repeated on every step's. */
const MAX_PICTURE_SIDE = 1600;
/** The size of type in which a formula is rasterised: sharp also in a heading. */
const FORMULA_SIZE = 64;
const LINEAR_FORMULAS = "文字中的公式以单行文字写出。";

export interface Picture {
  bytes: Uint8Array<ArrayBuffer>;
  mimeType: string;
}

export type SizedPicture = Picture & { width: number; height: number };

/** What one export works from, and what it has had to leave out so far. */
export class ExportJob {
  readonly omissions = new Set<string>();
  readonly route: ReturnType<typeof resolveActiveRoute>;
  private readonly formulaPictures = new Map<string, Picture>();

  constructor(
    /** Already without what must not leave the device. */
    readonly stage: StageView,
    readonly draft: Draft,
    readonly request: StageExportRequest,
  ) {
    this.route = resolveActiveRoute(stage);
  }

  /** The detours and the spare scenes. */
  get sideScenes(): StageScene[] {
    return [...this.route.detourScenes, ...this.route.exploreScenes];
  }

  /** The scenes' pictures by id, each under the type that its bytes really have. */
  pictures(scenes: StageScene[]): Map<string, Picture> {
    const pictures = new Map<string, Picture>();
    for (const id of assetIdsOf(scenes)) {
      const stored = ownValue(this.request.assetsMap, id)?.bytesBase64;
      const bytes = stored ? base64ToBytes(stored) : undefined;
      const mimeType = bytes && sniffImageType(bytes);
      if (bytes && mimeType) pictures.set(id, { bytes, mimeType });
      else this.leaveOutPicture(id, scenes, "不在本机或已损坏");
    }
    return pictures;
  }

  /** The pictures as PNG or JPEG. The page cannot decode SVG, among others. */
  async rasterPictures(scenes: StageScene[]): Promise<Map<string, SizedPicture>> {
    const rasters = new Map<string, SizedPicture>();
    for (const [id, picture] of this.pictures(scenes)) {
      const raster = await fitPicture(picture, MAX_PICTURE_SIDE).catch(() => undefined);
      if (raster) rasters.set(id, raster);
      else this.leaveOutPicture(id, scenes, "的格式无法写入这种文件");
    }
    return rasters;
  }

  inOneLine(segments: InlineSegment[]): InlineSegment[] {
    if (segments.some(({ kind }) => kind === "math")) this.omissions.add(LINEAR_FORMULAS);
    return withLinearFormulas(segments);
  }

  /** None when the device can spare no canvas. */
  async formulaPicture(formula: Formula, color: string): Promise<Picture | undefined> {
    const key = `${color} ${formula.width} ${formula.tex}`;
    if (!this.formulaPictures.has(key)) {
      // Wholly transparent pixels are black, and some readers blend that into thin light strokes.
      const drawing = { ...formulaDrawing(formula, FORMULA_SIZE, color), background: `${color}01` };
      const bytes = await rasterise(drawing).catch(() => undefined);
      if (bytes) this.formulaPictures.set(key, { bytes, mimeType: "image/png" });
      else this.omissions.add(LINEAR_FORMULAS);
    }
    return this.formulaPictures.get(key);
  }

  private leaveOutPicture(id: string, scenes: StageScene[], reason: string): void {
    const shows = ({ assetId }: StageBlock) => assetId === id;
    const scene = scenes.find(({ blocks }) => blocks.some(shows));
    const name =
      scene?.blocks.find(shows)?.text || this.draft.assets.find((asset) => asset.id === id)?.name;
    const picture = name ? `图片「${name}」` : `「${scene?.title}」中的图片`;
    this.omissions.add(`${picture}${reason}，已用说明文字代替。`);
  }
}

/** What stands in for a picture that has no caption. */
export const MISSING_PICTURE = "（图片未能导出）";
