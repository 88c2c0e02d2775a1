import { useAppPreferences } from "@velmora/storage";
import { palette } from "@velmora/tokens";
import { useColorScheme } from "react-native";
import { frameFor, type PresentationFrame } from "./frame";

/** The frame that the theme preference asks for, following the system where it says so. */
export function usePresentationFrame(): { frame: PresentationFrame; dark: boolean } {
  const { themeMode } = useAppPreferences();
  const systemScheme = useColorScheme();
  const dark = (themeMode === "system" ? systemScheme : themeMode) === "dark";
  return { frame: frameFor(dark ? palette.dark : palette.light), dark };
}
