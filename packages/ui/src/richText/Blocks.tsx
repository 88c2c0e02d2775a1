// biome-ignore-all lint/suspicious/noArrayIndexKey: parsed text has no identity but its position
import type { MarkdownBlock, MarkdownList } from "@velmora/markdown";
import { Fragment } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { type BlockContext, BlockText } from "./BlockText";
import { ListItemRow } from "./ListItemRow";
import { NativeMathSvg } from "./NativeMathSvg";
import { NoteImage } from "./NoteImage";
import { TableBlock } from "./TableBlock";

/**
 * Fixed sizes by level, independent of the context's font size: a level 1 heading is 20 on 27 even
 * where body text is 13.
 */
const HEADING_SIZES = {
  1: { fontSize: 20, lineHeight: 27 },
  2: { fontSize: 18, lineHeight: 25 },
  3: { fontSize: 16, lineHeight: 23 },
  4: { fontSize: 15, lineHeight: 21 },
  5: { fontSize: 14, lineHeight: 20 },
  6: { fontSize: 13, lineHeight: 19 },
};

interface Placement {
  context: BlockContext;
  /**
   * Grows by one inside each list item or quote, and sets how far list rows are indented.
   */
  depth: number;
}

/**
 * A box with an optional language label above the code. With `fitWidth` the code wraps inside the
 * box; otherwise it sits in a horizontal scroller, so that long lines keep their length.
 */
function CodeBlock({
  lang,
  value,
  context,
}: {
  lang?: string;
  value: string;
  context: BlockContext;
}) {
  const rule = { borderColor: context.border };
  // An empty value becomes a single space, so that the box keeps the height of one line.
  const code = (
    <Text selectable style={[styles.code, { color: context.text }]}>
      {value || " "}
    </Text>
  );
  return (
    <View style={[styles.codeBox, rule, { backgroundColor: context.raised }]}>
      {lang ? (
        <Text style={[styles.language, rule, { color: context.muted }]}>{lang.toUpperCase()}</Text>
      ) : null}
      {context.fitWidth ? (
        code
      ) : (
        <ScrollView horizontal showsHorizontalScrollIndicator={false}>
          {code}
        </ScrollView>
      )}
    </View>
  );
}

/**
 * Puts each item's row above its nested blocks, which go back through `Block` one level deeper.
 * The padding of a nested block that is not a list has to match the row in `ListItemRow`: at depth
 * 1 and font size 14, the row has 16 of padding, a marker of at least 14 and a gap of 6, so its
 * text starts at 36, and 22 + 14 gives the same 36. Changing one side alone moves the two apart.
 */
function ListBlock({ list, context, depth }: { list: MarkdownList } & Placement) {
  return (
    <View style={{ gap: context.gap / 2 }}>
      {list.items.map((item, position) => (
        <Fragment key={position}>
          <ListItemRow
            list={list}
            item={item}
            position={position}
            depth={depth}
            context={context}
          />
          {item.subLists.map((block, index) => (
            // A list indents itself; anything else is set under the item's text.
            <View
              key={index}
              style={block.type !== "list" && { paddingLeft: 22 + 14 * Math.min(3, depth) }}
            >
              <Block block={block} first={index === 0} context={context} depth={depth + 1} />
            </View>
          ))}
        </Fragment>
      ))}
    </View>
  );
}

/**
 * Chooses the drawing by the block's type. Lists and quotes lead back here for their contents, so
 * the views nest as the parsed tree does. Only headings read `first`.
 */
function Block({
  block,
  first,
  context,
  depth,
}: { block: MarkdownBlock; first: boolean } & Placement) {
  const raised = { backgroundColor: context.raised };
  switch (block.type) {
    case "heading":
      // A heading that follows a sibling gets 4 of margin on top of the usual gap. Levels 5 and 6,
      // at sizes 14 and 13, are also muted.
      return (
        <View role="heading" style={!first && styles.laterHeading}>
          <BlockText
            nodes={block.children}
            context={context}
            {...HEADING_SIZES[block.level]}
            color={block.level >= 5 ? context.muted : context.text}
            style={styles.heading}
          />
        </View>
      );
    case "paragraph": {
      // An image is drawn as a picture only when it is the paragraph's sole node. With text beside
      // it, it stays among the inline nodes.
      const [only] = block.children;
      return block.children.length === 1 && only?.type === "image" ? (
        <NoteImage src={only.src} alt={only.alt} context={context} />
      ) : (
        <BlockText nodes={block.children} context={context} />
      );
    }
    case "hr":
      return <View style={[styles.rule, { backgroundColor: context.border }]} />;
    case "code":
      return <CodeBlock lang={block.lang} value={block.value} context={context} />;
    case "math":
      // Without `fitWidth`, `fit` arrives undefined and takes its default, which lets a display
      // formula scroll.
      return (
        <View style={[styles.formula, raised]}>
          <NativeMathSvg
            tex={block.value}
            display
            fit={context.fitWidth}
            fontSize={context.fontSize}
            color={context.text}
          />
        </View>
      );
    case "blockquote":
      // The copied context mutes the text of everything nested in the quote and leaves the
      // original untouched for the blocks after it. The greater depth also indents a list: in a
      // top-level quote its rows start at 16 instead of 2.
      return (
        <View style={[styles.quote, raised, { borderLeftColor: context.accent }]}>
          <Blocks
            blocks={block.blocks}
            context={{ ...context, text: context.muted }}
            depth={depth + 1}
          />
        </View>
      );
    case "list":
      return <ListBlock list={block} context={context} depth={depth} />;
    case "table":
      return <TableBlock table={block} context={context} />;
  }
}

/**
 * Stacks sibling blocks with the context's gap between them, for a whole note as well as for the
 * inside of a quote. Index 0 counts as first in each, so a heading that opens a quote gets no
 * extra margin.
 */
export function Blocks({ blocks, context, depth }: { blocks: MarkdownBlock[] } & Placement) {
  return (
    <View style={{ gap: context.gap }}>
      {blocks.map((block, index) => (
        <Block key={index} block={block} first={index === 0} context={context} depth={depth} />
      ))}
    </View>
  );
}

/**
 * The code box hides its overflow, so that the label and the scrolled code stay within the rounded
 * corners.
 */
const styles = StyleSheet.create({
  heading: { fontWeight: "700" },
  laterHeading: { marginTop: 4 },
  rule: { height: StyleSheet.hairlineWidth, marginVertical: 4 },
  codeBox: { borderWidth: StyleSheet.hairlineWidth, borderRadius: 8, overflow: "hidden" },
  language: {
    fontFamily: "monospace",
    fontSize: 11,
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  code: { fontFamily: "monospace", fontSize: 13, lineHeight: 19, padding: 10 },
  formula: { borderRadius: 8, padding: 10 },
  quote: {
    borderLeftWidth: 3,
    borderTopRightRadius: 8,
    borderBottomRightRadius: 8,
    paddingHorizontal: 10,
    paddingVertical: 8,
  },
});
