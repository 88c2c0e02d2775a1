/*
 * Hands the palette's colours to the Markdown view; the caller's props are spread last, so one
 * given there replaces the default set here.
 */
import type { StageThemePalette } from "@velmora/format";
import { NativeMarkdownView, type NativeMarkdownViewProps } from "@velmora/ui";

/** Read-only Markdown in the stage's colours. */
export function StageMarkdown({
  theme,
  ...props
}: NativeMarkdownViewProps & { theme: StageThemePalette }) {
  return (
    <NativeMarkdownView
      readonly
      fitWidth
      textColor={theme.ink}
      mutedColor={theme.muted}
      accentColor={theme.accent}
      borderColor={theme.border}
      surfaceRaisedColor={theme.surfaceAlt}
      {...props}
    />
  );
}
