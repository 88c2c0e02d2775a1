// Browser tests with a cloud: the stand-in service, and the way to it through the account sheet.
import { expect, type Page, test as plainTest } from "@playwright/test";
import type { CloudAccount } from "@velmora/model";
import { type CloudService, startCloudService, TEST_PASSWORD } from "../service/service";
import { openApp, press } from "./app";

interface CloudFixtures {
  /** A stand-in service of the test's own. */
  service: CloudService;
  /** A second device, which shares nothing with `page`. */
  otherPage: Page;
}

export const test = plainTest.extend<CloudFixtures>({
  // biome-ignore lint/correctness/noEmptyPattern: Playwright reads a fixture's needs from this pattern.
  service: async ({}, use) => {
    const service = await startCloudService();
    await use(service);
    await service.close();
  },
  otherPage: async ({ browser }, use) => {
    const context = await browser.newContext();
    await use(await context.newPage());
    await context.close();
  },
});

/** Fills the fields with these test identifiers. */
export async function fill(page: Page, fields: Record<string, string>): Promise<void> {
  for (const [testId, text] of Object.entries(fields)) await page.getByTestId(testId).fill(text);
}

/** Starts the application and points it at the service. The account sheet stays open. */
export async function openAppAt(page: Page, service: CloudService): Promise<void> {
  await openApp(page);
  await press(page, "jor-library-account-btn", "jor-cloud-tab-server");
  await fill(page, { "jor-cloud-api-base-input": service.base });
  await press(page, "jor-cloud-save-api-base");
  await expect(page.getByText("服务地址已保存。")).toBeVisible();
}

/** Signs in on the open account sheet, which then closes. */
export async function submitSignIn(page: Page, email: string, password = TEST_PASSWORD) {
  await press(page, "jor-cloud-tab-login");
  await fill(page, { "jor-cloud-email-input": email, "jor-cloud-password-input": password });
  await press(page, "jor-cloud-submit");
  await expect(page.getByTestId("jor-cloud-account-modal")).toHaveCount(0);
}

/** Starts the application and signs in, ending in the library. A new account is made if need be. */
export async function openAppSignedIn(
  page: Page,
  service: CloudService,
  email = "lin@example.com",
): Promise<CloudAccount> {
  const account = service.signIn(email);
  await openAppAt(page, service);
  await submitSignIn(page, email);
  return account;
}
