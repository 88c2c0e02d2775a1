/*
 * Walks the steps of each scene and gives every step a canvas of its own; the backdrop goes on
 * first, and items are awaited one at a time so they are added in list order.
 */
import { writeDeck } from "./deck";
import { SCRIPT_GAP } from "./deckText";
import type { ExportJob } from "./job";
import { ScenePages } from "./pages";
import { SlideCanvas } from "./SlideCanvas";

/** One slide for each step, drawn with the cards of the stage. */
export function writeAppearanceDeck(job: ExportJob) {
  return writeDeck(job, async (scene, addSlide, pictures) => {
    for (const { theme, items, ...placement } of new ScenePages(
      scene,
      job,
      pictures,
      SCRIPT_GAP,
    ).steps()) {
      const canvas = new SlideCanvas(addSlide(), job, theme, placement);
      canvas.addBackdrop();
      for (const item of items) await canvas.add(item);
    }
  });
}
