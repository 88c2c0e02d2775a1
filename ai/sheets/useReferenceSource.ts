/*
 * Manages the reference file of an AI request: picking or pasting it, consent, upload, and handing
 * it to the quote. File and consents live in form state, while the upload result and authorization
 * are written to the session shared with the other sheet. A fingerprint ties the two together, so
 * an upload counts only for the file it was made from. Changes to the attachment by the user drop
 * the pending quote, and `quoteWith` checks the consents before it asks for a new one.
 */
import type { AiSourceFile, Outcome } from "@velmora/model";
import { useOwnForm, useOwnState } from "@velmora/ui";
import { pickLocalImportFile } from "@/device/files";
import { type QuotedAttachment, updateMobileAiSession } from "../session";
import { computeJorAiSourceFileFingerprint, preparePickedAiSourceFile } from "../sources/input";
import type { AiRequest } from "./useAiRequest";

interface Attachment {
  file: AiSourceFile | null;
  /**
   * Identifies the file when compared with the session's uploaded source.
   */
  fingerprint: string | null;
  notice: string;
  consent: boolean;
  /**
   * Agreement to go on with a file that could be read only in part; `quoteWith` insists on it for
   * a partial report.
   */
  acknowledgePartial: boolean;
}

const NONE: Attachment = {
  file: null,
  fingerprint: null,
  notice: "",
  consent: false,
  acknowledgePartial: false,
};

const CONSENT_MISSING = "请先勾选授权将整份资料上传到云端解析服务。";

/** The one reference file that a request can carry. It leaves the device only with consent. */
export function useReferenceSource(request: AiRequest, resumed?: QuotedAttachment) {
  const { session, setAlert, invalidatePendingQuote } = request;
  // A resumed attachment starts with consent given, so the user need not tick it again for the
  // same request.
  const { values, set } = useOwnForm(resumed ? { ...NONE, ...resumed, consent: true } : NONE);
  const [pasteText, changePasteText] = useOwnState("");
  const setPasteText = (text: string) => changePasteText(() => text);
  const { file, fingerprint, consent, acknowledgePartial } = values;
  // The session may hold an upload of another file, for example from the other sheet. Without this
  // comparison its report would be shown and sent for the wrong file.
  const uploaded =
    session.uploadedSource?.fileFingerprint === fingerprint ? session.uploadedSource : null;

  // The path for edits that affect the price: it also clears the alert and invalidates the quote,
  // which was made for the earlier attachment.
  function change(patch: Partial<Attachment>): void {
    set(patch);
    setAlert("");
    invalidatePendingQuote();
  }

  // Starting from `NONE` resets both consents, since they were given for the previous file. The
  // notice appears only when a file was replaced.
  function attachSingleSource(next: AiSourceFile, nextFingerprint: string | null): void {
    const notice = file
      ? `已将参考资料替换为「${next.name}」（每次仅支持 1 份资料，已移除「${file.name}」）。`
      : "";
    change({ ...NONE, file: next, fingerprint: nextFingerprint, notice });
    // `false` means a file is attached without consent, whereas `remove` sets `undefined` because
    // there is no file to authorize.
    updateMobileAiSession({ uploadAuthorized: false, uploadedSource: null });
  }

  return {
    ...values,
    uploaded,
    pasteText,
    setPasteText,

    async pick(): Promise<void> {
      const picked = await pickLocalImportFile();
      // Closing the picker is no error, so the current file and alert stay untouched.
      if (picked.status === "canceled") return;
      if (picked.status !== "picked") return setAlert(picked.message);
      const prepared = await preparePickedAiSourceFile(picked.fileName, picked.bytesBase64);
      if (prepared.ok) attachSingleSource(prepared.file, prepared.fingerprint);
      else setAlert(prepared.message);
    },

    // Pasted text becomes an ordinary text file with a fingerprint, so consent, upload and quoting
    // treat it like a picked one.
    async attachPastedText(): Promise<void> {
      const pasted = { name: "粘贴文本.txt", mimeType: "text/plain", text: pasteText.trim() };
      setPasteText("");
      attachSingleSource(pasted, await computeJorAiSourceFileFingerprint(pasted));
    },

    remove(): void {
      change(NONE);
      updateMobileAiSession({ uploadAuthorized: undefined, uploadedSource: null });
    },

    /** After the draft was applied. Unlike `remove`, it leaves the session to whoever uses it now. */
    forget: () => set(NONE),

    setConsent(given: boolean): void {
      change({ consent: given });
      updateMobileAiSession({ uploadAuthorized: given });
    },

    setAcknowledgePartial(given: boolean): void {
      change({ acknowledgePartial: given });
      // The agreement is copied into the uploaded source as well; with no matching upload this
      // writes `null`.
      updateMobileAiSession({
        uploadedSource: uploaded && { ...uploaded, acknowledgePartial: given },
      });
    },

    // Uploading is a separate step before quoting. Consent is checked first, then whether an
    // upload handler exists; without one the user is told to ask for the quote directly.
    async uploadAttachedSource(): Promise<void> {
      const upload = session.handlers.authorizeAndUploadSource;
      if (!file || !consent) return setAlert(CONSENT_MISSING);
      if (!upload) return setAlert("当前环境尚未接入独立资料解析通道，可直接点击查看点数报价。");
      updateMobileAiSession({ uploadAuthorized: true });
      // A fresh upload brings a fresh report, so an earlier agreement to partial content must be
      // given again.
      if (await request.run(() => upload(file))) set({ acknowledgePartial: false });
    },

    /** Asks for a quote, once the user has agreed to all that the file needs. */
    async quoteWith(operation: (sources: AiSourceFile[] | undefined) => Outcome): Promise<void> {
      if (request.occupied) return;
      if (file && !consent) return setAlert(CONSENT_MISSING);
      if (uploaded?.source.report.status === "partial" && !acknowledgePartial) {
        return setAlert("资料仅部分可读，请核对警示并勾选「确认仅按已读取范围继续」。");
      }
      // The other sheet may have written its own file's state to the session since.
      updateMobileAiSession({
        uploadAuthorized: file ? consent : undefined,
        ...(uploaded && { uploadedSource: { ...uploaded, acknowledgePartial } }),
      });
      // The file goes as a list of one, and `undefined` stands for no file. The session is updated
      // before this call so that the operation finds the state of this file there.
      await request.askForQuote(() => operation(file ? [file] : undefined));
    },
  };
}

export type ReferenceSource = ReturnType<typeof useReferenceSource>;
