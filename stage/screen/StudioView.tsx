/*
 * Lays out the studio, with the scene and its editing panel drawn from the same ScreenPart.
 * Nothing is kept here: Panel reads its values from the stage state and turns what the user does
 * into draft changes, store updates or session calls, whose new state comes back through the
 * props. Column gives both layouts their scrolling.
 */
import { HAIRLINE } from "@velmora/ui";
import type { ReactNode } from "react";
import { ScrollView, StyleSheet, View, type ViewStyle } from "react-native";
import { useStageWindow } from "../scene/useStageWindow";
import { draftText } from "../studio/drafts";
import { StageStudioPanel } from "../studio/panel/StageStudioPanel";
import { SceneOnScreen } from "./SceneOnScreen";
import type { ScreenPart } from "./screenProps";

/** The scene with the studio's panel: beside it on a large window, else below it. */
export function StudioView(part: ScreenPart) {
  const { isExpanded } = useStageWindow();
  const scene = <SceneOnScreen {...part} />;
  const panel = <Panel {...part} />;
  // One scroll view holds both here, so the panel scrolls along with the scene. In the split each
  // column scrolls by itself.
  if (!isExpanded) {
    return (
      <Column>
        {scene}
        {panel}
      </Column>
    );
  }
  return (
    <View style={styles.split}>
      <Column style={styles.sceneColumn}>{scene}</Column>
      <Column style={{ ...styles.panelColumn, borderLeftColor: part.theme.border }}>{panel}</Column>
    </View>
  );
}

function Column({ style, children }: { style?: ViewStyle; children: ReactNode }) {
  const { compactLandscape } = useStageWindow();
  // "handled" lets a button take a tap while the keyboard is up; by default that tap would only
  // close the keyboard.
  return (
    <ScrollView
      style={style}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={[styles.column, { paddingHorizontal: compactLandscape ? 28 : 16 }]}
    >
      {children}
    </ScrollView>
  );
}

function Panel({ owner, session, state, theme, scene, block, mainIndex }: ScreenPart) {
  const { store, drafts } = session;
  const { onOpenAiPresentation } = owner;
  const notes = scene && { sceneId: scene.id };
  // The text needs a block as well as a scene. For scene s1 and block b2, the notes target holds
  // s1 alone and the text target s1 with b2. Without a target the field shows an empty draft and
  // typing is dropped.
  const text = notes && block && { ...notes, blockId: block.id };
  // The studio routines are spread first, so a prop of the same name below wins. The AI
  // presentation opens only after close() has resolved, when the drafts have had their commit and
  // the screen is hidden.
  return (
    <StageStudioPanel
      {...session.studio}
      stage={state.stage}
      activeRoute={state.script.route}
      activeScenes={state.script.mainScenes}
      currentScene={scene}
      selectedBlock={block}
      theme={theme}
      readonly={Boolean(owner.readonly)}
      busy={state.running.length > 0}
      canSwitchMainIndex={mainIndex}
      inDetour={state.position.detours.length > 0}
      showNotes={state.showNotes}
      textDraft={text ? draftText(state, text) : ""}
      notesDraft={notes ? draftText(state, notes) : ""}
      newRouteName={state.newRouteName}
      showNewRouteInput={state.showNewRouteInput}
      textInputRef={drafts.textInputRef}
      notesInputRef={drafts.notesInputRef}
      onChangeTextDraft={(typed) => text && drafts.change(text, typed)}
      onChangeNotesDraft={(typed) => notes && drafts.change(notes, typed)}
      onCommitTextDraft={drafts.commitText}
      onCommitNotesDraft={drafts.commitNotes}
      onChangeNewRouteName={(newRouteName) => store.update({ newRouteName })}
      onToggleNewRouteInput={() => store.update({ showNewRouteInput: !state.showNewRouteInput })}
      onFocusEditorInput={() => store.update({ editorFocused: true })}
      onBlurEditorInput={() => store.update({ editorFocused: false })}
      onSelectMainScene={(index) => session.navigate({ type: "goTo", index })}
      onRequestConfirm={store.showSheet}
      onOpenSourcePicker={store.showSheet}
      onOpenImport={() => store.showSheet("import")}
      onOpenExport={() => store.showSheet("export")}
      onOpenAiPresentation={
        onOpenAiPresentation && (() => session.close().then(onOpenAiPresentation))
      }
    />
  );
}

/**
 * With a basis of 0 the columns share the whole width by their grow factors: 1050 gives about 575
 * to the scene and 475 to the panel.
 */
const styles = StyleSheet.create({
  split: { flex: 1, flexDirection: "row" },
  sceneColumn: { flexGrow: 1.15, flexBasis: 0 },
  panelColumn: { flexGrow: 0.95, flexBasis: 0, borderLeftWidth: HAIRLINE },
  column: { paddingTop: 12, paddingBottom: 96, gap: 16 },
});
