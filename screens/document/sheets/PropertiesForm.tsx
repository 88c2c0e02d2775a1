import { HAIRLINE } from "@velmora/ui";
import { View } from "react-native";
import { NodeInspectorContent } from "../../inspector/NodeInspectorContent";
import { NodeInspectorHeader } from "../../inspector/NodeInspectorHeader";
import type { EditorProps } from "../editorProps";
import type { PropertiesSheet } from "../state/editorState";
import { SheetNotice } from "./SheetNotice";

interface PropertiesFormProps extends EditorProps {
  /** The open sheet, or the last one while its holder animates out. */
  sheet: PropertiesSheet;
  docked?: boolean;
}

/** The topic inspector, for the animated sheet and for the docked panel. */
export function PropertiesForm({ sheet, docked = false, ...props }: PropertiesFormProps) {
  const { now, handlers, layout, frame } = props;
  const node = now.nodesById.get(sheet.id);
  const shared = {
    frame,
    busy: now.busy,
    readonly: now.readonly,
    // The panel may still be sliding out behind another sheet, whose identifiers must stay unique.
    suppressTestIds: docked && now.sheet !== null && !now.inspectorDocked,
  };
  return (
    <>
      <NodeInspectorHeader
        {...shared}
        {...handlers.sheetHeader}
        compact={layout.compact && !docked}
        canCancel={now.sheet !== null}
        nodeTitle={node?.title ?? sheet.title}
        isRoot={sheet.id === now.document.rootId}
      />
      {docked && <View style={{ height: HAIRLINE, backgroundColor: frame.colors.border }} />}
      <SheetNotice {...props} leaving={now.sheet?.kind !== "properties"} />
      <NodeInspectorContent
        {...shared}
        {...handlers.inspector}
        docked={docked}
        compact={layout.compact}
        document={now.document}
        actions={now.actions}
        assetDataUris={now.model.assetDataUris}
        mapThemes={now.model.mapThemes}
        node={node}
        draft={sheet}
        noteFormat={sheet.noteFormat}
        noteViewMode={now.noteViewMode}
      />
    </>
  );
}
