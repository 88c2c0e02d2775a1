import { expect, test } from "@playwright/test";
import { openEnginePage } from "../support/enginePage";

test("the engine page announces itself, answers each request once and loads nothing", async ({
  page,
}) => {
  const engine = await openEnginePage(page);

  const refusals = await Promise.all([
    engine.requestUnchecked("noSuchAction", {}),
    engine.requestUnchecked("constructor", {}),
    engine.requestUnchecked("setTitle", null),
    engine.requestUnchecked(7, "</script>"),
  ]);
  for (const refusal of refusals) {
    expect(refusal).toMatchObject({ ok: false, message: expect.stringMatching(/\p{sc=Han}/u) });
  }
  await engine.requestUnchecked("noSuchAction", {});

  const [announcement, ...replies] = engine.messages;
  expect(announcement).toEqual({ event: "ready", version: 1 });
  expect(replies.map(({ id }) => id).sort()).toEqual(["0:1", "0:2", "0:3", "0:4", "0:5"]);
  expect(engine.disturbances).toEqual([]);
});
