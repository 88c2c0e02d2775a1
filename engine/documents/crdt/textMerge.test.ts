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
  ["", "周五前交", "预算5000", "周五前交，预算5000"],
  ["", "好。", "行。", "好。行。"],
  ["", "3", "45", "3, 45"],
  ["谁去接？", "谁去接？我去", "谁去接？爸爸", "谁去接？我去，爸爸"],
  ["标题", "标题一", "标题二", "标题一 二"],
  // Paragraphs that both change stay as far apart as they were.
  [
    "四点在东门集合。\n\n小王做饭。\n\n五点回家。",
    "三点在东门集合。\n\n小李做饭。\n\n六点回家。",
    "四点在西门集合。\n\n小王做晚饭。\n\n五点前回家。\n\n带垃圾袋。",
    "三点在西门集合。\n\n小李做晚饭。\n\n六点前回家。\n\n带垃圾袋。",
  ],
  ["甲。\n\n乙。\n\n丙。", "甲。\n\n丙。", "甲。\n\n乙改。\n\n丙。", "甲。\n\n乙改。\n\n丙。"],
  // What both add in one place stands side by side, and each thing stays with what it belongs to.
  ["负责人：", "负责人：小王", "负责人：小李", "负责人：小王、小李"],
  [
    "订酒店（两晚，含早）",
    "订酒店（两晚，含早，近地铁）",
    "订酒店（三晚）",
    "订酒店（三晚，近地铁）",
  ],
  [
    "周一：\n周二：",
    "周一：写稿\n周二：开会",
    "周一：复盘\n周二：",
    "周一：写稿、复盘\n周二：开会",
  ],
  // A form's lines are alike, and known by their places.
  [
    "姓名：\n电话：\n\n姓名：\n电话：",
    "姓名：\n电话：\n\n姓名：\n电话：138",
    "姓名：\n电话：\n\n姓名：王小明\n电话：",
    "姓名：\n电话：\n\n姓名：王小明\n电话：138",
  ],
  [
    "姓名：\n电话：\n姓名：\n电话：",
    "姓名：张伟\n电话：\n姓名：\n电话：138\n姓名：李芳\n电话：139",
    "姓名：\n电话：137\n姓名：王小明\n电话：",
    "姓名：张伟\n电话：137\n姓名：王小明\n电话：138\n姓名：李芳\n电话：139",
  ],
  [
    "- [ ] \n- [ ] \n- [ ] ",
    "- [ ] \n- [ ] 伞\n- [ ] ",
    "- [ ] 药\n- [ ] \n- [ ] ",
    "- [ ] 药\n- [ ] 伞\n- [ ] ",
  ],
  ["牛奶\n牛奶", "牛奶 3\n牛奶", "梨 2\n牛奶\n牛奶 5", "梨 2\n牛奶 3\n牛奶 5"],
  // Two who began with the same entry meant one each.
  [
    "姓名：\n电话：\n姓名：\n电话：",
    "姓名：张伟\n电话：137\n姓名：\n电话：",
    "姓名：李芳\n电话：138\n姓名：\n电话：",
    "姓名：李芳\n电话：138\n姓名：张伟\n电话：137\n姓名：\n电话：",
  ],
  ["买菜", "急：买菜", "- [ ] 买菜", "- [ ] 急：买菜"],
  ["Buy milk", "Buy milk!", "Buy milk and eggs", "Buy milk and eggs!"],
  ["复习", "**复习**", "复习语文", "**复习语文**"],
  [
    "We go in May.",
    "We go in June.",
    "So we go in May. Bob stays.",
    "So we go in June. Bob stays.",
  ],
  ["It rains.", "It rains. I stay.", "It rains. You go.", "It rains. I stay. You go."],
  ["他说：“好。”她走了。", "他说：“好。”", "他说：“好。”她慢慢走了。", "他说：“好。”她慢慢走了。"],
  [
    "# 周一\n- 开会",
    "# 周一\n- 开会\n- 复盘",
    "# 周一\n- 开会\n# 周二\n- 休息\n- 复盘",
    "# 周一\n- 开会\n- 复盘\n# 周二\n- 休息",
  ],
  [
    "# 一\n甲\n# 二\n乙",
    "# 一\n甲\n丙\n# 二\n乙",
    "# 一\n甲\n# 二\n乙\n丙",
    "# 一\n甲\n丙\n# 二\n乙\n丙",
  ],
  ["纪要", "纪要\n周五\n上线", "纪要\n周五\n推迟", "纪要\n周五\n推迟\n上线"],
  [
    "早：粥\n午：面\n晚：饭",
    "早：面\n午：面\n晚：饭",
    "早：粥\n午：饭\n晚：饭",
    "早：面\n午：饭\n晚：饭",
  ],
  // A code block or a table stays whole.
  [
    "例\n完",
    "例\n```js\na\n```\n完",
    "例\n```js\nb\n```\n完",
    "例\n```js\nb\n```\n```js\na\n```\n完",
  ],
  ["例\n```\na\n```\n完", "例\n完", "例\n```js\na\n```\n完", "例\n```js\na\n```\n完"],
  [
    "| 名 | 价 |\n| - | - |\n| 梨 | 6 |\n| 桃 | 7 |\n完",
    "完",
    "| 名 | 价 |\n| - | - |\n| 梨 | 8 |\n| 桃 | 7 |\n完",
    "| 名 | 价 |\n| - | - |\n| 梨 | 8 |\n| 桃 | 7 |\n完",
  ],
  ["| 梨 | 6 |\n| 桃 | 7 |", "| 桃 | 7 |", "| 梨 | 6 |\n| 桃 | 8 |", "| 桃 | 8 |"],
  // A row is known by its first cell or by its place at the top, and its cells merge one by one.
  [
    "| 项 | 元 |\n| - | - |",
    "| 项目 | 元 |\n| - | - |",
    "| 项 | 金额 |\n| - | - |",
    "| 项目 | 金额 |\n| - | - |",
  ],
  [
    "| 周一 | 语文 | 数学 |\n| 周二 | 语文 | 体育 |",
    "| 周一 | 语文 | 音乐 |\n| 周二 | 语文 | 体育 |",
    "| 周一 | 美术 | 数学 |\n| 周二 | 英语 | 科学 |",
    "| 周一 | 美术 | 音乐 |\n| 周二 | 英语 | 科学 |",
  ],
  [
    "| 周一 | 餐饮 | 50 |\n| 周二 | 交通 | 20 |",
    "| 周一 | 门票 | 120 |\n| 周二 | 交通 | 20 |",
    "| 周一 | 餐饮 | 55 |\n| 周二 | 交通 | 20 |",
    "| 周一 | 餐饮 | 55 |\n| 周一 | 门票 | 120 |\n| 周二 | 交通 | 20 |",
  ],
  [
    "周一 语文 数学 英语\n周二 数学 体育 语文\n周三 英语 美术 数学",
    "周一 语文 数学 英语\n周二 数学 音乐 语文\n周三 英语 美术 数学",
    "周一 语文 数学 科学\n周二 数学 体育 英语\n周三 英语 美术 数学",
    "周一 语文 数学 科学\n周二 数学 音乐 英语\n周三 英语 美术 数学",
  ],
  // Lines that were only broken anew are no new text.
  [
    "甲讲了开始。乙讲了改变。丙讲了结束。",
    "甲讲了开始。\n乙讲了改变。\n丙讲了结束。",
    "甲讲了开端。乙讲了改变。丙讲了结尾。",
    "甲讲了开端。\n乙讲了改变。\n丙讲了结尾。",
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
