import type { Page } from "@playwright/test";
import type { DocumentNode, DocumentRecord } from "@velmora/format";
import { newDocument, newSheet, type OutlineTopic } from "@/engine/documents/outline";
import { EngineClient } from "./engineClient";

const ID = "stored-map";
const KEY = "@velmora/document-records/v1";

/** The record of a map made of these titles. */
export async function recordOf(id: string, nodes: readonly DocumentNode[]) {
  const topics = new Map<string | undefined, OutlineTopic>();
  for (const { id, parentId, title } of nodes) {
    const topic = { id, title, children: [] };
    topics.get(parentId)?.children?.push(topic);
    topics.set(id, topic);
  }
  const [root = { title: "" }] = topics.values();
  const portable = newDocument(id, [newSheet(root)]);
  const { records } = await new EngineClient().run("importCloudDocument", { id, portable });
  const [record] = records;
  if (!record) throw new Error("The engine stored no record.");
  return record;
}

/** Fills the store of a browser in which the application has never run. */
export async function storeRecords(page: Page, records: readonly DocumentRecord[]): Promise<void> {
  const index = { version: 1, records: records.map(({ snapshot: _, ...entry }) => entry) };
  const entries = [
    ...records.map((record) => [`${KEY}:record:${record.id}`, JSON.stringify(record)]),
    [`${KEY}:index`, JSON.stringify(index)],
  ];
  // Any other address of the origin reaches the store without starting the application.
  await page.goto("/favicon.svg");
  await page.evaluate(`new Promise((resolve) => {
    const request = indexedDB.open("velmora");
    request.onupgradeneeded = () => {
      const store = request.result.createObjectStore("entries");
      for (const [key, value] of ${JSON.stringify(entries)}) store.put(value, key);
    };
    request.onsuccess = () => resolve(request.result.close());
  })`);
}

/** Starts the application with one map in its store, made of these titles, and opens that map. */
export async function openStoredMap(page: Page, nodes: readonly DocumentNode[]): Promise<void> {
  await storeRecords(page, [await recordOf(ID, nodes)]);
  await page.goto("/");
  await page.getByTestId(`jor-document-${ID}`).click();
  await page.getByTestId("jor-map").waitFor();
}
