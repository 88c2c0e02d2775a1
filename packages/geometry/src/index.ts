export type * from "./layout/types";
export type * from "./projection/types";
export * from "./shapes";
