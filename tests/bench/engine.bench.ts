/*
 * Times a title edit through the engine's message handler and sets it against the least such an
 * edit could cost. The same edit is timed again after 20 other maps have been imported, so work
 * that grows with the number of stored maps would show in the second row.
 */
import { base64ToBytes, bytesToBase64, ENGINE_PROTOCOL_VERSION } from "@velmora/format";
import { LoroDoc } from "loro-crdt";
import { newDocument, newSheet, type OutlineTopic } from "@/engine/documents/outline";
import { createEngine, type Engine } from "@/engine/engine";
import { type BenchRow, medianMs, ratioRow } from "./measure";

const RUNS = 21;

function send(engine: Engine, action: string, payload: object): Promise<string> {
  return engine.handle({ version: ENGINE_PROTOCOL_VERSION, id: "0:1", action, payload });
}

async function addMap(engine: Engine, id: string, topicCount: number): Promise<void> {
  const root: OutlineTopic = { id: "root", title: "中心主题", children: [] };
  const topics = [root];
  // Eight children to a parent: topics 1 to 8 go under the root, and topic 9 under topic 1. A
  // parent always stands in the list before its children.
  for (let i = 1; i < topicCount; i++) {
    const topic = { title: `第 ${i} 个主题`, children: [] };
    topics[Math.floor((i - 1) / 8)]?.children?.push(topic);
    topics.push(topic);
  }
  await send(engine, "importCloudDocument", { id, portable: newDocument(id, [newSheet(root)]) });
}

/** What no edit can do without: Loro's snapshot after a change, its base64, and the reply's JSON. */
function floorMs(replyText: string): Promise<number> {
  // The floor starts from a real reply, so its snapshot and JSON have the size of the edit that it
  // is compared with.
  const reply = JSON.parse(replyText);
  const doc = LoroDoc.fromSnapshot(base64ToBytes(reply.records[0].snapshot));
  const title = doc.getText("bench");
  return medianMs((run) => {
    // The title differs in each run, so every snapshot follows a real change.
    title.update(`标题 ${run}`);
    reply.records[0].snapshot = bytesToBase64(doc.export({ mode: "snapshot" }));
    JSON.stringify(reply);
  }, RUNS);
}

async function setTitleRow(work: string, engine: Engine): Promise<BenchRow> {
  const edit = (run: number) => send(engine, "setTitle", { nodeId: "root", title: `标题 ${run}` });
  const ms = await medianMs(edit, RUNS);
  // The timed runs number 0 to 22 with the warm-up, so -1 gives a title that none of them has set.
  return ratioRow(work, ms, await floorMs(await edit(-1)), 3);
}

export async function run(): Promise<BenchRow[]> {
  const engine = createEngine();
  await addMap(engine, "large", 10_000);
  // setTitle names a topic but no map, so the large map has to be open before the edits.
  await send(engine, "open", { id: "large" });
  const alone = await setTitleRow("setTitle on 10,000 topics", engine);
  for (let i = 0; i < 20; i++) await addMap(engine, `other-${i}`, 1000);
  return [alone, await setTitleRow("The same beside 20 maps of 1,000 topics", engine)];
}
