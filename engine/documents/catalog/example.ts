/*
 * Builds the sample document: four sheets, written as outline topics that newSheet and newDocument
 * turn into portable form. Small helpers shorten the writing, and numbered gives the main branches
 * ids from their position. Groups and relations point at topics by id, so adding or reordering
 * branches means checking the ids that name them. Each call of exampleDocument builds the sheets
 * anew, with nothing shared but the title.
 */
import {
  type DocumentGroups,
  GROUPS_EXTENSION,
  LAYOUT_EXTENSION,
  type PortableDocument,
  type PortableSheet,
  STAGE_EXTENSION,
} from "@velmora/format";
import { newDocument, newSheet, type OutlineTopic } from "../outline";

const TITLE = "认识澜栖脑图";

/**
 * Makes a branch of two levels at most. Its leaves carry no ids, so a topic that a group or
 * relation has to name is written out as an object instead.
 */
const topic = (title: string, ...below: string[]): OutlineTopic => ({
  title,
  children: below.map((child) => ({ title: child })),
});
const markdown = (...lines: string[]) => ({ format: "markdown" as const, text: lines.join("\n") });

/** A branch takes its colour from its id, and ids that count up get different colours. */
const numbered = (prefix: string, branches: OutlineTopic[]) =>
  branches.map((branch, index) => ({ ...branch, id: `${prefix}-${index + 1}` }));

/** Few topics in a narrow column, so that a phone shows all of it at a readable size. */
function tourSheet(): PortableSheet {
  const root: OutlineTopic = {
    id: "tour",
    title: TITLE,
    note: markdown("从**一个想法**到**一场演说**"),
    children: numbered("tour", [
      {
        title: "写下想法",
        children: [
          { id: "add", title: "选中主题，添加分支" },
          { id: "drag", title: "拖动主题，调整位置" },
          { id: "capture", title: "用快速记录接住灵感" },
        ],
      },
      {
        title: "丰富内容",
        note: markdown(
          "## 轻点这里试一试",
          "",
          "- [x] 打开这条备注",
          "- [ ] 给任意主题添加一张图片",
          "- [ ] 在「图面样式」里换一套配色",
          "",
          "> 这份示例可以随意修改。",
        ),
        children: [
          { title: "备注支持 **Markdown**", note: markdown("主题写**要点**，细节留给备注") },
          { title: "公式 $E = mc^2$" },
        ],
      },
      { title: "理清结构", note: markdown("另外还有三张图页") },
      {
        title: "讲给别人",
        note: markdown("把脑图变成**演说**"),
        extensions: {
          [STAGE_EXTENSION]: { visibility: "public", privateNote: "这句提示只有演讲者看得到。" },
        },
      },
    ]),
  };
  // Ids from numbered count from 1, so tour-3 and tour-4 are the last two main branches and the
  // summary covers both. The boundary runs from add to drag in the first branch and leaves capture
  // out.
  const groups: DocumentGroups = {
    boundaries: [
      {
        id: "basics",
        parentId: "tour-1",
        startNodeId: "add",
        endNodeId: "drag",
        title: "从这里开始",
      },
    ],
    summaries: [
      {
        id: "share",
        parentId: "tour",
        startNodeId: "tour-3",
        endNodeId: "tour-4",
        title: "想清楚再讲",
      },
    ],
  };
  return newSheet(root, {
    title: "快速上手",
    relations: [{ id: "try", from: "tour", to: "add", label: "试一试" }],
    extensions: {
      [GROUPS_EXTENSION]: groups,
      [LAYOUT_EXTENSION]: { structure: "tree", direction: "right" },
    },
  });
}

function featureSheet(): PortableSheet {
  const children = numbered("more", [
    {
      title: "内容",
      children: [
        {
          title: "较长的公式",
          note: markdown(
            "行内公式写在一对美元符号之间，主题和备注里都可以使用。较长的公式写在两对美元符号之间，它会独占一行，适合求和、分式与推导过程，像下面这样：",
            "",
            "$$\\sum_{k=1}^{n} k = \\frac{n(n+1)}{2}$$",
          ),
        },
        {
          title: "附上链接和图片",
          links: [{ href: "https://commonmark.org/help/", label: "语法速查" }],
        },
        {
          title: "用样式突出重点",
          style: {
            color: "#6B3F00",
            backgroundColor: "#FFEFC7",
            fontWeight: "bold",
            shape: "pill",
          },
        },
      ],
    },
    {
      title: "结构",
      children: [
        { title: "在脑图和大纲间切换" },
        { id: "structures", title: "八种结构随时更换" },
        { id: "sheets", title: "用图页分开话题" },
      ],
    },
    topic("分享", "导出 PDF、图片或大纲", "登录后同步与协作"),
  ]);
  // more-2 is the second main branch. The run starts at its second child, so the first one, which
  // has no id, stays outside.
  const groups: DocumentGroups = {
    boundaries: [],
    summaries: [
      {
        id: "views",
        parentId: "more-2",
        startNodeId: "structures",
        endNodeId: "sheets",
        title: "换个角度看",
      },
    ],
  };
  // Names no layout, unlike the other three sheets.
  return newSheet(
    { title: "更多功能", children },
    { title: "更多功能", extensions: { [GROUPS_EXTENSION]: groups } },
  );
}

function timelineSheet(): PortableSheet {
  const children = [
    topic("周一 · 定题", "写下听众最关心的问题", "定一句话结论"),
    topic("周三 · 成稿", "列出三个要点", "每点配一个例子"),
    topic("周四 · 排练", "计时讲一遍", "删掉多余的内容"),
    topic("周五 · 分享", "留十分钟提问", "记下反馈"),
  ];
  // The days become step-1 to step-4 in the order of the list. A day put in between would renumber
  // the later ones, and as a branch's colour comes from its id, their colours would move too.
  return newSheet(
    { title: "准备一场分享", children: numbered("step", children) },
    {
      title: "时间线",
      extensions: { [LAYOUT_EXTENSION]: { structure: "timeline", direction: "right" } },
    },
  );
}

function fishboneSheet(): PortableSheet {
  const children = [
    topic("议题", "一次讨论太多事", "没有明确的目标"),
    topic("准备", "材料会前没人读", "数据临时才找"),
    topic("参与者", "做决定的人缺席", "无关的人太多"),
    topic("过程", "没有人计时", "跑题后拉不回来"),
  ];
  // The ids cause-1 to cause-4 serve the colours alone here, since no group or relation names
  // them.
  return newSheet(
    { title: "会议总是超时", children: numbered("cause", children) },
    {
      title: "鱼骨图",
      extensions: { [LAYOUT_EXTENSION]: { structure: "fishbone", direction: "right" } },
    },
  );
}

export function exampleDocument(): PortableDocument {
  // The prefixes tour, more, step and cause differ, so numbered ids do not repeat across the
  // sheets.
  return newDocument(TITLE, [tourSheet(), featureSheet(), timelineSheet(), fishboneSheet()]);
}
