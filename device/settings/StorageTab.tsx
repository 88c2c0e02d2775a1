/*
 * Builds the storage tab: how full the device is, followed by the backup export, the restore and
 * the image cleanup. Each operation runs through the store, whose busy flag disables the buttons
 * here and whose state decides which extra panels are open. The restore button changes its role
 * with the platform, since pasting replaces the file picker where there is none.
 */
import { MAX_LOCAL_DOCUMENTS, STORAGE_WARNING_MARGIN } from "@velmora/model";
import {
  ButtonRow,
  Card,
  Description,
  formatApproxSize,
  NoticeLine,
  ProgressBar,
  SheetButton,
} from "@velmora/ui";
import { hasNativeFilePicker } from "../files";
import { DecryptPanel, EncryptedExport, PastePanel } from "./backupPanels";
import type { TabProps } from "./settingsProps";

/**
 * Share of the document limit from which the bar changes tone: 43 of 50 gives 0.86 and warns, 42
 * of 50 gives 0.84 and does not.
 */
const METER_WARNING_SHARE = 0.85;

function Usage({ frame, model }: TabProps) {
  // Without a summary, the count comes from the entry list and the limit from the constant, so the
  // meter works before any figures arrive. The defaults replace undefined fields, not zeros.
  const {
    documentCount: count = model.entries.length,
    maxDocuments: max = MAX_LOCAL_DOCUMENTS,
    approxBytes = 0,
    assetCount,
    assetBytes = 0,
  } = model.localStorageSummary ?? {};
  // The floor of 1 avoids a division by zero should the limit be 0.
  const share = count / Math.max(1, max);
  // Entries that evaluate to false are filtered out before joining. An unknown size of 0 is
  // hidden, but an asset count of 0 is still shown because it is compared with undefined.
  const figures = [
    `已存储 ${count} / ${max} 份本机脑图`,
    approxBytes > 0 && `占用约 ${formatApproxSize(approxBytes)}`,
    assetCount !== undefined && `图片素材 ${assetCount} 项（${formatApproxSize(assetBytes)}）`,
  ];
  return (
    <>
      <Description frame={frame} testID="jor-settings-storage-usage">
        {figures.filter(Boolean).join(" · ")}
      </Description>
      <ProgressBar
        frame={frame}
        label="本机脑图容量"
        value={share}
        tone={share >= METER_WARNING_SHARE ? "warning" : "accent"}
      />
      {count >= max - STORAGE_WARNING_MARGIN && (
        <NoticeLine
          frame={frame}
          tone="warning"
          text={`本机脑图数量接近上限（${max} 份），建议先导出完整备份并清理不再需要的旧副本。`}
        />
      )}
    </>
  );
}

export function StorageTab(props: TabProps) {
  const { frame, actions, state, store } = props;
  const button = { frame, disabled: state.busy };
  // Label and action are chosen together, so the button cannot name one way of restoring and
  // perform the other. The paste variant merely opens or closes the panel; the restore starts from
  // the panel's own button.
  const restore = hasNativeFilePicker()
    ? {
        label: "从备份文件恢复",
        onPress: () => store.runTask(() => actions.restoreDeviceBackupFromFile()),
      }
    : {
        label: state.pasteOpen ? "收起备份粘贴" : "粘贴备份恢复",
        onPress: () => store.set({ pasteOpen: !state.pasteOpen }),
      };
  return (
    <Card frame={frame} icon="storage" title="本机存储与完整备份">
      <Usage {...props} />
      <ButtonRow>
        <SheetButton
          {...button}
          grow
          variant="primary"
          testID="jor-settings-backup-export"
          label="导出完整备份"
          onPress={() => store.runTask(() => actions.exportDeviceBackup())}
        />
        <SheetButton {...button} {...restore} grow testID="jor-settings-backup-restore" />
      </ButtonRow>
      <EncryptedExport {...props} />
      {state.envelope !== null && <DecryptPanel {...props} />}
      <SheetButton
        {...button}
        testID="jor-settings-gc-assets"
        label="清理孤立图片缓存"
        onPress={() => store.runTask(actions.gcOrphanAssets)}
      />
      {state.pasteOpen && <PastePanel {...props} />}
    </Card>
  );
}
