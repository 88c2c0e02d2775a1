/*
 * Compares the cost of keepDocumentIdentity on two versions of a large document with that of
 * parsing one of them. The versions differ in a single title, as after one edit.
 */
import type { EngineDocument } from "@velmora/format";
import { keepDocumentIdentity } from "@velmora/model";
import { type BenchRow, medianMs, ratioRow } from "./measure";

/**
 * Six children to a parent: topics 1 to 6 go under topic 0 with orders 0 to 5, and topic 7 starts
 * again at 0 under topic 1.
 */
function replyText(editedTitle: string): string {
  const nodes = Array.from({ length: 10_000 }, (_, i) => ({
    id: `topic-${i}`,
    parentId: i > 0 ? `topic-${Math.floor((i - 1) / 6)}` : undefined,
    childOrder: (i + 5) % 6,
    title: i === 5000 ? editedTitle : `主题 ${i}`,
  }));
  return JSON.stringify({ id: "doc", nodes, sheets: [], assets: [] });
}

export async function run(): Promise<BenchRow[]> {
  const text = replyText("改过的主题");
  // Both versions are parsed from text of their own, so they share no objects at the start.
  const shown: EngineDocument = JSON.parse(replyText("原来的主题"));
  const next: EngineDocument = JSON.parse(text);
  const parsing = await medianMs(() => JSON.parse(text));
  const keeping = await medianMs(() => keepDocumentIdentity(shown, next));
  return [
    ratioRow("Keeping the identity of 10,000 topics, against parsing them", keeping, parsing, 2),
  ];
}
