/*
 * Checks which title a library entry shows when its own title or its root topic is padded, absent
 * or a placeholder.
 */
import { expect, test } from "vitest";
import { resolveSheetEntryTitle } from "./titles";

test.each([
  [" 周报 ", "项目梳理", "周报"],
  ["未命名脑图", " 项目梳理 ", "项目梳理"],
  ["未命名脑图", "中心主题", "未命名脑图"],
  ["中心主题", "项目梳理", "中心主题"],
  ["", "未命名脑图", "未命名文档"],
  ["", undefined, "未命名文档"],
])("title %j with root %j is shown as %s", (title, rootTitle, shown) => {
  expect(resolveSheetEntryTitle({ title, rootTitle })).toBe(shown);
});
