/*
 * Sets a text field beside an optional button. The return key presses the button unless it is
 * disabled or waiting, but the caller's field props are spread after that handler, so an
 * onSubmitEditing of theirs replaces it.
 */
import { SheetButton, TextField } from "@velmora/ui";
import type { ComponentProps } from "react";
import { View } from "react-native";
import { dialogStyles } from "./dialogStyles";

interface FieldWithButtonProps extends ComponentProps<typeof TextField> {
  /** The keyboard's return key presses it too. */
  button?: Omit<ComponentProps<typeof SheetButton>, "frame">;
}

export function FieldWithButton({ button, ...field }: FieldWithButtonProps) {
  const ready = button && !button.disabled && !button.waiting;
  return (
    <View style={dialogStyles.row}>
      <TextField
        returnKeyType="done"
        onSubmitEditing={() => ready && button.onPress?.()}
        {...field}
        style={dialogStyles.fill}
      />
      {button && <SheetButton frame={field.frame} {...button} />}
    </View>
  );
}
