import type { EditorProps } from "../editorProps";

/** The camera's controls, for the pill over the map and for the sheets dialog. */
export function zoomControlsOf({ now, handlers, layout }: EditorProps) {
  return {
    ...handlers.camera,
    scale: now.scale,
    minimapOpen: layout.shown.minimap,
  };
}
