import { setBackgroundColorAsync } from "expo-system-ui";
import { Appearance } from "react-native";

/** Makes the system's own controls light or dark, or hands the choice back to the system. */
export function overrideAppearance(mode: "system" | "light" | "dark"): void {
  Appearance.setColorScheme(mode === "system" ? "auto" : mode);
}

/** Colours what shows behind the application while its window is resized or rotated. */
export function setWindowColor(color: string): void {
  setBackgroundColorAsync(color).catch(() => {});
}
