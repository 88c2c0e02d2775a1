/*
 * Checks how long topic notes become cards on stage: whole, cut at a sensible point, or left to
 * the speaker notes. Each test builds a talk from a small map with one note on the budget topic,
 * then reads the body cards back. Later tests change the note or the draft to see which cards
 * follow the map and which keep the author's wording.
 */
import { expect, test } from "vitest";
import { EngineClient, engineWith } from "@/tests/support/engineClient";
import { type StageClient, stageOf } from "@/tests/support/stageClient";
import { digestOf } from "./blocks";
import type { Draft } from "./draft";

/**
 * 300 characters without a full stop, so it offers no sentence end to cut at.
 */
const REASONS = "理由很多，".repeat(60);
const rows = (count: number, row: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => row(index + 1)).join("\n");
/**
 * The count covers the data rows. The header and divider add two lines, so table(4) has six.
 */
const table = (count: number) =>
  `| 季度 | 收入（万元） | 成本（万元） | 利润（万元） |\n| --- | --- | --- | --- |\n${rows(count, (n) => `| 第 ${n} 季度 | 1200 | 800 | 400 |`)}`;
/**
 * Nine extra fractions make the source long, though it remains a single formula.
 */
const FORMULA = `$$\nx=\\frac{-b\\pm\\sqrt{b^2-4ac}}{2a}${"+\\frac{\\alpha}{\\beta}".repeat(9)}\n$$`;
const CODE = `\`\`\`js\n${rows(8, (n) => `step(${n}); // 一步。`)}\n\`\`\``;

const setNote = (engine: EngineClient, note: string) =>
  engine.run("setNote", { nodeId: engine.idOf("预算"), note, format: "markdown" });

/**
 * Passing undefined gives the three child topics, while an empty string leaves the budget topic
 * without children.
 */
async function talkWithNote(note: string, points = "\n  人力\n  设备\n  场地") {
  const engine = await engineWith("计划", `预算${points}`);
  // The note is set before the stage is opened, so the talk is built with it.
  await setNote(engine, note);
  return stageOf(engine);
}

/**
 * Collects the blocks bound to a topic's body, which leaves out titles and the points made from
 * child topics.
 */
const cardsOf = ({ stage }: StageClient) =>
  stage.scenes
    .flatMap(({ blocks }) => blocks)
    .filter(({ bindingField }) => bindingField === "body")
    .map(({ text }) => text);

// The third value is the expected cards: "whole" for the note unchanged, an empty list for no
// card, or the exact excerpts. The last case keeps 60 characters, counting the ellipsis.
test.each<[string, string, string[] | "whole"]>([
  ["a table", table(4), "whole"],
  ["a formula", FORMULA, "whole"],
  ["a list", `要点如下：\n${rows(7, (n) => `- 第 ${n} 点`)}`, "whole"],
  ["code", CODE, "whole"],
  [
    "a table before much text",
    `见下表：\n\n${table(4)}\n\n${REASONS}`,
    [`见下表：\n\n${table(4)}`],
  ],
  ["a huge table", table(40), []],
  ["a huge list that is announced", `# 清单\n要点如下。\n${rows(40, (n) => `- 第 ${n} 点`)}`, []],
  [
    "a sentence before a huge list",
    `全年盈利。明细：\n${rows(40, (n) => `- 第 ${n} 点`)}`,
    ["全年盈利。"],
  ],
  [
    "a sentence with a formula",
    `由 $n! \\ge 2^{n-1}$ 可知**收敛**。${REASONS}`,
    ["由 $n! \\ge 2^{n-1}$ 可知**收敛**。"],
  ],
  ["one long sentence", REASONS, [`${"理由很多，".repeat(11)}理由很多…`]],
])("%s leaves no stump", async (_, note, cards) => {
  // Notes expected whole or not at all are also tried without child topics, where the card has no
  // points beside it.
  for (const points of [undefined, ...(cards === "whole" || cards.length === 0 ? [""] : [])]) {
    const talk = await talkWithNote(note, points);
    expect(cardsOf(talk)).toEqual(cards === "whole" ? [note] : cards);
    expect(talk.stage.scenes.filter(({ layoutPlan }) => layoutPlan?.overflow)).toEqual([]);
    // Whatever the card leaves out must still be available to the speaker, so the full note is
    // looked for there.
    if (cards !== "whole") expect(talk.scene("预算").speakerNotes).toContain(note);
  }
});

// With no child topics the table is the one text in the scene, so splitting would have to cut it
// and condensing would have to shorten it. Both must be refused.
test("a table is neither split nor condensed into a fragment", async () => {
  const talk = await talkWithNote(table(4), "");
  for (const action of ["split", "condense"] as const) {
    await expect(
      talk.apply({ type: "scene.overflow", ...talk.at("预算"), action }),
    ).rejects.toThrow();
  }
});

test("what was shortened or moved into the notes follows the map, until the author rewrites it", async () => {
  const talk = await talkWithNote(`共 1200 万元。${REASONS}`);
  await talk.apply({ type: "scene.overflow", ...talk.at("预算"), action: "note" });
  await talk.engine.run("setTitle", { nodeId: talk.engine.idOf("场地"), title: "房租" });
  await setNote(talk.engine, `共 2100 万元。${REASONS}`);
  // The old figure and the old topic name must both be gone, which covers the shortened card as
  // well as the passages in the notes.
  expect(await talk.outgoing({ withNotes: true })).not.toMatch(/1200 万元|场地/);

  await talk.reopen();
  await talk.apply({
    type: "block.setText",
    ...talk.at("预算", "共 2100 万元。"),
    text: "两千多万",
  });
  // Once reworded, the card has to outlast both a changed note and a reopened talk.
  await setNote(talk.engine, `共 3000 万元。${REASONS}`);
  await talk.reopen();
  expect(cardsOf(talk)).toEqual(["两千多万"]);
});

// Each case gives the note, the text stored in the draft, the note after correction and the card
// expected. The gist moves on to the new figure, the stump becomes the full table, and the
// author's wording stays.
test.each([
  [
    "a gist",
    `共 1200 万元。${REASONS}`,
    "共 1200 万元。",
    `共 2100 万元。${REASONS}`,
    "共 2100 万元。",
  ],
  ["a stump", table(4), "季度", table(4), table(4)],
  [
    "the author's wording",
    `共 1200 万元。${REASONS}`,
    "一千多万",
    `共 2100 万元。${REASONS}`,
    "一千多万",
  ],
])("%s in an earlier draft", async (_, note, text, corrected, shown) => {
  const talk = await talkWithNote(note);
  // Dropping the flag makes the draft count as an earlier one, so opening it runs the update.
  const { gistsFollow: _flag, ...draft }: Draft = JSON.parse(talk.stage.serialized);
  for (const block of draft.scenes.flatMap(({ blocks }) => blocks)) {
    if (block.bindingField !== "body") continue;
    // Imitates how such drafts stored a shortened text: no line limit, and the digest of the note
    // as if the author had rewritten it.
    Object.assign(block, { text, maxLines: undefined, rewrittenFrom: digestOf(note) });
  }
  // The note changes after the draft was serialized, so the stored digest no longer matches the
  // map, and the passage quoted in the notes has to show that the text was a gist.
  await setNote(talk.engine, corrected);
  // A fresh engine pulls the map and reads the draft from its text, so nothing is carried over
  // from the first stage.
  const restarted = new EngineClient();
  await restarted.pullFrom(talk.engine);
  expect(cardsOf(await stageOf(restarted, JSON.stringify(draft)))).toEqual([shown]);
});
