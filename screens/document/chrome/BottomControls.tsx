/*
 * Places the controls that float over the bottom of the canvas: sheets bar, batch dock, toolbar,
 * viewport controls and the bar shown while typing. What is visible and where it stands is read
 * from `layout`, except that the typing bar follows `now.typing`. The floating bars report their
 * measured sizes back through `layout.measure`, and the screen resolves its next layout from those
 * sizes.
 */
import {
  AnimatedChromePresence,
  CanvasViewportControls,
  EditorToolbar,
  KeyboardEditingBar,
  touches,
  useLatched,
  useShownAfterPaint,
} from "@velmora/ui";
import type { ComponentProps } from "react";
import { StyleSheet, View } from "react-native";
import type { EditorProps } from "../editorProps";
import { canHaveSibling } from "../state/status";
import { BatchDock } from "./BatchDock";
import type { ChromeElement, ChromeLayout } from "./layout";
import { SheetsBar } from "./SheetsBar";
import { zoomControlsOf } from "./zoomControls";

/**
 * The sibling button and the menu for further kinds of adding depend on the same test, so without
 * a possible sibling `onAddMore` is undefined. It looks at the selected topic, whereas the typing
 * bar looks at `commandNode`.
 */
function Toolbar({ now, handlers: { header, bars }, frame }: EditorProps) {
  const canAddSibling = canHaveSibling(now, now.selected);
  return (
    <EditorToolbar
      frame={frame}
      busy={now.locked}
      readonly={now.readonly}
      canUndo={now.document.canUndo}
      canRedo={now.document.canRedo}
      canAddSibling={canAddSibling}
      onAdd={header.onAddChild}
      onAddSibling={header.onAddSibling}
      onAddMore={canAddSibling ? bars.onAddMore : undefined}
      onUndo={header.onUndo}
      onRedo={header.onRedo}
      onEdit={header.onEditNode}
      onMore={header.onNodeMore}
    />
  );
}

/**
 * A note made only of spaces counts as no note, since it is trimmed before the test.
 */
function EditingBar({ now, handlers: { header, bars }, frame }: EditorProps) {
  return (
    <KeyboardEditingBar
      frame={frame}
      busy={now.locked}
      readonly={now.readonly}
      canAddSibling={canHaveSibling(now, now.commandNode)}
      hasNote={Boolean(now.commandNode?.note?.trim())}
      onAddChild={header.onAddChild}
      onAddSibling={header.onAddSibling}
      onOpenNote={bars.onOpenNote}
      onDone={bars.onDone}
    />
  );
}

interface BarProps extends ComponentProps<typeof AnimatedChromePresence> {
  layout: ChromeLayout;
  element: ChromeElement;
}

/** It comes after the edit that brings it has been painted, and leaves as it was last seen. */
function Bar({ layout, element, children, ...presence }: BarProps) {
  // From here on the delayed flag replaces `presence.visible`. It is passed after the spread
  // below, because otherwise the undelayed one would win.
  const visible = useShownAfterPaint(presence.visible);
  // While hidden it passes null, and the latch goes on giving the last children, so the bar does
  // not turn empty during its exit animation.
  const content = useLatched(visible ? children : null);
  return (
    <AnimatedChromePresence
      {...presence}
      visible={visible}
      lasting
      offsetY={8}
      pointerEvents="box-none"
    >
      <View onLayout={(event) => layout.measure(element, event)} style={touches["box-none"]}>
        {content}
      </View>
    </AnimatedChromePresence>
  );
}

/** What floats along the bottom edge. */
export function BottomControls(props: EditorProps) {
  const { now, layout, frame } = props;
  const { edges, insets, shown } = layout;
  const { bottom } = edges;
  const bar = { layout, reducedMotion: now.reducedMotion };
  // Keeps a bar clear of the safe area and, on the right, of the docked inspector. With a margin
  // of 14, no insets and an inspector edge of 320, the result is left 14 and right 334.
  const inset = (margin: number) => ({
    left: insets.left + margin,
    right: insets.right + margin + edges.inspector,
  });
  // The batch dock measures itself and is mounted directly, so it comes and goes without the delay
  // and latch of `Bar`. The viewport controls set only a right edge and therefore keep their own
  // width, while the toolbar and the typing bar are stretched between both sides. "box-none" lets
  // touches beside the controls reach the canvas underneath.
  return (
    <>
      {shown.sheetsBar && layout.wide && <SheetsBar {...props} />}
      {shown.batchDock && (
        <View style={[styles.floating, inset(14), { bottom }, touches["box-none"]]}>
          <BatchDock {...props} />
        </View>
      )}
      <Bar
        {...bar}
        element="toolbar"
        visible={shown.toolbar}
        style={[styles.floating, inset(14), { bottom }]}
      >
        <Toolbar {...props} />
      </Bar>
      <Bar
        {...bar}
        element="viewportControls"
        visible={shown.viewportControls}
        style={[styles.floating, { bottom, right: edges.right + edges.inspector }]}
      >
        <CanvasViewportControls
          {...zoomControlsOf(props)}
          frame={frame}
          busy={now.busy}
          showZoomButtons={layout.metrics.isExpanded}
        />
      </Bar>
      <Bar
        {...bar}
        element="editingBar"
        visible={now.typing}
        style={[styles.floating, inset(10), { bottom: edges.editingBottom }]}
      >
        <EditingBar {...props} />
      </Bar>
    </>
  );
}

const styles = StyleSheet.create({ floating: { position: "absolute" } });
