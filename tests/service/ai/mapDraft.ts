/*
 * Drafts a mind map as a flat list of nodes linked by parent ids. Without source blocks the
 * branches come from a fixed outline for the request's purpose, otherwise from the text or the
 * pictures. Each route yields nested branches, and draftMap adds the clauses of the instruction as
 * one more before it flattens the tree.
 */
import type { AiMapNode } from "@velmora/format";
import type { Block, QuoteRequest } from "./state";
import { breadthOf, clausesOf, shortened, withoutMark } from "./wording";

interface Branch {
  title: string;
  note?: string;
  evidence?: AiMapNode["evidence"];
  children?: Branch[];
}

const OUTLINES: Record<QuoteRequest["parameters"]["purpose"], Record<string, string[]>> = {
  understand: {
    背景与由来: ["要解决的问题", "发展的过程", "当前的状况", "相关的人与事"],
    核心概念: ["基本定义", "组成部分", "彼此的关系", "适用的边界"],
    典型应用: ["常见场景", "代表案例", "带来的价值", "使用的条件"],
    常见误区: ["容易混淆之处", "被忽略的前提", "尚有争议的观点", "辨别的方法"],
    延伸思考: ["尚未解决的问题", "未来的趋势", "相邻的领域", "进一步的资料"],
  },
  plan: {
    目标与范围: ["期望的结果", "衡量的标准", "不做的事", "截止的时间"],
    关键步骤: ["前期准备", "推进执行", "检查验收", "收尾交接"],
    资源与分工: ["负责人", "时间与预算", "工具与材料", "外部支持"],
    风险与对策: ["主要风险", "预警信号", "备选方案", "止损条件"],
    复盘与改进: ["回顾节点", "收集反馈", "沉淀经验", "下一轮计划"],
  },
  explain: {
    一句话结论: ["它是什么", "为什么重要", "与听众的关系", "一个直观的比喻"],
    基本原理: ["出发点", "推理过程", "关键条件", "得到的结果"],
    举例说明: ["简单的例子", "真实的案例", "一个反例", "动手试一试"],
    常见疑问: ["最常被问到的", "最容易误解的", "与相近概念的区别", "例外情况"],
    要点回顾: ["必须记住的", "可以马上用的", "自测问题", "后续学习"],
  },
};

/**
 * One more heading than points under each: the standard breadth of 3 gives four headings with
 * three points. The detailed breadth of 4 uses an outline in full.
 */
function fromTopic(request: QuoteRequest): Branch[] {
  const breadth = breadthOf(request);
  return Object.entries(OUTLINES[request.parameters.purpose])
    .slice(0, breadth + 1)
    .map(([title, points]) => ({
      title,
      children: points.slice(0, breadth).map((point) => ({ title: point })),
    }));
}

/** Headings become branches. A paragraph gives its first clause as a title, and itself as the note. */
function fromText(blocks: Block[]): Branch[] {
  const top: Branch[] = [];
  // The list that takes the next paragraph. Until a heading turns up it is the top list itself, so
  // opening paragraphs become main branches.
  let section = top;
  for (const { id, text } of blocks.slice(0, 200)) {
    const line = withoutMark(text);
    // A line made only of separators has no clauses, so the line itself serves as the title.
    const title = shortened(clausesOf(line)[0] ?? line);
    const children: Branch[] = [];
    const evidence = [{ blockId: id, quote: shortened(line, 60) }];
    // The note stays empty when the title already says the whole line. `children` is shared with
    // the branch, so paragraphs pushed into it later appear there.
    const branch = { title, note: title === line ? "" : line, evidence, children };
    // Headings of every level land in the top list, so "## A" after "# B" is its sibling, not its
    // child.
    (text.startsWith("#") ? top : section).push(branch);
    if (text.startsWith("#")) section = children;
  }
  return top;
}

/** No model looks at the photos, so every one of them reads as the same page of notes. */
const PHOTO_NOTES: Branch[] = [
  { title: "核心概念", note: "图中标题下方给出的定义。" },
  { title: "关键公式 $a^2+b^2=c^2$", note: "由此可得 $c=\\sqrt{a^2+b^2}$。" },
  { title: "例题步骤 [被遮挡]", note: "这一处有反光，请对照原图核对。" },
  { title: "易错提醒", note: "代入之前先统一单位。" },
];

function fromPhotos(request: QuoteRequest, blocks: Block[]): Branch[] {
  return blocks.map(({ id, page, text }) => ({
    title: `第 ${page} 张图的要点`,
    evidence: [{ blockId: id, quote: text }],
    children: PHOTO_NOTES.slice(0, breadthOf(request)).map((point) => ({
      ...point,
      evidence: [{ blockId: id, quote: point.title }],
    })),
  }));
}

function branchesOf(request: QuoteRequest, blocks: Block[]): Branch[] {
  if (blocks.length === 0) return fromTopic(request);
  // The first block decides for all of them, so a source is expected to hold one type of block.
  return blocks[0]?.type === "image" ? fromPhotos(request, blocks) : fromText(blocks);
}

export function draftMap(request: QuoteRequest, blocks: Block[]): AiMapNode[] {
  const wishes = clausesOf(request.parameters.instruction).map((title) => ({ title }));
  const children = [
    ...branchesOf(request, blocks),
    ...(wishes.length > 0 ? [{ title: "特别关注", children: wishes }] : []),
  ];
  const nodes: AiMapNode[] = [];
  // Walks depth first and puts a node in before its children, so a parent precedes those that name
  // it. The id comes from the length before the push: the topic is n1, its first branch n2, and
  // that branch's first child n3.
  const add = ({ title, note = "", evidence, children = [] }: Branch, parentId: string | null) => {
    const id = `n${nodes.length + 1}`;
    nodes.push({ id, parentId, title, note, evidence });
    for (const child of children) add(child, id);
  };
  add({ title: request.topic, children }, null);
  return nodes;
}
