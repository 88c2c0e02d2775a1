/*
 * Builds a document editor without views on top of a device, and hands it to tests together with
 * its handlers and a few shortcuts. The storage cells and the editor are made for the device's
 * open document, so one must be open before `openEditor` runs; `editSeedMap` sees to that by
 * opening the sample first. The device has settled once before the handlers are made and the
 * result is returned.
 */
import type { AppActions } from "@velmora/model";
import { onTestFinished } from "vitest";
import { startEditor } from "@/screens/document/commands/reactions";
import { createHandlers } from "@/screens/document/handlers";
import { buildOpenMenu } from "@/screens/document/menus/openMenu";
import { Editor } from "@/screens/document/state/Editor";
import { type Device, startDevice } from "./device";

interface EditorOptions {
  /** Operations to add to the device's table, or to replace in it. */
  actions?: Partial<AppActions>;
  canDockInspector?: boolean;
  countOverlays?: () => number;
  isTextInputFocused?: () => boolean;
  dismissKeyboard?: () => void;
}

/** The editor of a device's open document, without its views. */
export async function openEditor(device: Device, options: EditorOptions = {}) {
  const { storage } = device.modules;
  const { id } = device.document;
  const editor = new Editor(
    {
      liveModel: device.liveModel,
      view: storage.getOrCreateViewCell(id),
      journal: storage.getOrCreateJournalCell(id),
      fields: storage.getOrCreateFieldsCell(id),
      dismissKeyboard: options.dismissKeyboard ?? (() => {}),
      giveSelectionFeedback() {},
      isTextInputFocused: options.isTextInputFocused ?? (() => false),
      countOverlays: options.countOverlays ?? (() => 0),
    },
    device.document,
    {
      actions: { ...device.actions, ...options.actions },
      canDockInspector: options.canDockInspector ?? false,
      reducedMotion: true,
    },
  );
  // The same `stop` runs when the test finishes and is returned, so a test that calls it early has
  // it called a second time.
  const stop = startEditor(editor);
  onTestFinished(stop);
  await device.settle();

  const handlers = createHandlers(editor);
  // Builds the menu anew on each call, so the list fits the editor's state at that moment. Without
  // an open menu it is empty.
  const menuEntries = () => {
    const menu = buildOpenMenu(editor);
    return menu ? [...menu.sections.flatMap(({ items }) => items), ...menu.strip] : [];
  };
  return {
    device,
    editor,
    stop,
    ...handlers,
    menuEntries,
    topic: (title: string) => device.topic(title),
    journal: () => editor.host.journal.getSnapshot().value,

    /** Starts to edit a topic in place, and replaces its text. */
    async typeInto(title: string, text: string) {
      await handlers.view.onEdit(device.topic(title));
      // When nothing is being edited, the updater hands back the empty value it got, and the text
      // is dropped without an error.
      handlers.view.setEditing((edit) => edit && { ...edit, text });
    },

    // Presses the first entry with this id, sections before strip. The result of `onPress` is not
    // awaited; settling the device is what gives its effects time.
    async chooseFromMenu(title: string, entryId: string) {
      await handlers.view.onMore(device.topic(title));
      const entry = menuEntries().find((item) => item.id === entryId);
      if (!entry) throw new Error(`The menu has no ${entryId}`);
      entry.onPress();
      await device.settle();
    },

    loseRightToEdit: () =>
      device.core.setModel({ document: { ...device.document, readonly: true } }),
  };
}

/** The editor on the map that a new device comes with. */
export async function editSeedMap(options?: EditorOptions) {
  const device = await startDevice();
  await device.actions.openDocument(device.sampleId);
  return openEditor(device, options);
}
