/*
 * Hosts the settings sheet and connects it to one SettingsStore. The layout effect turns changes
 * of the visible prop into show and hide calls, the store's state picks the tab, and that tab
 * receives the modal's props together with the state and the store. Errors and notices are drawn
 * above the tab, so they stay in view when the user switches.
 */
import { AlertLine, NoticeLine, SheetShell, sheetStyles } from "@velmora/ui";
import { useLayoutEffect, useState, useSyncExternalStore } from "react";
import { StyleSheet, View } from "react-native";
import { AboutTab } from "./AboutTab";
import { AccountTab } from "./AccountTab";
import { GeneralTab } from "./GeneralTab";
import { SettingsStore } from "./SettingsStore";
import { StorageTab } from "./StorageTab";
import type { SettingsModalProps } from "./settingsProps";
import { TabBar } from "./TabBar";

/**
 * Maps each tab id in the store to its component. Changing tabs unmounts the former one, so input
 * that must survive a switch belongs in the store and not in component state.
 */
const TABS = { general: GeneralTab, account: AccountTab, storage: StorageTab, about: AboutTab };

export function SettingsModal(props: SettingsModalProps) {
  const { visible, frame, initialTab = "general", pendingEncryptedBackupJson } = props;
  // The initializer runs once per mount, so the same store serves later openings, which is how
  // pasted text survives closing the sheet.
  const [store] = useState(() => new SettingsStore());
  const state = useSyncExternalStore(store.state.subscribe, store.state.get);
  // A layout effect runs before the screen is painted, so a reopened sheet does not flash its
  // former tab. It also runs again if the initial tab or pending backup changes while the sheet is
  // open, which selects initialTab again.
  useLayoutEffect(() => {
    if (visible) store.show(initialTab, pendingEncryptedBackupJson);
    else store.hide();
  }, [store, visible, initialTab, pendingEncryptedBackupJson]);

  const Tab = TABS[state.tab];
  return (
    <SheetShell
      visible={visible}
      frame={frame}
      reducedMotion={props.reducedMotion}
      onClose={props.onClose}
      testID="jor-settings-modal"
      title="设置"
      subtitle="外观偏好、账号同步、存储备份与版本更新"
      headerExtra={
        <TabBar frame={frame} value={state.tab} onChange={(tab) => store.set({ tab })} />
      }
    >
      <View style={own.page}>
        <AlertLine frame={frame} text={state.error} testID="jor-settings-error" />
        <NoticeLine frame={frame} text={state.notice} testID="jor-settings-notice" />
        <Tab {...props} state={state} store={store} />
      </View>
    </SheetShell>
  );
}

const own = StyleSheet.create({
  // Tall enough for the usual tab, so that the tab bar does not move from under the finger.
  page: { minHeight: 460, gap: sheetStyles.body.gap },
});
