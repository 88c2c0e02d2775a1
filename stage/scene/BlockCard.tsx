/*
 * Draws one block of a scene as a pressable card, in two guises chosen by whether `playing` is
 * given. During a talk the step state sets tint, ring and dimming, and a press passes the block to
 * `onPressBlockText`. In the studio a press selects the block, a tag line sums up its role and
 * timing, and a badge points out trouble with its source. The card holds no state: the selection
 * is read from `canvas` and changed through its callbacks.
 */
import {
  type BlockStepState,
  DIMMED_BLOCK_OPACITY,
  hasBullet,
  isFiniteNumber,
  resolveStageBlockColor,
  type StageBlock,
  type StageThemePalette,
  sanitizeStageBlockText,
} from "@velmora/format";
import { stripInlineMarkdownText } from "@velmora/markdown";
import { Pressable } from "@velmora/platform/Pressable";
import { circle, font, PILL, padding, ROW, touches, UiIcon } from "@velmora/ui";
import { StyleSheet, Text, View, type ViewStyle } from "react-native";
import { dangerWash, outlined, perTheme, stageStyles, warningWash } from "../controls/themeStyles";
import { BlockContent } from "./BlockContent";
import { blockRoleLabelZh, dotted, twoDigits } from "./labels";
import type { StageCanvasProps } from "./sceneProps";

/**
 * `SceneBody` leaves out a block whose step state says that it is not shown, so the card does not
 * look at `shown` itself.
 */
interface BlockCardProps {
  canvas: StageCanvasProps;
  block: StageBlock;
  /** Absent in the studio. */
  playing?: BlockStepState;
  /** Its place in a numbered sequence. */
  number?: number;
}

/**
 * The order is a ranking: `find` takes the first flag that is set, so a missing source hides the
 * notice of a changed one. `flag` is used as a key of the block and `tone` as a key of the theme,
 * so both must name existing fields.
 */
const SOURCE_TROUBLES = [
  {
    flag: "sourceMissing",
    tone: "danger",
    wash: dangerWash(0.12),
    text: "源节点已缺失",
    label: "修复缺失的源节点",
  },
  {
    flag: "sourceChanged",
    tone: "warning",
    wash: warningWash(0.14),
    text: "源节点已更新",
    label: "处理源节点变更",
  },
] as const;

type SourceTrouble = (typeof SOURCE_TROUBLES)[number];

export function BlockCard({ canvas, block, playing, number }: BlockCardProps) {
  const { theme } = canvas;
  const styles = stylesOf(theme);
  // Neither the selection nor source trouble shows during a talk, even while the canvas still
  // holds a selected id.
  const selected = !playing && block.id === canvas.selectedBlockId;
  const trouble = playing ? undefined : SOURCE_TROUBLES.find(({ flag }) => block[flag]);
  // False without a number, which React draws as nothing and which lets the bullet take its place
  // during a talk.
  const numberBadge = number !== undefined && (
    <Text style={styles.number}>{twoDigits(number)}</Text>
  );

  // Later styles win: a selected card with source trouble gets the accent ring instead of the
  // trouble's border colour, and the rule of a quote replaces the left edge of either. The studio
  // has no step state, so a block with a finite `emphasizeAt` is drawn emphasized there; in a talk
  // `??` lets a false from the step state stand.
  return (
    <View>
      <Pressable
        testID={`jor-stage-block-${block.id}`}
        accessibilityRole={playing ? "text" : "button"}
        aria-label={spokenText(block)}
        onPress={() =>
          playing ? canvas.onPressBlockText?.(block) : canvas.onSelectBlock?.(block.id)
        }
        style={[
          styles.card,
          playing && styles.numberBeside,
          trouble && { borderColor: theme[trouble.tone] },
          (selected || playing?.emphasized) && styles.tinted,
          (selected || playing?.focused) && styles.ringed,
          playing?.dimmed && styles.dimmed,
          block.role === "quote" && quoteRule(block, theme),
        ]}
      >
        {playing ? (
          numberBadge || (hasBullet(block) && <View style={styles.bullet} />)
        ) : (
          <View style={[styles.meta, trouble && styles.besideBadge]}>
            {numberBadge}
            <Text style={styles.tag}>{studioTag(block)}</Text>
          </View>
        )}
        <View style={playing ? stageStyles(theme).fill : touches.none}>
          <BlockContent
            canvas={canvas}
            block={block}
            emphasized={playing?.emphasized ?? isFiniteNumber(block.emphasizeAt)}
          />
        </View>
      </Pressable>
      {/* Laid over the card, since a button cannot hold another. */}
      {trouble && <SourceBadge canvas={canvas} block={block} trouble={trouble} />}
    </View>
  );
}

