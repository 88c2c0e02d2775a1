import { Dimensions, Keyboard } from "react-native";

/** Where the software keyboard lies, in window pixels. */
export interface KeyboardFrame {
  screenY: number;
  height: number;
}

// Android leaves the navigation bar out of the height, although an edge-to-edge window lies under it.
function toWindowBottom({ screenY, height }: KeyboardFrame): KeyboardFrame {
  const toBottom = Dimensions.get("window").height - screenY;
  return { screenY, height: height > 0 ? Math.max(height, toBottom) : 0 };
}

/** The keyboard's frame, or null while it is hidden. */
export function readKeyboard(): KeyboardFrame | null {
  const frame = Keyboard.isVisible() ? Keyboard.metrics() : undefined;
  return frame ? toWindowBottom(frame) : null;
}

/** Reports each time the keyboard has finished appearing or disappearing. */
export function watchKeyboard(onChange: (frame: KeyboardFrame | null) => void): () => void {
  const registrations = [
    Keyboard.addListener("keyboardDidShow", (event) =>
      onChange(toWindowBottom(event.endCoordinates)),
    ),
    Keyboard.addListener("keyboardDidHide", () => onChange(null)),
  ];
  return () => {
    for (const registration of registrations) registration.remove();
  };
}
