// Takes the README's pictures from the production build.
import { type Browser, chromium, type Page } from "@playwright/test";
import { STRUCTURE_CATALOG } from "@velmora/format";
import { ADDRESS, withServer } from "../tests/bench/browser";
import { leaveMap, openApp, PHONE, press, pressTopic, TABLET } from "../tests/support/app";
import { presentExample, pressOnStage } from "../tests/support/stage";
import { chromiumLaunchOptions } from "./chromium.mts";

const FOLDER = "docs/screenshots";

/**
 * importMaps leaves the last outline open, so that one appears in the dark phone picture and in
 * the structures. onPhone looks up its topic "发布会" by text, so renaming it here means renaming it
 * there.
 */
const OUTLINES = [
  "# 读书笔记：思考的工具\n- 提问\n- 类比\n- 反例",
  "# 京都五日\n- 交通\n- 住宿\n- 寺院与庭园",
  `# 新品发布
- 定位
  - 目标用户
  - 核心卖点
- 研发
  - 原型验证
  - 小批试产
- 推广
  - 内容预热
  - 发布会
- 复盘
  - 数据回顾
  - 用户访谈`,
];

async function newPage(browser: Browser, viewport: typeof PHONE, colorScheme: "light" | "dark") {
  const options = { baseURL: ADDRESS, locale: "zh-CN", reducedMotion: "reduce" } as const;
  // A scale of 1.5 gives a picture 1.5 pixels for each CSS pixel, so a viewport 400 wide would
  // yield 600.
  return browser.newPage({ ...options, viewport, colorScheme, deviceScaleFactor: 1.5 });
}

async function comeToRest(page: Page): Promise<void> {
  // Takes the pointer off the control pressed last, so that its hover look stays out of the
  // picture.
  await page.mouse.move(0, 0);
  // Topics report their heights, and the camera follows, after the first paint.
  await page.waitForTimeout(1500);
}

async function shoot(page: Page, name: string): Promise<void> {
  await comeToRest(page);
  await page.screenshot({ path: `${FOLDER}/${name}.png` });
}

/** The map alone, as base64. */
async function shootMap(page: Page): Promise<string> {
  await comeToRest(page);
  // This function runs inside the page and can use nothing from this module's scope. It spans the
  // boxes of the topics and paths, with 8 pixels to spare on each side: a left edge of 100 and a
  // right edge of 500 give x = 92 and width = 508 - 92 = 416.
  const clip = await page.getByTestId("jor-map").evaluate((map) => {
    const drawn = map.querySelectorAll('[data-testid^="jor-node-"], path');
    const boxes = [...drawn].map((element) => element.getBoundingClientRect());
    const x = Math.min(...boxes.map(({ left }) => left)) - 8;
    const y = Math.min(...boxes.map(({ top }) => top)) - 8;
    const width = Math.max(...boxes.map(({ right }) => right)) + 8 - x;
    return { x, y, width, height: Math.max(...boxes.map(({ bottom }) => bottom)) + 8 - y };
  });
  return (await page.screenshot({ clip })).toString("base64");
}

/** Leaves the last of the maps open. */
async function importMaps(page: Page): Promise<void> {
  await openApp(page);
  for (const [index, outline] of OUTLINES.entries()) {
    // From the second outline on, a map is still open and has to be left before the next import
    // can start.
    if (index > 0) await leaveMap(page);
    await press(page, "jor-start-more", "jor-quick-import", "jor-import-tab-text");
    await page.getByTestId("jor-import-text-input").fill(outline);
    await press(page, "jor-import-submit");
    await page.getByTestId("jor-map").waitFor();
  }
}

async function onPhone(browser: Browser): Promise<void> {
  const light = await newPage(browser, PHONE, "light");
  await importMaps(light);
  await press(light, "jor-view-outline");
  await shoot(light, "outline");
  await leaveMap(light);
  await shoot(light, "library");

  // browser.newPage opens a context of its own with empty storage, so the maps are imported again
  // for the dark scheme.
  const dark = await newPage(browser, PHONE, "dark");
  await importMaps(dark);
  await pressTopic(dark, "发布会");
  await shoot(dark, "map-phone");
}

async function onTablet(browser: Browser): Promise<void> {
  const page = await newPage(browser, TABLET, "light");
  await presentExample(page);
  // Each picture starts where the last presses left the page: studio, then play, then the map once
  // the stage is closed. Moving one step changes what the later ones find.
  await pressOnStage(page, "mode-studio", "studio-scene-tab-2");
  await shoot(page, "studio");
  await pressOnStage(page, "mode-play", "theme-toggle", "next", "next");
  await shoot(page, "stage");
  await pressOnStage(page, "close");
  await shoot(page, "map");
  await page.getByTestId("jor-map").getByText("备注支持").click();
  await press(page, "jor-header-inspector", "jor-fit-map");
  await shoot(page, "inspector");
}

async function structures(browser: Browser): Promise<void> {
  const page = await newPage(browser, TABLET, "light");
  await importMaps(page);
  const figures: string[] = [];
  for (const { structure, zh, en } of STRUCTURE_CATALOG) {
    await press(page, "jor-header-sheets", `jor-structure-option-${structure}`);
    // The sheet is closed so that it doesn't cover the map, which is then fitted again because
    // each structure takes up a different space.
    await press(page, "jor-sheets-layout-modal-close", "jor-fit-map");
    const style = "display:block;width:100%;height:340px;object-fit:contain";
    const picture = `<img style="${style}" src="data:image/png;base64,${await shootMap(page)}">`;
    figures.push(`<div>${zh} · ${en}${picture}</div>`);
  }
  const grid = "display:grid;grid-template-columns:1fr 1fr;gap:32px;padding:16px;text-align:center";
  await page.goto("about:blank");
  await page.setContent(
    `<body style="font:16px/2.4 sans-serif;background:#FAF7EE;color:#232D1B;${grid}">${figures.join("")}`,
  );
  // Takes the grid's whole height, however many structures the catalogue holds.
  await page.screenshot({ path: `${FOLDER}/structures.png`, fullPage: true });
}

void withServer(async () => {
  // Closes the browser when the block ends, even if a take throws. The takes run in turn, so the
  // first failure stops the rest.
  await using browser = await chromium.launch(chromiumLaunchOptions());
  for (const take of [onPhone, onTablet, structures]) await take(browser);
});
