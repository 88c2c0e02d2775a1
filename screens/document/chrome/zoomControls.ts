import type { EditorProps } from "../editorProps";
import { minimapWanted } from "./layout";

/** The camera's controls, for the pill over the map and for the sheets dialog. */
export function zoomControlsOf({ editor, now, handlers, layout }: EditorProps) {
  return {
    ...handlers.camera,
    scale: now.scale,
    minimapOpen: layout.shown.minimap,
    onToggleMinimap: () => editor.set({ minimapOverride: !minimapWanted(editor.now, layout.wide) }),
  };
}
