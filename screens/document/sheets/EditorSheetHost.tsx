/*
 * Shows the editor's open sheet in one animated panel and picks the content by the sheet's kind.
 * The last sheet is latched, so the panel keeps its content, width and label while it leaves.
 * Closing goes through `requestSheetClose` instead of clearing the state here.
 */
import { SheetHeader, SheetPanel, useLatched } from "@velmora/ui";
import { requestSheetClose } from "../commands/sheet";
import type { EditorProps } from "../editorProps";
import { buildOpenMenu } from "../menus/openMenu";
import { ActionMenuList } from "./ActionMenuList";
import { PropertiesForm } from "./PropertiesForm";
import { SheetNotice } from "./SheetNotice";
import { TitleForm } from "./TitleForm";

function Menu(props: EditorProps) {
  const { editor, now, handlers, layout, frame } = props;
  // `buildOpenMenu` yields null as soon as the sheet closes or its topic goes; the latch keeps the
  // last menu on screen until the panel has left.
  const menu = useLatched(buildOpenMenu(editor));
  // A leaving menu still carries live handlers, so its rows are disabled once the open sheet is no
  // longer a menu.
  const disabled = now.busy || now.sheet?.kind !== "actions";
  if (!menu) return null;
  return (
    <>
      <SheetHeader
        frame={frame}
        title={menu.heading}
        subtitle={menu.subheading}
        compact={layout.compact}
        leftAction={{
          label: "关闭",
          testID: "jor-sheet-cancel",
          disabled,
          onPress: handlers.sheetHeader.onCancel,
        }}
      />
      <SheetNotice {...props} leaving={now.sheet?.kind !== "actions"} />
      <ActionMenuList menu={menu} frame={frame} disabled={disabled} />
    </>
  );
}

/**
 * Keyed by sheet kind, as `widths` is below: a new kind needs an entry in both.
 */
const NAMES = { actions: "操作菜单", title: "重命名文档", properties: "节点备注与属性" };

/** The one animated sheet: a menu, the title form, or the properties where they cannot dock. */
export function EditorSheetHost(props: EditorProps) {
  const { editor, now, layout, frame } = props;
  // While the inspector is docked the sheet belongs to `DockedInspector`, so this panel counts as
  // closed.
  const open = now.inspectorDocked ? null : now.sheet;
  const shownSheet = useLatched(open);
  // With no sheet latched yet, the lookup falls back to "actions" and so to 380.
  const widths = { actions: 380, title: 420, properties: layout.metrics.inspectorWidth };
  return (
    <SheetPanel
      visible={open !== null}
      frame={frame}
      reducedMotion={now.reducedMotion}
      widePresentation={shownSheet?.kind === "properties" ? "side-sheet" : "popover"}
      wideMaxWidth={widths[shownSheet?.kind ?? "actions"]}
      label={NAMES[shownSheet?.kind ?? "actions"]}
      testID="jor-editor-sheet"
      onClose={() => requestSheetClose(editor)}
    >
      {shownSheet?.kind === "actions" && <Menu {...props} />}
      {shownSheet?.kind === "title" && <TitleForm {...props} sheet={shownSheet} />}
      {shownSheet?.kind === "properties" && !now.canDockInspector && (
        <PropertiesForm {...props} sheet={shownSheet} />
      )}
    </SheetPanel>
  );
}
