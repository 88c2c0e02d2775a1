/*
 * Draws the controls above the preview and turns presses and typing into changes of the review
 * state. The parts hold no state themselves: they read from the object that useReview returns and
 * call its functions, and the next render brings the result back. A corrected title thus travels
 * through the overrides into the rebuilt document, and from there into the selection strip as well
 * as the field it was typed in.
 */
import { stripInlineMarkdownText } from "@velmora/markdown";
import {
  Chip,
  ChipRow,
  FILL_ROW,
  type PresentationFrame,
  padding,
  ROW,
  surfaces,
  TextField,
} from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { OCCLUDED_MARK } from "./previewDocument";
import type { Review } from "./useReview";

interface ToolsProps {
  frame: PresentationFrame;
  state: Review;
}

/**
 * The const assertion keeps the ids as the literals "outline" and "map", which set({ previewMode:
 * id }) needs to type-check.
 */
const PREVIEW_MODES = [
  { id: "outline", label: "大纲" },
  { id: "map", label: "脑图" },
] as const;

function ModeRow({ frame, state }: ToolsProps) {
  // The count is taken from the corrected document, so the warning chip disappears once the last
  // mark has been edited away. Hiding it at zero is also a precondition of jumpToOccluded, which
  // takes a remainder by that count.
  const { occludedCount, fineTuning, set } = state;
  return (
    <ChipRow scroll>
      {PREVIEW_MODES.map(({ id, label }) => (
        <Chip
          key={id}
          frame={frame}
          label={label}
          testID={`photo-review-mode-${id}`}
          selected={id === state.previewMode}
          onPress={() => set({ previewMode: id })}
        />
      ))}
      {occludedCount > 0 && (
        <Chip
          frame={frame}
          label={`${OCCLUDED_MARK} (${occludedCount})`}
          textStyle={{ color: frame.colors.warning }}
          testID="photo-review-occluded-jump"
          onPress={state.jumpToOccluded}
        />
      )}
      <Chip
        frame={frame}
        label="微调选中"
        testID="photo-review-toggle-edit"
        selected={fineTuning}
        onPress={() => set({ fineTuning: !fineTuning })}
      />
    </ChipRow>
  );
}

function SelectionStrip({ frame, state: { document, included, toggleIncluded } }: ToolsProps) {
  // The root gets no chip because it cannot be left out: inclusion looks at a topic's path below
  // the root only. A draft without nodes shows a lone root, and then the strip vanishes.
  const choices = document.nodes.filter(({ id }) => id !== document.rootId);
  if (choices.length === 0) return null;
  // Both numbers include the root. In a draft of five nodes with one leaf left out, the caption
  // reads 4/5 above four chips. Titles lose their inline Markdown here, and one that is blank
  // afterwards gets a substitute label, so no chip is left without a name.
  return (
    <View testID="photo-review-selection-strip" style={own.strip}>
      <Text style={frame.styles.caption}>
        已选 {included.size}/{document.nodes.length}
      </Text>
      <View style={FILL_ROW}>
        <ChipRow scroll>
          {choices.map(({ id, title }) => (
            <Chip
              key={id}
              frame={frame}
              role="checkbox"
              label={`${included.has(id) ? "✓ " : "○ "}${stripInlineMarkdownText(title).trim() || "未命名节点"}`}
              testID={`photo-review-node-toggle-${id}`}
              selected={included.has(id)}
              onPress={() => toggleIncluded(id)}
              style={own.choice}
            />
          ))}
        </ChipRow>
      </View>
    </View>
  );
}

/**
 * Edits the selected topic, which is the root until another is chosen. The text goes into the
 * overrides at each change, and the value comes back from the rebuilt document. An emptied field
 * stays empty, as an empty override still counts. Mind the two names: the override field is
 * "notes", the node's property is note.
 */
function InlineEditor({ frame, state: { selected, correctSelected } }: ToolsProps) {
  return (
    <View testID="photo-review-inline-editor" style={own.editor}>
      <TextField
        frame={frame}
        placeholder="修改节点标题（支持 $公式$）"
        testID="photo-review-edit-title"
        value={selected?.title}
        onChangeText={(text) => correctSelected("title", text)}
      />
      <TextField
        multiline
        frame={frame}
        placeholder="修改备注推导（Markdown 与 LaTeX 公式）"
        testID="photo-review-edit-note"
        value={selected?.note}
        onChangeText={(text) => correctSelected("notes", text)}
        style={own.note}
      />
    </View>
  );
}

/** What stands above the preview: its modes, the choice of topics and the corrections. */
export function DraftTools({ warnings, ...tools }: ToolsProps & { warnings: string[] }) {
  // The warnings are split off so that the rest, frame and state, can be spread unchanged into
  // each part.
  const { colors, styles } = tools.frame;
  return (
    <View style={[own.tools, surfaces(colors).separator]}>
      <ModeRow {...tools} />
      <SelectionStrip {...tools} />
      {warnings.length > 0 && (
        <Text numberOfLines={2} style={[styles.caption, { color: colors.warning }]}>
          {warnings.join(" · ")}
        </Text>
      )}
      {tools.state.fineTuning && <InlineEditor {...tools} />}
    </View>
  );
}

const own = StyleSheet.create({
  tools: padding(12, 4),
  strip: { ...ROW, paddingLeft: 2, gap: 8 },
  choice: { minHeight: 30, maxWidth: 180, paddingHorizontal: 10 },
  editor: { paddingVertical: 6, gap: 6 },
  note: { minHeight: 56, maxHeight: 88 },
});
