// Sheets, their layout, and the document's theme.
import {
  BASE_DIRECTIONS,
  type BaseDirection,
  fallbackBaseDirection,
  LAYOUT_EXTENSION,
  type LayoutSpec,
  LINE_SHAPES,
} from "@velmora/format";
import * as v from "valibot";
import { changing, editing } from "../../handler";
import { type DocumentContent, findSheet } from "../content";
import { extensionField } from "../crdt/fields";
import { META } from "../crdt/Replica";
import { writeSheet } from "../crdt/writeDocument";
import { editSheet } from "../editing/edit";
import type { SheetEditor } from "../editing/SheetEditor";
import type { Library } from "../Library";
import { newSheet } from "../outline";
import { refuse } from "../refuse";
import { findPreset } from "../theme";
import { id, optionalText, requireLayoutSpec } from "./payloads";

function nextSheetTitle({ sheets }: DocumentContent): string {
  // Starts one past the number of sheets and counts up to a free title; gaps are not filled. With
  // sheets 1, 3 and 4 it tries 4, finds it taken and answers 5.
  let number = sheets.length + 1;
  while (sheets.some(({ title }) => title === `图页 ${number}`)) number++;
  return `图页 ${number}`;
}

/**
 * Writes direction and structure together. setSheetLayout passes no spec, so the extension is then
 * written as undefined and an earlier structure does not outlive the new direction.
 */
function setLayout(
  { transaction, content, sheet }: SheetEditor,
  sheetId: string | undefined,
  layout: BaseDirection,
  spec?: LayoutSpec,
): void {
  const { key } = sheetId ? findSheet(content, sheetId) : sheet;
  transaction.update(key, { layout, [extensionField(LAYOUT_EXTENSION)]: spec });
}

function deleteSheet(library: Library, sheetId: string): void {
  const { id: documentId, content, sheet: shown } = library.open();
  const sheet = findSheet(content, sheetId);
  // The previous sheet is preferred, then the next. Of A, B and C, deleting B leads to A and
  // deleting A to B. A lone sheet has no neighbour and is refused here, before anything is
  // removed.
  const index = content.sheets.indexOf(sheet);
  const neighbour =
    content.sheets[index - 1] ??
    content.sheets[index + 1] ??
    refuse("COMMAND_REJECTED", "至少需要保留一个图页。");
  editSheet(library, { documentId }, ({ transaction }) => transaction.remove(sheet.key));
  // Shown only after the removal. If another sheet was deleted, the one on view stays; sheet and
  // shown can be compared directly because both come from the same open document.
  library.show(documentId, (sheet === shown ? neighbour : shown).id);
}

export const sheetActions = {
  selectSheet: changing({ sheetId: id }, (library, { sheetId }) => {
    const open = library.open();
    library.show(open.id, findSheet(open.content, sheetId).id);
  }),

  createSheet: changing({ title: optionalText }, (library, { title }) => {
    const { id: documentId, content } = library.open();
    // A given title names both the central topic and the sheet. Without one, the topic gets a
    // fixed title and the sheet the next free number.
    const sheet = newSheet(
      { title: title?.trim() || "中心主题" },
      { title: title?.trim() || nextSheetTitle(content) },
    );
    // The sheet has to be written before show can be given its id.
    editSheet(library, { documentId }, ({ transaction }) => writeSheet(transaction, sheet));
    library.show(documentId, sheet.id);
    return { nodeId: sheet.rootId };
  }),

  renameSheet: editing({ sheetId: id, title: v.string() }, (editor, { sheetId, title }) => {
    // Unlike in createSheet, a blank title has no fallback here and is refused.
    const name = title.trim() || refuse("COMMAND_REJECTED", "图页名称不能为空。");
    editor.transaction.update(findSheet(editor.content, sheetId).key, { name });
  }),

  deleteSheet: changing({ sheetId: id }, (library, { sheetId }) => deleteSheet(library, sheetId)),

  setSheetLayout: editing(
    { direction: v.picklist(BASE_DIRECTIONS), sheetId: v.optional(id) },
    (editor, { direction, sheetId }) => setLayout(editor, sheetId, direction),
  ),

  setSheetStructure: editing({ spec: v.unknown(), sheetId: v.optional(id) }, (editor, payload) => {
    const spec = requireLayoutSpec(payload.spec);
    // The plain direction derived from the spec is stored beside it, so layout has a value even
    // where the structure itself is not used.
    setLayout(editor, payload.sheetId, fallbackBaseDirection(spec), spec);
  }),

  setTheme: editing(
    { presetId: v.nullish(v.string()), lineShape: v.optional(v.picklist(LINE_SHAPES)) },
    ({ transaction }, { presetId, lineShape }) => {
      // An unknown preset is refused. Null and an empty string pass, as they mean that the theme
      // is to be cleared.
      if (presetId && !findPreset(presetId)) refuse("COMMAND_REJECTED", "找不到这个图面样式。");
      if (presetId !== undefined) {
        const themeId = presetId || undefined;
        // Choosing or clearing a preset also resets themeTokens, and lineShape becomes what was
        // sent or undefined. With presetId left out, only a given lineShape is written.
        transaction.update(META, { themeId, themeTokens: undefined, lineShape });
      } else if (lineShape) transaction.update(META, { lineShape });
    },
  ),
};
