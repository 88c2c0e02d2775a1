/*
 * Shows one document in a navigation route and holds back its removal until the editor is ready.
 * While the guard is up, a removal is caught, its action is kept and the editor's own leave
 * routine runs instead. Once the editor reports that it has closed, the guard drops and the kept
 * action is dispatched. Gesture permission, document id and guarded close are recorded in `routes`
 * along the way.
 */
import { type NavigationAction, usePreventRemove } from "@react-navigation/native";
import type { NativeStackScreenProps } from "@react-navigation/native-stack";
import type { EngineDocument } from "@velmora/format";
import { useTextOwner } from "@velmora/storage";
import { touches, updateAfterPaint } from "@velmora/ui";
import { useCallback, useEffect, useLayoutEffect, useRef, useState } from "react";
import { ActivityIndicator, View } from "react-native";
import { DocumentScreen, type DocumentScreenProps } from "../document/DocumentScreen";
import type { RouteClosing } from "./routeClosing";

export type ShellRoutes = { Library: undefined; Document: undefined };

interface DocumentRouteProps extends NativeStackScreenProps<ShellRoutes, "Document"> {
  routes: RouteClosing;
  nativeClosing: boolean;
  document: EngineDocument | null;
  editor: Omit<DocumentScreenProps, "document">;
}

/**
 * A clean editor leaves at once, and its document is closed afterwards. Any other holds the route
 * until it has committed, saved and closed the document itself.
 */
function useLeaveGuard({ navigation, route: { key }, routes, nativeClosing }: DocumentRouteProps) {
  // Starts guarded: swiping back stays off until the editor reports that it is allowed.
  const [swipeBackEnabled, setSwipeBackEnabled] = useState(false);
  const [closed, setClosed] = useState(false);
  // Refs, because a change in them needs no new render and the callbacks must read the latest
  // value.
  const leave = useRef<() => void>(undefined);
  const heldAction = useRef<NavigationAction>(undefined);
  const keepGuard = useRef<() => void>(undefined);

  useLayoutEffect(
    () => navigation.setOptions({ gestureEnabled: swipeBackEnabled }),
    [navigation, swipeBackEnabled],
  );
  usePreventRemove(!swipeBackEnabled && !closed && !nativeClosing, ({ data }) => {
    // Kept before the routine starts, so the action is there however soon the document closes.
    heldAction.current = data.action;
    leave.current?.();
  });
  // Waits for the render in which `closed` is true. Dispatched earlier, the action would be caught
  // by the guard again.
  useEffect(() => {
    if (closed && heldAction.current) navigation.dispatch(heldAction.current);
  }, [navigation, closed]);

  return {
    onGestureStateChange: useCallback(
      (allowed: boolean) => {
        // The call after this withdraws an unlocking that still waits for its paint. Without it, a
        // quick change from allowed to not allowed could end with the guard down.
        routes.record(key, { allowed });
        keepGuard.current?.();
        // The guard may stay a frame too long, but never come too late.
        if (!allowed) setSwipeBackEnabled(false);
        else keepGuard.current = updateAfterPaint(() => setSwipeBackEnabled(true));
      },
      [routes, key],
    ),
    onBackReady: useCallback((routine: () => void) => {
      leave.current = routine;
    }, []),
    onClose: useCallback(() => {
      routes.record(key, { guardedClose: true });
      setClosed(true);
    }, [routes, key]),
    onRequestBack: useCallback(() => {
      if (!nativeClosing && navigation.isFocused()) navigation.goBack();
    }, [navigation, nativeClosing]),
  };
}

export function DocumentRoute(props: DocumentRouteProps) {
  const { route, routes, nativeClosing, document, editor } = props;
  const { styles, colors } = editor.frame;
  const links = useLeaveGuard(props);
  // The suffix is also part of the screen's key, so a new owner gets a freshly mounted editor even
  // for the same document id.
  const { suffix } = useTextOwner();
  const { onRequestBack } = links;
  // Holds the owner seen at mounting, so the effect below does nothing the first time and acts
  // once per change.
  const openedBy = useRef(suffix);
  useEffect(() => {
    if (openedBy.current === suffix) return;
    openedBy.current = suffix;
    // The map has left with its account. What the screen still shows is not for the next one.
    if (!editor.liveModel.get().document) onRequestBack();
  }, [suffix, editor.liveModel, onRequestBack]);
  const documentId = document?.id;
  // Records `undefined` while no document is there, and the id as soon as one arrives.
  useLayoutEffect(() => routes.record(route.key, { documentId }), [routes, route.key, documentId]);

  return (
    <View style={[styles.screen, nativeClosing && touches.none]}>
      {document ? (
        <DocumentScreen key={document.id + suffix} document={document} {...editor} {...links} />
      ) : (
        <View style={styles.center}>
          <ActivityIndicator aria-label="正在打开文档" color={colors.brand} />
        </View>
      )}
    </View>
  );
}
