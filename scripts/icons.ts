// Draws the launcher icons and the favicon from the brand mark. Run it when the mark changes.
import { writeFileSync } from "node:fs";
import { chromium } from "@playwright/test";
import { palette } from "@velmora/tokens";
import { BRAND_ART } from "../packages/ui/src/icons/brandArt";
import { chromiumLaunchOptions } from "./chromium.mts";

/** The mark, taking up `share` of a square's width. */
function drawing(share: number, background: string): string {
  const { canvas, shapes, light } = BRAND_ART;
  const side = Math.round(canvas / share);
  const origin = (canvas - side) / 2;
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${origin} ${origin} ${side} ${side}">`,
    "<title>澜栖脑图</title>",
    `<rect x="${origin}" y="${origin}" width="${side}" height="${side}" rx="${side / 5}" fill="${background}"/>`,
    ...shapes.map(({ ink, d }) => `<path d="${d}" fill="${light[ink]}"/>`),
    "</svg>\n",
  ].join("");
}

writeFileSync("public/favicon.svg", drawing(0.9, palette.light.canvas));

async function drawLauncherIcons(): Promise<void> {
  const browser = await chromium.launch(chromiumLaunchOptions());
  const page = await browser.newPage({ viewport: { width: 512, height: 512 } });
  for (const [path, svg] of Object.entries({
    "assets/icon.png": drawing(0.76, palette.light.canvas),
    // Launchers cut an adaptive icon down to the middle of its layers.
    "assets/icon-foreground.png": drawing(0.5, "none"),
  })) {
    await page.setContent(`<body style="margin:0">${svg}</body>`);
    await page.screenshot({ path, omitBackground: true });
  }
  await browser.close();
}

void drawLauncherIcons();
