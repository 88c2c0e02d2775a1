export * from "./preferences";
export * from "./apiBase";
export * from "./recordStore";
