import type { UiIconName } from "../icons/glyphs";

/** The tools that the phone's toolbar and the wide header both offer. */
export const NODE_TOOLS = {
  undo: { testID: "jor-undo", icon: "undo", accessibilityLabel: "撤销" },
  redo: { testID: "jor-redo", icon: "redo", accessibilityLabel: "重做" },
  edit: { testID: "jor-edit-node", icon: "edit", accessibilityLabel: "编辑节点" },
  addChild: { testID: "jor-add-child", icon: "add", accessibilityLabel: "添加子节点" },
  addSibling: {
    testID: "jor-toolbar-sibling",
    icon: "sibling",
    accessibilityLabel: "添加同级节点",
  },
  more: { testID: "jor-node-more", icon: "more", accessibilityLabel: "节点更多操作" },
} satisfies Record<string, { testID: string; icon: UiIconName; accessibilityLabel: string }>;
