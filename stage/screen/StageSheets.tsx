/*
 * Mounts the sheets of the stage side by side and opens the one that the state's sheet value
 * names. That value is null, a name, or an object holding a confirmation request, so a single
 * field keeps two sheets from being open together. Closing any of them writes null back to the
 * store. Errors share one text as well, passed to the sheets that can display it.
 */
import { StageLiveControlSheet } from "../live/presenter/StageLiveControlSheet";
import { StageConfirmSheet } from "../sheets/StageConfirmSheet";
import { StageExportSheet } from "../sheets/StageExportSheet";
import { StageOutlineDrawerSheet } from "../sheets/StageOutlineDrawerSheet";
import { StageOutlineImportSheet } from "../sheets/StageOutlineImportSheet";
import { StageOverviewSheet } from "../sheets/StageOverviewSheet";
import { StageSourcePickerSheet } from "../sheets/StageSourcePickerSheet";
import type { ScreenPart } from "./screenProps";

export function StageSheets({ owner, session, state, cast, theme, scene }: ScreenPart) {
  const { sheet, sheetError: errorText, running, script } = state;
  const { studio } = session;
  // True while anything runs, for the source picker and the confirmation. Export and import look
  // for their own name instead: with only "export" running, the import sheet is not busy. The live
  // sheet gets the name added last.
  const busy = running.length > 0;
  // Spread into the sheets first, so props written after it would win over these.
  const frame = {
    theme,
    reducedMotion: owner.reducedMotion,
    onClose: () => session.store.showSheet(null),
  };
  // Shared by the outline and the overview, which offer the same two ways of choosing a scene.
  const sceneChoice = {
    ...frame,
    activeScenes: script.mainScenes,
    detourScenes: script.detourScenes,
    currentSceneId: scene?.id,
    // Main scenes are reached by their index and detours by id, since a detour has no place in the
    // main order.
    onSelectMainScene: (index: number) => session.navigate({ type: "goTo", index }),
    onEnterDetourScene: (sceneId: string) => session.navigate({ type: "enterDetour", sceneId }),
  };
  // The sheets stay mounted and are switched by their props. For the confirmation, typeof null is
  // also "object", so a closed sheet passes null through either branch.
  return (
    <>
      <StageOutlineDrawerSheet {...sceneChoice} visible={sheet === "outline"} />
      <StageOverviewSheet
        {...sceneChoice}
        visible={sheet === "overview"}
        exploreScenes={script.exploreScenes}
      />
      <StageExportSheet
        {...frame}
        visible={sheet === "export"}
        busy={running.includes("export")}
        errorText={errorText}
        onExport={studio.onExport}
      />
      <StageOutlineImportSheet
        {...frame}
        visible={sheet === "import"}
        busy={running.includes("import")}
        errorText={errorText}
        onImport={studio.onImport}
      />
      <StageSourcePickerSheet
        {...frame}
        mode={sheet === "insert" || sheet === "rebind" ? sheet : null}
        document={owner.document}
        stage={state.stage}
        busy={busy}
        onSelectNode={studio.onSelectNode}
      />
      <StageLiveControlSheet
        {...frame}
        visible={sheet === "live"}
        signedIn={owner.signedIn ?? false}
        onOpenAccount={owner.onOpenAccount}
        cast={cast}
        routines={session.live}
        busyAction={running.at(-1)}
        errorText={errorText}
      />
      <StageConfirmSheet
        {...frame}
        request={typeof sheet === "object" ? sheet : null}
        busy={busy}
        errorText={errorText}
      />
    </>
  );
}
