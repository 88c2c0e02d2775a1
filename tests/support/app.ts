// Drives the application in the browser as its user would.
import { expect, type Locator, type Page } from "@playwright/test";

export const PHONE = { width: 390, height: 844 };
export const TABLET = { width: 1180, height: 820 };
export const SEED_TITLE = "项目梳理";

/** The row or card of a map in the library. */
export function libraryEntry(page: Page, title: string): Locator {
  return page
    .getByTestId(/^jor-document-/)
    .filter({ hasText: title, visible: true })
    .first();
}

/** Starts the application, with launch properties as in "?qaFailNextWrite=1". */
export async function openApp(page: Page, query = ""): Promise<void> {
  await page.goto(`/${query}`);
}

async function editorIsReady(page: Page): Promise<void> {
  await expect(page.getByTestId("jor-back")).toBeEnabled();
}

export async function openMap(page: Page, title = SEED_TITLE): Promise<void> {
  await libraryEntry(page, title).click();
  await editorIsReady(page);
}

export async function createMap(page: Page): Promise<void> {
  await press(page, "jor-new");
  await editorIsReady(page);
}

export async function leaveMap(page: Page): Promise<void> {
  await press(page, "jor-back");
  await expect(page.getByTestId("jor-editor")).toHaveCount(0);
}

/** Presses these controls in turn, each as soon as it takes a press. */
export async function press(page: Page, ...testIds: string[]): Promise<void> {
  for (const testId of testIds) await page.getByTestId(testId).click();
}

/** A topic of the map or a row of the outline. */
export function topic(page: Page, title: string): Locator {
  return page
    .getByTestId("jor-editor")
    .getByTestId(/^jor-node-(?!input$|more$|done$)/)
    .filter({ has: page.getByText(title, { exact: true }) })
    .first();
}

export async function pressTopic(page: Page, title: string): Promise<void> {
  await editorIsReady(page);
  await topic(page, title).click();
}

/** Chooses an entry of the selected topic's menu, and waits until the editor is at rest again. */
export async function chooseFromTopicMenu(page: Page, entryId: string): Promise<void> {
  await press(page, "jor-node-more", entryId);
  await expect(page.getByTestId("jor-action-menu")).toHaveCount(0);
}

export async function chooseFromDocumentMenu(page: Page, entryId: string): Promise<void> {
  await press(page, "jor-more", entryId);
  await expect(page.getByTestId("jor-action-menu")).toHaveCount(0);
}

/** Types into the topic that is being edited, and confirms. */
export async function typeTitle(page: Page, title: string): Promise<void> {
  await page.getByTestId("jor-node-input").fill(title);
  await press(page, "jor-node-done");
  await expect(page.getByTestId("jor-node-input")).toHaveCount(0);
  await editorIsReady(page);
}
