import type PptxGenJS from "pptxgenjs";
import type { PageItem } from "./cards";
import { addPicture, colorOf, frameOf, inches, points, runsOf, TEXT_BOX, writeDeck } from "./deck";
import type { ExportJob } from "./job";
import { ScenePages } from "./pages";

function addItem(slide: PptxGenJS.Slide, item: PageItem): void {
  if (item.kind === "picture") {
    addPicture(slide, item.picture, item, item.description);
  } else if (item.kind === "box") {
    const { radius, fill, stroke, strokeWidth = 0 } = item;
    const line = stroke ? { color: colorOf(stroke), width: points(strokeWidth) } : undefined;
    slide.addShape("roundRect", {
      ...frameOf(item),
      rectRadius: inches(radius),
      fill: { color: colorOf(fill) },
      line,
    });
  } else {
    const { paragraphs, width, size, lineHeight, color, align, bold, italic } = item;
    const style = { fontSize: points(size), color: colorOf(color), bold, italic };
    slide.addText(
      paragraphs.flatMap((paragraph) => runsOf(paragraph, width, style)),
      { ...TEXT_BOX, ...frameOf(item), align, lineSpacing: points(lineHeight) },
    );
  }
}

/** One slide for each step, drawn with the cards of the stage. */
export function writeAppearanceDeck(job: ExportJob) {
  return writeDeck(job, (deck, scene, pictures) =>
    new ScenePages(scene, job, pictures).steps().map(({ background, items }) => {
      const slide = deck.addSlide();
      slide.background = { color: colorOf(background) };
      for (const item of items) addItem(slide, item);
      return slide;
    }),
  );
}
