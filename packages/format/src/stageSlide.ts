import type { StageBlock, StageScene } from "./stage";
import { getSceneStepCount } from "./stageScene";

/** What makes a played scene look like a slide, on the screen and on an exported page. */
export const SLIDE = {
  /** The room that a full scene needs at its natural size. */
  width: 720,
  height: 470,
  titleCardZoom: 1.4,
  /** The share of the spare height that goes above the scene: the eye's centre is above the middle. */
  spaceAbove: 0.36,
  /** The backdrop along the bottom edge, in the accent colour. */
  waves: {
    paths: [
      "M0 46C140 4 260 16 420 52S740 86 1000 8V100H0Z",
      "M0 62C180 98 380 88 560 56S860 30 1000 58V100H0Z",
    ],
    width: 1000,
    height: 100,
    opacity: 0.07,
  },
} as const;

export const hasBullet = ({ role, align = "start" }: StageBlock) =>
  role === "point" && align === "start";

/** A title with a few words beneath it stays below this height. */
const TITLE_CARD_HEIGHT = 170;

/** Such a scene is enlarged. `height` is its natural one. */
export function isTitleCard(scene: StageScene, height: number): boolean {
  return scene.layout === "thesis" && getSceneStepCount(scene) === 0 && height < TITLE_CARD_HEIGHT;
}
