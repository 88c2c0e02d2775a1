/*
 * Draws a note as an empty-state message, as plain text or as Markdown blocks. The props are first
 * resolved into one context of colours, sizes and the task handler, which is handed down through
 * the block tree. Only text that is neither blank nor marked as plain gets parsed.
 */
import type { NoteFormat } from "@velmora/format";
import { normalizeLineEnds, parseMarkdownBlocks } from "@velmora/markdown";
import { useMemo } from "react";
import { Pressable, Text } from "react-native";
import type { PresentationFrame } from "../theme/frame";
import { Blocks } from "./Blocks";
import type { BlockContext } from "./BlockText";

export interface NativeMarkdownViewProps {
  text: string;
  /**
   * Anything but "plain", a missing value included, is treated as Markdown.
   */
  format?: NoteFormat;
  frame?: PresentationFrame;
  /** Makes the empty note a button. */
  onPressEdit?: () => void;
  /** The view never changes the text: its owner does, with `toggleMarkdownTaskAtLine`. */
  onToggleTask?: (lineIndex: number) => void;
  compact?: boolean;
  /** Fits wide formulas, tables and code into the width, for readers who cannot scroll them. */
  fitWidth?: boolean;
  /**
   * Withholds the task handler, so boxes show their state but cannot be pressed. `onPressEdit` is
   * not affected.
   */
  readonly?: boolean;
  textColor?: string;
  mutedColor?: string;
  accentColor?: string;
  borderColor?: string;
  surfaceRaisedColor?: string;
  baseFontSize?: number;
  baseLineHeight?: number;
}

/**
 * A colour comes from its own prop, then the frame, then a fixed value, and only null or undefined
 * moves on to the next. Sizes skip the frame, and a base size beats `compact`, which still sets
 * the gap: `baseFontSize` 16 in a compact view gives 16 with a gap of 6.
 */
function contextOf({ frame, compact, ...props }: NativeMarkdownViewProps): BlockContext {
  const colors = frame?.colors;
  return {
    text: props.textColor ?? colors?.textPrimary ?? "#202723",
    muted: props.mutedColor ?? colors?.textSecondary ?? "#59664E",
    accent: props.accentColor ?? colors?.brand ?? "#536D32",
    border: props.borderColor ?? colors?.border ?? "#E2E5D2",
    raised: props.surfaceRaisedColor ?? colors?.surfaceRaised ?? "#F5F6F2",
    fontSize: props.baseFontSize ?? (compact ? 13 : 14),
    lineHeight: props.baseLineHeight ?? (compact ? 20 : 22),
    gap: compact ? 6 : 10,
    fitWidth: props.fitWidth,
    onToggleTask: props.readonly ? undefined : props.onToggleTask,
  };
}

/**
 * Separate from `NativeMarkdownView` because that one returns early, and a hook must not come
 * after a conditional return. The memo depends on the text alone, so new colours or handlers reuse
 * the parsed blocks.
 */
function MarkdownNote({ text, context }: { text: string; context: BlockContext }) {
  const blocks = useMemo(() => parseMarkdownBlocks(text), [text]);
  return <Blocks blocks={blocks} context={context} depth={0} />;
}

export function NativeMarkdownView(props: NativeMarkdownViewProps) {
  const { text, format, onPressEdit } = props;
  const context = contextOf(props);
  const type = { fontSize: context.fontSize, lineHeight: context.lineHeight };

  // White space alone counts as empty, whatever the format.
  if (!text.trim()) {
    const style = [type, { color: context.muted }];
    if (!onPressEdit) return <Text style={style}>暂无备注内容。</Text>;
    return (
      <Pressable role="button" aria-label="编辑备注内容" onPress={onPressEdit}>
        <Text style={style}>暂无备注内容，轻点此处或切换到「编辑」撰写。</Text>
      </Pressable>
    );
  }
  if (format === "plain") {
    return (
      <Text selectable style={[type, { color: context.text }]}>
        {normalizeLineEnds(text)}
      </Text>
    );
  }
  return <MarkdownNote text={text} context={context} />;
}
