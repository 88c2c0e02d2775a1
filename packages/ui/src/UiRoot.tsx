/*
 * Wraps the application in its providers and carries the theme out to the system. The presentation
 * frame supplies the root style, the canvas colour and the darkness that picks the status bar
 * text, while the stored preference supplies the theme mode.
 */
import { overrideAppearance, setWindowColor } from "@velmora/platform/appearance";
import { KeySurface } from "@velmora/platform/hardwareKeys";
import { useAppPreferences } from "@velmora/storage";
import { type ReactNode, useEffect } from "react";
import { StatusBar } from "react-native";
import { GestureHandlerRootView } from "react-native-gesture-handler";
import { SafeAreaProvider } from "react-native-safe-area-context";
import { OverlayHostProvider } from "./overlay/OverlayHost";
import { usePresentationFrame } from "./theme/usePresentationFrame";

/** What every screen stands on: gestures, keys, safe area, system appearance and the overlay layer. */
export function UiRoot({ children }: { children: ReactNode }) {
  const { frame, dark } = usePresentationFrame();
  const { themeMode } = useAppPreferences();
  const { canvas } = frame.colors;
  // The arrow hands back the result of the call, so a function returned from it runs as the
  // effect's cleanup before the next mode applies and on unmount.
  useEffect(() => overrideAppearance(themeMode), [themeMode]);
  useEffect(() => setWindowColor(canvas), [canvas]);

  return (
    <GestureHandlerRootView style={frame.styles.screen}>
      <SafeAreaProvider>
        <StatusBar barStyle={dark ? "light-content" : "dark-content"} />
        <KeySurface>
          <OverlayHostProvider>{children}</OverlayHostProvider>
        </KeySurface>
      </SafeAreaProvider>
    </GestureHandlerRootView>
  );
}
