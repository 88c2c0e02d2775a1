import type { Page } from "@playwright/test";
import type { DocumentNode } from "@velmora/format";
import { newDocument, newSheet, type OutlineTopic } from "@/engine/documents/outline";
import { EngineClient } from "./engineClient";

const ID = "stored-map";
const KEY = "@velmora/document-records/v1";

async function recordOf(nodes: readonly DocumentNode[]) {
  const topics = new Map<string | undefined, OutlineTopic>();
  for (const { id, parentId, title } of nodes) {
    const topic = { id, title, children: [] };
    topics.get(parentId)?.children?.push(topic);
    topics.set(id, topic);
  }
  const [root = { title: "" }] = topics.values();
  const portable = newDocument(ID, [newSheet(root)]);
  const { records } = await new EngineClient().run("importCloudDocument", { id: ID, portable });
  return records.find(({ id }) => id === ID);
}

/** Starts the application with one map in its store, made of these titles, and opens that map. */
export async function openStoredMap(page: Page, nodes: readonly DocumentNode[]): Promise<void> {
  const record = await recordOf(nodes);
  const index = { version: 1, records: [{ ...record, snapshot: undefined }] };
  const entries = { [`${KEY}:record:${ID}`]: record, [`${KEY}:index`]: index };
  // Any other address of the origin reaches the store without starting the application.
  await page.goto("/favicon.svg");
  await page.evaluate(`new Promise((resolve) => {
    const request = indexedDB.open("velmora");
    request.onupgradeneeded = () => {
      const store = request.result.createObjectStore("entries");
      for (const [key, value] of Object.entries(${JSON.stringify(entries)})) {
        store.put(JSON.stringify(value), key);
      }
    };
    request.onsuccess = () => resolve(request.result.close());
  })`);
  await page.goto("/");
  await page.getByTestId(`jor-document-${ID}`).click();
  await page.getByTestId("jor-map").waitFor();
}
