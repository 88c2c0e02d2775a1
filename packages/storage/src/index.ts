export * from "./apiBase";
export * from "./autoSyncMetadataStore";
export * from "./cloudAccountStore";
export * from "./preferences";
export * from "./recordStore";
export * from "./stageAuthorTokens";
export * from "./syncMarkStore";
