/*
 * Builds the home screen around one library object, which useLibrary makes from the inputs, the
 * frame and behindEditor. That object goes to the memoised Layout, which picks its navigation from
 * the width metrics, and to the sheets, which sit beside it under Frozen. One updater serves both
 * the banners and the sheets, so they act on the same update state.
 */
import { DesignTokens } from "@velmora/tokens";
import { FILL_ROW, Frozen, type PresentationFrame } from "@velmora/ui";
import { memo } from "react";
import { StyleSheet, View } from "react-native";
import {
  type AndroidAppUpdater,
  useAndroidAppUpdater,
} from "@/device/updates/useAndroidAppUpdater";
import { Banners } from "./body/Banners";
import { MainBody } from "./body/MainBody";
import { BottomDock } from "./chrome/createActions";
import { Sidebar } from "./chrome/Sidebar";
import { StackedTopBar, WorkspaceTopBar } from "./chrome/topBars";
import { EntriesDisabled } from "./entries/entryMeta";
import { LibrarySheets } from "./sheets/LibrarySheets";
import type { LibraryInputs } from "./state/LibraryStore";
import { type LibraryProps, useLibrary } from "./state/useLibrary";

interface LibraryScreenProps extends LibraryInputs {
  frame: PresentationFrame;
  reducedMotion?: boolean;
  /**
   * Reaches useLibrary and the sheets, and is one of the conditions for freezing the sheets.
   */
  behindEditor?: boolean;
  /** Used in place of the screen's own. */
  androidUpdater?: AndroidAppUpdater;
}

// The screen stays mounted under the editor, where every edit brings a new model.
const Layout = memo(function Layout({
  library,
  updater,
}: LibraryProps & { updater: AndroidAppUpdater }) {
  // The two flags are read separately: an expanded window gets the sidebar and the workspace bar,
  // a compact one the bottom dock, and a window that is neither gets the stacked bar alone.
  const { isCompact, isExpanded } = library.metrics;
  const TopBar = isExpanded ? WorkspaceTopBar : StackedTopBar;
  return (
    <>
      {isExpanded && <Sidebar library={library} />}
      <View style={FILL_ROW}>
        <View style={styles.column}>
          <TopBar library={library} />
          <Banners library={library} updater={updater} />
          <EntriesDisabled value={library.workDisabled}>
            <MainBody library={library} />
          </EntriesDisabled>
        </View>
        {isCompact && <BottomDock library={library} />}
      </View>
    </>
  );
});

/** The home screen: the documents of the device and the account, and every way to start one. */
export function LibraryScreen({
  frame,
  reducedMotion = false,
  behindEditor = false,
  androidUpdater,
  ...inputs
}: LibraryScreenProps) {
  const library = useLibrary(inputs, frame, behindEditor);
  // Hooks must run on every render, so this one is called even when an updater was passed in, and
  // is then told that it is unsupported.
  const ownUpdater = useAndroidAppUpdater({ supported: !androidUpdater });
  const updater = androidUpdater ?? ownUpdater;
  // An open sheet, an entry's sheet or a pending export each keeps the sheets unfrozen, even
  // behind the editor.
  const { activeSheet, entrySheet, exportTarget } = library.state;
  return (
    <View testID="jor-library" style={[frame.styles.screen, styles.panes]}>
      <Layout library={library} updater={updater} />
      <Frozen when={behindEditor && !activeSheet && !entrySheet && !exportTarget}>
        <LibrarySheets
          updater={updater}
          library={library}
          model={inputs.model}
          behindEditor={behindEditor}
          reducedMotion={reducedMotion}
        />
      </Frozen>
    </View>
  );
}

const styles = StyleSheet.create({
  panes: { flexDirection: "row" },
  column: { flex: 1, width: "100%", maxWidth: DesignTokens.size.contentWidth, alignSelf: "center" },
});
