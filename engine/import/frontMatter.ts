import type { SourceTopic } from "./source";
import type { Warnings } from "./warnings";

/**
 * The fields between two "---" at the beginning of a Markdown file. Only simple ones are read. Between
 * the rules of a text there are sentences too.
 */
const FRONT_MATTER =
  /^---[ \t]*\n(?=[^\s:#\]}-][^:\n]{0,30}:[ \t\n])((?:(?:[^\s:#\]}-][^:\n]*:(?:[ \t].*)?|[ \t#\]}-].*|)\n)+?)(?:---|\.{3})[ \t]*(?:\n|$)/;
/** Some programs write it between two "+++", as "name = value". */
const TOML = /^\+{3}[ \t]*\n(?=[\w-]+[ \t]*=|\[)((?:.*\n)+?)\+{3}[ \t]*(?:\n|$)/;
const FIELD = /^([^\s:#\]}-][^:]*):(?:[ \t]+(.*))?$/;
const PROSE = /^(?:description|summary|abstract|excerpt|subtitle)$/i;
const LABELS = /^(?:tags?|topics|keywords|categor(?:y|ies))$/i;
/** What only a program needs has a name such as "layout" or "date". */
const TECHNICAL =
  /^(?!(?:authors?|source|url|link)$)[a-z][\w-]*(?: (?:created|modified|updated))?$/;

type Fields = ReadonlyMap<string, string[]>;

const unquoted = (text: string) => text.trim().replace(/^(["'])(.*)\1$/s, "$2");

function valuesOf(written: string): string[] {
  const list = /^\[(.*)\]$/.exec(written)?.[1];
  return (list?.split(",") ?? [written])
    .map(unquoted)
    .filter((value) => value && !/^[|>][-+]?$/.test(value));
}

const fromToml = (written: string) =>
  written
    .replace(/=[ \t]*\[[^\]]*\]/g, (list) => list.replaceAll("\n", " "))
    .replace(/^\[+([^[\]\n]+)\]+[ \t]*$/gm, "$1:")
    .replace(/^[ \t]*([^\s=:]+)[ \t]*=/gm, "$1:");

/** Fields alone, the first of which is no sentence and one of which has a value on its line. */
const ONLY_FIELDS =
  /^(?!.*[。！？；]\n)(?=(?:.*\n)*?\S.*:[ \t]+\S)(?:[^\s#\]}-].*\n|[ \t]+\S.*\n)+$/;

/** Between two rules "张三: 明天去吗" may as well be text, unlike "date: 2026". */
function areFields(written: string, text: string): boolean {
  if (/^[\w-]+:|\n["']?title["']?:/i.test(written)) return true;
  const names = written.match(/^\S[^:\n]*:/gm) ?? [];
  // Where another rule leads to the same name, the text is a list of cards.
  const isCard = text.lastIndexOf(`---\n${names[0]}`) > 0;
  return ONLY_FIELDS.test(written) && !isCard && new Set(names).size === names.length;
}

function findYaml(text: string): string[] {
  const found = FRONT_MATTER.exec(text) ?? [];
  return areFields(found[1] ?? "", text) ? found : [];
}

export function splitFrontMatter(text: string): { fields: Fields; body: string } {
  const [toml, inToml = ""] = TOML.exec(text) ?? [];
  const [whole = "", written = ""] = toml ? [toml, fromToml(inToml)] : findYaml(text);
  const fields = new Map<string, string[]>();
  let values: string[] = [];
  for (const line of written.split("\n")) {
    const [field, written = "", value = ""] = FIELD.exec(line) ?? [];
    if (field) {
      const name = unquoted(written);
      const key = /^title$/i.test(name) ? "title" : name;
      values = fields.get(key) ?? [];
      fields.set(key, values);
    }
    values.push(...valuesOf(field ? value : line.replace(/^[ \t]*(?:-[ \t]+)?/, "")));
  }
  return { fields, body: text.slice(whole.length) };
}

/** Keeps what a reader of the text would miss, and tells of the rest. */
export function addFrontMatter(root: SourceTopic, fields: Fields, warnings: Warnings): void {
  const notes: string[] = [];
  for (const [name, values] of fields) {
    if (values.length === 0) continue;
    if (name === "title") notes.push(...values.filter((value) => value !== root.title));
    else if (PROSE.test(name)) notes.push(values.join("\n"));
    else if (LABELS.test(name)) notes.push(`标签：${values.join("、")}`);
    else if (TECHNICAL.test(name)) warnings.add("frontMatter");
    else notes.push(`${name}：${values.join("、")}`);
  }
  root.note.unshift(...notes);
}
