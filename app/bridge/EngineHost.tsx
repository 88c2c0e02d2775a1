/*
 * Mounts the web view that runs the engine page and passes its handle, messages, load end and
 * failures to the bridge. Each event carries the generation it was rendered with, so the bridge
 * can tell a late event of a replaced page from one of the current page.
 */
import { BUILD_SETTINGS } from "@velmora/platform/buildSettings";
import { EngineWebView, type EngineWebViewHandle } from "@velmora/platform/EngineWebView";
import { memo, useCallback } from "react";
import { StyleSheet, View } from "react-native";
import type { EngineBridge } from "./EngineBridge";
import { ENGINE_HTML } from "./engineHtml";

interface EngineHostProps {
  bridge: EngineBridge;
  generation: number;
}

/** Holds the engine page out of sight, and loads it afresh for every generation. */
export const EngineHost = memo(function EngineHost({ bridge, generation }: EngineHostProps) {
  // React calls a changed ref callback with null and then with the handle again. Keeping one
  // callback per bridge avoids detaching the web view on a mere render.
  const attach = useCallback(
    (webView: EngineWebViewHandle | null) => {
      bridge.engineWebView = webView;
    },
    [bridge],
  );

  return (
    <View style={styles.host} collapsable={false} focusable={false} aria-hidden>
      <EngineWebView
        key={generation}
        ref={attach}
        html={ENGINE_HTML}
        baseUrl={BUILD_SETTINGS.engineBaseUrl}
        onMessage={(text) => bridge.handleEngineMessage(generation, text)}
        onLoadEnd={() => bridge.handleLoadEnd(generation)}
        onFailure={(description) => bridge.handlePageFailure(generation, description)}
      />
    </View>
  );
});

const styles = StyleSheet.create({
  host: {
    position: "absolute",
    left: -1000,
    top: -1000,
    width: 1,
    height: 1,
    opacity: 0,
    pointerEvents: "none",
  },
});
