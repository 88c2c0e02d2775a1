/*
 * Checks the personal method list through its public calls and the single stored record behind
 * them. The cases cover simultaneous saves, trimming of stored data, merging a backup, and changes
 * tried while the store fails. The expected lists also fix the order, newest updatedAt first.
 */
import { beforeEach, expect, test } from "vitest";
import { keyValueStore as store } from "@/tests/support/platform/keyValueStore";
import {
  deletePersonalMethodAsync,
  loadPersonalMethodsAsync as load,
  mergePersonalMethodsAsync as merge,
  savePersonalMethodAsync as save,
} from "./personalMethodStore";

const KEY = "@velmora/personal-methods/v1";
const input = {
  title: "复盘",
  sourceDocumentTitle: "周会",
  rootTitle: "",
  branches: [{ title: "目标" }],
};
const method = (id: string, updatedAt = "2025") => ({ ...input, id, rootTitle: "根", updatedAt });
const nested = (levels: number): object[] => [
  levels > 1 ? { title: "层", children: nested(levels - 1) } : { title: "层" },
];

beforeEach(() => store.reset());

test("saves side by side are all kept, and read back as they were returned", async () => {
  // If both saves started from the same stored list, one would overwrite the other; the second
  // result must hold both.
  const [, saved] = await Promise.all([save(input), save({ ...input, title: " 计划 " })]);
  expect(saved).toMatchObject([
    { title: "计划", rootTitle: "计划", promise: "收自「周会」，保留 1 条主干分支结构" },
    { title: "复盘" },
  ]);
  expect(await load()).toEqual(saved);
  expect(await deletePersonalMethodAsync(saved[0]?.id ?? "")).toEqual(saved.slice(1));
});

test("stored methods are cut to the limits, and unusable ones dropped", async () => {
  // 79 characters plus an emoji make 81 UTF-16 units. The expected title has 79, so the emoji goes
  // whole and no half of its surrogate pair is left.
  const wide = [{ title: " " }, ...Array(29).fill({ title: `${"长".repeat(79)}😀`, role: " " })];
  const methods = [
    { ...method("wide", "1"), branches: wide },
    { ...method("deep", "2"), branches: nested(5) },
    { ...method("no root"), rootTitle: " " },
    { ...method("no branch"), branches: [{}] },
  ];
  store.entries.set(KEY, JSON.stringify(methods));
  const loaded = await load();
  expect(loaded.map(({ branches }) => branches)).toEqual([
    nested(4),
    Array(23).fill({ title: "长".repeat(79) }),
  ]);
  expect(loaded[0]?.promise).toBe("从「周会」收成");
});

test("a backup wins by id and fills the list to its limit, after which saving is refused", async () => {
  await merge([method("same", "9"), method("oldest", "0")]);
  const others = Array.from({ length: 47 }, (_, index) => method(`m${index}`, "5"));
  // Stored and incoming ids make 49, one over the limit, so "oldest" with "0" drops out. The
  // incoming "same" wins although its "1" is older than the stored "9", which puts it last.
  const merged = await merge([method("same", "1"), ...others]);
  expect(merged).toHaveLength(48);
  expect(merged.at(-1)).toMatchObject({ id: "same", updatedAt: "1" });

  await expect(save(input)).rejects.toThrow("最多保存 48 个");
  // The list is still full here, so the input must be checked before the limit.
  await expect(save({ ...input, title: " " })).rejects.toThrow("起个名字");
  await expect(save({ ...input, branches: [{ title: "" }] })).rejects.toThrow("至少一条");
});

test("nothing is written while the stored list cannot be read", async () => {
  const before = await save(input);
  store.failWhen = ({ kind }) => kind === "read";
  // Loading falls back to an empty list, but a change has to reject: building on that list would
  // overwrite the stored methods.
  expect(await load()).toEqual([]);
  for (const change of [() => save(input), () => deletePersonalMethodAsync("a"), () => merge([])]) {
    await expect(change()).rejects.toThrow("存储不可用");
  }
  store.failWhen = undefined;
  expect(await load()).toEqual(before);

  store.entries.set(KEY, "{");
  expect(await save(input)).toHaveLength(1);
});
