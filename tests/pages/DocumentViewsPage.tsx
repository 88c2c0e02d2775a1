/*
 * Mounts the real map or outline view inside a small host that plays the editor's part. The
 * starting scene comes from a global, and the host copies its document, selection and collapsed
 * topics into state. Selecting, renaming, collapsing and connecting change that state and flow
 * back into the view, while other requests are written as words into a line of text that a test
 * can read.
 */
import type { DocumentNode } from "@velmora/format";
import { TextButton, UiRoot, usePresentationFrame } from "@velmora/ui";
import { useRef, useState } from "react";
import { Text, View } from "react-native";
import type { DocumentViewInputs, InlineEdit } from "@/map/documentViewInputs";
import { MapView } from "@/map/MapView";
import { OutlineView } from "@/map/outline/OutlineView";
import type { ViewScene } from "../support/viewScene";

/** The least editor around a view. It shows the last call that a real one would act on. */
function Host({ view, collapsed, selectedId: firstSelected = null, ...scene }: ViewScene) {
  const { frame } = usePresentationFrame();
  // The scene supplies the first value only. Later changes live in this state.
  const [document, setDocument] = useState(scene.document);
  const [selectedId, setSelectedId] = useState(firstSelected);
  const [editing, setEditing] = useState<InlineEdit | null>(null);
  const [collapsedIds, setCollapsedIds] = useState(new Set(collapsed));
  const [calls, setCalls] = useState<string[]>([]);
  const locate = useRef<(() => void) | null>(null);
  // The updater form keeps every note when several calls arrive before a render. A call reads like
  // "offset a 13 -4".
  const note = (...words: unknown[]) => setCalls((earlier) => [...earlier, words.join(" ")]);
  const rename = (node: DocumentNode) =>
    node.id === editing?.id ? { ...node, title: editing.text } : node;

  // The scene is spread first, so that the live document and selection below replace its starting
  // ones.
  const inputs: DocumentViewInputs = {
    ...scene,
    frame,
    document,
    busy: false,
    selectedId,
    editing,
    setEditing,
    collapsedIds,
    nodeInputRef: useRef(null),
    viewportRef: useRef(null),
    onViewportChange: () => {},
    onLocateReady: (ready) => {
      // A ref is enough here, because the button reads it when pressed and no render depends on
      // it.
      locate.current = ready;
    },
    onSelect: ({ id }) => setSelectedId(id),
    onEdit: ({ id, title }) => setEditing({ id, text: title, initial: title }),
    // Typed text stays in editing until this press, which copies it into the title of the topic
    // with the same id. With no edit open, no title changes.
    onBackgroundPress: () => {
      setDocument({ ...document, nodes: document.nodes.map(rename) });
      setEditing(null);
    },
    onToggleCollapse: ({ id }) => {
      // The copy gives React a new object to notice. delete returns true if the id was collapsed,
      // which opens it; otherwise the id is added.
      const next = new Set(collapsedIds);
      if (!next.delete(id)) next.add(id);
      setCollapsedIds(next);
    },
    onCompleteConnect: (to) => {
      // The new relation replaces the whole list, so one at most comes from connecting.
      const relation = { id: "new", from: scene.connectingFromId ?? "", to };
      setDocument({ ...document, relations: [relation] });
    },
    onMore: ({ id }) => note("menu", id),
    onOpenNote: ({ id }) => note("note", id),
    onRelationPress: ({ id }) => note("relation", id),
    onPressBoundary: (id) => note("boundary", id),
    onPressSummary: (id) => note("summary", id),
    onMoveNode: (...move) => note("move", ...move),
    onSetNodeCanvasOffset: (id, { x, y }) => note("offset", id, Math.round(x), Math.round(y)),
  };
  // Both views take the same inputs, so one object serves either.
  const SheetView = view === "outline" ? OutlineView : MapView;
  return (
    <View style={frame.styles.screen}>
      <SheetView {...inputs} />
      <View style={{ flexDirection: "row", alignItems: "center" }}>
        <TextButton frame={frame} label="定位" onPress={() => locate.current?.()} />
        <TextButton
          frame={frame}
          label="适配"
          onPress={() => inputs.viewportRef.current?.fitContent()}
        />
        <Text testID="calls" numberOfLines={1}>
          {calls.join(", ")}
        </Text>
      </View>
    </View>
  );
}

/** Set by `openView` before the page loads. */
declare const viewScene: ViewScene;

export function DocumentViewsPage() {
  return (
    <UiRoot>
      <Host {...viewScene} />
    </UiRoot>
  );
}
