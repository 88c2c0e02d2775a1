/*
 * Shows one sheet for a single library entry and switches its body on sheet.kind between a menu, a
 * collection picker and a rename field. The library store owns the open sheet, its typed text and
 * its error, so the components here hold no text state of their own. Both text fields write
 * through store.setEntrySheetText, while rename reads sheet.title and the picker reads
 * sheet.newCollectionName. EntrySheet resolves the entry and the disabled flag once and hands them
 * to the bodies as one bundle.
 */
import type { AppModel, LibraryEntry } from "@velmora/model";
import { effectiveDocumentCollectionId, MAX_COLLECTION_NAME_CHARS } from "@velmora/storage";
import {
  ActionGroup,
  AlertLine,
  ConfirmedTextInput,
  type ConfirmedTextInputHandle,
  FILL_ROW,
  fieldLook,
  font,
  NoticeLine,
  padding,
  ROW,
  SectionLabel,
  SheetButton,
  SheetHeader,
  SheetPanel,
  Tappable,
  TextField,
  UiIcon,
  useCompactHeight,
} from "@velmora/ui";
import { useRef } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { buildEntryMenu, resolveMenuNote } from "../state/entryMenu";
import { resolveDisplayTitle } from "../state/listModel";
import type { LibraryProps } from "../state/useLibrary";

/**
 * What the bodies share. The entry is already resolved against the current list, and disabled
 * already combines busy controls with a hidden sheet, so a body needs no check of its own.
 */
interface BodyProps extends LibraryProps {
  entry: LibraryEntry;
  disabled: boolean;
}

/**
 * The items are rebuilt from the entry and model on each render, so a change in either shows up
 * while the menu is open. The note is drawn above them when resolveMenuNote returns non-empty
 * text.
 */
function Menu({ library, entry, disabled, model }: BodyProps & { model: AppModel }) {
  const { frame, actions, store } = library;
  const note = resolveMenuNote(entry);
  return (
    <>
      {note ? (
        <View style={own.block}>
          <NoticeLine frame={frame} tone="muted" text={note} />
        </View>
      ) : null}
      <ActionGroup
        frame={frame}
        items={buildEntryMenu({ entry, model, actions, store })}
        disabled={disabled}
      />
    </>
  );
}

/**
 * Returns an array of rows without a wrapper, so the caller has to supply the group around them.
 */
function CollectionRows({ library, entry, disabled }: BodyProps) {
  const { frame, facts, lists, actions, store } = library;
  const { colors, styles } = frame;
  // Compared with the row ids by strict equality below: null selects the ungrouped row, and an id
  // that matches no listed collection leaves no row checked.
  const currentId = effectiveDocumentCollectionId(facts.libraryShelf, entry.id);
  // The ungrouped choice is prepended with a null id, so there is at least one row and moving a
  // document out of a collection takes the same path as moving it into one. With two collections
  // there are three rows, and the one at index 2 drops its bottom border.
  const rows = [{ id: null, name: "未分组" }, ...lists.collections];

  // A null id cannot serve as text, so it becomes an empty key and the test id suffix "none". The
  // tap goes through store.closeEntrySheetAndRun, which receives the assignment as a callback
  // instead of a call already started here.
  return rows.map(({ id, name }, index) => {
    const selected = id === currentId;
    const color = selected ? colors.brand : colors.textPrimary;
    return (
      <Tappable
        key={id ?? ""}
        frame={frame}
        aria-selected={selected}
        testID={`jor-collection-pick-${id ?? "none"}`}
        disabled={disabled}
        onPress={() =>
          void store.closeEntrySheetAndRun(() => actions.assignDocumentCollection(entry.id, id))
        }
        style={[
          styles.actionRow,
          own.pickerRow,
          selected && { backgroundColor: colors.selected },
          index === rows.length - 1 && own.lastRow,
        ]}
      >
        <UiIcon name="folder" size={18} color={selected ? color : colors.textSecondary} />
        <Text numberOfLines={1} style={[own.pickerLabel, selected && own.bold, { color }]}>
          {name}
        </Text>
        {selected && <UiIcon name="check" size={18} color={color} />}
      </Tappable>
    );
  });
}

/**
 * Offers two routes to the same end: tap an existing row, or type a name and create the collection
 * in one step. newCollectionName is split off and the remaining props pass unchanged to
 * CollectionRows. The create button passes no name, so store.createCollectionAndMove has to work
 * from the text that the field has already put in the store.
 */
function CollectionPicker({
  newCollectionName,
  ...body
}: BodyProps & { newCollectionName: string }) {
  const { library, entry, disabled } = body;
  const { frame, store } = library;
  return (
    <View testID="jor-collection-picker-sheet">
      <Text numberOfLines={1} style={[frame.styles.caption, own.caption]}>
        {resolveDisplayTitle(entry)}
      </Text>
      <View style={frame.styles.sheetGroup}>
        <CollectionRows {...body} />
      </View>
      <View style={[own.block, own.newCollection]}>
        <SectionLabel frame={frame}>新建分组并移入</SectionLabel>
        <View style={own.fieldRow}>
          <TextField
            frame={frame}
            accessibilityLabel="新分组名称"
            placeholder="输入新分组名称"
            testID="jor-collection-quick-input"
            maxLength={MAX_COLLECTION_NAME_CHARS}
            value={newCollectionName}
            onChangeText={store.setEntrySheetText}
            editable={!disabled}
            style={FILL_ROW}
          />
          <SheetButton
            frame={frame}
            variant="primary"
            label="新建并移入"
            testID="jor-collection-quick-create"
            disabled={disabled}
            onPress={store.createCollectionAndMove}
          />
        </View>
      </View>
    </View>
  );
}

