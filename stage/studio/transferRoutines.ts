/*
 * Returns the handlers that rebuild, import or export the whole stage. Recreate and the two
 * imports look up an optional operation in store.editing() and give up quietly when it is absent;
 * otherwise they call it inside store.run, with a busy action and a fallback message, and hand the
 * resulting stage to startOver. Export leaves the stage alone: it commits the drafts, has the host
 * make the file and passes the payload on for sharing.
 */
import type { StageExportFormat, StageImportMode, StagePayload } from "@velmora/format";
import type { Move } from "../player/position";
import { required, type StageStore } from "../screen/stageStore";
import type { Drafts } from "./drafts";

/** Rebuilding, importing and exporting the presentation as a whole. */
export function createTransferRoutines(
  store: StageStore,
  drafts: Drafts,
  move: (move: Move) => void,
) {
  // Goes back to index 0 because the old index belonged to the previous stage and may not exist in
  // this one.
  function startOver(stage: StagePayload, notice: string) {
    store.showStage(stage);
    move({ type: "goTo", index: 0 });
    store.showSheet(null);
    store.announce(notice);
  }

  async function recreate(): Promise<boolean> {
    const { openOrCreateStage } = store.editing();
    if (!openOrCreateStage) return false;
    const { themeId, sheetId } = store.get().stage;
    return store.run(
      { busyAction: "recreate", fallback: "重建演说失败。", reportsTo: "sheetError" },
      async () => {
        const options = { strategy: "structured", themeId, sheetId, forceRecreate: true } as const;
        startOver(required(await openOrCreateStage(options)).stage, "已按最新脑图重新编排演说。");
      },
    );
  }

  async function importOutline(text: string, mode: StageImportMode, title?: string) {
    const { importStageOutline } = store.editing();
    if (!importStageOutline) return;
    await store.run(
      { busyAction: "import", fallback: "导入大纲失败。", reportsTo: "sheetError" },
      async () => {
        // Thrown inside the callback, so store.run deals with blank text as it does with a failed
        // import. Text of spaces alone counts as blank.
        if (!text.trim()) throw new Error("请输入要解析的演说大纲。");
        const { stage } = required(await importStageOutline(text, mode, title));
        startOver(stage, mode === "route" ? "已由大纲追加为新演说路线" : "已按大纲替换为新演说稿");
      },
    );
  }

  async function importPptx(mode: StageImportMode = "route") {
    const { importStagePptx } = store.editing();
    if (!importStagePptx) return;
    await store.run({ busyAction: "import-pptx", fallback: "PPTX 导入演说失败。" }, async () => {
      const { stage, hiddenSlideCount } = required(await importStagePptx(mode));
      // No stage means that no file was chosen: the current presentation and position stay as they
      // are.
      if (!stage) return store.announce("已取消选择 PPTX 文件");
      startOver(
        stage,
        mode === "replace" ? "已将 PPTX 替换为新演说稿" : "已将 PPTX 导入为新演说路线",
      );
      if (!hiddenSlideCount) return;
      const hidden = `${hiddenSlideCount} 张隐藏幻灯片已作为补充幕导入：观众无法自行翻看，观众版文件也不包含。`;
      // Adds to the notice that startOver has just announced, so it must run after it.
      store.update({ notice: `${store.get().notice}\n${hidden}` });
    });
  }

  async function exportFile({
    format,
    audienceBuild,
  }: {
    format: StageExportFormat;
    audienceBuild: boolean;
  }) {
    const { exportStageFile, shareExportPayload } = store.host().actions;
    await drafts.commit();
    await store.run(
      { busyAction: "export", fallback: "演说导出失败。", reportsTo: "sheetError" },
      async () => {
        const { payload } = required(await exportStageFile(format, audienceBuild));
        const shared = required(await shareExportPayload(payload));
        // Returning here leaves the export sheet open after a cancelled share.
        if (shared.canceled) return store.announce(shared.message || "已取消系统分享面板");
        store.showSheet(null);
        const outcome = shared.message || `已导出 ${payload.fileName}`;
        store.announce([outcome, ...(payload.omissions ?? [])].join("\n"));
      },
    );
  }

  return {
    onRecreateStage: recreate,
    onImport: importOutline,
    onImportPptx: importPptx,
    onExport: exportFile,
  };
}
