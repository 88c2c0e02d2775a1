/*
 * Renders the inside of a block's card: a picture with its caption, inline text or a piece of
 * Markdown. Size, colour and alignment are worked out from block and theme up front and shared by
 * the branches that draw text. Pictures go through `usePictureLoad`, and where none can be shown,
 * a notice explains why in words chosen for the audience or for the person editing.
 */
import {
  isInlineBlock,
  resolveStageBlockColor,
  type StageBlock,
  sanitizeStageBlockText,
  stageBlockType,
} from "@velmora/format";
import { Picture } from "@velmora/platform/Picture";
import { CENTERED, font, NativeRichInline, UiIcon } from "@velmora/ui";
import { StyleSheet, Text, View } from "react-native";
import { StageMarkdown } from "../controls/StageMarkdown";
import { outlined, perTheme } from "../controls/themeStyles";
import { resolveBlockImageUri } from "./imageAddress";
import type { StageCanvasProps } from "./sceneProps";
import { usePictureLoad } from "./usePictureLoad";

const BLANK_BLOCK = "（空白内容块）";
const CODE_BACKGROUND = "rgba(128, 148, 138, 0.18)";

interface BlockProps {
  canvas: StageCanvasProps;
  block: StageBlock;
}

/**
 * `textAlign` places lines within a text, while `alignSelf` places a whole box, for content that
 * cannot align its own lines. A missing `align` falls through to the last case.
 */
export function alignmentOf(align: StageBlock["align"]) {
  if (align === "center") return { textAlign: "center", alignSelf: "center" } as const;
  if (align === "end") return { textAlign: "right", alignSelf: "flex-end" } as const;
  return { textAlign: "left", alignSelf: "stretch" } as const;
}

export function BlockContent({ canvas, block, emphasized }: BlockProps & { emphasized: boolean }) {
  const { theme, compactLandscape: compact } = canvas;
  const { fontSize, lineHeight, fontWeight, italic, tone } = stageBlockType(block, {
    emphasized,
    compact,
  });
  const { textAlign, alignSelf } = alignmentOf(block.align);
  // The block's own colour comes first. Without one, the tone from `stageBlockType` picks a colour
  // of the theme.
  const color = resolveStageBlockColor(block.color, theme) ?? theme[tone];
  const look = { fontSize, lineHeight, color, textAlign };
  const text = sanitizeStageBlockText(block).trim();
  // Serves captions, inline blocks and the blank notice alike. Links keep the accent colour but
  // are not interactive, as presses belong to the card around the text.
  const inline = (content: string) => (
    <NativeRichInline
      {...look}
      text={content}
      style={[look, { fontWeight, fontStyle: italic ? "italic" : "normal" }]}
      linkColor={theme.accent}
      interactiveLinks={false}
      codeBg={CODE_BACKGROUND}
    />
  );

  // Has to come before the test for blank text, since a picture without a caption is not a blank
  // block. The key on `assetId` mounts a new `BlockImage` when the block gets another picture, so
  // the loading state of the old one is not carried over.
  if (block.role === "image") {
    return (
      <View style={stylesOf(theme).figure}>
        <BlockImage key={block.assetId} canvas={canvas} block={block} caption={text} />
        {text ? inline(text) : null}
      </View>
    );
  }
  // Blank text goes the inline way whatever the kind of block, so that the notice appears. Note
  // that the test uses the sanitized text, while the Markdown view below receives the block's
  // source.
  if (!text || isInlineBlock(block)) return inline(text || BLANK_BLOCK);
  // Markdown has no alignment of its own, so it is placed as a whole.
  return (
    <View style={{ alignSelf, maxWidth: "100%" }}>
      <StageMarkdown
        theme={theme}
        text={block.markdown ?? block.text}
        textColor={color}
        baseFontSize={fontSize}
        baseLineHeight={lineHeight}
      />
    </View>
  );
}

/** Why there is no picture. The audience can do nothing about it, and gets late pictures by itself. */
function absenceOf({ assetId }: StageBlock, { published }: StageCanvasProps, failed: boolean) {
  // Tested first, because someone watching a published talk has no workbench to be sent to.
  if (published) return failed ? "图片加载失败，传到后会自动显示" : "这里还没有图片";
  if (failed) return "图片加载失败，可在工作台替换或重新同步资源";
  // Nothing has failed at this point, so an `assetId` means that a picture is bound but has no
  // address here, and its absence that none was chosen.
  return assetId
    ? "图片尚未传到本机。请在添加它的设备上联网打开演说，再在这里重新打开"
    : "尚未绑定图片，可在工作台选择图片";
}

function BlockImage({ canvas, block, caption }: BlockProps & { caption: string }) {
  const { theme, compactLandscape } = canvas;
  const styles = stylesOf(theme);
  const { attempt, failed, onError } = usePictureLoad(block.assetId, canvas);
  const uri = resolveBlockImageUri(block, canvas);
  // A picture needs an address and no recorded failure; otherwise the notice below takes its
  // place. With `attempt` as the key, a new attempt mounts a fresh `Picture`, which loads again
  // even from an unchanged address.
  if (uri && !failed) {
    return (
      <Picture
        key={attempt}
        uri={uri}
        fit="contain"
        label={caption || "演说插图"}
        onError={onError}
        style={[styles.image, { height: compactLandscape ? 128 : 184 }]}
      />
    );
  }
  return (
    <View testID={`jor-stage-image-fallback-${block.id}`} style={styles.fallback}>
      <UiIcon name="image" color={theme.muted} />
      <Text style={styles.fallbackText}>{absenceOf(block, canvas, failed)}</Text>
    </View>
  );
}

/**
 * The notice has a minimum height and not a fixed one, so that its longer texts can wrap on a
 * narrow card.
 */
const stylesOf = perTheme((theme) =>
  StyleSheet.create({
    figure: { gap: 8, paddingVertical: 3 },
    image: { width: "100%", borderRadius: 10, backgroundColor: theme.surfaceAlt },
    fallback: {
      ...CENTERED,
      ...outlined(theme.surfaceAlt, theme.border),
      minHeight: 112,
      padding: 12,
      gap: 8,
      borderRadius: 10,
      borderStyle: "dashed",
    },
    fallbackText: { ...font(13, 19), textAlign: "center", color: theme.muted },
  }),
);
