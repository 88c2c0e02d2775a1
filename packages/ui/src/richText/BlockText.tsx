/*
 * Draws the inline content of one block by turning the shared context into the look that the
 * inline renderer takes. A block passes only the values in which it differs.
 */
import type { MarkdownInline } from "@velmora/markdown";
import type { TextStyle } from "react-native";
import { type InlineLook, InlineRun } from "./InlineRun";

/** What every block of a note is drawn with. */
export interface BlockContext {
  text: string;
  muted: string;
  accent: string;
  border: string;
  raised: string;
  fontSize: number;
  lineHeight: number;
  gap: number;
  fitWidth?: boolean;
  /** Absent when tasks cannot be ticked. */
  onToggleTask?: (lineIndex: number) => void;
}

interface BlockTextProps
  extends Partial<Pick<InlineLook, "color" | "fontSize" | "lineHeight" | "textAlign">> {
  nodes: MarkdownInline[];
  context: BlockContext;
  style?: TextStyle;
}

export function BlockText({ nodes, context, style, ...own }: BlockTextProps) {
  // The spread comes last so that a block's own values win over the context's. A key passed as
  // undefined would win too.
  const look = {
    color: context.text,
    fontSize: context.fontSize,
    lineHeight: context.lineHeight,
    ...own,
  };
  // The look goes in twice: a run without formulas reads only the style, while one with formulas
  // needs the colour and sizes as props.
  return (
    <InlineRun
      nodes={nodes}
      {...look}
      style={[look, style]}
      linkColor={context.accent}
      selectable
    />
  );
}
