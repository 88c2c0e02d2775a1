/*
 * Stacks the header and the rows below it at the top of the editor, placed by layout.edges. Each
 * element gets the same props and reports its own height, from which the layout works out the top
 * clearance. An element added here also needs an entry in topStack of resolveChromeLayout, or the
 * map would not make room for it.
 */
import { AnimatedChromePresence, EditorHeader, touches } from "@velmora/ui";
import { StyleSheet, View } from "react-native";
import type { EditorProps } from "../editorProps";
import { canHaveSibling, saveStatusText, syncStatusOf } from "../state/status";
import { ConnectBanner, ErrorBanner, RecoveryBanner } from "./banners";
import { FindBar } from "./FindBar";
import { FocusTrail } from "./FocusTrail";
import { PresenceBar } from "./PresenceBar";
import { SheetsBar } from "./SheetsBar";

type TopStackProps = EditorProps & { onBack: () => void };

/**
 * The header's handlers are spread first, so the props named after them win if a name occurs
 * twice. The state is read from now on each render.
 */
function Header({ now, handlers, frame, onBack }: TopStackProps) {
  const { document, model, readonly } = now;
  return (
    <EditorHeader
      {...handlers.header}
      onFit={handlers.camera.onFit}
      onLocate={handlers.camera.onLocate}
      onBack={onBack}
      frame={frame}
      title={document.title}
      saveLabel={(readonly ? "只读 · " : "") + saveStatusText(now)}
      saveError={model.saveState === "error"}
      syncStatus={syncStatusOf(now)}
      signedIn={model.cloudAccount !== null}
      cloudOnline={model.cloudOnline}
      busy={now.busy}
      readonly={readonly}
      editing={now.typing}
      view={now.viewState.view}
      canUndo={document.canUndo}
      canRedo={document.canRedo}
      canAddSibling={canHaveSibling(now, now.selected)}
      inspectorOpen={now.sheet?.kind === "properties"}
      findOpen={now.findOpen}
    />
  );
}

/** The header and all that hangs under it. Only its elements take touches. */
export function TopStack(props: TopStackProps) {
  const { now, layout } = props;
  // The inspector's width is added to the margin of the rows alone, so the header keeps its full
  // width above a docked inspector.
  const { top, left, right, inspector } = layout.edges;
  // Shared by the two rows that slide. The find bar follows layout.shown, which hides it during
  // typing although findOpen stays true; the focus trail follows focusMode alone. The const
  // assertion keeps "box-none" a literal type.
  const slide = {
    offsetY: -6,
    reducedMotion: now.reducedMotion,
    pointerEvents: "box-none",
  } as const;
  return (
    <View style={[styles.stack, { top, left, right }, touches["box-none"]]}>
      <View onLayout={(event) => layout.measure("header", event)} style={touches["box-none"]}>
        <Header {...props} />
      </View>
      <View style={[styles.rows, { marginRight: inspector }, touches["box-none"]]}>
        {layout.shown.presenceBar && <PresenceBar {...props} />}
        {layout.shown.sheetsBar && !layout.wide && <SheetsBar {...props} />}
        <AnimatedChromePresence visible={layout.shown.findBar} {...slide}>
          <FindBar {...props} />
        </AnimatedChromePresence>
        <AnimatedChromePresence visible={now.focusMode} {...slide}>
          <FocusTrail {...props} />
        </AnimatedChromePresence>
        <RecoveryBanner {...props} />
        <ConnectBanner {...props} />
        <ErrorBanner {...props} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({ stack: { position: "absolute", gap: 8 }, rows: { gap: 8 } });
