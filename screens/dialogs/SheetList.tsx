/*
 * Renders one card for each sheet of the document. A press on the name selects the sheet; if the
 * document is editable, further controls rename or delete it. The list itself holds which row is
 * being renamed and which one asks for confirmation, so there is at most one of each. Its
 * operations go through the caller's runner, which lets the rows wait together with the rest of
 * the dialog.
 */
import {
  type DocumentSheet,
  type EngineDocument,
  layoutSpecLabel,
  sheetsOf,
} from "@velmora/format";
import type { AppActions } from "@velmora/model";
import {
  font,
  IconButton,
  type OperationRunner,
  type PresentationFrame,
  padding,
  SheetButton,
  sheetStyles,
  surfaces,
  Tappable,
} from "@velmora/ui";
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { dialogStyles } from "./dialogStyles";
import { FieldWithButton } from "./FieldWithButton";
import { LEGACY_LAYOUT_LABELS } from "./tables";

interface SheetListProps {
  frame: PresentationFrame;
  document: EngineDocument;
  actions: AppActions;
  runner: OperationRunner;
}

/** The document's sheets, to choose, rename and delete. */
export function SheetList({ frame, document, actions, runner: { busy, runOp } }: SheetListProps) {
  // Holds the typed title next to the id of its row; undefined means that no row is being renamed.
  // Starting on another row replaces both, so an unsaved title is dropped.
  const [renaming, setRenaming] = useState<{ id: string; title: string }>();
  const [deletingId, setDeletingId] = useState<string>();
  // The number of sheets also decides on the delete control: the last remaining sheet gets none.
  const sheets = sheetsOf(document);
  const editable = !document.readonly;

  function startRename({ id, title }: DocumentSheet) {
    // Withdraws an open delete question, which would otherwise be back as soon as the row leaves
    // rename mode.
    setDeletingId(undefined);
    setRenaming({ id, title });
  }

  function rename(id: string, title: string) {
    // The field closes before the operation has an outcome. A blank title only ends the renaming,
    // and the sheet keeps its old one; " 概览 " is sent as "概览".
    setRenaming(undefined);
    if (title.trim()) void runOp(() => actions.renameSheet(id, title.trim()));
  }

  function remove(id: string) {
    // The confirm and cancel buttons go at once, not when the deletion has finished.
    setDeletingId(undefined);
    void runOp(() => actions.deleteSheet(id));
  }

  return sheets.map((sheet) => {
    const { id } = sheet;
    // Also guards the press on the name: for the active sheet the handler stops at active, and
    // selectSheet is not called.
    const active = id === document.activeSheetId;
    // An array that is nested in another one below. React Native flattens nested styles, and later
    // entries win, so the order matters.
    const look = [sheetStyles.card, own.card, surfaces(frame.colors)[active ? "active" : "card"]];
    // Testing editable here as well takes away an open rename field if the document turns readonly
    // in the meantime.
    if (editable && renaming?.id === id) {
      return (
        <View key={id} style={look}>
          <FieldWithButton
            frame={frame}
            testID="jor-sheet-rename-input"
            accessibilityLabel="图页名称"
            autoFocus
            value={renaming.title}
            onChangeText={(title) => setRenaming({ id, title })}
            button={{
              label: "保存",
              variant: "primary",
              testID: "jor-sheet-rename-confirm",
              waiting: busy,
              onPress: () => rename(id, renaming.title),
            }}
          />
        </View>
      );
    }
    return (
      <View key={id} style={[look, dialogStyles.row, own.tight]}>
        <SheetName
          frame={frame}
          sheet={sheet}
          active={active}
          waiting={busy}
          onPress={() => active || runOp(() => actions.selectSheet(id))}
        />
        {editable && (
          <IconButton
            frame={frame}
            compact
            name="edit"
            size={17}
            label={`重命名${sheet.title}`}
            testID={`jor-sheet-start-rename-${id}`}
            onPress={() => startRename(sheet)}
          />
        )}
        {editable && sheets.length > 1 && (
          <DeleteControl
            frame={frame}
            sheet={sheet}
            waiting={busy}
            asking={deletingId === id}
            onAsk={setDeletingId}
            onPress={() => remove(id)}
          />
        )}
      </View>
    );
  });
}

/**
 * What both pressable parts of a row need. onPress selects the sheet in SheetName, but deletes it
 * in DeleteControl.
 */
interface RowPartProps {
  frame: PresentationFrame;
  sheet: DocumentSheet;
  waiting: boolean;
  onPress: () => void;
}

function SheetName({ sheet, active, ...control }: RowPartProps & { active: boolean }) {
  const { colors, styles } = control.frame;
  // The layoutSpec decides when there is one; the sheet's layout is looked up in the legacy table
  // only without it.
  const layout = sheet.layoutSpec
    ? layoutSpecLabel(sheet.layoutSpec)
    : LEGACY_LAYOUT_LABELS[sheet.layout];
  return (
    <Tappable
      {...control}
      testID={`jor-sheet-select-${sheet.id}`}
      aria-selected={active}
      style={[dialogStyles.fill, own.name]}
    >
      <Text
        numberOfLines={2}
        style={[own.title, { color: active ? colors.brand : colors.textPrimary }]}
      >
        {sheet.title}
        {active && " · 当前图页"}
      </Text>
      <Text numberOfLines={1} style={styles.caption}>
        {`${sheet.nodeCount} 个节点 · ${layout}`}
      </Text>
    </Tappable>
  );
}

interface DeleteControlProps extends RowPartProps {
  asking: boolean;
  onAsk: (sheetId: string | undefined) => void;
}

/**
 * Deleting takes two presses. The first only passes the sheet's id to onAsk; the list stores it,
 * and the next render comes back with asking set and shows the confirm button in place of the
 * icon. Cancel passes undefined, which clears the stored id. The state lives in the list so that
 * asking on one row ends the question on another.
 */
function DeleteControl({ frame, sheet, waiting, asking, onAsk, onPress }: DeleteControlProps) {
  if (!asking) {
    return (
      <IconButton
        frame={frame}
        compact
        name="delete"
        size={17}
        emphasis="danger"
        label={`删除${sheet.title}`}
        testID={`jor-sheet-delete-${sheet.id}`}
        waiting={waiting}
        onPress={() => onAsk(sheet.id)}
      />
    );
  }
  return (
    <>
      <SheetButton
        frame={frame}
        small
        variant="danger"
        label="确认删除"
        testID={`jor-sheet-delete-confirm-${sheet.id}`}
        waiting={waiting}
        onPress={onPress}
      />
      <SheetButton frame={frame} small label="取消" onPress={() => onAsk(undefined)} />
    </>
  );
}

const own = StyleSheet.create({
  card: { padding: 6 },
  tight: { gap: 4 },
  name: { ...padding(8, 4), gap: 2, borderRadius: 8 },
  title: font(15, 21, "600"),
});