function SourceBadge({
  canvas,
  block,
  trouble,
}: {
  canvas: StageCanvasProps;
  block: StageBlock;
  trouble: SourceTrouble;
}) {
  const styles = stylesOf(canvas.theme);
  // One theme colour serves the outline, the icon and the text, so the badge matches the border
  // that the card takes from the same tone.
  const color = canvas.theme[trouble.tone];
  return (
    <Pressable
      role="button"
      aria-label={trouble.label}
      hitSlop={10}
      onPress={() => {
        // Selects first, so that the block is already the selected one when its repair is
        // requested. A canvas may leave out either callback.
        canvas.onSelectBlock?.(block.id);
        canvas.onRequestRepairBlock?.(block);
      }}
      style={[styles.badge, outlined(trouble.wash, color)]}
    >
      <UiIcon name="warning" size={12} color={color} />
      <Text style={[styles.tag, { color }]}>{trouble.text}</Text>
    </Pressable>
  );
}

function spokenText(block: StageBlock): string {
  // Markdown marks would be noise to a screen reader, so they are stripped. If no text remains,
  // the label names the kind of block, so that the card does not go unnamed.
  const text = stripInlineMarkdownText(sanitizeStageBlockText(block));
  return text || (block.role === "image" ? "演说插图" : blockRoleLabelZh(block.role));
}

/**
 * `appearAt` counts from 0 and the tag from 1, so a 2 reads 第 3 步; a 0 is there from the start and
 * gets no mention. The other two are tested for being finite because 0 is a meaningful step for
 * them, which a plain truth test would miss.
 */
function studioTag({ role, appearAt = 0, focusAt, emphasizeAt }: StageBlock): string {
  return dotted(
    blockRoleLabelZh(role),
    appearAt > 0 && `第 ${appearAt + 1} 步`,
    isFiniteNumber(focusAt) && "聚焦",
    isFiniteNumber(emphasizeAt) && "强调",
  );
}

/**
 * Sets the left edge alone, so the card's other three edges keep their outline or ring. A colour
 * that does not resolve gives way to the accent.
 */
function quoteRule({ color }: StageBlock, theme: StageThemePalette): ViewStyle {
  return {
    borderLeftWidth: 4,
    borderLeftColor: resolveStageBlockColor(color, theme) ?? theme.accent,
  };
}

/**
 * `besideBadge` and `badge` belong together. The badge is placed absolutely and takes up no room,
 * so the tag row keeps 100 points free on its right; longer texts in `SOURCE_TROUBLES` would need
 * more.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    card: {
      ...padding(14, 11),
      ...outlined(theme.surface, theme.border),
      borderRadius: 14,
      gap: 4,
    },
    numberBeside: { ...ROW, gap: 12 },
    bullet: { ...circle(7), alignSelf: "flex-start", marginTop: 9, backgroundColor: theme.accent },
    tinted: { backgroundColor: theme.accentSoft },
    // The padding gives way to the wider border, so that the text stays where it is.
    ringed: { ...padding(13, 10), borderWidth: 2, borderColor: theme.accent },
    dimmed: { opacity: DIMMED_BLOCK_OPACITY },
    meta: { ...ROW, gap: 8 },
    besideBadge: { paddingRight: 100, minHeight: 20 },
    number: {
      ...font(12, 18, "700"),
      ...padding(8, 2),
      ...PILL,
      overflow: "hidden",
      fontVariant: ["tabular-nums"],
      color: theme.accent,
      backgroundColor: theme.accentSoft,
    },
    tag: { ...font(11, 16, "600"), flexShrink: 1, color: theme.muted },
    badge: { ...ROW, ...PILL, ...padding(8, 2), position: "absolute", top: 10, right: 10, gap: 4 },
  }),
);
