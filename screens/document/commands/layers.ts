// What the back button and the escape key close, and how the screen is left.
import type { Editor } from "../state/Editor";
import type { EditorSnapshot } from "../state/snapshot";
import { isBeyondSaving } from "../state/status";
import { closeFind } from "./find";
import { commitEditing, finishEditing, setEditAside } from "./inlineEdit";
import { endMultiSelect } from "./multiSelect";
import { commitSheet, requestSheetClose } from "./sheet";

/** When a new engine cannot take the title either, the next press must be able to leave. */
async function closeEditing(editor: Editor): Promise<void> {
  const hadFailed = isBeyondSaving(editor.now);
  await finishEditing(editor);
  if (hadFailed && editor.now.editing && isBeyondSaving(editor.now)) setEditAside(editor);
}

/** Each layer is open while the state of its name is set. */
const CLOSE = {
  presenceSheetOpen: (editor) => editor.set({ presenceSheetOpen: false }),
  // The stage closes itself, since it may have typed text to save first.
  stage: (editor) => editor.refs.stage.current?.dismiss(),
  selectedGroup: (editor) => editor.set({ selectedGroup: null }),
  relation: (editor) => editor.set({ relationId: null }),
  overlay: (editor) => editor.set({ overlay: null }),
  connectingFromId: (editor) => editor.set({ connectingFromId: null }),
  multiSelectIds: endMultiSelect,
  findOpen: closeFind,
  sheet: requestSheetClose,
  editing: closeEditing,
} satisfies { [Name in keyof EditorSnapshot]?: (editor: Editor) => unknown };

type Layer = keyof typeof CLOSE;

const DETAILS: Layer[] = ["presenceSheetOpen", "stage", "selectedGroup", "relation"];
const INPUTS: Layer[] = ["sheet", "editing"];
const BACK_ORDER: Layer[] = [
  ...DETAILS,
  "connectingFromId",
  "multiSelectIds",
  "findOpen",
  "overlay",
  ...INPUTS,
];
const ESCAPE_ORDER: Layer[] = [
  ...DETAILS,
  "overlay",
  "findOpen",
  "connectingFromId",
  "multiSelectIds",
  ...INPUTS,
];
/** While a sheet covers the find bar and the tools. */
const ESCAPE_ORDER_UNDER_SHEET: Layer[] = [...DETAILS, "overlay", "sheet"];

function closeFirstOpen(editor: Editor, order: Layer[]): boolean {
  const { stage, overlay } = editor.now;
  // A presenter whose sign-in has expired signs in over the talk.
  const coversStage = stage !== null && overlay?.kind === "account";
  const layer = coversStage ? "overlay" : order.find((name) => editor.now[name]);
  if (layer) void CLOSE[layer](editor);
  return layer !== undefined;
}

/** Both are false when there was nothing to close. */
export const closeLayerOnBack = (editor: Editor) => closeFirstOpen(editor, BACK_ORDER);
export function closeLayerOnEscape(editor: Editor): boolean {
  const { sheet, inspectorDocked } = editor.now;
  const isCovered = sheet !== null && !inspectorDocked;
  return closeFirstOpen(editor, isCovered ? ESCAPE_ORDER_UNDER_SHEET : ESCAPE_ORDER);
}

/**
 * Commits, saves and closes the document. The first failure stops it, and shows as the notice.
 * Where nothing can be committed any more, what was typed waits in the journals instead.
 */
export function goBack(editor: Editor): Promise<boolean> {
  return editor.run(async () => {
    const saved = await editor.ensureSaved();
    if (isBeyondSaving(editor.now)) {
      await Promise.all([editor.host.journal.flush(), editor.host.fields.flush()]);
    } else if (!saved || !(await commitEditing(editor)) || !(await commitSheet(editor))) {
      return false;
    }
    const closed = await editor.step(editor.actions.closeDocument());
    editor.set({ closed });
    return closed;
  });
}

export function retrySave(editor: Editor): Promise<boolean> {
  return editor.run(async () => {
    const { host, now } = editor;
    // With a new engine, the typing of a title goes on.
    const engineFailed = now.model.libraryPhase === "error";
    const saved =
      (await editor.ensureSaved()) &&
      (engineFailed || (await commitEditing(editor))) &&
      (await commitSheet(editor, { close: false }));
    await host.journal.flush();
    await host.fields.flush();
    await host.view.flush();
    return saved;
  });
}
