/*
 * Places the properties form at the right edge on windows that can dock it, and keeps the last
 * properties sheet so that the panel still has content while it leaves.
 */
import { useLatched } from "@velmora/ui";
import { DockedInspectorPanel } from "../../inspector/DockedInspectorPanel";
import type { EditorProps } from "../editorProps";
import { PropertiesForm } from "./PropertiesForm";

/** On wide windows the properties stand beside the map, under the header. */
export function DockedInspector(props: EditorProps) {
  const { now, layout, frame } = props;
  // Must stay above the early return, because hooks have to run in the same order on each render.
  const dockedSheet = useLatched(now.sheet?.kind === "properties" ? now.sheet : null);
  if (!now.canDockInspector) return null;

  const { edges, insets, keyboardShown } = layout;
  const width = layout.metrics.inspectorWidth;
  // A bottom inset of 34 gives 42; an inset of 0 gives 12.
  const bottom = keyboardShown ? 8 : Math.max(12, insets.bottom + 8);
  return (
    <DockedInspectorPanel
      visible={now.inspectorDocked}
      frame={frame}
      panelWidth={width}
      reducedMotion={now.reducedMotion}
      style={{ position: "absolute", top: edges.top + 54, right: edges.right, bottom, width }}
    >
      {dockedSheet && <PropertiesForm {...props} sheet={dockedSheet} docked />}
    </DockedInspectorPanel>
  );
}
