import { type AppActions, type AppModel, DEFAULT_AI_STATE, failure } from "@velmora/model";
import { UiRoot, usePresentationFrame } from "@velmora/ui";
import { useState } from "react";
import { createAppController } from "@/app/controller";
import { LibraryScreen } from "@/screens/library/LibraryScreen";
import { RecentlyDeletedModal } from "@/screens/library/sheets/RecentlyDeletedModal";
import { readyModel, sampleEntries, signedInModel } from "../support/libraryFixtures";

/**
 * The status has spaces around it and a capital, so an exact comparison with "running" would miss
 * it.
 */
const RUNNING_JOB = {
  id: "job",
  taskType: "mindmap" as const,
  status: " Running ",
  title: "",
  stage: "",
  pricePoints: 1,
  draftId: null,
  errorMessage: null,
  updatedAt: "",
};

/** The address's fragment chooses one. */
const MODELS: Record<string, AppModel> = {
  loading: readyModel({ libraryPhase: "loading", busy: true }),
  error: readyModel({ libraryPhase: "error", libraryError: "文档引擎未能启动，请重试。" }),
  empty: readyModel(),
  full: readyModel({ entries: sampleEntries(120) }),
  signedIn: signedInModel(),
  troubled: signedInModel({
    cloudAuthExpired: true,
    cloudSyncState: "error",
    aiState: { ...DEFAULT_AI_STATE, recentJobs: [RUNNING_JOB] },
  }),
};

/**
 * The three items differ in where a copy exists: on the device and in the cloud, on the device
 * alone, and on the device with the cloud still owed the deletion. The second has no title.
 */
const TRASH = [
  { id: "both", title: "旧方案", deletedAt: "昨天", hasLocalCopy: true, inCloudTrash: true },
  { id: "here", title: "", deletedAt: "昨天", hasLocalCopy: true, inCloudTrash: false },
  {
    id: "owed",
    title: "离线删除",
    deletedAt: "昨天",
    hasLocalCopy: true,
    inCloudTrash: false,
    owedToCloudTrash: true,
  },
];

const REPORT = { format: "markdown", sheetCount: 1, nodeCount: 3, warnings: ["表格已转为备注"] };

declare global {
  interface Window {
    /** The operations that the screen called, with their arguments. */
    libraryCalls: unknown[][];
    /** Lets the quick capture under way succeed. */
    finishCapture(): void;
  }
}

/** Operations that only note their calls. The rest are those of an application never started. */
function notingActions(): AppActions {
  // Each set of actions starts an empty log, so creating another would lose the calls noted so
  // far.
  window.libraryCalls = [];
  const noting =
    <Result,>(name: string, result: () => Promise<Result>) =>
    (...args: unknown[]) => {
      // Arguments left undefined are dropped, so a call with "a" and undefined is logged as the
      // name and "a". The entry is written before the result is made, so failing operations are
      // logged too.
      window.libraryCalls.push([name, ...args.filter((arg) => arg !== undefined)]);
      return result();
    };
  const ok = { ok: true } as const;
  const succeeding = (name: string) => noting(name, async () => ok);
  // The controller's actions are spread first, so those named below take their place.
  return {
    ...createAppController({}).engine.get().actions,
    openDocument: succeeding("openDocument"),
    closeDocument: succeeding("closeDocument"),
    pullCloudDocument: succeeding("pullCloudDocument"),
    purgeTrashDocument: succeeding("purgeTrashDocument"),
    restoreTrashDocument: noting("restoreTrashDocument", async () => failure("无法连接云服务")),
    runAiCreateMindmap: succeeding("runAiCreateMindmap"),
    openPhotoMindmapFlow: succeeding("openPhotoMindmapFlow"),
    importFromNativeFile: noting("importFromNativeFile", async () => ({ ...ok, canceled: true })),
    importFromText: noting("importFromText", async () => ({ ...ok, report: REPORT })),
    importFromUrl: noting("importFromUrl", async () => failure("下载到的文件内容为空。")),
    quickCapture: noting(
      "quickCapture",
      () =>
        new Promise((resolve) => {
          // Each capture puts its own resolver here, so the function is missing before the first
          // capture and always ends the latest one.
          window.finishCapture = () => resolve(ok);
        }),
    ),
  };
}

function Screen() {
  const { frame } = usePresentationFrame();
  // The function is passed, not called, so that later renders keep the same actions and log.
  const [actions] = useState(notingActions);
  if (location.hash === "#trash") {
    return (
      <RecentlyDeletedModal visible items={TRASH} {...{ actions, frame }} onClose={() => {}} />
    );
  }
  // "#full" becomes "full". A missing or unknown fragment gives the plain ready model. The
  // fragment is read while rendering, and nothing here listens for it to change.
  const model = MODELS[location.hash.slice(1)] ?? readyModel();
  return <LibraryScreen model={model} actions={actions} frame={frame} />;
}

/** The library in the states that take an account, a full device or a failure to reach. */
export function LibraryPage() {
  return (
    <UiRoot>
      <Screen />
    </UiRoot>
  );
}
