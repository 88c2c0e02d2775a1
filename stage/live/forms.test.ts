/*
 * Checks the pure functions behind the forms: reading a vote, sharing out its counts and reading a
 * pasted link or id. They return a refusal as an object with an error instead of throwing, so good
 * and bad input share one table.
 */
import { expect, test } from "vitest";
import { readVoteForm, tallyOf } from "./interaction";
import { readJoinText } from "./join/joinText";

const refused = (start: string) => ({ error: expect.stringContaining(start) });

test.each([
  ["题", "甲，乙, 丙\r\n丁", { prompt: "题", options: ["甲", "乙", "丙", "丁"] }],
  [" ", "甲\n乙", refused("请填写")],
  ["题", "甲\n\n  ", refused("2 到 6")],
  ["题", "1,2,3,4,5,6,7", refused("2 到 6")],
])("the vote form reads %j with %j", (prompt, options, expected) => {
  expect(readVoteForm(prompt, options)).toEqual(expected);
});

test("a vote's shares are rounded, and a missing count is none", () => {
  const shares = (counts: number[]) =>
    tallyOf({ id: "", prompt: "", closed: false, options: ["甲", "乙", "丙"], counts }).map(
      ({ percent }) => percent,
    );
  // Counts 1 and 2 of 3 give 33 and 67, and the third option has no count, hence 0. Without any
  // votes the shares are 0, not a division by zero.
  expect([shares([1, 2]), shares([])]).toEqual([
    [33, 67, 0],
    [0, 0, 0],
  ]);
});

test.each([
  [" abcd ", { kind: "stage-audience", publicationId: "abcd", apiBase: "https://own.example/api" }],
  ["https://a.example/?stage=audience&publication=abcd", { apiBase: "https://a.example/api" }],
  [
    "正在演说：请打开链接同步观看\nhttps://a.example/?stage=audience&publication=abcd，快来",
    { publicationId: "abcd", apiBase: "https://a.example/api" },
  ],
  [
    "遥控（https://a.example/?stage=remote&publication=abcd&api=https%3A%2F%2Fb.example%2Fapi#token=t-1）。",
    { kind: "stage-remote", remoteToken: "t-1", apiBase: "https://b.example/api" },
  ],
  ["https://a.example/?stage=remote&publication=abcd", refused("未能识别")],
  ["abc", refused("未能识别")],
  [" ", refused("请粘贴")],
])("the join sheet reads %j", (text, expected) => {
  // Compares only the fields that a row names. The rows show that full-width punctuation ends a
  // link and that its api parameter beats its own host.
  expect(readJoinText(text, "https://own.example/api")).toMatchObject(expected);
});
