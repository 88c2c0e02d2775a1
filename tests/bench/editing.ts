import type { Page } from "@playwright/test";
import { timeTap } from "./browser";

// The field opens and closes only once the edit before it is stored.
export const FIELD_IS_OPEN = `byId("jor-node-input")`;

/** Work among the leaves, where the view is fullest. Of the topics in view, the last is one. */
export async function selectLeaf(page: Page): Promise<void> {
  const testId = await page.evaluate<string>(`topicsOnScreen()
    .filter((topic) => {
      const { x, y } = topic.getBoundingClientRect();
      return x > 0 && x < innerWidth - 50 && Math.abs(y - innerHeight / 2) < 200;
    })
    .map((topic) => topic.dataset.testid)
    .sort((a, b) => b.localeCompare(a, "en", { numeric: true }))[0]`);
  await page.getByTestId(testId).tap();
}

/** Types into the open field. Resolves to the milliseconds from confirming to stored and painted. */
export async function timeTitle(page: Page, title: string, pauseMs = 0): Promise<number> {
  await page.getByTestId("jor-node-input").fill(title);
  await page.waitForTimeout(pauseMs);
  const shown = `!${FIELD_IS_OPEN} && byId("jor-map").textContent.includes("${title}")`;
  return timeTap(page, "jor-node-done", shown);
}
