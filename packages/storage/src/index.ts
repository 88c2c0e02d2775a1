export * from "./apiBase";
export * from "./autoSyncMetadataStore";
export * from "./cloudAccountStore";
export * from "./formerDevice";
export * from "./imageStore";
export * from "./localState/captureDraft";
export * from "./localState/cutBranch";
export * from "./localState/documentCells";
export { type EditorDraft, MAX_LOCAL_TEXT_CHARS } from "./localState/draftJournal";
export type { FieldText } from "./localState/fieldJournals";
export { DEVICE_OWNER, setTextOwner, type TextOwner, useTextOwner } from "./localState/textOwner";
export * from "./localState/typedTexts";
export type { ViewStateValue } from "./localState/viewState";
export * from "./personalMethodStore";
export * from "./preferences";
export * from "./randomText";
export * from "./recordStore";
export * from "./shelf/edits";
export * from "./shelf/queries";
export {
  MAX_ACTIVE_COLLECTIONS,
  MAX_COLLECTION_NAME_CHARS,
  mergeLibraryShelfSnapshots,
  normalizeCollectionName,
  parseLibraryShelfSnapshot,
} from "./shelf/snapshot";
export * from "./shelf/store";
export * from "./stageAuthorTokens";
export * from "./stageDraftStore";
export * from "./stageVoterId";
export * from "./syncBookkeeping";
export * from "./syncMarkStore";
