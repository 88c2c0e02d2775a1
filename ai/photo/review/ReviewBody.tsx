/*
 * Lays out the review of one draft: photos, tools, preview, error and the bar that applies it. A
 * single useReview call feeds the parts, which is what keeps them in step: a topic tapped in the
 * preview becomes the one being corrected and brings up its photo. Nothing reaches the model until
 * the apply button gathers the choices and hands them to an action through run.
 */
import type { DocumentNode } from "@velmora/format";
import type { PhotoReview } from "@velmora/model";
import {
  FILL_ROW,
  HAIRLINE,
  padding,
  ROW,
  SheetButton,
  SwitchRow,
  useKeyboardVisible,
  useLayoutMetrics,
} from "@velmora/ui";
import { useRef } from "react";
import { StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import type { DocumentViewInputs } from "@/map/documentViewInputs";
import { MapView } from "@/map/MapView";
import { OutlineView } from "@/map/outline/OutlineView";
import type { FlowProps } from "../flowProps";
import { DraftTools } from "./DraftTools";
import { PhotoPane } from "./PhotoPane";
import { type Review, useReview } from "./useReview";

interface ReviewBodyProps
  extends FlowProps,
    Pick<DocumentViewInputs, "mapThemes" | "reducedMotion"> {
  review: PhotoReview;
  attachPhotos: boolean;
  onAttachPhotosChange: (attach: boolean) => void;
}

/**
 * The review state travels beside the props because a second useReview call in a part would start
 * a separate, unconnected state.
 */
type PartProps = ReviewBodyProps & { state: Review };

/**
 * For callbacks that the views' inputs ask for and this read-only preview has no use for.
 */
const ignore = () => {};

function Preview({ frame, mapThemes, reducedMotion, state }: PartProps) {
  // No gesture edits in place: corrections are made in the fields above.
  const select = ({ id }: DocumentNode) => state.select(id);
  // Both views take the same inputs, so switching between outline and map keeps the selection and
  // the folded branches. The two useRef calls inside are hooks, so this object must be built on
  // every render, before any condition.
  const inputs: DocumentViewInputs = {
    frame,
    mapThemes,
    reducedMotion,
    document: state.document,
    selectedId: state.selectedId,
    collapsedIds: state.collapsedIds,
    busy: false,
    editing: null,
    setEditing: ignore,
    onSelect: select,
    onEdit: select,
    onMore: select,
    // Folding affects the preview alone. Topics inside a folded branch are still applied.
    onToggleCollapse: ({ id }) => state.toggleCollapsed(id),
    nodeInputRef: useRef(null),
    viewportRef: useRef(null),
    onViewportChange: ignore,
    onLocateReady: ignore,
    topClearance: 8,
    bottomClearance: 16,
  };
  // Topics that the user left out stay visible here, as the document is built from the draft and
  // the corrections only. Their omission shows in the selection strip.
  return (
    <View style={own.preview}>
      {state.previewMode === "map" ? <MapView {...inputs} /> : <OutlineView {...inputs} />}
    </View>
  );
}

function ApplyBar(props: PartProps) {
  const { flow, actions, frame, review, state, attachPhotos } = props;
  const { bottom } = useSafeAreaInsets();
  // With the keyboard up the screen is already padded by its inset, so a small gap is enough.
  // Otherwise the larger value wins: an inset of 34 gives 34, none gives 10.
  const paddingBottom = useKeyboardVisible() ? 10 : Math.max(bottom, 10);
  // The choices are collected at the press, so they hold the latest corrections and omissions
  // together with the attach switch, which lives in the screen above.
  return (
    <View style={[own.bar, { paddingBottom, borderTopColor: frame.colors.border }]}>
      <SwitchRow
        frame={frame}
        label="附带原图（折叠存放）"
        testID="photo-review-attach-switch"
        value={attachPhotos}
        onChange={props.onAttachPhotosChange}
        style={own.attach}
      />
      <SheetButton
        frame={frame}
        variant="primary"
        label={review.target.mode === "new" ? "采纳并新建脑图" : "追加到选中节点"}
        testID="photo-review-apply-btn"
        style={own.apply}
        busy={Boolean(flow.busyMessage)}
        onPress={() =>
          props.run(() => actions.applyPhotoMindmapReview(state.choices(attachPhotos)))
        }
      />
    </View>
  );
}

/** The draft beside the photos that it was read from. Mount a fresh one for each draft. */
export function ReviewBody(props: ReviewBodyProps) {
  const { frame, review, error, signInButton } = props;
  // The state starts from its initial values at mount and does not reset when review changes.
  // Without the draft's id as key, corrections and omissions stored by node id would carry over to
  // the next draft.
  const state = useReview(review);
  const { width, height } = useWindowDimensions();
  // On a phone that lies on its side, photos above the draft would leave it no room.
  const wide = useLayoutMetrics().isExpanded || width > height;
  // The error stands right above the apply bar, outside the preview, so it stays in view however
  // far that is scrolled.
  return (
    <View style={[frame.styles.flex, wide && own.sideBySide]}>
      <PhotoPane frame={frame} state={state} wide={wide} />
      <View style={FILL_ROW}>
        <DraftTools frame={frame} state={state} warnings={review.draft.warnings} />
        <Preview {...props} state={state} />
        {error ? (
          <View style={[own.error, { borderTopColor: frame.colors.danger }]}>
            <Text role="alert" style={frame.styles.errorText}>
              {error}
            </Text>
            {signInButton}
          </View>
        ) : null}
        <ApplyBar {...props} state={state} />
      </View>
    </View>
  );
}

/**
 * The switch may shrink below its 208 in a narrow window, which leaves room for the apply button.
 */
const own = StyleSheet.create({
  sideBySide: { flexDirection: "row" },
  preview: { flex: 1, overflow: "hidden" },
  error: { ...padding(14, 8), borderTopWidth: HAIRLINE, gap: 8 },
  bar: {
    ...ROW,
    justifyContent: "space-between",
    paddingHorizontal: 14,
    paddingTop: 10,
    borderTopWidth: HAIRLINE,
    gap: 8,
  },
  apply: { paddingHorizontal: 14 },
  attach: { flexShrink: 1, width: 208, gap: 4 },
});
