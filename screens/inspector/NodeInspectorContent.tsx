/*
 * Lays out the inspector's body and holds two pieces of state that its parts share: the chosen tab
 * and the last error. Title and note come from the parent's draft, while the extras work on the
 * topic itself and hand failures back through report and setError. An error is drawn above the
 * scrolling part, so it can be seen from any scroll position.
 */
import type { DocumentNode } from "@velmora/format";
import { AlertLine, ConfirmedTextInput, fieldLook, font, useOperationRunner } from "@velmora/ui";
import { memo, useLayoutEffect, useState } from "react";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "react-native";
import { InspectorTabs } from "./InspectorTabs";
import type { DraftInputs, ExtrasInputs, InspectorTab } from "./inspectorProps";
import { NodeInspectorExtras } from "./NodeInspectorExtras";
import { NoteArea } from "./NoteArea";
import { testIds } from "./testIds";

interface NodeInspectorContentProps extends DraftInputs, Omit<ExtrasInputs, "node"> {
  /** Absent once the topic is gone. */
  node: DocumentNode | undefined;
  docked?: boolean;
}

/** The inspector's scrolling body: the title, the tabs, and what belongs to the chosen tab. */
export const NodeInspectorContent = memo(function NodeInspectorContent(
  props: NodeInspectorContentProps,
) {
  // One runner serves the whole body. The extras get both functions, so that a section can clear
  // or replace the message that is drawn here.
  const { error, setError, report } = useOperationRunner();
  const { frame, node, compact, docked, fieldDrafts } = props;
  // It takes all the height it is allowed, so that the tabs stay in place from tab to tab.
  const { height } = useWindowDimensions();
  // Kept while this component stays mounted, so going on to another topic leaves the same tab
  // open.
  const [tab, setTab] = useState<InspectorTab>("content");
  // Without a topic the extras are left out, but title and note still show, since they are drawn
  // from the draft.
  const id = node?.id;
  // A speaker note that was recovered is shown at once.
  useLayoutEffect(() => {
    // The test is against undefined because a recovered text may be empty and still counts. As a
    // layout effect it switches before the first paint, so the content tab does not flash up. It
    // only ever moves to the stage tab, never back, and runs again for another topic or another
    // fieldDrafts object.
    if (id && fieldDrafts.textOf({ kind: "speakerNote", id }) !== undefined) setTab("stage");
  }, [fieldDrafts, id]);
  const testId = testIds(props.suppressTestIds);
  const look = fieldLook(frame);
  return (
    <View style={[own.scroller, { height }]}>
      {/* Outside the scrolling body, where it would often be out of sight. */}
      {error !== "" && (
        <View style={own.error}>
          <AlertLine frame={frame} text={error} />
        </View>
      )}
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={own.scroller}
        contentContainerStyle={[
          frame.styles.form,
          own.body,
          compact && frame.styles.formCompact,
          docked && own.docked,
        ]}
      >
        <ConfirmedTextInput
          {...look}
          ref={props.propTitleInputRef}
          testID={testId("jor-note-node-title")}
          aria-label="节点标题"
          placeholder="输入节点标题…"
          value={props.draft.title}
          editable={!props.readonly}
          waiting={props.busy}
          onChangeText={props.onChangeTitle}
          style={[look.style, frame.styles.noteTitle, compact && own.compactTitle]}
        />
        <InspectorTabs frame={frame} value={tab} testId={testId} onChange={setTab} />
        {tab === "content" && <NoteArea {...props} />}
        {node && (
          <NodeInspectorExtras
            activeTab={tab}
            node={node}
            report={report}
            showError={setError}
            frame={frame}
            document={props.document}
            actions={props.actions}
            readonly={props.readonly}
            noteFormat={props.noteFormat}
            assetDataUris={props.assetDataUris}
            mapThemes={props.mapThemes}
            fieldDrafts={fieldDrafts}
            suppressTestIds={props.suppressTestIds}
            onChangeNoteFormat={props.onChangeNoteFormat}
            onCommitBeforeAction={props.onCommitBeforeAction}
            onSelectNodeById={props.onSelectNodeById}
            onStartCanvasConnect={props.onStartCanvasConnect}
            onOpenGroupDetail={props.onOpenGroupDetail}
            onCloseSheet={props.onCloseSheet}
          />
        )}
      </ScrollView>
    </View>
  );
});

/**
 * The wrapper asks for the full window height and gives way through flexShrink, which React Native
 * sets to 0 by default. In a window 900 high with room for 600 it ends at 600, and the ScrollView
 * inside shrinks with it and scrolls the rest.
 */
const own = StyleSheet.create({
  scroller: { flexShrink: 1 },
  error: { paddingHorizontal: 16, paddingVertical: 6 },
  body: { gap: 10 },
  docked: { paddingHorizontal: 16, paddingBottom: 20 },
  compactTitle: font(15, 21),
});
