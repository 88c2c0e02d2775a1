/*
 * Lists deleted documents and lets each be restored or purged. A single operation runner serves
 * the whole list, so its pending id and error are shared: one running operation disables the
 * buttons of every card, and a failure appears above them. Purging takes two presses, with the
 * confirmation held here as one id and passed down to the cards as a flag.
 */
import { type AppActions, type TrashEntry, UNTITLED_DOCUMENT } from "@velmora/model";
import {
  AlertLine,
  Card,
  Description,
  EmptyBox,
  formatTrashDate,
  type PresentationFrame,
  ROW,
  TextButton,
  useOperationRunner,
} from "@velmora/ui";
import { useState } from "react";
import { StyleSheet, Text, View } from "react-native";
import { useRegainedAccess } from "@/cloud/account/useRegainedAccess";

interface TrashItemsListProps {
  items: readonly TrashEntry[];
  actions: AppActions;
  frame: PresentationFrame;
  cloudReachable?: boolean;
}

/**
 * The cloud flag is tested first, so a document outside the cloud trash is placed on the device
 * without looking at hasLocalCopy. In the cloud trash, that flag tells "both" from "cloud only".
 */
function placeOf({ hasLocalCopy, inCloudTrash }: TrashEntry): string {
  if (!inCloudTrash) return "本机回收站";
  return hasLocalCopy ? "本机与云端回收站" : "云端回收站";
}

interface TrashCardProps {
  item: TrashEntry;
  frame: PresentationFrame;
  pendingId: string | null;
  confirming: boolean;
  onRestore: () => void;
  onPurge: () => void;
}

function TrashCard({ item, frame, pendingId, confirming, onRestore, onPurge }: TrashCardProps) {
  // A pending id of another card disables these buttons too, but only the card it belongs to
  // changes its label to show progress.
  const button = { frame, disabled: pendingId !== null };
  // The warning can name the cloud when the place line does not: an item with owedToCloudTrash set
  // but not yet in the cloud trash is listed as local, while purging it is announced for both.
  return (
    <Card
      frame={frame}
      testID={`jor-trash-item-${item.id}`}
      tone={confirming ? "danger" : undefined}
    >
      <View style={own.row}>
        <View style={own.texts}>
          <Text numberOfLines={1} style={frame.styles.rowTitle}>
            {item.title || UNTITLED_DOCUMENT}
          </Text>
          <Text style={frame.styles.caption}>
            {placeOf(item)} · 删除于 {formatTrashDate(item.deletedAt)}
          </Text>
        </View>
        <View style={own.buttons}>
          <TextButton
            {...button}
            label={pendingId === item.id ? "处理中" : "恢复"}
            testID={`jor-trash-restore-${item.id}`}
            onPress={onRestore}
          />
          <TextButton
            {...button}
            emphasis="danger"
            label={confirming ? "确认清除" : "彻底清除"}
            testID={`jor-trash-purge-${item.id}`}
            onPress={onPurge}
          />
        </View>
      </View>
      {confirming && (
        <Description frame={frame} tone="danger">
          {item.inCloudTrash || item.owedToCloudTrash
            ? "再次点击将同时从本机与云端回收站永久清除，无法恢复。"
            : "再次点击将从本机永久清除，无法恢复。"}
        </Description>
      )}
    </Card>
  );
}

export function TrashItemsList({
  items,
  actions,
  frame,
  cloudReachable = true,
}: TrashItemsListProps) {
  const task = useOperationRunner();
  // Gives the hook the current error and a way to clear it, so a failure need not stay on screen
  // once the cloud is reachable again.
  useRegainedAccess(cloudReachable, task.error, () => task.setError(""));
  // One id for the whole list: asking to purge a second card withdraws the confirmation of the
  // first.
  const [confirmingId, setConfirmingId] = useState<string | null>(null);

  // Restore and purge both pass through here. The confirmation is dropped before the operation
  // starts, so after a failed purge two presses are needed again.
  function start(id: string, operation: AppActions["restoreTrashDocument"]) {
    setConfirmingId(null);
    // The id goes along so that the runner can tell which card is pending. Nothing waits for the
    // result here; errors are read from the runner.
    void task.attempt(() => operation(id), id);
  }

  return (
    <>
      <AlertLine frame={frame} text={task.error} />
      {items.length === 0 && (
        <View style={frame.styles.center}>
          <EmptyBox
            frame={frame}
            icon="delete"
            title="回收站为空"
            message="在文档菜单中选择「移入回收站」后，可随时在此恢复或彻底清除。"
          />
        </View>
      )}
      {items.map((item) => (
        <TrashCard
          key={item.id}
          item={item}
          frame={frame}
          pendingId={task.pendingId}
          confirming={confirmingId === item.id}
          onRestore={() => start(item.id, actions.restoreTrashDocument)}
          onPurge={() =>
            confirmingId === item.id
              ? start(item.id, actions.purgeTrashDocument)
              : setConfirmingId(item.id)
          }
        />
      ))}
    </>
  );
}

/**
 * The texts ask for at least 220, so on a narrow card the buttons wrap below them and are pushed
 * to the right. With 300 available and buttons 120 wide, 220 + 8 + 120 = 348 does not fit.
 */
const own = StyleSheet.create({
  row: { ...ROW, flexWrap: "wrap", justifyContent: "flex-end", gap: 8 },
  buttons: { ...ROW, gap: 8 },
  texts: { flex: 1, minWidth: 220, gap: 2 },
});
