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

export async function createTitledMap(page: Page, title: string): Promise<void> {
  await createMap(page);
  await press(page, "jor-edit-node");
  await typeTitle(page, title);
}

export async function leaveMap(page: Page): Promise<void> {
  await press(page, "jor-back");
  await expect(page.getByTestId("jor-editor")).toHaveCount(0);
}

/** One of the controls that the library has for the seed map. */
export const ofSeed = (control: string) => new RegExp(`^jor-${control}-jor-doc-seed`);

/** Presses these controls in turn, each as soon as it takes a press. */
export async function press(page: Page, ...testIds: (string | RegExp)[]): Promise<void> {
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

/** Chooses a row of a map's menu in the library. */
export async function chooseForMap(page: Page, title: string, row: string) {
  await page.getByRole("button", { name: `更多操作，${title}`, exact: true }).click();
  await press(page, `jor-library-sheet-${row}`);
}

/** Types into the topic that is being edited, and confirms. */
export async function typeTitle(page: Page, title: string): Promise<void> {
  await page.getByTestId("jor-node-input").fill(title);
  await press(page, "jor-node-done");
  await expect(page.getByTestId("jor-node-input")).toHaveCount(0);
  await editorIsReady(page);
}

/** Starts the application anew, once everything is saved, and opens the map again. */
export async function reopenMap(page: Page, title = SEED_TITLE): Promise<void> {
  if (await page.getByTestId("jor-editor").isVisible()) await leaveMap(page);
  await page.reload();
  await openMap(page, title);
}

/** From the next start on, the seed map is one that somebody shared for viewing. The cloud is out of reach. */
export async function shareSeedReadOnly(page: Page): Promise<void> {
  const binding = { accountId: "viewer", apiBase: "https://cloud.invalid/api" };
  const mark = { ...binding, role: "viewer", durableVersion: "1", syncedUpdatedAt: Date.UTC(2100) };
  const account = { ...binding, email: "viewer@example.com", token: "unused" };
  await page.route(`${binding.apiBase}/**`, (route) => route.abort());
  await page.evaluate(
    async ([account, mark]) => {
      const opening = indexedDB.open("velmora");
      await new Promise((resolve) => opening.addEventListener("success", resolve));
      const transaction = opening.result.transaction("entries", "readwrite");
      const entries = transaction.objectStore("entries");
      const keys = entries.getAllKeys();
      await new Promise((resolve) => keys.addEventListener("success", resolve));
      const [, id = ""] = /:record:(jor-doc-seed[\w-]*)/.exec(keys.result.join()) ?? [];
      entries.put(JSON.stringify(account), "@velmora/cloud-account/v1");
      entries.put(JSON.stringify({ [id]: mark }), "@velmora/cloud-sync-marks/v1");
      await new Promise((resolve) => transaction.addEventListener("complete", resolve));
    },
    [account, mark],
  );
}

/** Waits until the device has stored this text anywhere. */
export async function stored(page: Page, text: string) {
  const readAll = async () => {
    const settled = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) =>
        request.addEventListener("success", () => resolve(request.result)),
      );
    const values: unknown[] = [];
    for (const { name = "" } of await indexedDB.databases()) {
      const database = await settled(indexedDB.open(name));
      for (const store of database.objectStoreNames) {
        values.push(await settled(database.transaction(store).objectStore(store).getAll()));
      }
      database.close();
    }
    return JSON.stringify(values);
  };
  await expect.poll(async () => (await page.evaluate(readAll)).includes(text)).toBe(true);
}
