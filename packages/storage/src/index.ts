export * from "./recordStore";
