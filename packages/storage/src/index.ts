export * from "./preferences";
export * from "./recordStore";
