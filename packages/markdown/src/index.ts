export * from "./latex";
export type * from "./nodes";
export * from "./parse";
export * from "./plainText";
export * from "./tasks";
