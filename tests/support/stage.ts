// Drives the stage screen in the browser.
import { expect, type Page } from "@playwright/test";
import { chooseFromDocumentMenu, openApp, press } from "./app";

export const EXAMPLE_TITLE = "认识澜栖脑图";

export const onStage = (page: Page, name: string) => page.getByTestId(`jor-stage-${name}`);

/** Presses the stage's controls in turn. They are named without "jor-stage-". */
export function pressOnStage(page: Page, ...names: string[]): Promise<void> {
  return press(page, ...names.map((name) => `jor-stage-${name}`));
}

/** Presents the open map. */
export async function openStage(page: Page): Promise<void> {
  await chooseFromDocumentMenu(page, "jor-doc-stage");
  await expect(onStage(page, "counter")).toBeVisible();
}

export async function presentExample(page: Page): Promise<void> {
  await openApp(page);
  const example = page.getByTestId("jor-quick-example");
  await expect(example.or(page.getByTestId("jor-start-more")).first()).toBeVisible();
  if (!(await example.isVisible())) await press(page, "jor-start-more");
  await example.click();
  await openStage(page);
}

/** The cards of the scene on screen. */
export function sceneBlocks(page: Page) {
  return page.getByTestId(/^jor-stage-layout-(?!btn-)/).getByTestId(/^jor-stage-block-/);
}
