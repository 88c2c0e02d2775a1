/*
 * Shows the source photos of a draft with tabs, a zoom button and the quote that the selected
 * topic was read from. Which photo is shown, its zoom and the pane's size live in the review
 * state, so selecting a topic elsewhere can switch the photo here. In a narrow window the pane
 * stands above the draft at one of three heights, the lowest being a bar that opens it again; in a
 * wide one it becomes a side column of fixed share. The only state kept here is the measured box
 * of the photo.
 */
import {
  CENTERED,
  Chip,
  ChipRow,
  FILL_ROW,
  font,
  HAIRLINE,
  type PresentationFrame,
  padding,
  perPalette,
  ROW,
  surfaces,
  Tappable,
  UiIcon,
} from "@velmora/ui";
import { useState } from "react";
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { PhotoImage } from "../PhotoImage";
import { photoLabelOf } from "./previewDocument";
import type { Review } from "./useReview";

/**
 * Multiples of the fitted size, in the order in which the zoom chip steps through them.
 */
const ZOOMS = [1, 1.75, 2.5];
/**
 * The whole height of the collapsed pane, which then holds nothing but the bar.
 */
const BAR_HEIGHT = 44;
/** Of the header and the apply bar together. */
const CHROME_HEIGHT = 124;

const stylesOf = perPalette((colors) =>
  StyleSheet.create({
    pane: { backgroundColor: colors.surfaceRaised },
    above: surfaces(colors).separator,
    beside: { width: "44%", borderRightWidth: HAIRLINE, borderRightColor: colors.border },
    bar: { ...ROW, flex: 1, paddingHorizontal: 16, gap: 8 },
    barText: { ...FILL_ROW, ...font(13, 19, "600"), color: colors.textPrimary },
    tools: { ...ROW, ...padding(10, 2), gap: 6 },
    tool: { minHeight: 32, paddingHorizontal: 11 },
    box: { flex: 1, marginHorizontal: 12, marginBottom: 6 },
    note: { ...CENTERED, flex: 1, padding: 16 },
    evidence: { ...font(12, 18), ...padding(16, 4), color: colors.brand },
  }),
);

interface PaneProps {
  frame: PresentationFrame;
  state: Review;
}

function CollapsedBar({ frame, state }: PaneProps) {
  const styles = stylesOf(frame.colors);
  // Undefined when no photo is there, or when photoIndex is -1 because the selected topic's photo
  // could not be loaded. The label then says so.
  const shown = state.photos[state.photoIndex];
  // Leads back to the default size, also when the pane was expanded before it collapsed.
  return (
    <Tappable
      frame={frame}
      label="展开原图"
      testID="photo-snap-expand-from-bar"
      onPress={() => state.set({ paneSize: "default" })}
      style={styles.bar}
    >
      <UiIcon name="image" size={17} color={frame.colors.brand} />
      <Text style={styles.barText}>
        展开原图 · {shown ? photoLabelOf(shown, state.photoIndex) : "未下载"}
      </Text>
      <Text style={frame.styles.caption}>标准 35%</Text>
    </Tappable>
  );
}

function Tools({ frame, state, resizable }: PaneProps & { resizable: boolean }) {
  const styles = stylesOf(frame.colors);
  // The zoom belongs to the pane and not to a photo, so it stays when another tab is chosen. Past
  // the last step the lookup gives undefined and the cycle starts over: from 2.5 at index 2,
  // ZOOMS[3] is missing, so the zoom becomes 1.
  const { zoom, set } = state;
  const expanded = state.paneSize === "expanded";
  const tool = { frame, style: styles.tool };
  return (
    <View style={styles.tools}>
      <View style={FILL_ROW}>
        <ChipRow scroll>
          {state.photos.map((photo, photoIndex) => (
            <Chip
              {...tool}
              key={photo.blockId}
              label={photoLabelOf(photo, photoIndex)}
              testID={`photo-review-tab-${photoIndex}`}
              selected={photoIndex === state.photoIndex}
              onPress={() => set({ photoIndex })}
            />
          ))}
        </ChipRow>
      </View>
      <Chip
        {...tool}
        label={`${zoom}×`}
        testID="photo-zoom-cycle-btn"
        onPress={() => set({ zoom: ZOOMS[ZOOMS.indexOf(zoom) + 1] ?? 1 })}
      />
      {resizable && (
        <>
          <Chip
            {...tool}
            label="收起"
            testID="photo-snap-collapsed-btn"
            onPress={() => set({ paneSize: "collapsed" })}
          />
          <Chip
            {...tool}
            label={expanded ? "35%" : "60%"}
            testID="photo-snap-toggle-size-btn"
            selected={expanded}
            onPress={() => set({ paneSize: expanded ? "default" : "expanded" })}
          />
        </>
      )}
    </View>
  );
}

