export * from "./apiBase";
export * from "./preferences";
export * from "./recordStore";
