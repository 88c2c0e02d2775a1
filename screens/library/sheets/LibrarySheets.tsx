/*
 * Mounts the sheets of the library side by side and connects each to the library store. One value,
 * activeSheet, names the open library sheet; the entry sheet and the export sheet have state of
 * their own. The local sheet() helper turns an id into the common props, and sheets that need more
 * get them added beside the spread.
 */
import type { AppModel } from "@velmora/model";
import { useTextOwner } from "@velmora/storage";
import { AiCreateModal } from "@/ai/sheets/create/AiCreateModal";
import { CloudAccountModal } from "@/cloud/account/CloudAccountModal";
import { SettingsModal } from "@/device/settings/SettingsModal";
import { ExportAndShareModal } from "@/device/sharing/ExportAndShareModal";
import { AndroidUpdateModal } from "@/device/updates/AndroidUpdateModal";
import type { AndroidAppUpdater } from "@/device/updates/useAndroidAppUpdater";
import type { LibrarySheetId } from "../state/LibraryStore";
import { resolveDisplayTitle } from "../state/listModel";
import type { LibraryProps } from "../state/useLibrary";
import { CollectionsManageModal } from "./CollectionsManageModal";
import { EntrySheet } from "./EntrySheet";
import { ImportModal } from "./ImportModal";
import { MethodsGalleryModal } from "./MethodsGalleryModal";
import { QuickCaptureModal } from "./QuickCaptureModal";
import { StartMoreModal } from "./StartMoreModal";
import type { LibrarySheetProps } from "./sheetProps";

interface LibrarySheetsProps extends LibraryProps {
  model: AppModel;
  updater: AndroidAppUpdater;
  behindEditor: boolean;
  reducedMotion: boolean;
}

/** They stay mounted beside the layout, so neither closing nor resizing loses what was typed. */
export function LibrarySheets(props: LibrarySheetsProps) {
  const { library, model, updater, behindEditor, reducedMotion } = props;
  const { actions, frame, store, lists } = library;
  const owner = useTextOwner();
  const { activeSheet, exportTarget, shownExportTarget } = library.state;

  // Builds the common props for one sheet. With activeSheet at "ai", sheet("ai") is visible with
  // the user's motion setting, while sheet("import") is hidden with motion reduced. With
  // activeSheet at null, they all follow the user's setting, so an ordinary close still animates.
  const sheet = (id: LibrarySheetId): LibrarySheetProps => ({
    visible: activeSheet === id,
    model,
    actions,
    frame,
    // A sheet that hands over to another goes at once.
    reducedMotion: reducedMotion || (activeSheet !== null && activeSheet !== id),
    // Passes its own id, so the store is told which sheet asks to close, even if another has
    // become active by then.
    onClose: () => store.closeSheet(id),
  });

  // The export sheet is drawn from shownExportTarget but made visible by exportTarget, so it keeps
  // its document while closing. Settings is keyed by owner.suffix: when that changes, React builds
  // the sheet anew and its local state is dropped.
  return (
    <>
      <EntrySheet {...{ library, model, behindEditor, reducedMotion }} />
      <StartMoreModal {...sheet("start-more")} onSelect={store.selectStartTarget} />
      <MethodsGalleryModal {...sheet("methods")} />
      <QuickCaptureModal {...sheet("capture")} />
      <ImportModal {...sheet("import")} />
      <CloudAccountModal {...sheet("account")} />
      {shownExportTarget && (
        <ExportAndShareModal
          visible={exportTarget !== null}
          documentId={shownExportTarget.entry.id}
          documentTitle={resolveDisplayTitle(shownExportTarget.entry)}
          initialMode={shownExportTarget.initialMode}
          hasEditorContext={false}
          model={model}
          actions={actions}
          frame={frame}
          reducedMotion={reducedMotion || activeSheet !== null}
          onClose={() => store.set({ exportTarget: null })}
          onOpenAccount={store.openAccount}
        />
      )}
      <SettingsModal
        key={owner.suffix}
        {...sheet("settings")}
        initialTab={library.state.settingsInitialTab}
        androidUpdater={updater}
        onOpenAccount={store.openAccount}
      />
      <AndroidUpdateModal {...sheet("update")} updater={updater} />
      <AiCreateModal {...sheet("ai")} />
      <CollectionsManageModal
        {...sheet("collections")}
        collections={lists.collections}
        collectionDocumentCounts={lists.collectionCounts.byCollection}
        onSelectCollection={(collectionId) => {
          // The filter is applied before the sheet closes. onClose is not called by this path, so
          // the close has to be asked for here.
          store.selectCollectionFilter(collectionId);
          store.closeSheet("collections");
        }}
      />
    </>
  );
}
