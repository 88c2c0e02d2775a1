import { expect, test } from "vitest";
import { createGate } from "@/tests/support/gate";
import { createFieldDrafts } from "./fieldDrafts";

function field() {
  const drafts = createFieldDrafts();
  const sent: string[] = [];
  const leave = (saved: boolean | Promise<boolean> = true) =>
    drafts.flush("topic", async (text) => {
      sent.push(text);
      return saved;
    });
  const type = (text: string) => drafts.type("topic", text);
  return { sent, leave, type, draft: () => drafts.texts.get().get("topic") };
}

test("only typed text is sent, and once", async () => {
  const { sent, leave, type, draft } = field();
  await leave();
  type("讲稿");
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
  const saving = leave(gate.opened.then(() => true));
  type("先后");
  gate.open();
  await saving;
  expect(draft()).toBe("先后");
  await leave();
  expect(sent).toEqual(["先", "先后"]);
});
