/*
 * Shows the library with the shell's notice line above it. The model comes from the live model,
 * with busy masked while the map that was left is closing, and the rest comes from the shell's
 * state and its routes. The stack passes inert while a document route slides out, which keeps
 * touches from the whole area.
 */
import { canReachCloud } from "@velmora/model";
import { touches } from "@velmora/ui";
import { useSyncExternalStore } from "react";
import { StyleSheet, Text, View } from "react-native";
import { SafeAreaView } from "react-native-safe-area-context";
import { useRegainedAccess } from "@/cloud/account/useRegainedAccess";
import { LibraryScreen } from "../library/LibraryScreen";
import { useModel } from "./useModel";
import type { HostedProps } from "./useShell";

export function LibraryRoute(props: HostedProps & { inert?: boolean }) {
  const { shell, state, liveModel, actions, frame, reducedMotion, inert } = props;
  const live = useModel(liveModel);
  // This takes the unmasked model. An empty notice removes the line, as it is rendered only for a
  // text.
  useRegainedAccess(canReachCloud(live), state.libraryNotice, () => shell.notify(""));
  // A tap on the next map must not be refused for the sake of the last one.
  const model = state.closingLeftMap ? { ...live, busy: false } : live;
  const { editorPresent } = shell.routes;
  // RouteClosing changes this value outside React, so a plain get() while rendering would miss
  // later changes. It is true as soon as an operation that may open a map begins, before any route
  // exists.
  const behindEditor = useSyncExternalStore(editorPresent.subscribe, editorPresent.get);
  return (
    <SafeAreaView
      edges={["top", "left", "right"]}
      style={[frame.styles.screen, inert && touches.none]}
    >
      {state.libraryNotice !== "" && (
        <View testID="jor-library-notice" style={[frame.styles.notice, own.notice]}>
          <Text role="alert" style={frame.styles.errorText}>
            {state.libraryNotice}
          </Text>
        </View>
      )}
      <LibraryScreen
        model={model}
        actions={actions}
        frame={frame}
        reducedMotion={reducedMotion}
        behindEditor={behindEditor}
        mapsFromOutside={state.mapsFromOutside}
        onOpenStageJoin={shell.openStageJoin}
      />
    </SafeAreaView>
  );
}

const own = StyleSheet.create({ notice: { marginHorizontal: 16, marginTop: 8 } });
