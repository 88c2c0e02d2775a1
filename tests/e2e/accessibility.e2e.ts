/*
 * Runs axe over the screens and sheets of the app, on a light phone and on a dark tablet, and
 * checks that the Tab key stays within an open sheet. One walk for each device goes through
 * library, map, outline, inspector and stage. Violations are collected as soft failures along the
 * way, and the console output is judged at the end. Sheets are opened by lists of presses and
 * closed by going back, so each list has to start from the screen that the one before it started
 * from.
 */
import AxeBuilder from "@axe-core/playwright";
import { expect, type Page, test } from "@playwright/test";
import { ofSeed, openApp, openMap, PHONE, press, pressTopic, TABLET } from "../support/app";
import { onStage, openStage, pressOnStage } from "../support/stage";

/** Rules for web pages that an application's screens do not follow. */
const WAIVED_RULES = [
  // Android has no landmarks.
  "region",
  "landmark-one-main",
  "page-has-heading-one",
  // A card is spoken as a summary of what it shows, not word for word.
  "label-content-name-mismatch",
];

/** The presses that open each sheet. */
const LIBRARY_SHEETS = [
  ["jor-quick-capture"],
  ["jor-start-more", "jor-quick-methods"],
  ["jor-start-more", "jor-quick-import"],
  [ofSeed("library-more")],
  [ofSeed("library-more"), "jor-library-sheet-export"],
  ["jor-library-account-btn"],
  ["jor-library-settings-btn"],
  ["jor-ai-new"],
];
const EDITOR_SHEETS = [
  ["jor-node-more"],
  ["jor-more", "jor-doc-sheets"],
  ["jor-more", "jor-doc-theme"],
];

async function audit(page: Page, screen: string) {
  const { violations } = await new AxeBuilder({ page })
    // Without this the engine's hidden page is searched too.
    .setLegacyMode()
    .exclude("iframe")
    .disableRules(WAIVED_RULES)
    .analyze();
  // One string for each element at fault, so that a failed comparison prints the rule, the HTML
  // and the reason together.
  const findings = violations.flatMap(({ id, nodes }) =>
    nodes
      // axe reads no list of roles, and takes a topic for an element without any.
      .filter(({ html }) => !(id === "aria-allowed-attr" && html.includes('role="button group"')))
      .map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`),
  );
  // A soft failure fails the test but lets it go on, so one run reports on the later screens too.
  expect.soft(findings, screen).toEqual([]);
}

async function auditSheets(page: Page, sheets: (string | RegExp)[][]) {
  const dialogs = page.locator("[role=dialog]");
  for (const presses of sheets) {
    await press(page, ...presses);
    await expect(dialogs).toHaveCount(1);
    // A sheet still fading in would have its contrast measured in half-transparent colours.
    await expect(dialogs).toHaveCSS("opacity", "1");
    await audit(page, presses.join(" > "));
    await page.goBack();
    // The sheet must be gone before the next presses, or the count of one could be met by the old
    // sheet.
    await expect(dialogs).toHaveCount(0);
  }
}

test.use({ contextOptions: { reducedMotion: "reduce" } });

// The const assertion keeps "light" and "dark" as literal types, which the colorScheme option asks
// for.
for (const [name, options] of Object.entries({
  "a light phone": { viewport: PHONE, colorScheme: "light" },
  "a dark tablet": { viewport: TABLET, colorScheme: "dark" },
} as const)) {
  test.describe(name, () => {
    test.use(options);

    test("the main screens pass axe and write nothing to the console", async ({ page }) => {
      // Triples the timeout, as one test holds every audit of the walk.
      test.slow();
      // The listeners are set before the app opens, so that messages from its start are caught as
      // well.
      const written: string[] = [];
      page.on("pageerror", (error) => written.push(error.message));
      page.on("console", (line) => {
        // Chromium's own advice, that a password field belongs in a form element.
        if (!line.text().startsWith("[DOM]")) written.push(line.text());
      });

      await openApp(page);
      await expect(page.getByTestId("jor-new")).toBeEnabled();
      await audit(page, "library");
      await auditSheets(page, LIBRARY_SHEETS);

      await openMap(page);
      await pressTopic(page, "计划");
      await audit(page, "map");
      await auditSheets(page, EDITOR_SHEETS);
      await press(page, "jor-view-outline");
      await audit(page, "outline");
      await press(page, "jor-node-more", "jor-properties");
      for (const tab of ["content", "style", "stage"]) {
        await press(page, `jor-inspector-tab-${tab}`);
        await audit(page, `inspector, ${tab}`);
      }
      await press(page, "jor-sheet-done");

      await openStage(page);
      await expect(onStage(page, "modal")).toHaveCSS("opacity", "1");
      await audit(page, "stage");
      await pressOnStage(page, "mode-studio");
      await audit(page, "studio");
      expect(written).toEqual([]);
    });
  });
}

test("Tab goes round an open sheet, and never to what it covers", async ({ page }) => {
  await openApp(page);
  await press(page, ofSeed("library-more"));
  const controls = page.getByRole("dialog").getByRole("button");
  await expect(controls.first()).toBeVisible();
  // The first button comes once more at the end: with three buttons the expected order is 1, 2, 3,
  // 1, and the last step proves that focus wraps.
  for (const control of [...(await controls.all()), controls.first()]) {
    await page.keyboard.press("Tab");
    await expect(control).toBeFocused();
  }
  // Focus is on the first button again here, so one step back has to wrap to the last.
  await page.keyboard.press("Shift+Tab");
  await expect(controls.last()).toBeFocused();
});
