import { type EngineDocument, readThemeColor } from "@velmora/format";
import { themeTokensOf } from "@velmora/geometry";
import type { AppActions } from "@velmora/model";
import { isDarkColor, palette } from "@velmora/tokens";
import {
  Frozen,
  frameFor,
  type PresentationFrame,
  useBackHandler,
  useCompactHeight,
  useKeyboardInset,
  useLayoutMetrics,
} from "@velmora/ui";
import { memo, useCallback, useEffect, useLayoutEffect, useSyncExternalStore } from "react";
import { StatusBar, View, type ViewProps } from "react-native";
import { useSafeAreaInsets } from "react-native-safe-area-context";
import { BottomControls } from "./chrome/BottomControls";
import { resolveChromeLayout } from "./chrome/layout";
import { TopStack } from "./chrome/TopStack";
import { useChromeSizes } from "./chrome/useChromeSizes";
import { closeLayerOnBack, goBack } from "./commands/layers";
import { revealNode } from "./commands/selection";
import { DocumentView } from "./DocumentView";
import { DockedInspector } from "./sheets/DockedInspector";
import { EditorOverlays } from "./sheets/EditorOverlays";
import { EditorSheetHost } from "./sheets/EditorSheetHost";
import type { Editor, LiveModel } from "./state/Editor";
import type { EditorSnapshot } from "./state/snapshot";
import { isSafeToLeave, openDialogsOf } from "./state/status";
import { TypeAheadField } from "./TypeAheadField";
import { useEditor } from "./useEditor";

/** How a route and its editor agree on leaving. Without them the editor closes the document itself. */
interface RouteLinks {
  /** Asks the route to leave the screen. */
  onRequestBack?: () => void;
  /** Tells whether the screen may go without committing or saving anything first. */
  onGestureStateChange?: (clean: boolean) => void;
  /** Hands over the routine that commits, saves and closes, for when it may not. */
  onBackReady?: (leave: () => void) => void;
  /** That routine has closed the document. */
  onClose?: () => void;
  /** The screen leaves because the document cannot be opened again, and this is why. */
  onRefusal: (message: string) => void;
}

export interface DocumentScreenProps extends RouteLinks {
  liveModel: LiveModel;
  actions: AppActions;
  /** Another document needs another screen, and so does another account: key it by both. */
  document: EngineDocument;
  frame: PresentationFrame;
  reducedMotion: boolean;
  keyboardVisible: boolean;
  qaGestureProbe: boolean;
  /** What the shell has to say. It is shown once, like the editor's own notices. */
  outsideNotice: string;
  onConsumeNotice: () => void;
  initialSelectNodeId: string | null;
  onConsumeInitialSelect: () => void;
}

function canvasBackgroundOf(
  { viewState, document, model }: EditorSnapshot,
  frame: PresentationFrame,
) {
  const tokens =
    viewState.view === "map" ? themeTokensOf(document.theme, model.mapThemes) : undefined;
  return readThemeColor(tokens, "canvas.background") ?? frame.colors.canvas;
}

/** During a step no control takes a press. The controls themselves show it only of a long one. */
function Screen({ editor, ...view }: ViewProps & { editor: Editor }) {
  const busy = useSyncExternalStore(editor.subscribe, () => editor.now.busy);
  return <View testID="jor-editor" aria-disabled={busy} {...view} />;
}

/** Agrees with the route on leaving, also when the document does not open again. Returns the way back. */
function useLeaving(editor: Editor, now: EditorSnapshot, links: RouteLinks) {
  const { onRefusal, onRequestBack, onGestureStateChange, onBackReady, onClose } = links;
  const leave = useCallback(async () => {
    if (await goBack(editor)) onClose?.();
  }, [editor, onClose]);
  const onBack = useCallback(() => {
    // The route hears of a task only once that is drawn.
    if (!editor.now.running) (onRequestBack ?? leave)();
  }, [editor, onRequestBack, leave]);
  const { refusal } = now;
  useEffect(() => {
    if (!refusal) return;
    onRefusal(refusal);
    onBack();
  }, [refusal, onRefusal, onBack]);
  const clean = isSafeToLeave(now);
  useLayoutEffect(() => onGestureStateChange?.(clean), [onGestureStateChange, clean]);
  useLayoutEffect(() => onBackReady?.(leave), [onBackReady, leave]);
  useBackHandler(true, () => {
    if (!closeLayerOnBack(editor)) onBack();
  });
  return onBack;
}

/** The editor follows the model by itself, so the redraws of the route around it stop here. */
export const DocumentScreen = memo(function DocumentScreen(props: DocumentScreenProps) {
  const { actions, frame, reducedMotion, initialSelectNodeId, onConsumeInitialSelect } = props;
  const { outsideNotice, onConsumeNotice } = props;
  const metrics = useLayoutMetrics();
  const settings = { actions, reducedMotion, canDockInspector: metrics.canDockInspector };
  const { editor, now, handlers } = useEditor(props.liveModel, props.document, settings);

  useEffect(() => {
    if (!initialSelectNodeId || !now.ready) return;
    if (editor.now.nodesById.has(initialSelectNodeId)) revealNode(editor, initialSelectNodeId);
    onConsumeInitialSelect();
  }, [editor, now.ready, initialSelectNodeId, onConsumeInitialSelect]);

  useEffect(() => {
    if (!outsideNotice || !now.ready) return;
    editor.set({ notice: outsideNotice });
    onConsumeNotice();
  }, [editor, now.ready, outsideNotice, onConsumeNotice]);

  const onBack = useLeaving(editor, now, props);
  const keyboardInset = useKeyboardInset();
  const window = {
    metrics,
    insets: useSafeAreaInsets(),
    keyboardInset,
    keyboardShown: props.keyboardVisible || keyboardInset > 0,
    compact: useCompactHeight(),
  };
  const { sizes, measure } = useChromeSizes();
  const layout = { ...resolveChromeLayout(now, window, sizes), measure };
  const canvasBackground = canvasBackgroundOf(now, frame);
  const canvasDark = isDarkColor(canvasBackground);
  const screen = { editor, now, handlers, layout, frame };
  const chrome = { ...screen, frame: frameFor(canvasDark ? palette.dark : palette.light) };

  return (
    <Screen
      editor={editor}
      style={[
        frame.styles.flex,
        { backgroundColor: canvasBackground, paddingBottom: keyboardInset },
      ]}
    >
      <StatusBar barStyle={canvasDark ? "light-content" : "dark-content"} />
      <View style={frame.styles.flex}>
        <DocumentView {...screen} qaGestureProbe={props.qaGestureProbe} />
        <TypeAheadField editor={editor} />
        <BottomControls {...chrome} />
        <TopStack {...chrome} onBack={onBack} />
        <Frozen when={!now.sheet}>
          <DockedInspector {...screen} />
        </Frozen>
      </View>
      <Frozen when={!now.sheet}>
        <EditorSheetHost {...screen} />
      </Frozen>
      <Frozen when={openDialogsOf(now) === 0}>
        <EditorOverlays {...screen} />
      </Frozen>
    </Screen>
  );
});
