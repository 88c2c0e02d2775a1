/*
 * Shows the document as a map or an outline, and a spinner until the editor is ready. Both views
 * get their inputs from one function that flattens the editor's snapshot, handlers and layout. The
 * map also gets a starting pose, read once per mount, and the editor is told of each new snapshot
 * so that the pose can be remembered.
 */
import { AnimatedSurfaceSwitch } from "@velmora/ui";
import { useEffect, useState } from "react";
import { ActivityIndicator, View } from "react-native";
import type { DocumentViewInputs } from "@/map/documentViewInputs";
import { MapView } from "@/map/MapView";
import { OutlineView } from "@/map/outline/OutlineView";
import { rememberMap, startOfMap } from "./commands/camera";
import type { EditorProps } from "./editorProps";
import { isComposedElsewhere } from "./state/status";

type DocumentViewProps = EditorProps & { qaGestureProbe: boolean };

function viewInputs(props: DocumentViewProps): DocumentViewInputs {
  const { now, handlers, layout, frame, qaGestureProbe } = props;
  const { model } = now;
  // Handlers come first, so a named input below wins over a handler of the same name. In a
  // read-only document the drag handlers are left out altogether, since spreading false adds
  // nothing. An empty selection set still counts as an active multi-selection; only null means it
  // is off.
  return {
    ...handlers.view,
    ...(!now.readonly && handlers.drag),
    ...layout.clearances,
    document: now.focusedDocument,
    frame,
    busy: now.busy,
    reducedMotion: now.reducedMotion,
    qaGestureProbe,
    selectedId: now.selected?.id ?? null,
    editing: now.editing,
    composedElsewhere: isComposedElsewhere(now),
    typing: now.typing,
    collapsedIds: now.collapsedIds,
    highlightedNodeIds: now.highlightedNodeIds,
    selectedGroup: now.selectedGroup,
    connectingFromId: now.connectingFromId,
    multiSelectActive: now.multiSelectIds !== null,
    multiSelectIds: now.multiSelectIds ?? undefined,
    mapThemes: model.mapThemes,
    assetDataUris: model.assetDataUris,
    collaborators: model.collaborators,
    minimapOpen: layout.shown.minimap,
    compactMinimap: !layout.wide,
  };
}

function PosedMap(props: DocumentViewProps) {
  // The initializer runs only on mount, so later renders keep the same start. A new one needs a
  // new `key`.
  const [start] = useState(() => startOfMap(props.editor));
  return <MapView {...viewInputs(props)} {...start} />;
}

/** The map or the outline, once the editor knows where the reader left off. */
export function DocumentView(props: DocumentViewProps) {
  const { editor, now, frame } = props;
  const { view } = now.viewState;
  // It stands above the early return because hooks must run in the same order on every render.
  useEffect(() => rememberMap(editor, now), [editor, now]);
  if (!now.ready) {
    return (
      <View style={frame.styles.center}>
        <ActivityIndicator aria-label="正在恢复编辑状态" color={frame.colors.brand} />
      </View>
    );
  }

  // Another sheet or another focus root changes the key, which remounts the map and makes it ask
  // for its start again.
  const mapKey = `${now.document.activeSheetId}-${now.focusRootId}`;
  return (
    <AnimatedSurfaceSwitch activeKey={view} reducedMotion={now.reducedMotion}>
      {view === "map" ? (
        <PosedMap key={mapKey} {...props} />
      ) : (
        <OutlineView {...viewInputs(props)} />
      )}
    </AnimatedSurfaceSwitch>
  );
}
