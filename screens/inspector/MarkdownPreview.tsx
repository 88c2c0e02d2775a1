import { NativeMarkdownView, type NativeMarkdownViewProps } from "@velmora/ui";

/** A topic's note, drawn as Markdown unless its format says otherwise. */
export function MarkdownPreview({ format = "markdown", ...view }: NativeMarkdownViewProps) {
  return <NativeMarkdownView {...view} format={format} />;
}
