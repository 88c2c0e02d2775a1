/*
 * Offers shape, weight, text colour and fill for one topic. Each control sends a small change that
 * is merged with the topic's present style and goes straight to the document, and the controls
 * then show what the topic holds. Nothing is kept here between renders.
 */
import type { NodeStyle } from "@velmora/format";
import { resolveDocumentPaint, topicTitleLook } from "@velmora/geometry";
import { Chip, ChipRow } from "@velmora/ui";
import { Text } from "react-native";
import { dialogStyles } from "../../dialogs/dialogStyles";
import { SwatchRow } from "../../dialogs/SwatchRow";
import { NODE_FILL_SWATCHES, NODE_TEXT_COLOR_SWATCHES } from "../../dialogs/tables";
import { restyled } from "../topicEdits";
import { type Inspection, Section, SmallButton } from "./Section";

const SHAPES = [
  { shape: "roundrect", label: "圆角" },
  { shape: "rect", label: "直角" },
  { shape: "pill", label: "胶囊" },
] as const;

/** The text colours as the map shows them on this topic. */
function textSwatches({ frame, node, document, mapThemes }: Inspection) {
  const paint = resolveDocumentPaint(document.theme, mapThemes, frame.colors);
  // The position in this pair is the depth: 0 when the topic is the root, 1 when its parent is. A
  // deeper topic gives -1, which the next line turns into 2, so all levels from the second down
  // are treated alike.
  const level = [node.id, node.parentId].indexOf(document.rootId);
  const depth = level < 0 ? 2 : level;
  return NODE_TEXT_COLOR_SWATCHES.map((swatch) => {
    // Tries the swatch on a copy of the topic, with the rest of its style kept, to learn the
    // colour it would really get. The topic itself is not changed.
    const style = { ...node.style, color: swatch.value };
    // A swatch without a value names no colour to resolve, so it is passed on as it is.
    return swatch.value
      ? { ...swatch, shown: topicTitleLook({ ...node, style }, depth, paint).color }
      : swatch;
  });
}

export function AppearanceSection(inspection: Inspection) {
  const { frame, node, actions, testId, send } = inspection;
  // A topic may have no style. It then shows the rounded shape as chosen and bold as off.
  const { style = {} } = node;
  const bold = style.fontWeight === "bold";
  // Null goes through unmerged and stands for a reset of the whole style. An object is merged by
  // restyled, even when its one value is undefined.
  const applyStyle = (change: NodeStyle | null) =>
    send(actions.setNodeStyle(node.id, change && restyled(style, change)));
  const reset = (
    <SmallButton
      frame={frame}
      label="恢复默认"
      testID={testId("jor-node-style-reset")}
      onPress={() => applyStyle(null)}
    />
  );
  return (
    <Section frame={frame} title="节点外观与形状" buttons={reset}>
      <ChipRow>
        {SHAPES.map(({ shape, label }) => (
          <Chip
            key={shape}
            frame={frame}
            label={label}
            testID={testId(`jor-node-shape-${shape}`)}
            selected={shape === (style.shape ?? "roundrect")}
            onPress={() => applyStyle({ shape })}
            style={dialogStyles.evenChip}
          />
        ))}
        <Chip
          frame={frame}
          label="B 加粗"
          testID={testId("jor-node-bold-toggle")}
          selected={bold}
          onPress={() => applyStyle({ fontWeight: bold ? "normal" : "bold" })}
          style={dialogStyles.evenChip}
          textStyle={BOLD}
        />
      </ChipRow>
      <Text style={frame.styles.caption}>文字颜色</Text>
      <SwatchRow
        frame={frame}
        swatches={textSwatches(inspection)}
        labelPrefix="文字颜色"
        value={style.color}
        onChange={(color) => applyStyle({ color })}
      />
      <Text style={frame.styles.caption}>底色填充</Text>
      <SwatchRow
        frame={frame}
        swatches={NODE_FILL_SWATCHES}
        labelPrefix="节点底色"
        value={style.backgroundColor}
        onChange={(backgroundColor) => applyStyle({ backgroundColor })}
      />
    </Section>
  );
}

/**
 * Declared below its use, which works because the component reads it when rendering, after the
 * module has loaded.
 */
const BOLD = { fontWeight: "700" } as const;
