// Imported markers are stored under the names that other programs give them, such as "task-3quar" or
// "emoji-26D4", and shown in words.
import { cleanText } from "../files/text";

const COLORS = new Map([
  ["red", "红"],
  ["orange", "橙"],
  ["yellow", "黄"],
  ["green", "绿"],
  ["blue", "蓝"],
  ["dark-blue", "深蓝"],
  ["light-blue", "浅蓝"],
  ["purple", "紫"],
  ["pink", "粉"],
  ["gray", "灰"],
  ["dark-gray", "深灰"],
  ["black", "黑"],
]);

const COLORED = new Map([
  ["flag", "旗"],
  ["star", "星"],
  ["half-star", "半星"],
  ["people", "人物"],
  ["tag", "标签"],
]);

const XMIND = {
  "task-start": "未开始",
  "task-oct": "完成 1/8",
  "task-quarter": "完成 1/4",
  "task-3oct": "完成 3/8",
  "task-half": "完成 1/2",
  "task-5oct": "完成 5/8",
  "task-3quar": "完成 3/4",
  "task-7oct": "完成 7/8",
  "task-done": "已完成",
  "task-pause": "已暂停",
  "smiley-smile": "微笑",
  "smiley-laugh": "大笑",
  "smiley-angry": "生气",
  "smiley-cry": "难过",
  "smiley-surprise": "惊讶",
  "smiley-boring": "无聊",
  "arrow-up": "↑",
  "arrow-up-right": "↗",
  "arrow-right": "→",
  "arrow-down-right": "↘",
  "arrow-down": "↓",
  "arrow-down-left": "↙",
  "arrow-left": "←",
  "arrow-up-left": "↖",
  "symbol-plus": "加号",
  "symbol-minus": "减号",
  "symbol-question": "疑问",
  "symbol-attention": "注意",
  "symbol-info": "信息",
  "symbol-right": "正确",
  "symbol-wrong": "错误",
  "symbol-like": "赞",
};

const FREEMIND = {
  help: "疑问",
  yes: "重要",
  messagebox_warning: "警告",
  idea: "想法",
  info: "信息",
  button_ok: "正确",
  button_cancel: "错误",
  checked: "已完成",
  unchecked: "未完成",
  stop: "红灯",
  prepare: "黄灯",
  go: "绿灯",
  back: "←",
  forward: "→",
  up: "↑",
  down: "↓",
  attach: "附件",
  ksmiletris: "微笑",
  smily_bad: "难过",
  clanbomber: "炸弹",
  gohome: "主页",
  folder: "文件夹",
  Mail: "邮件",
  list: "列表",
  edit: "编辑",
  pencil: "铅笔",
  kaddressbook: "电话",
  password: "钥匙",
  xmag: "放大镜",
  bell: "铃铛",
  bookmark: "书签",
  penguin: "企鹅",
  flag: "旗",
  calendar: "日历",
  clock: "时钟",
  hourglass: "沙漏",
};

/**
 * A Map made from the entries finds nothing for ids such as "constructor", which a lookup on a
 * plain object would. If both lists had a key, the later one would win.
 */
const NAMES = new Map(Object.entries({ ...XMIND, ...FREEMIND }));

/** What a marker says to the reader. One that is not known here keeps its name. */
export function markerName(id: string): string {
  // Takes a single digit: "priority-3" becomes 优先级 3, while "priority-10" falls through to the
  // other rules.
  const [, priority] = /^(?:priority|full)-(\d)$/.exec(id) ?? [];
  if (priority) return `优先级 ${priority}`;
  const [, codes] = /^emoji-([\dA-F]{2,5}(?:-[\dA-F]{2,5})*)$/.exec(id) ?? [];
  // Five hex digits reach FFFFF at most, which is below the limit where fromCodePoint throws. If
  // cleaning leaves nothing, the id is shown.
  if (codes) {
    const points = codes.split("-").map((code) => parseInt(code, 16));
    return cleanText(String.fromCodePoint(...points)) || id;
  }

  // The kind ends at the first hyphen, apart from a leading "half-": "flag-dark-blue" splits into
  // flag and dark-blue and reads 深蓝色旗, "half-star-red" reads 红色半星.
  const [, kind = "", shade = ""] = /^((?:half-)?[a-z]+)-(.+)$/.exec(id) ?? [];
  const [thing, color] = [COLORED.get(kind), COLORS.get(shade)];
  // Both halves must be known, so "arrow-up" or "task-done" goes on to the list of names.
  if (thing && color) return `${color}色${thing}`;
  // Brings spellings such as "c_simbol-plus" and "c_symbol_plus" to the one key "symbol-plus".
  return NAMES.get(id.replace(/^(?:c_)?s[iy]mbol[-_]/, "symbol-")) ?? id;
}
