/*
 * Lets the user create, rename, dissolve and pick collections in one sheet. The modal owns the
 * single edit in progress and gives it to the matching row, while other rows get null; rows keep
 * no state and report changes through callbacks. Every write runs through one operation runner,
 * whose busy flag disables the editing controls and whose error appears above the list. The
 * collections come in as props, so a finished change shows once the parent passes a new list.
 */
import { failure, type Outcome, type ShelfCollection } from "@velmora/model";
import { MAX_COLLECTION_NAME_CHARS, normalizeCollectionName } from "@velmora/storage";
import {
  AlertLine,
  ButtonRow,
  Card,
  Description,
  EmptyBox,
  FILL_ROW,
  font,
  type PresentationFrame,
  ROW,
  SectionLabel,
  SheetButton,
  SheetHeader,
  SheetPanel,
  sheetStyles,
  surfaces,
  Tappable,
  TextButton,
  TextField,
  UiIcon,
  useCompactHeight,
  useOperationRunner,
} from "@velmora/ui";
import { useEffect, useState } from "react";
import { ScrollView, StyleSheet, Text, View } from "react-native";
import { COLLECTION_NAME_REFUSED } from "../state/LibraryStore";
import type { LibrarySheetProps } from "./sheetProps";
import { useDraft } from "./useDraft";

/** At most one row is being renamed, or waits for its dissolving to be confirmed. */
type RowEdit = { id: string } & ({ kind: "rename"; draft: string } | { kind: "dissolve" });

interface RowProps {
  frame: PresentationFrame;
  collection: ShelfCollection;
  count: number;
  /**
   * Null unless this very row is being renamed or waits for confirmation.
   */
  edit: RowEdit | null;
  disabled: boolean;
  /**
   * Replaces the modal's one edit, so starting on this row ends whatever was open on another. Null
   * closes it.
   */
  onEdit: (edit: RowEdit | null) => void;
  /**
   * Receives the edit as it stood at the press, including the draft of a rename.
   */
  onSubmit: (edit: RowEdit) => void;
  onSelect: () => void;
}

/**
 * Has three faces: a rename field, the plain row, and the plain row with a confirmation card below
 * it. The edit alone decides which one shows, and even the typed draft lives in the modal, so each
 * keystroke goes up through onEdit and comes back as a prop.
 */
function CollectionRow({ collection: { id, name }, count, edit, ...row }: RowProps) {
  const { frame, disabled, onEdit, onSubmit } = row;
  const control = { frame, disabled };

  // This branch returns, so an edit that is still set further down can only be a dissolve, and the
  // confirmation needs no check of its kind. A third kind of edit would have to be handled before
  // that point.
  if (edit?.kind === "rename") {
    return (
      <View style={own.row}>
        <TextField
          autoFocus
          frame={frame}
          accessibilityLabel={`重命名分组 ${name}`}
          testID="jor-collection-rename-input"
          maxLength={MAX_COLLECTION_NAME_CHARS}
          value={edit.draft}
          onChangeText={(draft) => onEdit({ ...edit, draft })}
          editable={!disabled}
          style={FILL_ROW}
        />
        <TextButton
          {...control}
          emphasis="accent"
          label="保存"
          testID="jor-collection-rename-save"
          onPress={() => onSubmit(edit)}
        />
        <TextButton {...control} label="取消" onPress={() => onEdit(null)} />
      </View>
    );
  }

  // The dissolve button is a toggle: a first press opens the confirmation, a second one closes it.
  // Nothing is submitted until the button inside the card is pressed.
  return (
    <>
      <View style={own.row}>
        <Tappable frame={frame} onPress={row.onSelect} style={own.name}>
          <UiIcon name="folder" size={18} color={frame.colors.brand} />
          <Text numberOfLines={1} style={[frame.styles.rowTitle, own.nameText]}>
            {name}
          </Text>
          <Text style={[frame.styles.caption, own.count]}>{count} 份</Text>
        </Tappable>
        <TextButton
          {...control}
          label="重命名"
          testID={`jor-collection-rename-start-${id}`}
          onPress={() => onEdit({ id, kind: "rename", draft: name })}
        />
        <TextButton
          {...control}
          label="解散"
          testID={`jor-collection-dissolve-start-${id}`}
          onPress={() => onEdit(edit ? null : { id, kind: "dissolve" })}
        />
      </View>
      {edit && (
        <Card frame={frame} tone="danger" style={own.confirmation}>
          <Description frame={frame}>
            解散分组「{name}」后，组内的 {count} 份脑图不会被删除，将自动退回未分组。
          </Description>
          <ButtonRow>
            <SheetButton {...control} grow label="取消" onPress={() => onEdit(null)} />
            <SheetButton
              {...control}
              grow
              variant="danger"
              label="确认解散"
              testID={`jor-collection-dissolve-confirm-${id}`}
              onPress={() => onSubmit(edit)}
            />
          </ButtonRow>
        </Card>
      )}
    </>
  );
}

/**
 * Checks the name before any action runs and hands on the normalized form, not the typed text. An
 * empty result becomes a failure of the same type as a failed action, so the runner reports both
 * in the same way.
 */
