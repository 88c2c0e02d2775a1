// Says in the user's words what is wrong with a document from outside, and where.
import { clip, isRecord, PortableDocumentSchema } from "@velmora/format";
import * as v from "valibot";
import { refuse } from "./refuse";

const MOST_NAMED = 3;
const MAX_NAME_CHARS = 16;
/** A fault takes half a kilobyte, and a broken file can have one in each of its parts. */
const MOST_PARTS = 300_000;

const ITEMS: Record<string, string> = {
  sheets: "图页",
  nodes: "主题",
  relations: "关系线",
  assets: "图片",
};

const FIELDS: Record<string, string> = {
  ...ITEMS,
  id: "编号",
  documentId: "编号",
  title: "标题",
  rootId: "中心主题",
  children: "子主题",
  note: "备注",
  links: "链接",
  href: "链接地址",
  assetIds: "图片",
  style: "样式",
  color: "文字颜色",
  backgroundColor: "背景颜色",
  fontWeight: "字重",
  shape: "形状",
  from: "起点",
  to: "终点",
  mimeType: "类型",
  theme: "主题外观",
  extensions: "扩展数据",
};

export const quoted = (name: string) =>
  `「${clip(name.trim().replace(/\s+/g, " "), MAX_NAME_CHARS)}」`;

/** An item by its title, else by its id, and by its place in the list when it has neither. */
export function nameItem(kind: string, item: unknown, index = 0): string {
  const names = isRecord(item) ? [item.title, item.id] : [];
  const name = names.find((text) => typeof text === "string" && text.trim() !== "");
  return typeof name === "string" ? kind + quoted(name) : `第 ${index + 1} 个${kind}`;
}

/** What goes before the name of something on a sheet. Nobody has to be told of an only sheet. */
export function onSheet(sheets: unknown, name: string): string {
  return Array.isArray(sheets) && sheets.length > 1 ? `${name}中` : "";
}

function describe({ path: steps, type, expected }: v.BaseIssue<unknown>): string {
  const path = steps ?? [];
  let [place, field] = ["", ""];
  path.forEach(({ key, value }, at) => {
    const item = ITEMS[String(path[at - 1]?.key)];
    if (typeof key === "number" && item) {
      place = (place && onSheet(path[0]?.value, place)) + nameItem(item, value, key);
      field = "";
    } else if (typeof key === "string") {
      field = FIELDS[key] ?? (field || quoted(key));
    }
  });
  const last = path.at(-1);
  if (last?.origin === "key") {
    return expected === "never"
      ? `${place}含有不支持的${quoted(String(last.key))}`
      : `${place}缺少${field}`;
  }
  const fault = { min_length: "为空", check: "有重复" }[type] ?? "无效";
  return `${place}${place && field && "的"}${field}${fault}`;
}

function hasFewParts(value: unknown): boolean {
  const open = [value];
  let count = 0;
  for (let part = open.pop(); part !== undefined && count <= MOST_PARTS; part = open.pop()) {
    count += 1;
    if (typeof part !== "object" || part === null) continue;
    for (const inner of Object.values(part)) open.push(inner);
  }
  return count <= MOST_PARTS;
}

/** Every rule of the schema that the document breaks; of a huge one only the first. */
export function schemaFaults(value: unknown): string[] {
  const { issues = [] } = v.safeParse(PortableDocumentSchema, value, {
    abortEarly: !hasFewParts(value),
  });
  return issues.map(describe);
}

export function refuseFaulty(faults: string[]): never {
  const named = faults.slice(0, MOST_NAMED).join("；");
  const more = faults.length > MOST_NAMED ? `等 ${faults.length} 处` : "";
  return refuse("FORMAT_INVALID", `脑图数据有误，无法读取：${named}${more}。`);
}
