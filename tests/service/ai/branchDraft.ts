/*
 * Drafts changes to one branch of a map by fixed rules, as groups of add, update, move and remove
 * operations. The first node is taken as the root and the nodes are indexed by parent; the rewrite
 * named by the request works from that brief. Groups for the instruction and for quoted source
 * text follow. Operations refer to each other through ids built from the group's id, so these
 * prefixes must stay distinct.
 */
import type { AiChangeGroup, AiContext, AiOperation } from "@velmora/format";
import type { Block, QuoteRequest } from "./state";
import { breadthOf, clausesOf, shortened, withoutMark } from "./wording";

type Node = AiContext["nodes"][number];

interface Brief {
  request: QuoteRequest;
  root: Node;
  nodes: Node[];
  childrenOf(node: Node): Node[];
}

const MAX_GROUPS = 8;
const ANGLES = {
  目标与标准: ["期望的结果", "衡量的方式"],
  具体做法: ["第一步", "所需的资源"],
  风险与对策: ["可能的阻碍", "备选方案"],
  案例与参考: ["成功的先例", "可查的资料"],
};

const nameOf = ({ title }: Node) => `「${shortened(title || "未命名主题", 12)}」`;

function group(id: string, title: string, reason: string, operations: AiOperation[]) {
  return { id, title, reason, dependsOn: [], operations };
}

/**
 * Ids count from 1: the prefix "wish" with two titles gives wish-1 and wish-2, both under the same
 * parent.
 */
function additions(idPrefix: string, parentId: string, titles: string[]): AiOperation[] {
  return titles.map((title, index) => ({
    type: "add",
    id: `${idPrefix}-${index + 1}`,
    parentId,
    title,
    note: "",
  }));
}

function expand({ request, root }: Brief): AiChangeGroup[] {
  return Object.entries(ANGLES)
    .slice(0, breadthOf(request))
    .map(([angle, points], index) => {
      // The angle becomes expand-1-1 under the root. The second call uses that id as both parent
      // and prefix, so its points become expand-1-1-1 and expand-1-1-2.
      const id = `expand-${index + 1}`;
      return group(id, `补充${angle}`, `从${angle}的角度展开${nameOf(root)}。`, [
        ...additions(id, root.id, [angle]),
        ...additions(`${id}-1`, `${id}-1`, points),
      ]);
    });
}

/** Leaves go into their parent's note. Removing them is a group of its own, which needs that one. */
function compress({ nodes, childrenOf }: Brief): AiChangeGroup[] {
  return nodes.flatMap((parent, index) => {
    const leaves = childrenOf(parent).filter((child) => childrenOf(child).length === 0);
    // A single leaf is left where it is; the empty array vanishes in flatMap.
    if (leaves.length < 2) return [];
    const lines = leaves.map(({ title, note }) => `- ${[title, note].filter(Boolean).join("：")}`);
    // The update carries a whole note, so the parent's old text is put first, with a blank line
    // before the new list.
    const note = [parent.note, lines.join("\n")].filter(Boolean).join("\n\n");
    const summary = group(
      `note-${index}`,
      `把要点写入${nameOf(parent)}的备注`,
      "细节留在备注里。",
      [{ type: "update", id: parent.id, note }],
    );
    const removal = group(
      `remove-${index}`,
      `移除${nameOf(parent)}下已并入的节点`,
      "内容已写入备注，移除后分支更精炼。",
      leaves.map(({ id }) => ({ type: "remove", id })),
    );
    return [summary, { ...removal, dependsOn: [summary.id] }];
  });
}

function split({ nodes }: Brief): AiChangeGroup[] {
  return nodes.flatMap((node, index) => {
    const [title, ...rest] = clausesOf(node.title);
    // An empty title has no clauses at all and also stops here, before the undefined `title` could
    // be used.
    if (rest.length === 0) return [];
    return group(`split-${index}`, `拆分${nameOf(node)}`, "一个节点只说一件事。", [
      { type: "update", id: node.id, title },
      ...additions(`split-${index}`, node.id, rest),
    ]);
  });
}

function reorganize({ root, childrenOf }: Brief): AiChangeGroup[] {
  const children = childrenOf(root);
  if (children.length < 2) return [];
  // With an odd number the first part gets the extra node: five children divide into three and
  // two.
  const half = Math.ceil(children.length / 2);
  const parts = { 主要内容: children.slice(0, half), 补充内容: children.slice(half) };
  return Object.entries(parts).map(([title, members], index) => {
    const id = `part-${index + 1}`;
    // The new parent, such as part-1-1, is added ahead of the moves that name it.
    return group(id, `归入「${title}」`, `把 ${members.length} 个相邻的节点放在一起。`, [
      ...additions(id, root.id, [title]),
      ...members.map((node): AiOperation => ({ type: "move", id: node.id, parentId: `${id}-1` })),
    ]);
  });
}

const REWRITES = { expand, compress, split, reorganize, custom: () => [] };

export function draftBranch(request: QuoteRequest, nodes: Node[], blocks: Block[]) {
  const [root] = nodes;
  if (!root) return [];
  // One pass over the nodes, so that childrenOf is a lookup. Nodes without children are missing
  // from the map and read as an empty list.
  const children = Map.groupBy(nodes, ({ parentId }) => parentId);
  const brief = { request, root, nodes, childrenOf: ({ id }: Node) => children.get(id) ?? [] };
  const { branchAction, instruction } = request.parameters;
  const quoted = blocks
    .slice(0, breadthOf(request))
    .map(({ text }) => shortened(withoutMark(text)));
  // The limit holds for the rewrite alone; the other two groups may come on top. As compress emits
  // pairs, an even limit never parts a removal from its summary.
  const groups = [
    ...REWRITES[branchAction](brief).slice(0, MAX_GROUPS),
    group("wish", "按要求补充", instruction, additions("wish", root.id, clausesOf(instruction))),
    group("source", "补充资料要点", "摘自参考资料。", additions("source", root.id, quoted)),
  ].filter(({ operations }) => operations.length > 0);
  // Only a custom request falls back to expanding. For the other actions an empty result stands,
  // and the task then fails without a charge.
  return groups.length === 0 && branchAction === "custom" ? expand(brief) : groups;
}
