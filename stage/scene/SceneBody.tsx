/*
 * Arranges the visible blocks of a scene, either in columns or freely placed on a canvas.
 * `SceneBody` picks the arrangement and hands it `renderBlock`, which decides for one block
 * whether it shows, how it looks at the current step and which number it bears. The arrangements
 * therefore deal with places alone and know nothing of steps. `FreeCanvas` is the one with state:
 * it draws with assumed sizes first and again once its parts are measured.
 */
import {
  blockStatesAt,
  clampColumnRatio,
  filterVisibleCanvasBlocks,
  placeOnFreeCanvas,
  STAGE_LAYOUTS,
  type StageBlock,
  splitColumns,
  usesFreeCanvas,
} from "@velmora/format";
import { font } from "@velmora/ui";
import { type ReactNode, useMemo, useState } from "react";
import { type LayoutChangeEvent, StyleSheet, Text, View } from "react-native";
import { outlined, perTheme, stageStyles } from "../controls/themeStyles";
import { BlockCard } from "./BlockCard";
import { freeCanvasHeight } from "./freeCanvas";
import { RelationPanel } from "./RelationPanel";
import type { StageCanvasProps } from "./sceneProps";

/**
 * `renderBlock` takes its parameters in the order of an `Array.map` callback, which lets `Columns`
 * pass it to `map` directly.
 */
interface LayoutProps {
  canvas: StageCanvasProps;
  body: StageBlock[];
  renderBlock(block: StageBlock, position: number): ReactNode;
}

/** The blocks below the heading, arranged by the scene's layout. */
export function SceneBody({ canvas }: { canvas: StageCanvasProps }) {
  const { scene, theme, mode, currentStep } = canvas;
  // Both memos must run before the early return below, as React needs the same hooks on each
  // render. Keeping `body` stable also spares the step states from being rebuilt while scene and
  // step are unchanged.
  const body = useMemo(() => filterVisibleCanvasBlocks(scene), [scene]);
  const stateOf = useMemo(() => blockStatesAt(body, currentStep), [body, currentStep]);
  const styles = stylesOf(theme);
  const { card, stack } = stageStyles(theme);

  if (body.length === 0) {
    return (
      <View style={card}>
        <Text style={styles.emptyText}>
          {mode === "studio"
            ? "这一幕还没有正文内容，可在工作台添加要点、图片或从导图插入节点"
            : "这一幕仅有主标题"}
        </Text>
      </View>
    );
  }

  // A layout name that is not in the list is treated as a thesis.
  const layout = STAGE_LAYOUTS.find((name) => name === scene.layout) ?? "thesis";
  function renderBlock(block: StageBlock, position: number) {
    const playing = mode === "play" ? stateOf(block) : undefined;
    // Compares with false because undefined stands for the studio, where a block is drawn whatever
    // its step.
    if (playing?.shown === false) return null;
    // The number follows from the position passed in, hidden blocks included: position 2 reads 3
    // even while the two before it have yet to appear, so numbers do not shift during a talk.
    const number = layout === "sequence" ? position + 1 : undefined;
    return (
      <BlockCard key={block.id} canvas={canvas} block={block} playing={playing} number={number} />
    );
  }

  // Both candidates are defined at module level. A component created in here would be a new type
  // on each render, and the canvas would lose its measurements.
  const Layout = usesFreeCanvas(layout, body) ? FreeCanvas : Columns;
  return (
    <View testID={`jor-stage-layout-${layout}`} style={stack}>
      <Layout canvas={canvas} body={body} renderBlock={renderBlock} />
      {layout === "relation" && <RelationPanel theme={theme} scene={scene} />}
    </View>
  );
}

function Columns({ canvas: { scene, theme, isNarrowPortrait }, body, renderBlock }: LayoutProps) {
  // Without a split, the blocks simply follow one another in their order.
  const split = splitColumns(scene.layout, body);
  if (!split) return body.map(renderBlock);

  const ratio = clampColumnRatio(scene.columnRatio);
  const styles = stylesOf(theme);
  // A ratio of 0.6 gives flex values of 60 and 40. An empty column is left out and the other fills
  // the row, except in a contrast, where the empty side keeps its place. In narrow portrait the
  // columns are stacked and the shares do not apply.
  const column = (blocks: StageBlock[], share: number) =>
    (blocks.length > 0 || scene.layout === "contrast") && (
      // Shares that add up to less than one would leave the rest of the row empty.
      <View style={[styles.column, !isNarrowPortrait && { flex: share * 100 }]}>
        {blocks.map(renderBlock)}
      </View>
    );
  return (
    <View style={isNarrowPortrait ? styles.stacked : styles.sideBySide}>
      {column(split.main, ratio)}
      {column(split.side, 1 - ratio)}
    </View>
  );
}

/**
 * Both sides of a measurement must exceed this, or the last size is kept, so a canvas that is
 * briefly collapsed does not throw the cards together.
 */
const MIN_MEASURED_SIZE = 120;

function FreeCanvas({ canvas: { theme, compactLandscape }, body, renderBlock }: LayoutProps) {
  // Assumed size for the first render, until `measure` reports the real one.
  const [size, setSize] = useState({ width: 320, height: 280 });
  function measure({ nativeEvent: { layout } }: LayoutChangeEvent) {
    if (Math.min(layout.width, layout.height) > MIN_MEASURED_SIZE) setSize(layout);
  }
  // Keyed by block id. The setter below takes a function because several cards can report before
  // the next render, and spreading a captured object would lose the earlier reports.
  const [cardHeights, setCardHeights] = useState<Record<string, number>>({});
  // Absolutely placed cards do not stretch their parent, so the height has to be computed from
  // them. The measured cards can raise the floor of 210 or 300 but not lower it.
  const minHeight = Math.max(compactLandscape ? 210 : 300, freeCanvasHeight(body, cardHeights));
  const styles = stylesOf(theme);
  return (
    <View onLayout={measure} style={[styles.free, { minHeight }]}>
      {body.map((block, position) => (
        <View
          key={block.id}
          onLayout={({ nativeEvent: { layout } }) =>
            setCardHeights((heights) => ({ ...heights, [block.id]: layout.height }))
          }
          style={[styles.placed, placeOnFreeCanvas(block, size)]}
        >
          {renderBlock(block, position)}
        </View>
      ))}
    </View>
  );
}

/**
 * `minWidth: 0` lets a column become narrower than its content, so long text does not upset the
 * shares. The free canvas clips whatever reaches past its rounded border.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    emptyText: { ...font(14, 21), paddingVertical: 20, textAlign: "center", color: theme.muted },
    stacked: { gap: 12 },
    sideBySide: { flexDirection: "row", alignItems: "flex-start", gap: 12 },
    column: { gap: 10, minWidth: 0 },
    free: { ...outlined(theme.surfaceAlt, theme.border), borderRadius: 16, overflow: "hidden" },
    placed: { position: "absolute" },
  }),
);
