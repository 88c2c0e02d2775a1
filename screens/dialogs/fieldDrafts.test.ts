/*
 * Checks when a typed draft is sent, kept or dropped as its field is left. The helper gives each
 * test a new store and drafts; its leave flushes through a save that records the text and gives
 * the answer the test chose.
 */
import { getOrCreateFieldsCell } from "@velmora/storage";
import { expect, test } from "vitest";
import { createGate } from "@/tests/support/gate";
import { MemoryStore } from "@/tests/support/memoryStore";
import { attachKeyValueStore } from "@/tests/support/platform/keyValueStore";
import { createFieldDrafts } from "./fieldDrafts";

const TARGET = { kind: "speakerNote", id: "topic" } as const;

function field() {
  attachKeyValueStore(new MemoryStore());
  const drafts = createFieldDrafts(getOrCreateFieldsCell(crypto.randomUUID()), () => false);
  const sent: string[] = [];
  const leave = (saved: boolean | Promise<boolean> = true) =>
    drafts.flush({
      ...TARGET,
      async save(text) {
        // Recorded before the answer is known, so refused texts are listed as well.
        sent.push(text);
        return saved;
      },
    });
  const type = (text: string) => drafts.type(TARGET, text);
  return { sent, leave, type, draft: () => drafts.textOf(TARGET) };
}

test("only typed text is sent, and once", async () => {
  const { sent, leave, type, draft } = field();
  await leave();
  type("讲稿");
  // Two flushes at the same time must lead to one save, and the later one must find nothing to
  // send.
  await Promise.all([leave(), leave()]);
  await leave();
  expect(sent).toEqual(["讲稿"]);
  expect(draft()).toBeUndefined();
});

test("a text that was refused stays, and is sent again", async () => {
  const { sent, leave, type, draft } = field();
  type("讲稿");
  await leave(false);
  expect(draft()).toBe("讲稿");
  await leave();
  expect(sent).toEqual(["讲稿", "讲稿"]);
});

test("what is typed during a save outlasts it", async () => {
  const { sent, leave, type, draft } = field();
  const gate = createGate();
  type("先");
  // The answer waits for the gate, so the next text is typed while the save of 先 is still open.
  const saving = leave(gate.opened.then(() => true));
  type("先后");
  gate.open();
  await saving;
  // A finished save may drop only the text it sent, not a newer one.
  expect(draft()).toBe("先后");
  await leave();
  expect(sent).toEqual(["先", "先后"]);
});