interface EntrySheetProps extends LibraryProps {
  model: AppModel;
  behindEditor: boolean;
  reducedMotion: boolean;
}

/** The menu of one document, and its two forms: a new name, and a collection to move to. */
export function EntrySheet({ library, model, behindEditor, reducedMotion }: EntrySheetProps) {
  const { frame, state, store, lists } = library;
  const renameInputRef = useRef<ConfirmedTextInputHandle>(null);
  const compact = useCompactHeight();
  // This is the sheet to draw, separate from state.entrySheet, which decides visibility. When the
  // latter turns null while this one remains, the panel still has its content to render as it
  // closes. The hooks stand above the early return because React needs them called in the same
  // order on each render.
  const sheet = state.shownEntrySheet;
  if (!sheet) return null;

  // The status may change while the menu is open, and with it what is safe to offer.
  const entry = lists.unifiedEntries.find(({ id }) => id === sheet.entry.id) ?? sheet.entry;
  // An open editor in front hides the sheet without closing it: the store state stays, so the
  // sheet shows again once behindEditor is false.
  const visible = state.entrySheet !== null && !behindEditor;
  // A hidden sheet also counts as disabled, so its buttons and rows take no taps while the panel
  // is on its way out.
  const disabled = library.controlsDisabled || !visible;
  const body = { library, entry, disabled };
  const titles = { menu: resolveDisplayTitle(entry), rename: "重命名脑图", collection: "移至分组" };
  const renaming = sheet.kind === "rename";
  const cancel = {
    label: renaming ? "取消" : "关闭",
    testID: "jor-library-sheet-cancel",
    disabled,
    onPress: store.closeEntrySheet,
  };
  // This is false for the other two kinds, which act on tap and need no confirm button. The header
  // receives undefined in that case through the || below.
  const done = renaming && {
    label: "完成",
    testID: "jor-library-sheet-done",
    disabled,
    // The name is fetched through a callback, so the store decides when editing ends. The input's
    // endEditing supplies the final text; sheet.title stands in when the input is not mounted.
    // Because ?? replaces just null and undefined, an empty name reaches the store as it is.
    onPress: () =>
      store.submitLibraryRename(async () => renameInputRef.current?.endEditing() ?? sheet.title),
  };

  // Motion is also reduced while an export target or another library sheet is set, so this one
  // gives way without its full animation. The rename input departs from the shared disabled flag:
  // editable follows visibility alone, and busy controls are passed as waiting instead.
  return (
    <SheetPanel
      visible={visible}
      frame={frame}
      label={titles[sheet.kind]}
      testID="jor-library-entry-sheet"
      onClose={store.closeEntrySheet}
      reducedMotion={reducedMotion || state.exportTarget !== null || state.activeSheet !== null}
      widePresentation={renaming ? "dialog" : "popover"}
      wideMaxWidth={renaming ? 420 : 380}
    >
      <SheetHeader
        frame={frame}
        title={titles[sheet.kind]}
        compact={compact}
        leftAction={cancel}
        rightAction={done || undefined}
      />
      {sheet.error ? (
        <View style={own.block}>
          <AlertLine frame={frame} text={sheet.error} />
        </View>
      ) : null}
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={own.scroller}
        contentContainerStyle={own.content}
      >
        {sheet.kind === "menu" && <Menu {...body} model={model} />}
        {sheet.kind === "collection" && (
          <CollectionPicker {...body} newCollectionName={sheet.newCollectionName} />
        )}
        {renaming && (
          <View style={own.block}>
            <ConfirmedTextInput
              {...fieldLook(frame)}
              ref={renameInputRef}
              aria-label="脑图名称"
              placeholder="输入脑图名称"
              testID="jor-library-rename-input"
              value={sheet.title}
              onChangeText={store.setEntrySheetText}
              editable={visible}
              waiting={library.controlsDisabled}
              autoFocus
              selectTextOnFocus
              returnKeyType="done"
            />
          </View>
        )}
      </ScrollView>
    </SheetPanel>
  );
}

/**
 * The picker lists lastRow after styles.actionRow, and later entries in a React Native style array
 * win, which is how the last row loses its border.
 */
const own = StyleSheet.create({
  scroller: { flexShrink: 1 },
  content: { paddingBottom: 12 },
  block: { paddingHorizontal: 16, paddingTop: 10 },
  caption: { ...padding(18, 0), paddingTop: 4, textAlign: "center" },
  pickerRow: { ...ROW, minHeight: 48, gap: 12 },
  lastRow: { borderBottomWidth: 0 },
  pickerLabel: { ...FILL_ROW, ...font(15, 22) },
  bold: { fontWeight: "600" },
  newCollection: { paddingTop: 16, gap: 6 },
  fieldRow: { ...ROW, gap: 8 },
});
