/*
 * The root component keeps one controller for its whole life, and renders the screens beside the
 * host of the engine page. Screens receive the model as an observable, while changes to the
 * engine's actions or generation render this component again.
 */
import type { LaunchProperties } from "@velmora/platform/launch";
import { UiRoot } from "@velmora/ui";
import { useLayoutEffect, useState, useSyncExternalStore } from "react";
import { StyleSheet, View } from "react-native";
import { MobilePresentation } from "@/screens/shell/MobilePresentation";
import { EngineHost } from "./bridge/EngineHost";
import { createAppController } from "./controller";

export function App({ qaFailNextWrite, qaGestureProbe }: LaunchProperties) {
  // The initializer runs once, so a later change of qaFailNextWrite has no effect.
  const [controller] = useState(() =>
    createAppController({ qaFailNextWrite: Boolean(qaFailNextWrite) }),
  );
  // A layout effect, so that it precedes the screens' ordinary ones, which may call operations.
  useLayoutEffect(controller.mount, []);
  const engine = useSyncExternalStore(controller.engine.subscribe, controller.engine.get);

  return (
    <UiRoot>
      <View style={styles.fill} collapsable={false}>
        <MobilePresentation
          liveModel={controller.model}
          actions={engine.actions}
          qaGestureProbe={qaGestureProbe === true || qaGestureProbe === "true"}
        />
        <EngineHost bridge={controller.bridge} generation={engine.generation} />
      </View>
    </UiRoot>
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