/** Unzoomed, the photo fits the room that the tools and the evidence leave it. */
function ZoomedPhoto({ frame, state: { photos, photoIndex, zoom } }: PaneProps) {
  const styles = stylesOf(frame.colors);
  const [box, setBox] = useState({ width: 0, height: 0 });
  const photo = photos[photoIndex];
  // An index of -1 or an empty list ends here. Reviewing and applying the draft go on without the
  // photo.
  if (!photo) {
    return (
      <View style={styles.note}>
        <Text style={frame.styles.emptyMessage}>
          云端原图已过期或未下载，可继续核对与采纳脑图内容。
        </Text>
      </View>
    );
  }
  // A photo of unknown size is taken to be as large as the box. Before the first layout that makes
  // 0 / 0, and the || 0 below turns the NaN into a plain zero.
  const { width = box.width, height = box.height } = photo;
  // Zoomed by its own shape, so that no scrolling leads into empty margins.
  const scale = Math.min(box.width / width, box.height / height) * zoom || 0;
  // Each side is at least the box's, so a fitted photo is centred in it. A 1200×1600 photo in a
  // 300×200 box fits at 0.125, or 150×200, and gets an image of 300×200. At zoom 2.5 the scale is
  // 0.3125 and the image measures 375×500, scrolling both ways. Rounding down keeps fractions from
  // making a fitted photo scroll.
  const size = {
    width: Math.floor(Math.max(box.width, width * scale)),
    height: Math.floor(Math.max(box.height, height * scale)),
  };
  // The box is measured on the outer view, whose size does not depend on the zoomed image inside.
  // Two scroll views are nested because each moves along one axis.
  return (
    <View style={styles.box} onLayout={({ nativeEvent }) => setBox(nativeEvent.layout)}>
      <ScrollView nestedScrollEnabled>
        <ScrollView horizontal>
          <PhotoImage photo={photo} fit="contain" style={size} />
        </ScrollView>
      </ScrollView>
    </View>
  );
}

function usePaneHeight(size: Review["paneSize"]): number {
  const { top, bottom } = useSafeAreaInsets();
  // A window of 800 with insets of 40 and 20 leaves 616, which gives 216 by default and 370
  // expanded. In very low windows the base stays at 340, whose shares of 119 and 204 are then
  // lifted to 168 and 220.
  const base = Math.max(340, useWindowDimensions().height - top - bottom - CHROME_HEIGHT);
  return {
    collapsed: BAR_HEIGHT,
    default: Math.max(168, Math.round(base * 0.35)),
    expanded: Math.max(220, Math.round(base * 0.6)),
  }[size];
}

/** The photos, above the draft or, in a wide window, beside it. */
export function PhotoPane({ wide, ...pane }: PaneProps & { wide: boolean }) {
  const styles = stylesOf(pane.frame.colors);
  const { paneSize, evidence } = pane.state;
  // A wide window ignores the chosen size, so the keyboard cannot collapse the column there, and
  // the choice returns when the window narrows.
  const size = wide ? "expanded" : paneSize;
  const height = usePaneHeight(size);
  const paddingBottom = useSafeAreaInsets().bottom;
  // As a column the pane reaches the bottom of the window and pads for the inset itself. Above the
  // draft it takes the computed height instead, and the apply bar below deals with the inset.
  return (
    <View
      testID="photo-review-top-pane"
      aria-valuetext={size}
      style={[styles.pane, wide ? [styles.beside, { paddingBottom }] : [styles.above, { height }]]}
    >
      {size === "collapsed" ? (
        <CollapsedBar {...pane} />
      ) : (
        <>
          <Tools {...pane} resizable={!wide} />
          <ZoomedPhoto {...pane} />
          {evidence?.quote ? (
            <Text numberOfLines={1} style={styles.evidence}>
              对应识别出处：{evidence.quote}
            </Text>
          ) : null}
        </>
      )}
    </View>
  );
}
