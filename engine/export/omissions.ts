/*
 * Counts what an export loses and phrases each loss as one sentence for the user. Each kind pairs
 * a counter for a single sheet with a sentence that takes the total over all sheets. Whatever is
 * passed in gets counted, so the document must be narrowed to the export's scope beforehand.
 */
import {
  CANVAS_EXTENSION,
  type FormatNode,
  GROUPS_EXTENSION,
  isRecord,
  MARKERS_EXTENSION,
  type PortableDocument,
  type PortableSheet,
  readGroups,
  STAGE_EXTENSION,
} from "@velmora/format";
import { typesetFormula } from "../drawing/formula";
import { titleText } from "../drawing/richText";

type Count = (sheet: PortableSheet) => number;

/**
 * Counts topics, not what they hold: a topic with three links counts once.
 */
const topicsWith =
  (has: (node: FormatNode) => unknown): Count =>
  ({ nodes }) =>
    nodes.filter(has).length;

/**
 * Counts uses, not files: an image shown by two topics counts twice.
 */
const countImages: Count = ({ nodes }) => nodes.flatMap(({ assetIds }) => assetIds ?? []).length;

function countGroups({ extensions }: PortableSheet): number {
  const { boundaries, summaries } = readGroups(extensions?.[GROUPS_EXTENSION]);
  return boundaries.length + summaries.length;
}

function hasPrivateNote({ extensions }: FormatNode): boolean {
  const stage = extensions?.[STAGE_EXTENSION];
  // The extension's shape is not known here, so it is checked before a field is read.
  return isRecord(stage) && Boolean(stage.privateNote);
}

const hasBrokenFormula = ({ title }: FormatNode) =>
  titleText(title).some((segment) => segment.kind === "math" && !typesetFormula(segment.tex));

/**
 * A note of nothing but white space trims to an empty string and does not count.
 */
const hasNote = topicsWith(({ note }) => note?.text.trim());

/**
 * Here satisfies checks the entries yet keeps their exact keys, from which Omission is derived; a
 * Record annotation would widen them to string.
 */
const OMISSIONS = {
  images: [countImages, (n) => `${n} 张主题图片不会导出；如需保留，请使用 .tessun 无损包。`],
  imageFiles: [countImages, (n) => `${n} 张图片只保留引用；如需图片本身，请使用 .tessun 无损包。`],
  notes: [hasNote, (n) => `${n} 条备注不会导出。`],
  fullNotes: [hasNote, (n) => `${n} 条备注只显示开头的一行。`],
  links: [
    topicsWith(({ links }) => links?.length),
    (n) => `${n} 个主题的链接只显示名称，不能点击。`,
  ],
  linkLabels: [
    topicsWith(({ links }) => links?.some(({ label }) => label)),
    (n) => `${n} 个主题的链接只保留地址，不保留名称。`,
  ],
  relations: [({ relations }) => relations.length, (n) => `${n} 条关系线不会导出。`],
  groups: [countGroups, (n) => `${n} 个外框或概要不会导出。`],
  styles: [
    topicsWith(({ style, extensions }) => style ?? extensions?.[CANVAS_EXTENSION]),
    (n) => `${n} 个主题的样式或自由位置不会导出。`,
  ],
  markers: [
    topicsWith(({ extensions }) => extensions?.[MARKERS_EXTENSION]),
    (n) => `${n} 个主题的导入标记不会导出。`,
  ],
  brokenFormulas: [
    topicsWith(hasBrokenFormula),
    (n) => `${n} 个主题中的公式无法排版，以 LaTeX 源码显示。`,
  ],
  privateNotes: [topicsWith(hasPrivateNote), (n) => `${n} 条演讲者私密备注不会导出。`],
} satisfies Record<string, [Count, (count: number) => string]>;

export type Omission = keyof typeof OMISSIONS;

/** One sentence for each of the given kinds that the document really holds. */
export function describeOmissions({ sheets }: PortableDocument, kinds: Omission[]): string[] {
  return kinds.flatMap((kind) => {
    const [countIn, describe] = OMISSIONS[kind];
    const count = sheets.reduce((sum, sheet) => sum + countIn(sheet), 0);
    // flatMap drops the empty array, so a kind with nothing to report leaves no gap.
    return count > 0 ? describe(count) : [];
  });
}
