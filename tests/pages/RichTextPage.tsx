/*
 * Renders one test page that sets a rich inline line, a whole Markdown note and a title form on
 * the same themed frame. The note lives in page state: toggling a task rewrites its source, which
 * flows back into the view and into a hidden text for inspection. The form keeps its own state and
 * shares nothing with the note but the frame.
 */
import { toggleMarkdownTaskAtLine } from "@velmora/markdown";
import { palette } from "@velmora/tokens";
import {
  ConfirmedTextInput,
  type ConfirmedTextInputHandle,
  frameFor,
  NativeMarkdownView,
  NativeRichInline,
  type PresentationFrame,
} from "@velmora/ui";
import { useRef, useState } from "react";
import { Pressable, ScrollView, Text, useColorScheme } from "react-native";
import { SAMPLE_NOTE } from "./sampleNote";

/** Its owner never echoes Latin letters, as one that lags behind a composition would not. */
function TitleForm({ frame: { colors } }: { frame: PresentationFrame }) {
  const input = useRef<ConfirmedTextInputHandle>(null);
  const [title, setTitle] = useState("");
  const [saved, setSaved] = useState<string[]>([]);
  const color = colors.textPrimary;
  // Stores what endEditing yields rather than `title`, from which every lowercase a to z has been
  // stripped. Without a mounted input it adds an empty string.
  const save = async () => setSaved([...saved, (await input.current?.endEditing()) ?? ""]);
  return (
    <>
      <ConfirmedTextInput
        ref={input}
        testID="title"
        value={title}
        onChangeText={(text) => setTitle(text.replace(/[a-z]/g, ""))}
        onSubmitEditing={save}
        style={{ color, borderWidth: 1, borderColor: colors.border, padding: 8 }}
      />
      <Pressable testID="save" onPress={save}>
        <Text style={{ color }}>保存</Text>
      </Pressable>
      <Text testID="saved" style={{ color }}>
        {saved.join("|")}
      </Text>
    </>
  );
}

export function RichTextPage() {
  const frame = frameFor(useColorScheme() === "dark" ? palette.dark : palette.light);
  const [note, setNote] = useState(SAMPLE_NOTE);
  // Passed both as separate props and as a style, so the two stay in step. The line height is 1.5
  // times the font size.
  const look = { color: frame.colors.textPrimary, fontSize: 17, lineHeight: 25.5 };
  return (
    <ScrollView
      style={{ backgroundColor: frame.colors.surface }}
      contentContainerStyle={{ padding: 16, gap: 12 }}
    >
      <NativeRichInline
        text="1. **标题**里的 $\sum_{i=1}^n i$ 和[链接](https://example.com/b)"
        {...look}
        style={look}
        textAlign="center"
        interactiveLinks={false}
      />
      <NativeMarkdownView
        text={note}
        frame={frame}
        onToggleTask={(line) => setNote(toggleMarkdownTaskAtLine(note, line))}
      />
      <TitleForm frame={frame} />
      <Text testID="source" style={{ display: "none" }}>
        {note}
      </Text>
    </ScrollView>
  );
}
