/*
 * Builds the menu of one topic, and the shorter one that only adds topics. Both share the adding
 * rows and pass their tables through entriesOf, which drops rows whose condition is false, and
 * sectionsOf, which leaves out empty sections. Conditions and labels come from the editor's state
 * at the time of building, so an open menu has to be built again to show a change.
 */
import type { DocumentNode } from "@velmora/format";
import { resolveSelectionSiblingRange } from "@velmora/geometry";
import { stripInlineMarkdownText } from "@velmora/markdown";
import { focusBranch } from "../commands/focus";
import { enclosingGroup, exactGroup, openGroupOver, removeGroup } from "../commands/groups";
import { startMultiSelect } from "../commands/multiSelect";
import { openPropertiesForNodeId } from "../commands/properties";
import { addChild, addSibling, deleteSelected, editNode, toggleCollapse } from "../commands/topics";
import type { Editor } from "../state/Editor";
import { canHaveSibling } from "../state/status";
import { type ActionMenu, entriesOf, type Row, sectionsOf } from "./menu";
import { structureStrip } from "./structureStrip";

/**
 * The node decides only whether a sibling is possible. The two commands are not given it and take
 * their topic from the editor, so the node passed in should be the one the editor acts on.
 */
function addRows(editor: Editor, node: DocumentNode): Row[] {
  const { now } = editor;
  return [
    {
      id: "jor-menu-add-child",
      label: "添加子节点",
      icon: "add",
      section: "create",
      when: !now.readonly,
      onPress: () => addChild(editor),
    },
    {
      id: "jor-add-sibling",
      label: "添加同级节点",
      icon: "sibling",
      section: "create",
      when: !now.readonly && canHaveSibling(now, node),
      onPress: () => addSibling(editor),
    },
  ];
}

function createRows(editor: Editor, node: DocumentNode): Row[] {
  const { readonly, document, actions } = editor.now;
  return [
    {
      id: "jor-menu-edit",
      label: "编辑节点文本",
      icon: "edit",
      section: "create",
      when: !readonly,
      onPress: () => editNode(editor, node),
    },
    ...addRows(editor, node),
    {
      id: "jor-menu-ai-branch",
      label: "AI 扩展与整理…",
      icon: "ai",
      section: "create",
      when: !readonly,
      onPress: () => editor.set({ overlay: { kind: "ai-branch", nodeId: node.id } }),
    },
    {
      id: "jor-menu-ai-photo-branch",
      label: "拍照 / 选图补子分支…",
      icon: "image",
      section: "create",
      when: !readonly,
      // The photo flow needs a sheet id in any case, so it falls back from the active sheet to the
      // first one and then to a fixed id. A title that is empty without its Markdown gets a
      // general name.
      onPress: () =>
        actions.openPhotoMindmapFlow({
          mode: "append",
          documentId: document.id,
          sheetId: document.activeSheetId || document.sheets[0]?.id || "sheet-1",
          parentNodeId: node.id,
          parentTitle: stripInlineMarkdownText(node.title) || "当前节点",
        }),
    },
  ];
}

const GROUP_LABELS = [
  { kind: "boundary", add: "建立外框", edit: "编辑外框", remove: "移除外框" },
  { kind: "summary", add: "添加概要", edit: "编辑概要", remove: "移除概要" },
] as const;

/**
 * Adding looks for a group over exactly this topic, removing for one that encloses it. For a topic
 * within a boundary around three siblings, the first row therefore still offers a new boundary,
 * while the second offers to remove the large one.
 */
function groupRows(editor: Editor, node: DocumentNode): Row[] {
  const { now } = editor;
  const range = resolveSelectionSiblingRange(now.document.nodes, [node.id]);
  // Without a sibling range there is nothing to put a group around, so both kinds are left out.
  if (now.readonly || !range) return [];
  return GROUP_LABELS.flatMap(({ kind, add, edit, remove }): Row[] => {
    const enclosing = enclosingGroup(now, kind, node.id);
    return [
      {
        id: `jor-menu-add-${kind}`,
        label: exactGroup(now, kind, range) ? edit : add,
        icon: kind,
        section: "structure",
        onPress: () => openGroupOver(editor, kind, range),
      },
      {
        id: `jor-menu-remove-${kind}`,
        label: remove,
        icon: kind,
        section: "structure",
        destructive: true,
        when: enclosing !== null,
        // The row exists only with an enclosing group; the check here narrows the type for the
        // compiler.
        onPress: () => enclosing && removeGroup(editor, { kind, id: enclosing.id }),
      },
    ];
  });
}

/**
 * A note of spaces alone does not count. With such a note and two links the hint is "2 个链接", and
 * with neither it is empty.
 */
function contentHint({ note, links = [] }: DocumentNode): string {
  const parts = [note?.trim() && "已有备注", links.length > 0 && `${links.length} 个链接`];
  return parts.filter(Boolean).join(" · ");
}

function branchRows(editor: Editor, node: DocumentNode): Row[] {
  const { readonly, document, collapsedIds, focusRootId } = editor.now;
  // Counts direct children only, so a deeper branch shows a smaller number than it hides when
  // collapsed.
  const childCount = document.nodes.filter(({ parentId }) => parentId === node.id).length;
  const collapsed = collapsedIds.has(node.id);
  return [
    {
      id: "jor-properties",
      label: readonly ? "查看备注与属性" : "编辑备注与属性",
      icon: "note",
      section: "structure",
      hint: contentHint(node),
      keepsMenu: true,
      // The properties take the menu's place, so the row keeps it; closing first would be a second
      // change of the same sheet.
      onPress: () => openPropertiesForNodeId(editor, node.id),
    },
    {
      id: "jor-toggle-collapse",
      label: collapsed ? "展开分支" : "折叠分支",
      icon: collapsed ? "expand" : "collapse",
      section: "structure",
      hint: `${childCount} 项`,
      when: childCount > 0,
      onPress: () => toggleCollapse(editor, node),
    },
    ...groupRows(editor, node),
    {
      id: "jor-menu-multi-select",
      label: "多选批量操作",
      icon: "check",
      section: "structure",
      when: !readonly,
      onPress: () => startMultiSelect(editor, node.id),
    },
    {
      id: "jor-focus-branch",
      label: "聚焦此分支",
      icon: "locate",
      section: "structure",
      when: node.id !== focusRootId,
      // Missing for the topic that is in focus already, where it would change nothing.
      onPress: () => focusBranch(editor, node.id),
    },
    {
      id: "jor-delete-node",
      label: "删除分支",
      icon: "delete",
      section: "danger",
      danger: true,
      when: !readonly && node.id !== document.rootId,
      keepsMenu: true,
      // The root never gets this row. The menu is kept because the command closes it itself once
      // the deletion has succeeded.
      onPress: () => deleteSelected(editor, node),
    },
  ];
}

export function nodeMenu(editor: Editor, node: DocumentNode): ActionMenu {
  const rows = [...createRows(editor, node), ...branchRows(editor, node)];
  return {
    heading: stripInlineMarkdownText(node.title) || "节点操作",
    subheading: node.id === editor.now.document.rootId ? "中心主题" : "分支节点",
    sections: sectionsOf(entriesOf(editor, rows)),
    strip: structureStrip(editor, node),
  };
}

/**
 * For a reader both rows drop out, and the menu has a heading but no sections.
 */
export function addMenu(editor: Editor, node: DocumentNode): ActionMenu {
  const sections = sectionsOf(entriesOf(editor, addRows(editor, node)));
  return { heading: "添加节点", sections, strip: [] };
}
