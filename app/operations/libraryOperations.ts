/*
 * Serves quick captures, personal methods and content search. Requests go to the engine through
 * the core, while personal methods and the preferred capture map are kept in storage. The stored
 * list of methods is copied back into the model after a change, since `startPersonalMethod` looks
 * methods up there.
 */
import {
  type Core,
  failure,
  type LibraryActions,
  type Outcome,
  reportingFailure,
  resolveCaptureTarget,
  withoutReply,
} from "@velmora/model";
import {
  clearCapturedDraft,
  deletePersonalMethodAsync,
  getAppPreferencesSnapshot,
  getOrCreateCaptureCell,
  QUICK_CAPTURE,
  savePersonalMethodAsync,
  updateAppPreferences,
} from "@velmora/storage";
import { ifGiven, mapsToPassOver } from "./payload";

async function harvestCurrentAsMethod(core: Core, title: string): Outcome {
  const { ok, message, extras } = await core.requestEngine("extractMethod", {});
  // A successful reply without a skeleton is a failure too, and an empty message falls back to the
  // fixed text.
  if (!ok || !extras?.methodSkeleton) return failure(message || "当前脑图暂无可提取的分支结构。");
  const personalMethods = await savePersonalMethodAsync({
    ...extras.methodSkeleton,
    title,
    sourceDocumentTitle: core.latestModel.document?.title ?? "未命名脑图",
  });
  core.setModel({ personalMethods });
  return { ok: true, message: `已收成个人方法「${title.trim()}」` };
}

export function createLibraryOperations(core: Core): LibraryActions {
  return {
    async quickCapture(text, detail, openAfter, url) {
      const preferredId = getAppPreferencesSnapshot().quickCaptureTargetId;
      const draft = getOrCreateCaptureCell(QUICK_CAPTURE);
      // Without a usable target the id is left out of the payload, which still lists the maps to
      // pass over.
      const target = resolveCaptureTarget(core.latestModel, preferredId);
      // A detail goes on the line below the text: ` 买牛奶 ` and ` 两盒 ` become `买牛奶\n两盒`. Without
      // one, the text is sent untrimmed.
      const payload = {
        text: detail?.trim() ? `${text.trim()}\n${detail.trim()}` : text,
        openAfter: openAfter === true,
        ...ifGiven({ targetDocumentId: target?.id, url: url?.trim() }),
        ...mapsToPassOver(core),
      };
      const result = await core.runDocumentOperation("quickCapture", payload, {
        // The sheet was told of a failure, and would offer the thought for sending once more.
        onSavedLate: () => void clearCapturedDraft(draft, { title: text, note: detail, link: url }),
      });
      if (!result.ok) return result;

      const { extras } = result.reply;
      const documentId = extras?.capturedDocumentId;
      // Reached only after a successful capture, and written only when the map differs from the
      // preferred one.
      if (documentId && documentId !== preferredId) {
        await updateAppPreferences({ quickCaptureTargetId: documentId });
      }
      const documentTitle = extras?.capturedDocumentTitle;
      const sheetId = extras?.capturedSheetId;
      return { ...withoutReply(result), ...ifGiven({ documentId, documentTitle, sheetId }) };
    },

    async startPersonalMethod(methodId, name) {
      const method = core.latestModel.personalMethods.find(({ id }) => id === methodId);
      if (!method) return failure("找不到这个个人方法。");
      const { id, title, rootTitle, rootRole, branches } = method;
      // A blank name becomes an empty string: no document title is sent, and the root keeps the
      // method's own title.
      const documentTitle = name?.trim();
      return core.runAction("createFromMethod", {
        ...ifGiven({ documentTitle }),
        personalMethod: {
          id,
          title,
          rootTitle: documentTitle || rootTitle,
          ...ifGiven({ rootRole }),
          branches,
        },
      });
    },

    harvestCurrentAsMethod: (title) => reportingFailure(() => harvestCurrentAsMethod(core, title)),

    deletePersonalMethod: (methodId) =>
      reportingFailure(async () => {
        core.setModel({ personalMethods: await deletePersonalMethodAsync(methodId) });
        return { ok: true };
      }),

    async searchLibraryContent(text, skipDocumentIds) {
      const query = text.trim();
      // A blank query or an engine that is not ready gives an empty result without a request.
      if (!query || !core.engineReady) return { hits: [], truncated: false };
      const { ok, message, extras } = await core.requestEngine("searchContent", {
        query,
        ...ifGiven({ skipDocumentIds }),
      });
      // The result has no member for a failure, so a refusal is thrown and the caller must catch
      // it.
      if (!ok) throw new Error(message || "正文搜索未完成，请重试。");
      return { hits: extras?.searchHits ?? [], truncated: extras?.searchTruncated === true };
    },
  };
}
