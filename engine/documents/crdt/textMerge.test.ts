import { expect, test } from "vitest";
import { mergeTexts } from "./textMerge";

test.each([
  // In different places, both stay.
  ["王小明", "王小明（组长）", "王晓明", "王晓明（组长）"],
  ["周五发布", "周四发布", "周五下午上线", "周四下午上线"],
  ["周五14:00开会", "周四14:00开会", "周五15:00开会", "周四15:00开会"],
  ["苹果3斤", "苹果5斤", "苹果3个", "苹果5个"],
  ["待办：买菜", "已办：买菜", "待办：买水果", "已办：买水果"],
  ["采购", "采购清单", "下周采购", "下周采购清单"],
  ["牙膏 3", "牙膏 15，要好的", "牙膏 45", "牙膏 45，要好的"],
  ["牙膏 3", "牙膏，要好的 3", "牙膏 45", "牙膏，要好的 45"],
  ["Buy milk", "Buy oat milk", "Buy milk and eggs", "Buy oat milk and eggs"],
  ["Trip to Rome", "Flight to Rome", "Trip to Paris", "Flight to Paris"],
  // In one place, the later stands whole.
  ["王小明", "王晓明", "王小民", "王小民"],
  ["重要", "很重要", "不重要", "不重要"],
  ["买牛奶", "买酸奶", "买牛肉", "买牛肉"],
  ["负责人：小王", "负责人：小李", "负责人：老王", "负责人：老王"],
  ["the cat", "the bat", "the car", "the car"],
  ["lin@example.com", "lin@example.org", "wang@example.com", "wang@example.com"],
  // So does the larger change, and what was typed outlasts a deletion.
  ["待确认", "待付款", "已确认", "待付款"],
  ["旧标题", "采购清单", "新标题", "采购清单"],
  ["旧标题", "新标题", "", "新标题"],
  ["标题", "标题（二楼）", "", "标题（二楼）"],
  ["One. A sentense. Two.", "One. A sentence. Two.", "One. Two.", "One. A sentence. Two."],
  // What both wrote anew stands side by side.
  ["未命名", "旅行计划", "周末出游", "旅行计划，周末出游"],
  ["Untitled", "Budget", "Travel plan", "Budget, Travel plan"],
  ["", "3", "45", "3 45"],
  ["标题", "标题一", "标题二", "标题一 二"],
  // Paragraphs that both change stay as far apart as they were.
  [
    "四点在东门集合。\n\n小王做饭。\n\n五点回家。",
    "三点在东门集合。\n\n小李做饭。\n\n六点回家。",
    "四点在西门集合。\n\n小王做晚饭。\n\n五点前回家。\n\n带垃圾袋。",
    "三点在西门集合。\n\n小李做晚饭。\n\n六点前回家。\n\n带垃圾袋。",
  ],
  // A new line is not taken for the one that it looks like.
  [
    "- [ ] 饼干，要好的 40\n- [ ] 护照",
    "- [x] 饼干，要好的 40\n- [ ] 护照",
    "- [ ] 帐篷，要好的 900\n- [ ] （急）饼干，要好的 40\n- [ ] 护照",
    "- [ ] 帐篷，要好的 900\n- [x] （急）饼干，要好的 40\n- [ ] 护照",
  ],
])("of %s become %s and %s: %s", (base, earlier, later, merged) => {
  expect(mergeTexts(base, earlier, later)).toBe(merged);
});
