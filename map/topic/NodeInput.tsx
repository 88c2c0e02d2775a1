import { FONT_WEIGHTS } from "@velmora/geometry";
import { ConfirmedTextInput, caretLook } from "@velmora/ui";
import { StyleSheet } from "react-native";
import type { DocumentViewInputs, InlineEdit } from "../documentViewInputs";

export interface NodeInputProps
  extends Pick<
    DocumentViewInputs,
    "setEditing" | "composedElsewhere" | "frame" | "busy" | "nodeInputRef"
  > {
  editing: InlineEdit;
  onFocus?: () => void;
  onHeight?: (contentHeight: number) => void;
  /** A text that needs more scrolls within the field. */
  maxHeight?: number;
  textColor?: string;
  fontWeight?: keyof typeof FONT_WEIGHTS;
}

/** The field in which a title is edited in place. */
export function NodeInput(props: NodeInputProps) {
  const { editing, setEditing, frame, onHeight, maxHeight = "100%", textColor, fontWeight } = props;
  // A field that is closing reports its text once more, which must not reach another topic's edit.
  const changeText = (text: string) =>
    setEditing((current) => (current?.id === editing.id ? { ...current, text } : current));

  return (
    <ConfirmedTextInput
      ref={props.nodeInputRef}
      testID="jor-node-input"
      aria-label="节点名称"
      value={editing.text}
      autoFocus={!props.composedElsewhere}
      // What was typed ahead of the field, or recovered, is to be continued and not replaced.
      selectTextOnFocus={editing.untouched}
      multiline
      waiting={props.busy}
      placeholder="写下一个想法"
      placeholderTextColor={frame.colors.textSecondary}
      {...caretLook(frame.colors.brand)}
      onFocus={props.onFocus}
      onChangeText={changeText}
      onContentSizeChange={({ nativeEvent }) => onHeight?.(nativeEvent.contentSize.height)}
      style={[
        frame.styles.inlineInput,
        styles.field,
        { maxHeight },
        textColor ? { color: textColor } : null,
        fontWeight && { fontWeight: FONT_WEIGHTS[fontWeight] },
      ]}
    />
  );
}

const styles = StyleSheet.create({
  // As high as its lines, so that its holder can centre it and learn how much room they need.
  field: { alignSelf: "stretch", minHeight: 0 },
});