async function withValidName(text: string, operation: (name: string) => Outcome): Outcome {
  const name = normalizeCollectionName(text);
  return name ? operation(name) : failure(COLLECTION_NAME_REFUSED);
}

interface CollectionsManageModalProps extends LibrarySheetProps {
  collections: readonly ShelfCollection[];
  /**
   * A collection without an entry in this map counts as 0.
   */
  collectionDocumentCounts: ReadonlyMap<string, number>;
  onSelectCollection: (collectionId: string) => void;
}

export function CollectionsManageModal(props: CollectionsManageModalProps) {
  const { visible, frame, actions, collections, onClose } = props;
  // Create, rename and dissolve share this runner, so they have one busy flag and one error line
  // between them.
  const { attempt, busy: submitting, error: sheetError, setError } = useOperationRunner();
  const newName = useDraft();
  const [edit, setEdit] = useState<RowEdit | null>(null);

  // The state outlives a closed sheet as long as the component stays mounted. Without this reset,
  // reopening would show the old error or a half-finished rename. The name typed for a new
  // collection is not touched here.
  useEffect(() => {
    if (visible) return;
    setError("");
    setEdit(null);
  }, [visible, setError]);

  // The field is cleared only after success, so a refused name stays there to be corrected.
  async function submitCreate() {
    if (await attempt(() => withValidName(newName.value, actions.createCollection)))
      newName.clearIfUnchanged();
  }

  // Picks the action from the kind of edit but leaves running it to attempt. A rename closes over
  // the id and the submitted draft, and only the name goes through validation.
  async function submitEdit(submitted: RowEdit) {
    const operation = () =>
      submitted.kind === "rename"
        ? withValidName(submitted.draft, (name) => actions.renameCollection(submitted.id, name))
        : actions.dissolveCollection(submitted.id);
    // On failure the edit stays open with its draft, so the user can correct it or try again under
    // the error line.
    if (await attempt(operation)) setEdit(null);
  }

  return (
    <SheetPanel
      visible={visible}
      frame={frame}
      reducedMotion={props.reducedMotion}
      onClose={onClose}
      wideMaxWidth={540}
      label="管理分组"
      testID="jor-collections-manage-modal"
    >
      <SheetHeader
        frame={frame}
        title="管理分组"
        compact={useCompactHeight()}
        leftAction={{
          label: "关闭",
          testID: "jor-collections-close",
          disabled: submitting,
          onPress: onClose,
        }}
      />
      {sheetError ? (
        <View style={sheetStyles.messages}>
          <AlertLine frame={frame} text={sheetError} />
        </View>
      ) : null}
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={own.scroller}
        contentContainerStyle={sheetStyles.body}
      >
        <View>
          <SectionLabel frame={frame}>新建个人分组（单层整理，删组不删图）</SectionLabel>
          <View style={own.row}>
            <TextField
              frame={frame}
              accessibilityLabel="新建分组名称"
              placeholder="例如：产品研发、读书笔记"
              testID="jor-collections-new-input"
              maxLength={MAX_COLLECTION_NAME_CHARS}
              value={newName.value}
              onChangeText={(text) => {
                // Typing also removes the last error, since the message may be about a name that
                // no longer stands in the field.
                newName.field.onChangeText(text);
                setError("");
              }}
              editable={!submitting}
              style={FILL_ROW}
            />
            <SheetButton
              frame={frame}
              variant="primary"
              label="新建"
              testID="jor-collections-create-btn"
              disabled={submitting}
              onPress={submitCreate}
            />
          </View>
        </View>
        <View>
          {collections.length === 0 && (
            <EmptyBox
              frame={frame}
              icon="folder"
              message="还没有分组，可先在上方创建一个分组，或从脑图菜单选择「移至分组…」。"
            />
          )}
          {collections.map((collection, index) => (
            <View
              key={collection.id}
              style={index < collections.length - 1 && surfaces(frame.colors).separator}
            >
              <CollectionRow
                frame={frame}
                collection={collection}
                count={props.collectionDocumentCounts.get(collection.id) ?? 0}
                edit={edit?.id === collection.id ? edit : null}
                disabled={submitting}
                onEdit={setEdit}
                onSubmit={submitEdit}
                onSelect={() => props.onSelectCollection(collection.id)}
              />
            </View>
          ))}
        </View>
      </ScrollView>
    </SheetPanel>
  );
}

/**
 * In a row the name may shrink and the count may not, so a long name is cut with an ellipsis while
 * the number stays whole. The scroller may shrink too, which lets a long list scroll inside the
 * sheet instead of pushing past it.
 */
const own = StyleSheet.create({
  scroller: { flexShrink: 1 },
  row: { ...ROW, minHeight: 60, gap: 8 },
  name: { ...ROW, ...FILL_ROW, minHeight: 44, gap: 8, borderRadius: 8 },
  nameText: { ...font(15, 22, "600"), flexShrink: 1 },
  count: { flexShrink: 0 },
  confirmation: { marginBottom: 12 },
});
