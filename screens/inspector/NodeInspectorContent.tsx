import type { DocumentNode } from "@velmora/format";
import { ConfirmedTextInput, fieldLook, font } from "@velmora/ui";
import { memo, useState } from "react";
import { ScrollView, StyleSheet } from "react-native";
import { InspectorTabs } from "./InspectorTabs";
import type { DraftInputs, ExtrasInputs, InspectorTab } from "./inspectorProps";
import { NoteArea } from "./NoteArea";
import { testIds } from "./testIds";

interface NodeInspectorContentProps extends DraftInputs, Omit<ExtrasInputs, "node"> {
  /** Absent once the topic is gone. */
  node: DocumentNode | undefined;
  docked?: boolean;
  maxHeight?: number;
}

/** The inspector's scrolling body: the title, the tabs, and what belongs to the chosen tab. */
export const NodeInspectorContent = memo(function NodeInspectorContent(
  props: NodeInspectorContentProps,
) {
  const { frame, compact, docked, maxHeight } = props;
  const [tab, setTab] = useState<InspectorTab>("content");
  const testId = testIds(props.suppressTestIds);
  const look = fieldLook(frame);
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      style={[own.scroller, { maxHeight }]}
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
        editable={!props.busy && !props.readonly}
        onChangeText={props.onChangeTitle}
        style={[look.style, frame.styles.noteTitle, compact && own.compactTitle]}
      />
      <InspectorTabs frame={frame} value={tab} testId={testId} onChange={setTab} />
      {tab === "content" && <NoteArea {...props} />}
    </ScrollView>
  );
});

const own = StyleSheet.create({
  scroller: { flexShrink: 1 },
  body: { gap: 10 },
  docked: { paddingHorizontal: 16, paddingBottom: 20 },
  compactTitle: font(15, 21),
});
