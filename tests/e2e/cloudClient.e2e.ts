/*
 * Runs the application's cloud client modules in a page without its interface, the sign-in test
 * against a service that it starts itself. The modules are bundled when a test runs and put into
 * the page as one global, `client`. Functions given to evaluate run in that page, so values from
 * the test reach them as arguments. The tests follow a sign-in from saving through a page load to
 * pushing a map, and the reports of a lost and regained connection.
 */
import { expect, type Page, test } from "@playwright/test";
import { build } from "esbuild";
import type * as Live from "@/cloud/live/oneShotPush";
import type * as Accounts from "@/cloud/service/account";
import type * as Documents from "@/cloud/service/documents";
import type * as AccountStore from "@/packages/storage/src/cloudAccountStore";
import type * as Online from "@/platform/online";
import { startCloudService, TEST_PASSWORD } from "../service/service";
import { engineWith } from "../support/engineClient";

// What only a real browser shows: cross-origin requests, the handshake, and the enciphered store.

declare const client: typeof Accounts &
  typeof AccountStore &
  typeof Documents &
  typeof Live &
  typeof Online;

/**
 * Has to agree with the types joined in `client`, which are declared by hand. A name exported by
 * two of these modules would be ambiguous and missing from the bundle.
 */
const MODULES = [
  "./cloud/live/oneShotPush",
  "./cloud/service/account",
  "./cloud/service/documents",
  "./packages/storage/src/cloudAccountStore",
  "./platform/online",
];

async function loadClient(page: Page) {
  const contents = MODULES.map((module) => `export * from "${module}";`).join("");
  // Listing .web.ts first picks a module's browser variant where there is one. `process.env` is
  // replaced by an empty object because a page has no `process`.
  const { outputFiles } = await build({
    stdin: { contents, resolveDir: "." },
    resolveExtensions: [".web.ts", ".ts", ".js"],
    bundle: true,
    write: false,
    globalName: "client",
    define: { "process.env": "{}" },
  });
  // Any page of our origin that does not start the application.
  await page.goto("/metadata.json");
  // Globals are lost on navigation, so the script goes in after goto, and again with each call of
  // loadClient.
  await page.addScriptTag({ content: outputFiles[0]?.text });
}

/** Every value of every database of the page, as text. */
function readAllStorage(): Promise<string> {
  // The helpers are nested because evaluate sends just this function's source to the page.
  const resultOf = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve) => request.addEventListener("success", () => resolve(request.result)));
  // JSON.stringify would print a CryptoKey or an ArrayBuffer as {}, and a token stored as plain
  // bytes would go unnoticed.
  const readable = (_: string, value: unknown) => {
    if (value instanceof CryptoKey) return `extractable: ${value.extractable}`;
    return value instanceof ArrayBuffer ? new TextDecoder().decode(value) : value;
  };
  return indexedDB.databases().then(async (databases) => {
    const contents = databases.map(async ({ name = "" }) => {
      const database = await resultOf(indexedDB.open(name));
      return resultOf(database.transaction("entries").objectStore("entries").getAll());
    });
    return JSON.stringify(await Promise.all(contents), readable);
  });
}

test("a sign-in outlives the page with its token enciphered, and can push a map", async ({
  page,
}) => {
  const service = await startCloudService();
  try {
    const { email } = service.signIn("lin@example.com");
    await loadClient(page);
    const token = await page.evaluate(
      async ([base, email, password]) => {
        const account = await client.loginCloudAccount(base, email, password);
        await client.saveCloudAccountAsync(account);
        return account.token;
      },
      [service.base, email, TEST_PASSWORD] as const,
    );
    const stored = await page.evaluate(readAllStorage);
    // The stored key must be one whose raw bytes scripts cannot export.
    expect(stored).toContain("extractable: false");
    expect(stored).not.toContain(token);

    // Loading again discards everything in memory, so the account used below can only come from
    // storage.
    await loadClient(page);
    const bundleText = JSON.stringify(await (await engineWith("计划", "设计")).bundle());
    const listing = await page.evaluate(async (text) => {
      const bundle = JSON.parse(text);
      const { account } = await client.loadCloudAccountAsync();
      if (!account) return undefined;
      await client.ensureCloudDocumentCreated(account, bundle.documentId, "");
      await client.pushCloudUpdateViaWebSocket(account, bundle, "0");
      // Clears the stored sign-in, while the object in memory still serves for the listing. The
      // last check finds the store empty.
      await client.saveCloudAccountAsync(null);
      return client.listCloudDirectory(account);
    }, bundleText);
    expect(listing?.rows).toMatchObject([{ title: "计划", contentStatus: "available" }]);
    expect((await page.evaluate(() => client.loadCloudAccountAsync())).account).toBeNull();
  } finally {
    await service.close();
  }
});

test("going offline and coming back are reported", async ({ page, context }) => {
  await loadClient(page);
  // The handle points to the live array in the page, and each jsonValue call takes a fresh copy of
  // it to poll.
  const reports = await page.evaluateHandle(() => {
    const seen: boolean[][] = [];
    client.subscribeOnline((online) => seen.push([online, client.isDeviceNavigatorOnline()]));
    return seen;
  });
  for (const offline of [true, false]) {
    await context.setOffline(offline);
    // The report and the navigator's own state must agree at that moment: going offline gives
    // [false, false], coming back [true, true].
    await expect.poll(async () => (await reports.jsonValue()).at(-1)).toEqual([!offline, !offline]);
  }
});
